/*
 * Finds the coordinates of the new points by repeated linear least squares. Adjustment works on
 * its own copy of the network: the constructor numbers the unknowns, corrects the distances and
 * announces the pattern of the equations; Run then iterates until the coordinates settle. A round
 * turns the observations into rows at the present coordinates, weights them, solves, and moves the
 * points, which the next round starts from. Results builds the rows once more at the last
 * coordinates and takes residuals and mean errors from them, so it must follow the rounds.
 */
#include "qvcommon/survey/networkadjustment.h"

#include "qvcommon/geometry/vectors.h"
#include "qvcommon/survey/networkreport.h"
#include "qvcommon/survey/normalequations.h"
#include "qvcommon/text/format.h"

#include <algorithm>
#include <cmath>

namespace {

using qv::CcPerRadian;
using qv::NormalEquations;

constexpr int textPoorAzimuth = 1283;
constexpr int textDefect = 1285;
constexpr int textIteration = 1541;

// A shorter side would give an angle endless weight.
constexpr double shortestSide = 0.1;

struct Side
{
    // The lower bound applies to the length alone. The vector stays as it is, so the azimuth of a
    // very short side is still its true one, while the divisions by length stay finite even for
    // two points in one place.
    explicit Side(const CQvPoint2& from, const CQvPoint2& to)
        : vector(qv::Difference(from, to)), length(std::max(shortestSide, std::hypot(vector.x, vector.y)))
    {
    }

    // How the azimuth changes when the far end moves, cc for a metre.
    double TurnByX() const { return -vector.y / (length * length) * CcPerRadian; }
    // For a side of 100 m due north, a far end moved 1 m east turns it by 636,620 / 100, about
    // 6366 cc. Moving the near end has the same effect with the opposite sign.
    double TurnByY() const { return vector.x / (length * length) * CcPerRadian; }
    double Azimuth() const { return qv::AzimuthInCc(vector); }

    CQvPoint2 vector;
    double length;
};

// One observation at the present coordinates: its value and how it changes with each unknown.
class Row
{
public:
    // The numbering is referred to, not copied, so it has to outlive the row.
    explicit Row(std::span<const std::ptrdiff_t> unknowns) : unknowns_(unknowns) {}

    double computed = 0;
    double misclosure = 0;

    void Add(std::size_t point, double byX, double byY)
    {
        // The coordinates of a fixed point do not change, so they give no term, and a row between
        // fixed points ends up with none.
        if (unknowns_[point] < 0)
            return; // a fixed point
        terms_[count_++] = {static_cast<std::size_t>(unknowns_[point]), byX};
        terms_[count_++] = {static_cast<std::size_t>(unknowns_[point]) + 1, byY};
    }
    NormalEquations::Terms Terms() const { return {terms_, count_}; }
    Row Weighted(double factor) const
    {
        // Terms and misclosure must be scaled by the same factor, otherwise the row would describe
        // another equation.
        Row weighted = *this;
        for (NormalEquations::Term& term : weighted.terms_)
            term.coefficient *= factor;
        weighted.misclosure *= factor;
        return weighted;
    }

private:
    std::span<const std::ptrdiff_t> unknowns_;
    // An angle touches three points with two coordinates each, which makes six terms the most a
    // row can hold.
    NormalEquations::Term terms_[6];
    std::size_t count_ = 0;
};

// The factor multiplies the row itself, before squaring. A mean error of 0.01 m thus gives about
// 100 here and 10,000 in the sum of squares.
double Weight(const QvDistanceObservation& distance)
{
    // Keeps the weight finite, at 1e7, for a distance with a mean error of 0.
    constexpr double leastError = 1e-7;
    return 1 / (distance.meanError + leastError);
}

template <typename Angular>
double Weight(const Angular& observation)
{
    // An angle or azimuth with a mean error of 0 counts as one with a mean error of 1 cc, unlike a
    // distance, which then becomes nearly rigid.
    return observation.meanError == 0 ? 1 : 1 / observation.meanError;
}

class Adjustment
{
public:
    Adjustment(const QvNetwork& network, const CQvUcs& ucs, int decimals, const QvNetworkListener& listener)
        : network_(network), given_(network), listener_(listener), decimals_(decimals),
          unknowns_(network.points.size(), -1), equations_(NumberUnknowns())
    {
        // The correction depends on where the distance lies, so it is taken at the middle of the
        // approximate positions, once, before the rounds move them. The caller's network keeps the
        // uncorrected value.
        for (QvDistanceObservation& distance : network_.distances)
            distance.value += ucs.LenCorrection(qv::Middle(Place(distance.from), Place(distance.to)), distance.value);
        // AngularMisclosure removes one circle at most, so measured values must lie in the same
        // range as the computed ones.
        for (QvAngleObservation& angle : network_.angles)
            angle.value = qv::NormalizedCc(angle.value);
        for (QvAzimuthObservation& azimuth : network_.azimuths)
            azimuth.value = qv::NormalizedCc(azimuth.value);
        // The pattern is announced once, ahead of the first round. It stays valid because moving
        // points changes the coefficients of a row but not which unknowns it contains.
        VisitRows([&](const Row& row, double) { equations_.Expect(row.Terms()); });
        // Both sides are made signed before subtracting, as too few observations give a negative
        // number. Five observations and two new points give 5 - 4 = 1.
        redundancy_ = static_cast<int>(network.distances.size() + network.angles.size() + network.azimuths.size()) -
                      static_cast<int>(unknownCount_);
    }

