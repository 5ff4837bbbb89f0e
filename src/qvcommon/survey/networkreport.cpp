/*
 * Writes the report of an adjustment as text. The head goes out before the first round, and the
 * tables after the last, so the lines of the rounds stand between them. Tables gathers its output
 * in one string: a table per kind of observation, the points with their errors, and the control
 * sums. Names and given mean errors come from the given network, computed values from the result,
 * and both are read by the same index.
 */
#include "qvcommon/survey/networkreport.h"

#include "qvcommon/geometry/angles.h"
#include "qvcommon/survey/networknumbering.h"
#include "qvcommon/text/format.h"

#include <algorithm>

namespace qv {

namespace {

// Numbers of texts for CommonText and QvFormatFromResource. 1541, skipped here, is the line of a
// round, which the adjustment writes itself.
enum Text
{
    Heading = 1535,
    Distances = 1536,
    Angles = 1537,
    Azimuths = 1538,
    Points = 1539,
    Control = 1540,
    FixedPoint = 1542,
    IterationHeading = 1543,
    PositionErrors = 1544,
    IterationLegend = 1545,
    DistancesLegend = 1546,
    AnglesLegend = 1547,
    AzimuthsLegend = 1548,
};

// 1,234,567 cc are 123.4567 grads.
constexpr double gradsPerCc = 1e-4;

class Tables
{
public:
    Tables(const QvNetwork& given, const QvNetworkAdjustment& result, int decimals)
        : given_(given), result_(result), decimals_(decimals)
    {
    }

    // May be called once for an object, as the gathered text is moved out at the end.
    std::string Write()
    {
        // Comes first because it explains the lines of the rounds, which the listener has already
        // received.
        text_ += CommonText(IterationLegend);
        Table(given_.distances, Distances, DistancesLegend, [&](std::size_t i) { return DistanceLine(i); });
        Table(given_.angles, Angles, AnglesLegend, [&](std::size_t i) { return AngleLine(i); });
        Table(given_.azimuths, Azimuths, AzimuthsLegend, [&](std::size_t i) { return AzimuthLine(i); });
        if (!given_.points.empty())
            PointTable();
        text_ += QvFormatFromResource(Control, result_.residualSquares, result_.unitError) + '\n';
        return std::move(text_);
    }

private:
    template <typename Observations, typename Line>
    void Table(const Observations& observations, Text heading, Text legend, Line line)
    {
        // A kind without observations leaves out its heading and legend too.
        if (observations.empty())
            return;
        text_ += CommonText(heading);
        for (std::size_t i = 0; i < observations.size(); ++i)
            text_ += line(i);
        text_ += CommonText(legend);
    }

    // Networks are exact to millimetres, whatever coordinates are shown with.
    int ErrorDecimals() const { return std::max(decimals_, 3); }

    const std::string& Name(std::size_t point) const { return given_.points[point].name; }

    std::string DistanceLine(std::size_t i) const
    {
        // The mean error is the one given, but the measured length is taken from the result, where
        // it is already reduced to the map plane.
        const QvDistanceObservation& given = given_.distances[i];
        const QvAdjustedObservation& result = result_.distances[i];
        const int d = decimals_;
        const int e = ErrorDecimals();
        // Each .* takes the number of decimals from the argument before its value: d for lengths,
        // e for errors and residuals. The two must alternate with the values exactly as in the
        // format.
        return Format("%7s %7s %8.*lf %8.*lf  %9.*lf %8.*lf  %11.*lf %8.*lf\n", Name(given.from), Name(given.to), d,
                      result.measured, e, given.meanError, e, result.residual, e, result.residualError, d,
                      result.adjusted, e, result.adjustedError);
    }

    std::string AngularValues(double meanError, const QvAdjustedObservation& result) const
    {
        // Measured and adjusted values are shown in grads with four decimals, which is one cc;
        // mean errors and residuals stay in cc.
        const auto grads = [](double cc) { return GMShownGrads(cc * gradsPerCc, 4); };
        return Format(" %9.4lf %9.2lf %9.2lf %9.2lf %9.4lf %9.2lf\n", grads(result.measured), meanError,
                      result.residual, result.residualError, grads(result.adjusted), result.adjustedError);
    }

    std::string AngleLine(std::size_t i) const
    {
        const QvAngleObservation& given = given_.angles[i];
        return Format("%7s %7s %7s", Name(given.left), Name(given.centre), Name(given.right)) +
               AngularValues(given.meanError, result_.angles[i]);
    }

    std::string AzimuthLine(std::size_t i) const
    {
        const QvAzimuthObservation& given = given_.azimuths[i];
        return Format("%7s %7s", Name(given.from), Name(given.to)) +
               AngularValues(given.meanError, result_.azimuths[i]);
    }

    void PointTable()
    {
        text_ += CommonText(Points);
        const QvAdjustedPoint* worst = nullptr;
        const std::string* worstName = nullptr;
        double sum = 0;
        // The numbering starts from the approximate positions in the given network. It changes the
        // order of the lines alone; i is still the index in the network.
        for (const std::size_t i : NumberPoints(given_)) {
            const QvAdjustedPoint& point = result_.points[i];
            text_ += PointLine(i);
            sum += point.positionError;
            // A strict comparison: of equal errors the first listed is named, and when none
            // exceeds 0 no point is chosen.
            if (point.positionError > (worst ? worst->positionError : 0)) {
                worst = &point;
                worstName = &Name(i);
            }
        }
        // The line is left out when the position errors are 0, as happens without redundancy. The
        // mean is over the points of the network, fixed ones included.
        if (worst)
            text_ += QvFormatFromResource(PositionErrors, sum / static_cast<double>(given_.points.size()),
                                          worst->positionError, *worstName);
    }

    std::string PointLine(std::size_t i) const
    {
        const QvAdjustedPoint& point = result_.points[i];
        const bool isFixed = given_.points[i].isFixed;
        const int d = decimals_, e = ErrorDecimals();
        // Fixed points get the same columns as new ones, followed by a remark; the line end is
        // part of either ending.
        return Format("%7s %12.*lf %12.*lf %9.*lf %9.*lf %9.*lf", Name(i), d, point.position.x, d, point.position.y, e,
                      point.xError, e, point.yError, e, point.positionError) +
               (isFixed ? Format("  %s\n", CommonText(FixedPoint)) : "\n");
    }

    // Network and result are referred to, not copied, and must outlive the object;
    // AdjustmentReportTables uses it within one expression.
    const QvNetwork& given_;
    const QvNetworkAdjustment& result_;
    int decimals_;
    std::string text_;
};

} // namespace

std::string AdjustmentReportHead(std::string_view title)
{
    return '\n' + NetworkReportHead(title) + '\n' + CommonText(Heading) + CommonText(IterationHeading);
}

std::string AdjustmentReportTables(const QvNetwork& given, const QvNetworkAdjustment& result, int decimals)
{
    return Tables(given, result, decimals).Write();
}

} // namespace qv
