/*
 * Turns the rows of a NetworkModel into a QvNetwork for the computation, with points as indexes
 * and angles in cc. Run first takes the points, because what follows refers to their places in the
 * result, then collects lengths, azimuths and angles from the tables into three lists.
 * Observations of the same points are then joined into one, and the lengths are reduced on their
 * way into the result. Fail ends the run at once, while contradictions are gathered so that the
 * user sees them together. Values that take no part are returned as idle, also beside a fault.
 */
#include "core/network/networkpreparation.h"

#include "core/coretext.h"
#include "qvcommon/geometry/vectors.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/numbers.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <span>

namespace qv {

namespace {

// Text numbers for CoreText. Most of these texts are format strings, so the arguments at the place
// of use have to fit their placeholders in number and order.
enum Text
{
    RepeatedInRow = 1405,
    NoFixedCoordinates = 1420,
    NoLengthError = 1421,
    NoAzimuthError = 1422,
    NoAngleError = 1423,
    NoDirectionError = 1424,
    DifferentLengths = 1425,
    DifferentAzimuths = 1426,
    DifferentAngles = 1427,
    NoApproximateCoordinates = 1565
};

constexpr double circle = 400; // grads
// Tables hold grads, the lists of Preparation hold cc: 100.0005 g becomes 1000005 cc.
constexpr double ccPerGrad = 10000;

// std::fmod keeps the sign of its first argument, so a negative rest needs one more circle: 450
// gives 50, and -350 gives -350 and then 50.
double InCircle(double grads)
{
    const double rest = std::fmod(grads, circle);
    return rest < 0 ? rest + circle : rest;
}

// One value from one row. Lengths are in metres, azimuths and angles in cc, and so are their
// errors; an error of 0 means that none is known. `row` leads messages back to the table.
struct Observed
{
    std::array<std::size_t, 3> points{}; // as observed; the third one only of angles
    double value = 0;
    double error = 0;
    NetworkRow row;
};

// One kind of observation while rows that say the same thing are joined. Turned round, an observation is the same one
// with another value.
struct ObservedKind
{
    std::size_t pointCount;
    double usualError;
    double circle; // of the value; 0 for lengths
    double turn;   // what turning round adds; an angle becomes its rest to the circle
    Text difference;
    const char* averaged; // for the report, with the points and by how much their values differed