    qv::Result<QvNetworkAdjustment> Run()
    {
        if (listener_.report)
            listener_.report(qv::AdjustmentReportHead(listener_.title));
        // Must come before the first round, which overwrites the approximate coordinates that the
        // azimuths are compared with.
        CQvError warnings = CheckAzimuths();
        constexpr int mostIterations = 50;
        bool hasSettled = false;
        for (int i = 1; i <= mostIterations && !hasSettled; ++i) {
            // Progress is told ahead of the work of a round, 2 percent for each, and false from
            // the listener ends the computation without a result.
            if (!listener_.progress(100.0 * i / mostIterations))
                return CQvError::Cancelled();
            if (CQvError error = Iterate(i, hasSettled); error.IsError())
                return error.SetErrFileAndLine();
        }
        // Running out of rounds is no error: the last coordinates still go into the result, and
        // the warning carries the figures of the last round.
        if (!hasSettled)
            warnings.Merge(CQvError::Warning(
                "Numeryczna dokładność współrzędnych nie spełnia\n oczekiwań w sensie przyjętej dokładności."_pl +
                lastIteration_));
        QvNetworkAdjustment result = Results();
        if (listener_.report)
            listener_.report(qv::AdjustmentReportTables(given_, result, decimals_));
        return {std::move(result), std::move(warnings)};
    }

private:
    // Gives two consecutive unknowns to a new point and leaves -1 for a fixed one. Points new,
    // fixed, new get 0, -1, 2, and the returned count is 4.
    std::size_t NumberUnknowns()
    {
        for (std::size_t i = 0; i < unknowns_.size(); ++i)
            if (!network_.points[i].isFixed) {
                unknowns_[i] = static_cast<std::ptrdiff_t>(unknownCount_);
                unknownCount_ += 2;
            }
        return unknownCount_;
    }

    const CQvPoint2& Place(std::size_t point) const { return network_.points[point].position; }

    Row RowOf(const QvDistanceObservation& distance) const
    {
        const Side side(Place(distance.from), Place(distance.to));
        // The change of a length with its far end is the unit vector along the side; for the near
        // end it is the reverse.
        const CQvPoint2 along{side.vector.x / side.length, side.vector.y / side.length};
        Row row(unknowns_);
        row.Add(distance.from, -along.x, -along.y);
        row.Add(distance.to, along.x, along.y);
        row.computed = side.length;
        // Computed less measured, as for angles and azimuths too. At the final coordinates this
        // same number is the residual.
        row.misclosure = side.length - distance.value;
        return row;
    }

    Row RowOf(const QvAngleObservation& angle) const
    {
        const Side left(Place(angle.centre), Place(angle.left));
        const Side right(Place(angle.centre), Place(angle.right));
        Row row(unknowns_);
        row.Add(angle.left, -left.TurnByX(), -left.TurnByY());
        row.Add(angle.right, right.TurnByX(), right.TurnByY());
        // The centre is the near end of both sides. Its move turns the right side by minus its
        // turn and the left side likewise, and the angle is right less left, so the signs swap.
        row.Add(angle.centre, left.TurnByX() - right.TurnByX(), left.TurnByY() - right.TurnByY());
        row.computed = qv::NormalizedCc(right.Azimuth() - left.Azimuth());
        // Without this, a computed angle of 5 cc against a measured 3,999,995 would appear as
        // nearly a full circle instead of 10 cc.
        row.misclosure = qv::AngularMisclosure(row.computed - angle.value);
        return row;
    }

