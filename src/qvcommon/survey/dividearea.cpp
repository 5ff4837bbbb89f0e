/*
 * Looks for the straight line that cuts the requested area off around a given point. The allowed
 * lines form a family with a single number as parameter, so the search is for a zero of the part's
 * area minus the requested one. A walk from the new point comes first, then a scan of the whole
 * range with bisection. The work is done in coordinates relative to the first vertex, and the two
 * parts are moved back at the end. An empty division means that there is no solution; only
 * separate pieces give an error.
 */
#include "qvcommon/survey/dividearea.h"

#include "qvcommon/geometry/angles.h"
#include "qvcommon/geometry/inpoly.h"
#include "qvcommon/geometry/localframe.h"
#include "qvcommon/survey/areacutter.h"
#include "qvcommon/text/texttable.h"

#include <algorithm>
#include <cmath>

namespace {

using qv::AreaCutter;
using qv::CuttingLine;

constexpr int textSeparatePieces = 3159;
// Square metres. A search hit may be off by this much, and GMDivideArea turns down requests within
// it of nothing or of the whole area. Find relies on both using the same value.
constexpr double sameArea = 0.001;

// All lines that the guide allows, told apart by one number: metres of the shift, or the azimuth.
class LineFamily
{
public:
    LineFamily(const QvDivisionGuide& guide, const CQvPoint2& inNewPart, const QvPoints3& outline)
        : isShifted_(guide.end.has_value()), base_(isShifted_ ? inNewPart : guide.start)
    {
        if (isShifted_)
            BeginShifts(GMVectAngle(guide.start, *guide.end), outline);
        else
            BeginTurns(inNewPart, outline);
    }

    bool IsShifted() const { return isShifted_; }
    double First() const { return first_; }
    double Step() const { return step_; }
    // Every line is found between these two.
    double Lowest() const { return lowest_; }
    double Highest() const { return highest_; }

    CuttingLine At(double position) const
    {
        if (!isShifted_)
            return {base_, {std::cos(position), std::sin(position)}};
        // Moves the base sideways, so that a point whose Side against At(0) is 3 lies on the line
        // At(3). That is why the sides of the vertices can serve as limits of the shift.
        return {{base_.x - position * direction_.y, base_.y + position * direction_.x}, direction_};
    }

private:
    void BeginShifts(double azimuth, const QvPoints3& outline)
    {
        // Has to be set before At(0), which reads it. The limits start from 0, the line through
        // the new point, and the step is a quarter of the longer way to the outline: limits of -2
        // and 8 give 2.
        direction_ = {std::cos(azimuth), std::sin(azimuth)};
        const CuttingLine line = At(0);
        for (const CQvPoint3& vertex : outline) {
            lowest_ = std::min(lowest_, line.Side(vertex));
            highest_ = std::max(highest_, line.Side(vertex));
        }
        step_ = std::max(-lowest_, highest_) / 4;
    }

    void BeginTurns(const CQvPoint2& inNewPart, const QvPoints3& outline)
    {
        constexpr double usualStep = 0.25;
        const auto isElsewhere = [&](const CQvPoint2& point) { return point != base_; };
        const auto vertex = std::ranges::find_if(outline, isElsewhere);
        // A new point on the pivot gives no direction, so the first vertex away from the pivot
        // does. There is one, because GMDivideArea lets only outlines with an area get here.
        const double azimuth = GMVectAngle(base_, isElsewhere(inNewPart) ? inNewPart : CQvPoint2(*vertex));
        // Opposite azimuths give the same line, so half a turn holds the whole family.
        first_ = azimuth > qv::Pi ? azimuth - qv::Pi : azimuth;
        const auto [low, high] =
            std::ranges::minmax(outline, {}, [&](const CQvPoint3& corner) { return GMVectAngle(corner, inNewPart); });
        step_ = (GMVectAngle(high, inNewPart) - GMVectAngle(low, inNewPart)) / 2;
        if (step_ == 0)
            step_ = usualStep;
        highest_ = qv::Pi;
    }

    // Has to stay declared before base_, whose initializer reads it.
    bool isShifted_;
    CQvPoint2 base_;
    CQvPoint2 direction_;
    double first_ = 0;
    double step_ = 0;
    double lowest_ = 0;
    double highest_ = 0;
};

class DivisionSearch
{
public:
    DivisionSearch(const AreaCutter& cutter, const LineFamily& lines, double area, const CQvPoint2& inNewPart)
        : cutter_(cutter), lines_(lines), area_(area), inNewPart_(inNewPart)
    {
    }

    struct Found
    {
        CuttingLine line;
        AreaCutter::Part part;
    };
    std::optional<Found> Find() const
    {
        std::optional<double> position = ByWalking();
        if (!position)
            position = ByBisection();
        if (!position)
            return {};
        const CuttingLine line = lines_.At(*position);
        // There is a part at a found position: without one, Excess gives the whole area less the
        // requested one, which GMDivideArea has made sure is more than sameArea.
        return Found{line, *BestPart(line)};
    }

private:
    std::optional<AreaCutter::Part> BestPart(const CuttingLine& line) const
    {
        const std::vector<AreaCutter::Part> parts = cutter_.PartsWith(inNewPart_, line);
        const auto best = std::ranges::min_element(
            parts, {}, [&](const AreaCutter::Part& part) { return std::abs(part.area - area_); });
        return best == parts.end() ? std::nullopt : std::optional(*best);
    }