    // The end points decide which way round is the normal one: the lower index comes first. The
    // centre of an angle stays in the middle either way.
    bool IsTurned(const Observed& one) const { return one.points[0] > one.points[pointCount - 1]; }
    // An azimuth of 350 g turns into 150 g, an angle of 100 g into 300 g. The std::fmod is there
    // for the end of the range: an angle of 0 would otherwise turn into a full circle.
    double Turned(double value) const
    {
        if (circle == 0)
            return value;
        return std::fmod(turn != 0 ? value + turn : circle - value, circle);
    }
    // Observations with equal keys concern the same points. A length from 7 to 3 and one from 3 to
    // 7 both get {3, 7, 0}; the third place stays 0 for kinds with two points.
    std::array<std::size_t, 3> KeyOf(const Observed& one) const
    {
        std::array<std::size_t, 3> key = one.points;
        if (IsTurned(one))
            std::swap(key[0], key[pointCount - 1]);
        return key;
    }
    double ValueOf(const Observed& one) const { return IsTurned(one) ? Turned(one.value) : one.value; }
    // Both values are first brought into the direction of the key. std::remainder then takes the
    // short way across zero: 399.9990 g and 0.0010 g differ by -0.0020 g, not by nearly a circle.
    double Difference(const Observed& a, const Observed& b) const
    {
        const double difference = ValueOf(a) - ValueOf(b);
        return circle == 0 ? difference : std::remainder(difference, circle);
    }
    // The limit is three times the error of the difference. Errors of 3 and 4 cc combine to 5 cc,
    // so up to 15 cc are accepted. An unknown error counts as the usual one, since 0 would let no
    // difference pass.
    bool MayDiffer(const Observed& a, const Observed& b) const
    {
        constexpr double sure = 3;
        const auto errorOf = [this](const Observed& one) { return one.error > 0 ? one.error : usualError; };
        return std::abs(Difference(a, b)) <= sure * std::hypot(errorOf(a), errorOf(b));
    }
    // One value, however it was rounded or turned round.
    bool IsEqual(const Observed& a, const Observed& b) const
    {
        // Keeps a difference of exactly half a digit within the limit in spite of floating-point
        // noise.
        constexpr double rounding = 1e-6;
        const double halfDigit = circle == 0 ? 0.0005 : 0.5; // of what is typed: metres, cc
        return std::abs(Difference(a, b)) <= halfDigit + rounding;
    }
    // `difference` is meant in the direction of the key. A turned angle runs against it, so its
    // own value changes by the opposite: 300 g stands for 100 g, and to make that 100.0010 g it
    // must become 299.9990 g. A turned azimuth is only shifted by half a circle and keeps the
    // sign. Adding a circle before std::fmod prevents a negative result, as long as the value is
    // in the circle and the difference is no more than half of one.
    void Move(Observed& one, double difference) const
    {
        const bool isMirrored = circle != 0 && turn == 0 && IsTurned(one);
        one.value += isMirrored ? -difference : difference;
        if (circle != 0)
            one.value = std::fmod(one.value + circle, circle);
    }
};

constexpr double usualCc = UsualAngleError * ccPerGrad;
constexpr ObservedKind lengths{2, UsualLengthError, 0, 0, DifferentLengths, "Bok %s - %s: różnica %.4lf m"_pl};
constexpr ObservedKind azimuths{
    2, usualCc, CcCircle, CcCircle / 2, DifferentAzimuths, "Azymut %s - %s: różnica %.4lf g"_pl};
// An angle is the difference of two directions, hence the factor of the square root of two on the
// usual error.
constexpr ObservedKind angles{
    3, usualCc* std::numbers::sqrt2, CcCircle, 0, DifferentAngles, "Kąt %s, %s, %s: różnica %.4lf g"_pl};
// Of one direction, as the angle that a round comes back with.
constexpr ObservedKind closures{3, usualCc, CcCircle, 0, DifferentAngles, "Zamknięcie %s, %s, %s: różnica %.4lf g"_pl};

// Serves one run: Run moves the results out of the members. The model, the reduction and `accept`
// are held by reference and must live until Run is done.
class Preparation
{
public:
    Preparation(NetworkModel& model, NetworkPurpose purpose, const NetworkReduction& reduction,
                const std::function<bool(const std::string&)>& accept)
        : model_(model), isAdjustment_(purpose == NetworkPurpose::Adjustment), reduction_(reduction), accept_(accept)
    {
    }

    PreparedNetwork Run()
    {
        // Points go first, as FindPoint returns indexes into their list. The order of the tables
        // matters too: where several rows give the same observation, Merge keeps the value of the
        // one taken first.
        if (!TakePoints() || !TakeEdges() || !TakeDirections() || !TakeTraverses() || !TakeAngles())
            return {{}, std::move(fault_), std::move(idle_)};
        // Merging does not stop at a contradiction, so that the fault covers lengths, azimuths and
        // angles together.
        Merge(lengths, lengths_);
        Merge(azimuths, azimuths_);
        Merge(angles, angles_);
        if (fault_) {
            // Larger mean errors widen the limit in MayDiffer, which only readings are tested
            // with. For values from other tables this advice would change nothing.
            if (haveReadingsContradicted_)
                fault_->message +=
                    "\n\nJeżeli wartości z zakładki 'Kierunki' są dobre, podaj ich większe błędy średnie."_pl;
            return {{}, std::move(fault_), std::move(idle_)};
        }
        for (const Observed& one : lengths_)
            result_.distances.push_back({one.points[0], one.points[1], Reduced(one), one.error});
        for (const Observed& one : azimuths_)
            result_.azimuths.push_back({one.points[0], one.points[1], one.value, one.error});
        for (const Observed& one : angles_)
            result_.angles.push_back({one.points[0], one.points[1], one.points[2], one.value, one.error});
        return {std::move(result_), {}, std::move(idle_), std::move(averaged_)};
    }

private:
    // Returns false so that a caller can fail and return in one statement. The message is empty
    // when the user has declined a usual mean error.
    bool Fail(std::string message, std::vector<NetworkRow> rows)
    {
        fault_ = {std::move(message), std::move(rows)};
        return false;
    }