    Row RowOf(const QvAzimuthObservation& azimuth) const
    {
        const Side side(Place(azimuth.from), Place(azimuth.to));
        Row row(unknowns_);
        row.Add(azimuth.from, -side.TurnByX(), -side.TurnByY());
        row.Add(azimuth.to, side.TurnByX(), side.TurnByY());
        row.computed = side.Azimuth();
        row.misclosure = qv::AngularMisclosure(row.computed - azimuth.value);
        return row;
    }

    template <typename Visit>
    void VisitRows(Visit visit) const
    {
        for (const QvDistanceObservation& distance : network_.distances)
            visit(RowOf(distance), Weight(distance));
        for (const QvAngleObservation& angle : network_.angles)
            visit(RowOf(angle), Weight(angle));
        for (const QvAzimuthObservation& azimuth : network_.azimuths)
            visit(RowOf(azimuth), Weight(azimuth));
    }

    CQvError CheckAzimuths() const
    {
        // About 190,986 cc, or 19 grads. Beyond that the user is warned, but the computation goes
        // on.
        constexpr double farOff = 0.3 * CcPerRadian;
        CQvError warnings;
        for (const QvAzimuthObservation& azimuth : network_.azimuths)
            if (std::abs(RowOf(azimuth).misclosure) > farOff)
                warnings.Merge(CQvError::Warning(
                    qv::CommonText(textPoorAzimuth) +
                    qv::Format("\n%s - %s", network_.points[azimuth.from].name, network_.points[azimuth.to].name)));
        return warnings;
    }

    // Without surplus observations there is nothing to estimate the error from, so it is 0, and
    // the mean errors multiplied by it become 0 as well.
    double UnitError(double squares) const { return redundancy_ > 0 ? std::sqrt(squares / redundancy_) : 0; }

    // One round. The figures of the solution may be read only after Solve has succeeded, and the
    // coordinates change only then, so a failed round leaves them untouched.
    CQvError Iterate(int number, bool& hasSettled)
    {
        equations_.BeginRound();
        VisitRows([&](const Row& row, double weight) {
            const Row weighted = row.Weighted(weight);
            equations_.Add(weighted.Terms(), weighted.misclosure);
        });
        // A value here is the number of an unknown that could not be determined; it is turned back
        // into the name of its point for the message.
        if (const auto open = equations_.Solve())
            return CQvError(qv::CommonText(textDefect),
                            qv::Format("Nie można wyznaczyć położenia punktu: %s"_pl, PointOfUnknown(*open).name));

        const std::span<const double> corrections = equations_.Corrections();
        double squares = 0;
        for (std::size_t i = 0; i < unknowns_.size(); ++i) {
            if (unknowns_[i] < 0)
                continue;
            const auto first = static_cast<std::size_t>(unknowns_[i]);
            network_.points[i].position.x += corrections[first];
            network_.points[i].position.y += corrections[first + 1];
            squares += corrections[first] * corrections[first] + corrections[first + 1] * corrections[first + 1];
        }
        // The mean is over the points of the network, fixed ones included. One new point of four
        // that moves by 3 mm and 4 mm gives sqrt(0.000025 / 4) = 0.0025 m.
        const double norm = unknowns_.empty() ? 0 : std::sqrt(squares / static_cast<double>(unknowns_.size()));
        const double before = equations_.MisclosureSquares();
        const double after = equations_.ResidualSquares();
        // Kept for ResultOf and PointResult, which scale their cofactors by the value of the last
        // round.
        unitError_ = UnitError(after);
        lastIteration_ =
            QvFormatFromResource(textIteration, number, norm, before, after, unitError_, UnitError(before));
        if (listener_.report)
            listener_.report(lastIteration_);

        constexpr double settled = 1e-5;
        // Small corrections alone do not suffice: the weighted squares must also hardly differ
        // before and after the solution. Otherwise another round follows from the moved points.
        hasSettled = norm <= settled && std::abs(before - after) <= settled;
        return {};
    }

    const QvNetworkPoint& PointOfUnknown(std::size_t unknown) const
    {
        // x has the even number and y the odd one after it, so unknown 5 is looked up as 4. The
        // search finds a point for each number that NumberUnknowns gave out.
        const auto point = std::ranges::find(unknowns_, static_cast<std::ptrdiff_t>(unknown - unknown % 2));
        return network_.points[static_cast<std::size_t>(point - unknowns_.begin())];
    }