    // How much the best part at that position is too large. Beside the area there is only the whole of it.
    double Excess(double position) const
    {
        const std::optional<AreaCutter::Part> part = BestPart(lines_.At(position));
        return (part ? part->area : cutter_.Area()) - area_;
    }

    // Steps on while the area gets nearer and turns back with half the step when it does not. Of several solutions
    // this takes the one that is reached first from the new point.
    std::optional<double> ByWalking() const
    {
        constexpr int mostPositions = 2001;
        constexpr int mostStalls = 3;
        double position = lines_.First();
        double step = lines_.Step();
        double stalledAt = position;
        int stalls = 0;
        // Counts as the difference before the first position, as if nothing were cut off yet.
        double before = cutter_.Area() - area_;
        for (int i = 0; i < mostPositions; ++i) {
            const double difference = std::abs(Excess(position));
            if (difference <= sameArea)
                return position;
            // Take 10 x 10 m, the new point 2 m from one side, lines parallel to it and 50 square
            // metres wanted. Shifts of 0, 2, 4 and 6 are off by 30, 10, 10 and 30; the last turns
            // the step from 2 into -1, and 5, 4 and 3 lead to the solution.
            if (difference >= before + sameArea) {
                step /= -2;
                stalls = 0;
            } else if (difference > before - sameArea && lines_.IsShifted()) {
                if (stalls == 0)
                    stalledAt = position;
                // A shifted line that has left the area would go on without end at a constant
                // difference. The third stall therefore takes the walk back to the first one and
                // on in the other direction. A turning line comes round again by itself.
                if (++stalls == mostStalls) {
                    position = stalledAt;
                    step = -step;
                    stalls = 0;
                }
            }
            before = difference;
            position += step;
        }
        return {};
    }

    // The walk can miss a solution between two steps.
    std::optional<double> ByBisection() const
    {
        constexpr int intervals = 720;
        const double width = (lines_.Highest() - lines_.Lowest()) / intervals;
        double low = Excess(lines_.Lowest());
        for (int i = 0; i < intervals; ++i) {
            const double from = lines_.Lowest() + i * width;
            const double high = Excess(from + width);
            // Only a change of sign can enclose a solution that is crossed. When Between finds
            // just a jump there, the scan goes on with the next interval.
            if ((low < 0) != (high < 0))
                if (const std::optional<double> position = Between(from, from + width, low < 0))
                    return position;
            low = high;
        }
        return {};
    }

    // Nothing where the area only jumps over the requested one.
    std::optional<double> Between(double from, double to, bool isLowAtFrom) const
    {
        constexpr int halvings = 60;
        // The end with the sign of `from` moves up to the middle, or else the other end does, so
        // the change of sign stays between them. At a jump from -3 to 5 no middle comes within
        // sameArea and the halvings run out.
        for (int i = 0; i < halvings; ++i) {
            const double middle = (from + to) / 2;
            const double excess = Excess(middle);
            if (std::abs(excess) <= sameArea)
                return middle;
            ((excess < 0) == isLowAtFrom ? from : to) = middle;
        }
        return {};
    }

    const AreaCutter& cutter_;
    const LineFamily& lines_;
    double area_;
    CQvPoint2 inNewPart_;
};

} // namespace

qv::Result<QvAreaDivision> GMDivideArea(std::span<const CQvPoint3> outline, const QvDivisionGuide& guide, double area,
                                        const CQvPoint2& inNewPart, std::span<const CQvPoint2> kept)
{
    if (outline.empty())
        return QvAreaDivision();
    // Products of large map coordinates would lose the digits that a thousandth of a square metre
    // needs.
    const CQvPoint2 origin = outline.front();
    QvPoints3 local(outline.begin(), outline.end());
    GMNormalizePoly(local, origin);
    QvPoints2 localKept(kept.begin(), kept.end());
    GMNormalizePoly(localKept, origin);
    const AreaCutter cutter(local, std::move(localKept));
    if (cutter.CountOuterContours() > 1)
        return CQvError(qv::CommonText(textSeparatePieces)).SetErrFileAndLine();

    const CQvPoint2 inside = qv::Difference(origin, inNewPart);
    QvDivisionGuide localGuide{qv::Difference(origin, guide.start), {}};
    if (guide.end)
        localGuide.end = qv::Difference(origin, *guide.end);
    // The count has to be tested first, since OuterContour takes the front of the list of
    // contours. A guide without an end never equals its start here; one with both at the same
    // place has no direction.
    if (cutter.CountOuterContours() == 0 || area <= sameArea || area >= cutter.Area() - sameArea ||
        localGuide.start == localGuide.end || GMInPoly(cutter.OuterContour(), inside) == GMPosition::Outside)
        return QvAreaDivision();

    const LineFamily lines(localGuide, inside, cutter.OuterContour());
    const auto found = DivisionSearch(cutter, lines, area, inside).Find();
    if (!found)
        return QvAreaDivision();
    auto [right, left] = cutter.Cut(found->line, found->part.chordAt);
    QvAreaDivision division{std::move(right), std::move(left)};
    // Cut gives the right part first, whichever side the new point is on.
    if (!found->part.isRight)
        std::swap(division.newPart, division.rest);
    const CQvPoint2 back{-origin.x, -origin.y};
    GMNormalizePoly(division.newPart, back);
    GMNormalizePoly(division.rest, back);
    return division;
}