    // Idle values do not stop the run. An empty cell is no idle value, so callers may pass one
    // without asking first.
    void TellIdle(NetworkTable table, std::size_t row, double value, const char* reason)
    {
        if (IsSet(value))
            idle_.push_back({{table, row}, reason});
    }

    // Fixed points go in before computed ones, both in the order of the model. FindPoint
    // calculates indexes from that, so the two must be changed together.
    bool TakePoints()
    {
        const std::vector<CONSTPNT_STC>& fixed = model_.FixedPoints();
        for (std::size_t i = 0; i < fixed.size(); ++i) {
            if (!IsSet(fixed[i].x) || !IsSet(fixed[i].y))
                return Fail(Format(CoreText(NoFixedCoordinates), fixed[i].number), {{NetworkTable::FixedPoints, i}});
            result_.points.push_back({fixed[i].number, {fixed[i].x, fixed[i].y}, true});
            const auto count = static_cast<double>(i + 1);
            // Running mean: x of 100 and then 200 gives 100, then 100 + (200 - 100) / 2 = 150.
            // PlaceBetween falls back on it.
            middle_ = {middle_.x + (fixed[i].x - middle_.x) / count, middle_.y + (fixed[i].y - middle_.y) / count};
        }
        const std::vector<RESULT_STC>& computed = model_.ComputedPoints();
        for (std::size_t i = 0; i < computed.size(); ++i) {
            const CQvPoint2 place{computed[i].xApprox, computed[i].yApprox};
            // Only the adjustment insists on approximate coordinates. For other purposes a point
            // may go in with a null position, which PlaceBetween allows for.
            if (isAdjustment_ && place.IsNull())
                return Fail(CoreText(NoApproximateCoordinates), {{NetworkTable::ComputedPoints, i}});
            result_.points.push_back({computed[i].number, place});
        }
        return true;
    }

    // A computed point follows after all fixed ones: with 3 fixed points, the computed one in row
    // 1 has index 4. The message counts rows from 1.
    bool FindPoint(const std::string& number, NetworkRow row, std::size_t& index)
    {
        if (const auto fixed = model_.FindFixed(number))
            index = *fixed;
        else if (const auto computed = model_.FindComputed(number))
            index = model_.FixedPoints().size() + *computed;
        else
            return Fail(Format("%s, wiersz %i: nieznany punkt '%s'!"_pl, NameOf(row.table), row.row + 1, number),
                        {row});
        return true;
    }

    // The mean error of a row, or the usual one when the user accepts it.
    template <typename Row>
    bool CompleteError(std::size_t row, double Row::*error, Text question, double usual, bool& isAccepted,
                       std::initializer_list<std::string_view> numbers)
    {
        const double present = model_.Rows<Row>()[row].*error;
        // An error of 0 counts as not given. Outside the adjustment errors may be absent, and
        // nobody is asked.
        if (!isAdjustment_ || (IsSet(present) && present != 0))
            return true;
        // The user is asked at the first row that lacks an error; after a yes, `isAccepted` lets
        // later rows with the same flag take the usual value silently.
        if (!isAccepted) {
            const auto* number = numbers.begin();
            const std::string text = numbers.size() == 2
                                         ? Format(CoreText(question), number[0], number[1], usual)
                                         : Format(CoreText(question), number[0], number[1], number[2], usual);
            if (!accept_(text))
                return Fail({}, {{TableOf<Row>, row}});
            isAccepted = true;
        }
        // Written into the model itself, so callers must read the error after this call, not
        // before. The assignment leaves the vector as it is, and references to its rows stay
        // valid.
        model_.SetError(row, error, usual);
        return true;
    }

