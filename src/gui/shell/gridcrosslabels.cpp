/*
 * Writes the coordinates beside a grid cross that the user points at, or removes them if they are
 * there. The picked line leads FindCross to the ticks around it; JoinArms reduces them to whole
 * arms, and only two arms that meet make a cross. Texts found around that cross then decide
 * between adding and removing, so the drawing itself is the only memory of the state. Lines and
 * labels are both sought on the sheet frame layer alone.
 */
#include "gui/shell/gridcrosslabels.h"

#include "core/register/alignments.h"
#include "gui/map/drawingpick.h"
#include "gui/map/selection.h"
#include "gui/shell/documentdrawing.h"
#include "gui/shell/workplace.h"
#include "qvcommon/base/qvscale.h"
#include "qvcommon/geometry/angles.h"
#include "qvcommon/geometry/intersection.h"
#include "qvcommon/geometry/vectors.h"
#include "qvcommon/text/format.h"

#include <cmath>
#include <optional>

using namespace Qt::StringLiterals;

namespace {

constexpr double labelHeight = 1.8; // millimetres of paper
// 0.23 of 1.8 mm is about 0.4 mm on paper.
constexpr double gapToLine = 0.23;  // in heights of the label

struct Tick
{
    CQvPoint2 from, to;
};

struct GridCross
{
    CQvPoint2 centre;
    double reach; // of its arms
};

CQvRect SquareAround(const CQvPoint2& centre, double reach)
{
    return {centre.x - reach, centre.y - reach, centre.x + reach, centre.y + reach};
}

std::vector<PRIMHANDLE> FindInFrame(const CTesseraDoc& document, const qv::TextMeasure& measure, const CQvRect& window,
                                    PRIMHANDLE::Kind kind)
{
    std::vector<PRIMHANDLE> found =
        qv::GetPrimsInRect(document.Database().Drawing(), window, measure, qv::SheetFrameLayer);
    std::erase_if(found, [kind](PRIMHANDLE element) { return element.GetKind() != kind; });
    return found;
}

// The direction in which a tick was drawn does not matter.
bool IsSame(const Tick& a, const Tick& b)
{
    return (a.from == b.from && a.to == b.to) || (a.from == b.to && a.to == b.from);
}

// Two halves of one arm, each from the frame of another sheet.
std::optional<Tick> Join(const Tick& a, const Tick& b)
{
    // The halves must share a joint exactly and lie along one axis. (0,0)-(0,5) and (0,5)-(0,10)
    // give (0,0)-(0,10); (0,0)-(0,5) and (0,5)-(5,5) form a corner, whose ends differ in both x
    // and y, and stay apart.
    const auto join = [](const CQvPoint2& end, const CQvPoint2& joint, const CQvPoint2& otherJoint,
                         const CQvPoint2& otherEnd) {
        const bool isStraight = end.x == otherEnd.x || end.y == otherEnd.y;
        return joint == otherJoint && isStraight ? std::optional(Tick{end, otherEnd}) : std::nullopt;
    };
    // Turning each of the two round tries all four pairs of ends.
    for (const Tick& other : {b, Tick{b.to, b.from}})
        for (const auto& joined : {join(a.from, a.to, other.from, other.to), join(a.to, a.from, other.from, other.to)})
            if (joined)
                return joined;
    return std::nullopt;
}

// Neighbouring sheets draw the ticks along their common edge twice, and of those across it each its own half.
void JoinArms(std::vector<Tick>& ticks)
{
    // Doubles must go first: Join would fold two equal ticks into one of no length. Two sheets
    // give four lines at a cross on their common edge: the tick along it twice and two halves
    // across. This pass leaves three, the next one two. Running j from the back lets erase shift
    // only ticks already compared.
    for (std::size_t i = 0; i < ticks.size(); ++i)
        for (std::size_t j = ticks.size() - 1; j > i; --j)
            if (IsSame(ticks[i], ticks[j]))
                ticks.erase(ticks.begin() + std::ptrdiff_t(j));
    for (std::size_t i = 0; i < ticks.size(); ++i)
        for (std::size_t j = ticks.size() - 1; j > i; --j)
            if (const auto joined = Join(ticks[i], ticks[j])) {
                // The longer arm takes the place of the first half, and the rest of the loop
                // compares with it.
                ticks[i] = *joined;
                ticks.erase(ticks.begin() + std::ptrdiff_t(j));
            }
}

std::optional<GridCross> FindCross(const CTesseraDoc& document, const qv::TextMeasure& measure,
                                   const CPrimPolyline& picked)
{
    if (picked.points.size() != 2)
        return std::nullopt;
    const CQvPoint2 middle = qv::Middle(picked.points[0], picked.points[1]);
    // The square reaches a full line length each way from the middle. If the picked line is only
    // half an arm, 5 long, its middle lies 2.5 from the centre, which is thus still inside.
    const CQvRect around = SquareAround(middle, GMVectLen(picked.points[0], picked.points[1]));
    std::vector<Tick> ticks;
    for (const PRIMHANDLE line : FindInFrame(document, measure, around, PRIMHANDLE::Kind::Polyline)) {
        const QvPoints3& points = std::get<CPrimPolyline>(*document.Database().Drawing().Find(line)).points;
        if (points.size() != 2)
            return std::nullopt; // the outline of a sheet
        ticks.push_back({points[0], points[1]});
    }
    JoinArms(ticks);
    // One line, or a third one nearby that could not be joined, makes no cross.
    if (ticks.size() != 2)
        return std::nullopt;
    const auto [meeting, centre] =
        GMInters(ticks[0].from, ticks[0].to, ticks[1].from, ticks[1].to, GMLineMode::Segments);
    // EndPoint takes in a tick that ends on the other, as where only one sheet has drawn its half.
    if (meeting != GMMeeting::Crossing && meeting != GMMeeting::EndPoint)
        return std::nullopt;
    // The whole length of an arm, not half of it, so that the search for labels reaches well past
    // the cross.
    return GridCross{centre, GMVectLen(ticks[0].from, ticks[0].to)};
}

// East stands along the northern arm, north along the eastern one.
void AddLabels(CTesseraDoc& document, const CQvPoint2& cross, qv::Colour colour)
{
    const auto scale = static_cast<CQvBaseScale::QvScales>(document.Database().GetJob().mapScale);
    CPrimText label{{colour}};
    // Millimetres of paper become metres of ground: at 1:500 the height is 1.8 * 500 / 1000 = 0.9,
    // and the gap 0.207.
    label.height = labelHeight * CQvScale::GetScaleDenom(scale) / 1000;
    label.verticalAlignment = qv::alignments::Top;
    const double gap = gapToLine * label.height;
    // Both labels share colour, height and vertical alignment; the rest is set anew for each.
    // Coordinates are rounded to whole metres.
    const auto add = [&](double coordinate, const CQvPoint2& position, double angle, int alignment) {
        label.text = qv::Format("%i", std::llround(coordinate));
        label.position = position;
        label.angle = angle;
        label.horizontalAlignment = alignment;
        qv::AddToDrawing(document, qv::SheetFrameLayer, label);
    };
    // x grows to the north and y to the east, so the first label is anchored just north-west of
    // the centre and the second just south-east.
    add(cross.y, {cross.x + gap, cross.y - gap}, qv::Pi, qv::alignments::Right);
    add(cross.x, {cross.x - gap, cross.y + gap}, qv::Pi / 2, qv::alignments::Left);
}

} // namespace