    // Expects a row without weight, built at the final coordinates, and the cofactors already
    // found.
    QvAdjustedObservation ResultOf(const Row& row, double measured, double weight, double leastVariance) const
    {
        QvAdjustedObservation result;
        result.measured = measured;
        result.residual = row.misclosure;
        result.adjusted = measured + row.misclosure;
        result.adjustedError = unitError_ * std::sqrt(std::max(0.0, equations_.Cofactor(row.Terms())));
        // The mean error before the adjustment, scaled by the unit error; dividing by the weight
        // undoes the reciprocal in Weight.
        const double before = unitError_ / weight;
        // The variance of a residual is that of the observation less that of its adjusted value.
        // For an observation with hardly any check the two are nearly equal, and rounding could
        // make the difference negative, hence the lower bound under the root.
        result.residualError =
            std::sqrt(std::max(leastVariance, before * before - result.adjustedError * result.adjustedError));
        return result;
    }

    QvNetworkAdjustment Results()
    {
        constexpr double leastVariance = 1e-10;
        constexpr double leastAngleVariance = 1e-6;
        // Has to precede the calls of Cofactor in ResultOf and PointResult.
        equations_.FindCofactors();
        QvNetworkAdjustment result;
        result.redundancy = redundancy_;
        const auto add = [&](const auto& observations, double least, std::vector<QvAdjustedObservation>& results) {
            results.reserve(observations.size());
            for (const auto& observation : observations) {
                const double weight = Weight(observation);
                results.push_back(ResultOf(RowOf(observation), observation.value, weight, least));
                // The residual is multiplied by the weight before squaring, just as Weighted does
                // for the equations, so that the sums are comparable.
                const double residual = results.back().residual * weight;
                result.residualSquares += residual * residual;
            }
        };
        add(network_.distances, leastVariance, result.distances);
        add(network_.angles, leastAngleVariance, result.angles);
        add(network_.azimuths, leastVariance, result.azimuths);
        // Measured plus residual can leave the circle: 3,999,990 with a residual of 20 gives
        // 4,000,010, shown as 10.
        for (QvAdjustedObservation& azimuth : result.azimuths)
            azimuth.adjusted = qv::NormalizedCc(azimuth.adjusted);
        // Comes from residuals recomputed at the final coordinates, whereas unitError_ comes from
        // the linear solution of the last round.
        result.unitError = UnitError(result.residualSquares);
        for (std::size_t i = 0; i < unknowns_.size(); ++i)
            result.points.push_back(PointResult(i));
        return result;
    }

    QvAdjustedPoint PointResult(std::size_t point) const
    {
        constexpr double leastCofactor = 1e-8;
        const auto error = [&](std::ptrdiff_t offset) {
            double cofactor = 0;
            if (unknowns_[point] >= 0) {
                // A single term with coefficient 1 asks for the cofactor of the coordinate itself;
                // offset 0 is x and 1 is y.
                const NormalEquations::Term term{static_cast<std::size_t>(unknowns_[point] + offset), 1};
                cofactor = equations_.Cofactor({&term, 1});
            }
            // The addend keeps the root above zero. A fixed point, whose cofactor is 0, thus gets
            // 0.0001 of the unit error.
            return unitError_ * std::sqrt(std::abs(cofactor) + leastCofactor);
        };
        QvAdjustedPoint result{Place(point), error(0), error(1)};
        result.positionError = std::hypot(result.xError, result.yError);
        return result;
    }

    QvNetwork network_; // with the coordinates and distances of the computation
    // The caller's network is referred to for the report tables, so it must live as long as this
    // object.
    const QvNetwork& given_;
    const QvNetworkListener& listener_;
    int decimals_;
    std::vector<std::ptrdiff_t> unknowns_; // of each point: the number of its x, followed by y; -1 when it is fixed
    std::size_t unknownCount_ = 0;
    // Must stay declared after unknowns_ and unknownCount_. Members are initialized in the order
    // of declaration, and NumberUnknowns, called for this one, writes to both.
    NormalEquations equations_;
    int redundancy_ = 0;
    double unitError_ = 0;
    std::string lastIteration_;
};

} // namespace

qv::Result<QvNetworkAdjustment> AdjustmentHorizontalNetwork(const QvNetwork& network, const CQvUcs& ucs,
                                                            int reportDecimals, const QvNetworkListener& listener)
{
    // Comes first because the constructor of Adjustment already indexes the points by the
    // observations without a check.
    if (CQvError error = qv::CheckPointsOfObservations(network); error.IsError())
        return error;
    const auto lacksPosition = [](const QvNetworkPoint& point) { return point.position.IsNull(); };
    // Applies to fixed points and to points without observations too; the first one without a
    // position is named.
    if (const auto point = std::ranges::find_if(network.points, lacksPosition); point != network.points.end())
        return CQvError("Brak współrzędnych przybliżonych"_pl, qv::Format("Punkt: %s", point->name))
            .SetErrFileAndLine();
    return Adjustment(network, ucs, reportDecimals, listener).Run();
}