    // A row without a length is no failure. The adjustment leaves out negative lengths as well;
    // for other purposes they go through, and Reduced leaves them unchanged.
    template <typename Row>
    bool TakeLength(std::size_t row, double Row::*value, double Row::*error, const std::string& from,
                    const std::string& to)
    {
        const double length = model_.Rows<Row>()[row].*value;
        if (!IsSet(length) || (isAdjustment_ && length < 0))
            return true;
        Observed one{.value = length, .row = {TableOf<Row>, row}};
        if (!CompleteError<Row>(row, error, NoLengthError, UsualLengthError, acceptsLengths_, {from, to}) ||
            !FindPoint(from, one.row, one.points[0]) || !FindPoint(to, one.row, one.points[1]))
            return false;
        // The error is read from the model only now, because CompleteError may just have filled it
        // in.
        return Take(lengths, lengths_, one, model_.Rows<Row>()[row].*error);
    }

    // Last step for lengths, azimuths and angles before their list: it refuses rows that name a
    // point twice. An error that is not set becomes 0, which is what MayDiffer expects for an
    // unknown one.
    bool Take(const ObservedKind& kind, std::vector<Observed>& list, Observed one, double error)
    {
        if (one.points[0] == one.points[1] ||
            (kind.pointCount == 3 && (one.points[0] == one.points[2] || one.points[1] == one.points[2])))
            return Fail(CoreText(RepeatedInRow), {one.row});
        one.error = IsSet(error) ? error : 0;
        list.push_back(one);
        return true;
    }

    // `numbers` are left, centre and right. `grads` may lie outside the circle, as a difference of
    // two directions does: 30 - 380 = -350 becomes 50.
    bool TakeAngle(NetworkRow row, const std::array<std::string_view, 3>& numbers, double grads, double error)
    {
        Observed one{.value = InCircle(grads) * ccPerGrad, .row = row};
        for (std::size_t i = 0; i < 3; ++i)
            if (!FindPoint(std::string(numbers[i]), row, one.points[i]))
                return false;
        // An error that is not set is passed on unscaled, otherwise Take could no longer recognise
        // it.
        return Take(angles, angles_, one, IsSet(error) ? error * ccPerGrad : error);
    }

    // Length and azimuth of a row are independent of each other: either may be absent, and each
    // has its own mean error and its own question to the user.
    bool TakeEdges()
    {
        if (!model_.Has(NetworkTable::Edges))
            return true;
        const std::vector<EDGEDATA_STC>& rows = model_.Rows<EDGEDATA_STC>();
        for (std::size_t i = 0; i < rows.size(); ++i) {
            const EDGEDATA_STC& row = rows[i];
            if (!TakeLength<EDGEDATA_STC>(i, &EDGEDATA_STC::length, &EDGEDATA_STC::lengthError, row.from, row.to))
                return false;
            if (!IsSet(row.azimuth))
                continue;
            Observed one{.value = InCircle(row.azimuth) * ccPerGrad, .row = {NetworkTable::Edges, i}};
            if (!CompleteError<EDGEDATA_STC>(i, &EDGEDATA_STC::azimuthError, NoAzimuthError, UsualAngleError,
                                             acceptsAzimuths_, {row.from, row.to}) ||
                !FindPoint(row.from, one.row, one.points[0]) || !FindPoint(row.to, one.row, one.points[1]) ||
                !Take(azimuths, azimuths_, one, IsSet(row.azimuthError) ? row.azimuthError * ccPerGrad : 0))
                return false;
        }
        return true;
    }