// Does nothing when the picked line belongs to no cross, such as the outline of a sheet.
void qv::ToggleGridCrossLabels(CTesseraDoc& document, const TextMeasure& measure, const CPrimPolyline& picked)
{
    const std::optional<GridCross> cross = FindCross(document, measure, picked);
    if (!cross)
        return;
    const std::vector<PRIMHANDLE> labels =
        FindInFrame(document, measure, SquareAround(cross->centre, cross->reach), PRIMHANDLE::Kind::Text);
    if (labels.empty())
        AddLabels(document, cross->centre, picked.colour);
    else
        RemoveFromDrawing(document, labels);
}

void qv::RegisterGridCrossLabels(qv::Workplace& place)
{
    const auto pick = [&place](RunningToken running) {
        CTesseraDoc& document = place.Document();
        CTesseraView& view = place.View();
        const auto toggle = [&document, &view](const std::vector<PRIMHANDLE>& lines) {
            // A copy, because the drawing changes while the line is still referred to.
            const JobDrawing::Element line = *document.Database().Drawing().Find(lines.front());
            ToggleGridCrossLabels(document, *view.GetTextMeasure(), std::get<CPrimPolyline>(line));
        };
        // The token moves into the last function and is given up there; mutable is needed for
        // reset to change it.
        PickFromDrawing(view, document.Database().Drawing(), &place,
                        {u"Wskaż krzyż siatki"_s, PRIMHANDLE::Kind::Polyline, std::string(SheetFrameLayer), toggle,
                         [running = std::move(running)]() mutable { running.reset(); }});
    };
    place.Commands().SetHandler(Command::GridCrossLabels, {pick});
}