    // The first direction of a station is the left side of all its angles.
    bool TakeDirections()
    {
        if (!model_.Has(NetworkTable::Directions))
            return true;
        const std::vector<DIRECTIONDATA_STC>& rows = model_.Rows<DIRECTIONDATA_STC>();
        const DIRECTIONDATA_STC* station = nullptr;
        const DIRECTIONDATA_STC* reference = nullptr;
        double zero = 0; // its direction
        bool hasAngle = false;
        // Must run at the end of every station, before the next one begins and after the last row.
        // A single direction, even if sighted repeatedly, gives no angle and is reported as idle.
        const auto leaveStation = [&] {
            if (reference && !hasAngle)
                TellIdle(NetworkTable::Directions, static_cast<std::size_t>(reference - rows.data()), reference->angle,
                         "jedyny kierunek na stanowisku");
            reference = nullptr;
            hasAngle = false;
        };
        for (std::size_t i = 0; i < rows.size(); ++i) {
            const DIRECTIONDATA_STC& row = rows[i];
            if (row.isFirst || !station) {
                const char* reason = row.isFirst ? "wartość w wierszu stanowiska"_pl : "celowa nad stanowiskiem";
                // One note at most per row, even with both angle and length given. Taking the
                // smaller one finds the given value only if NotSet compares greater than real
                // values.
                TellIdle(NetworkTable::Directions, i, std::min(row.angle, row.length), reason);
            }
            if (row.isFirst) {
                leaveStation();
                station = &row;
                continue;
            }
            if (!station)
                continue;
            // Comes before the test for an angle, so that a target with nothing but a length still
            // contributes it. This also holds for the first target and its repetitions.
            if (!TakeLength<DIRECTIONDATA_STC>(i, &DIRECTIONDATA_STC::length, &DIRECTIONDATA_STC::lengthError,
                                               station->number, row.number))
                return false;
            if (!IsSet(row.angle))
                continue;
            if (!CompleteError<DIRECTIONDATA_STC>(i, &DIRECTIONDATA_STC::angleError, NoDirectionError, UsualAngleError,
                                                  acceptsDirections_, {station->number, row.number}))
                return false;
            // The first target with a direction becomes the reference. `zero` is the mean of its
            // readings in the whole round, so the later ones have to be looked up now, before the
            // first angle is formed.
            if (!reference) {
                reference = &row;
                if (!TakeReference(rows, i, station->number, zero))
                    return false;
                continue;
            }
            // Already part of `zero`. As an angle it would have the same point left and right, and
            // Take would refuse it.
            if (row.number == reference->number)
                continue;
            hasAngle = true;
            const bool areErrorsGiven = IsSet(row.angleError) && IsSet(reference->angleError);
            // Both directions contribute to the error of the angle: 0.0003 and 0.0004 give 0.0005.
            // If one is unknown, so is the result.
            const double error = areErrorsGiven ? std::hypot(row.angleError, reference->angleError) : NotSet;
            if (!TakeAngle({NetworkTable::Directions, i}, {reference->number, station->number, row.number},
                           row.angle - zero, error))
                return false;
        }
        leaveStation();
        return true;
    }

    // The first target is often sighted once more at the end of a round.
    bool TakeReference(const std::vector<DIRECTIONDATA_STC>& rows, std::size_t first, const std::string& station,
                       double& direction)
    {
        std::vector<Observed> readings;
        // The round ends at the next station row. Later readings may still lack their mean error
        // here, as TakeDirections completes it only when it reaches them; MayDiffer then reckons
        // with the usual one.
        for (std::size_t i = first; i < rows.size() && !rows[i].isFirst; ++i) {
            if (rows[i].number != rows[first].number || !IsSet(rows[i].angle))
                continue;
            Observed reading{.value = InCircle(rows[i].angle) * ccPerGrad, .row = {NetworkTable::Directions, i}};
            if (!FindPoint(rows[i].number, reading.row, reading.points[0]) ||
                !FindPoint(station, reading.row, reading.points[1]))
                return false;
            // Closes the angle on the first target, so that the report can name three points. With
            // equal ends it never counts as turned, and its value is used as it is.
            reading.points[2] = reading.points[0];
            reading.error = IsSet(rows[i].angleError) ? rows[i].angleError * ccPerGrad : 0;
            readings.push_back(reading);
        }
        // A contradiction among the readings is noted in `fault_` but does not return false: the
        // remaining tables are still read, and Run reports it after merging. A single reading
        // comes back unchanged.
        direction = MeanOf(closures, readings).value / ccPerGrad;
        return true;
    }

    bool TakeTraverses()
    {
        if (!model_.Has(NetworkTable::Traverses))
            return true;
        const std::vector<SEQUENCEDATA_STC>& rows = model_.Rows<SEQUENCEDATA_STC>();
        // The first row of a traverse has no point before it, so neither its angle nor its length
        // can be used. The next loop passes over these rows.
        for (std::size_t i = 0; i < rows.size(); ++i)
            if (i == 0 || rows[i].isFirst) {
                TellIdle(NetworkTable::Traverses, i, rows[i].angle, "kąt w pierwszym wierszu ciągu"_pl);
                TellIdle(NetworkTable::Traverses, i, rows[i].length, "bok w pierwszym wierszu ciągu"_pl);
            }
        for (std::size_t i = 1; i < rows.size(); ++i) {
            const SEQUENCEDATA_STC& row = rows[i];
            const SEQUENCEDATA_STC& previous = rows[i - 1];
            if (row.isFirst)
                continue;
            // The end of the table counts as the end of a traverse. This also guards the access to
            // the following row further down.
            const bool isLast = i + 1 == rows.size() || rows[i + 1].isFirst;
            if (isLast)
                TellIdle(NetworkTable::Traverses, i, row.angle, "kąt w ostatnim wierszu ciągu"_pl);
            // The length belongs to the side from the previous row to this one, the angle to this
            // row's point, between the previous and the next one.
            if (!TakeLength<SEQUENCEDATA_STC>(i, &SEQUENCEDATA_STC::length, &SEQUENCEDATA_STC::lengthError,
                                              previous.number, row.number))
                return false;
            if (isLast || !IsSet(row.angle))
                continue;
            const std::string& next = rows[i + 1].number;
            if (!CompleteError<SEQUENCEDATA_STC>(i, &SEQUENCEDATA_STC::angleError, NoAngleError, UsualAngleError,
                                                 acceptsAngles_, {previous.number, row.number, next}) ||
                !TakeAngle({NetworkTable::Traverses, i}, {previous.number, row.number, next}, row.angle,
                           row.angleError))
                return false;
        }
        return true;
    }

    // A row can give up to three observations: the side from left to centre, the one from centre
    // to right, and the angle. The question about a missing angle error shares its flag with
    // traverses, so one yes covers both tables.
    bool TakeAngles()
    {
        const std::vector<ANGLEDATA_STC>& rows = model_.Rows<ANGLEDATA_STC>();
        for (std::size_t i = 0; i < rows.size(); ++i) {
            const ANGLEDATA_STC& row = rows[i];
            if (!TakeLength<ANGLEDATA_STC>(i, &ANGLEDATA_STC::lengthLC, &ANGLEDATA_STC::lengthLCError, row.left,
                                           row.centre) ||
                !TakeLength<ANGLEDATA_STC>(i, &ANGLEDATA_STC::lengthCP, &ANGLEDATA_STC::lengthCPError, row.centre,
                                           row.right))
                return false;
            if (!IsSet(row.angle))
                continue;
            if (!CompleteError<ANGLEDATA_STC>(i, &ANGLEDATA_STC::angleError, NoAngleError, UsualAngleError,
                                              acceptsAngles_, {row.left, row.centre, row.right}) ||
                !TakeAngle({NetworkTable::Angles, i}, {row.left, row.centre, row.right}, row.angle, row.angleError))
                return false;
        }
        return true;
    }

    void Merge(const ObservedKind& kind, std::vector<Observed>& list)
    {
        const auto keyOf = [&](const Observed& one) { return kind.KeyOf(one); };
        // Brings equal keys together. The sort has to be stable: MeanOf keeps the first of a
        // group, which is thus the one that was read first.
        std::ranges::stable_sort(list, {}, keyOf);
        std::vector<Observed> merged;
        for (auto first = list.begin(); first != list.end();) {
            const auto end = std::ranges::upper_bound(first, list.end(), keyOf(*first), {}, keyOf);
            merged.push_back(MeanOf(kind, {first, end}));
            first = end;
        }
        list = std::move(merged);
    }

    // What was given repeatedly counts once, with the larger mean error. Only readings are never quite the same: of
    // those the mean counts. Of values that contradict each other nobody but the user knows the right one.
    Observed MeanOf(const ObservedKind& kind, std::span<const Observed> same)
    {
        // One row from another table is enough to make the whole group subject to the strict test:
        // a length among the directions and the same one among the edges must agree to half a
        // millimetre.
        const bool areReadings =
            std::ranges::all_of(same, [](const Observed& one) { return one.row.table == NetworkTable::Directions; });
        Observed mean = same.front();
        double sum = 0, least = 0, greatest = 0;
        for (const Observed& one : same.subspan(1)) {
            if (areReadings ? !kind.MayDiffer(same.front(), one) : !kind.IsEqual(same.front(), one)) {
                TellDifference(kind, same.front(), one);
                haveReadingsContradicted_ |= areReadings;
            }
            // Differences from the first value are averaged, not the values, because of the jump
            // at zero: 399.9990 g and 0.0010 g differ by 20 cc, half of that is added to the
            // first, and the mean is 0. The first one counts with a difference of 0, hence the
            // division by the full size.
            const double difference = kind.Difference(one, same.front());
            sum += difference;
            least = std::min(least, difference);
            greatest = std::max(greatest, difference);
            mean.error = std::max(mean.error, one.error);
        }
        if (!areReadings)
            return mean;
        if (sum != 0)
            kind.Move(mean, sum / static_cast<double>(same.size()));
        TellMean(kind, mean, greatest - least);
        return mean;
    }

    // `difference` is the span between the least and the greatest reading. It has no sign, so the
    // points can be named as the first reading has them.
    void TellMean(const ObservedKind& kind, const Observed& mean, double difference)
    {
        constexpr double least = 0.00005; // that four decimals show
        const double shown = kind.circle == 0 ? difference : difference / ccPerGrad;
        if (shown < least)
            return;
        const auto name = [&](std::size_t i) -> std::string_view { return result_.points[mean.points[i]].name; };
        averaged_.push_back(kind.pointCount == 2 ? Format(kind.averaged, name(0), name(1), shown)
                                                 : Format(kind.averaged, name(0), name(1), name(2), shown));
    }

    // With all digits, of which the lists show few, and for the points in the order in which the message names them.
    static std::string Written(const ObservedKind& kind, const Observed& one)
    {
        constexpr int digits = 12; // more than anybody types, and less than computing leaves exact
        return FormatGeneral(kind.ValueOf(one) / (kind.circle == 0 ? 1 : ccPerGrad), digits);
    }

    // All at once: the user goes through them with the field book in his hand.
    void TellDifference(const ObservedKind& kind, const Observed& first, const Observed& second)
    {
        constexpr std::size_t mostTold = 10;
        if (!fault_)
            fault_.emplace();
        std::string& message = fault_->message;
        // Two rows are added per contradiction, even when its text is left out. The count
        // therefore goes on beyond the limit, and the dots appear just once, at the eleventh.
        const std::size_t told = fault_->rows.size() / 2;
        if (told == mostTold)
            message += "\n\n...";
        if (told < mostTold) {
            const auto name = [&](std::size_t i) -> std::string_view {
                // Names follow the key, as do the values from Written. Two rows that observed in
                // opposite directions can thus be compared directly.
                return result_.points[kind.KeyOf(first)[i]].name;
            };
            message += told > 0 ? "\n\n" : "";
            message += kind.pointCount == 2 ? Format(CoreText(kind.difference), name(0), name(1))
                                            : Format(CoreText(kind.difference), name(0), name(1), name(2));
            for (const Observed& one : {first, second})
                message += Format("\n%s, wiersz %i: %s", NameOf(one.row.table), one.row.row + 1, Written(kind, one));
        }
        fault_->rows.insert(fault_->rows.end(), {first.row, second.row});
    }

    // Onto the ellipsoid. The adjustment itself brings lengths onto the map plane, at the places that it knows best.
    double Reduced(const Observed& one) const
    {
        constexpr double earthRadius = 6378160;
        double length = one.value;
        if (length < 0)
            return length; // a guess
        if (!isAdjustment_)
            length += reduction_.ucs.LenCorrection(PlaceBetween(one.points[0], one.points[1]), length);
        // At a height of 300 m, 1000 m become shorter by 1000 * 300 / 6378160, about 0.047 m.
        return length - length * reduction_.terrainHeight / earthRadius;
    }

    // Near the fixed points, as long as nothing better is known.
    CQvPoint2 PlaceBetween(std::size_t a, std::size_t b) const
    {
        const CQvPoint2& first = result_.points[a].position;
        const CQvPoint2& second = result_.points[b].position;
        // A null position means that the point has no approximate place yet. With one known end
        // that end is used, with two the middle between them.
        if (first.IsNull() && second.IsNull())
            return middle_;
        return first.IsNull() ? second : second.IsNull() ? first : Middle(first, second);
    }

    NetworkModel& model_;
    bool isAdjustment_;
    const NetworkReduction& reduction_;
    const std::function<bool(const std::string&)>& accept_;
    QvNetwork result_;
    CQvPoint2 middle_{0, 0}; // of the fixed points
    // Filled by the Take methods with one entry per given value; after Merge there is one per set
    // of points.
    std::vector<Observed> lengths_;
    std::vector<Observed> azimuths_;
    std::vector<Observed> angles_;
    std::optional<NetworkFault> fault_;
    bool haveReadingsContradicted_ = false; // less so with larger mean errors
    std::vector<IdleValue> idle_;
    std::vector<std::string> averaged_;
    // Separate answers, as consent to a usual length error says nothing about angles. They last
    // for one run.
    bool acceptsLengths_ = false;
    bool acceptsAzimuths_ = false;
    bool acceptsAngles_ = false;
    bool acceptsDirections_ = false;
};

} // namespace

// Names the lists in messages to the user. There is no default case, so that compilers can warn
// when a new table is not handled; the empty text is for values outside the enumeration.
const char* NameOf(NetworkTable table)
{
    switch (table) {
    case NetworkTable::FixedPoints:
        return "Punkty stałe"_pl;
    case NetworkTable::Directions:
        return "Kierunki";
    case NetworkTable::Traverses:
        return "Ciągi"_pl;
    case NetworkTable::Angles:
        return "Kąty/Boki"_pl;
    case NetworkTable::Edges:
        return "Azymuty/Boki";
    case NetworkTable::ComputedPoints:
        return "Współrzędne obliczone"_pl;
    }
    return "";
}

// The model is not const because accepted mean errors are written into it. They stay there even if
// the preparation fails later on.
PreparedNetwork PrepareObservations(NetworkModel& model, NetworkPurpose purpose, const NetworkReduction& reduction,
                                    const std::function<bool(const std::string&)>& accept)
{
    return Preparation(model, purpose, reduction, accept).Run();
}

} // namespace qv
