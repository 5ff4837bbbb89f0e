/*
 * Moves a click to the place that the mode asks for, and finds the symbol or label under it. Snap
 * runs SnapTo with thin lines first and, if that gives nothing, with their widths. For crossings,
 * corners and places on lines, SnapTo gathers the pieces hit of objects and of the drawing,
 * relative to the click, lets one function pick a place from each set, chooses between the two
 * with PlaceMeant and shifts the result back to the map. Points and centres of arcs are searched
 * in map coordinates throughout.
 */
#include "gui/map/snapping.h"

#include "gui/map/hittest.h"
#include "gui/map/patientquery.h"
#include "gui/map/selection.h"
#include "qvcommon/geometry/arclines.h"
#include "qvcommon/geometry/arcs.h"
#include "qvcommon/geometry/intersection.h"
#include "qvcommon/geometry/lines.h"
#include "qvcommon/geometry/vectors.h"

#include <cmath>

namespace qv {

namespace {

constexpr CodeTypes shapes = CodeType::Point | CodeType::Line | CodeType::Area;

// What was hit of each object or drawn element. Places are relative to the click, where sums and products of
// coordinates lose nothing.
using Things = std::vector<HitParts>;

// Shifts in the plane only. Heights and flags stay, and CornerOf needs the flags to tell corners
// from points of a curve.
HitParts MovedBy(HitParts parts, const CQvPoint2& offset)
{
    for (QvPoints3& part : parts)
        for (CQvPoint3& point : part)
            point.x += offset.x, point.y += offset.y;
    return parts;
}

CQvPoint2 Negative(const CQvPoint2& point)
{
    return {-point.x, -point.y};
}

std::vector<OBJHANDLE> ObjectsAt(const ShownMap& map, CodeTypes types, const ViewClick& click)
{
    return SelectInRect(map.source, map.database, map.style, {.window = click.window, .codeTypes = types});
}

// Its lines, not its symbols and labels: they only tell what the object is.
HitParts PartsOfObject(const ShownMap& map, OBJHANDLE object, const HitTest& test)
{
    // A point has no line to snap to, so its position is tested in place of what is drawn for it.
    if (object.Kind() == ObjectKind::Point)
        return test.Test(map.database.GetObjectByHandle(object)->position).parts;
    const auto list = map.source.GetList(object);
    Hit hit;
    // An object without a list gives no parts, which adds nothing to the search.
    for (std::size_t i = 0; list && i < list->body.size(); ++i)
        if (std::holds_alternative<StrokeItem>(list->body[i]))
            hit.Add(test.Test(list->body[i]));
    return std::move(hit.parts);
}

Things PartsOfObjects(const ShownMap& map, CodeTypes types, const ViewClick& click)
{
    const HitTest test(click.window, *map.style.font, HitDetail::Parts, map.style.PenScale());
    Things things;
    for (const OBJHANDLE object : ObjectsAt(map, types, click))
        things.push_back(MovedBy(PartsOfObject(map, object, test), Negative(click.position)));
    return things;
}

Things PartsOfDrawing(const ShownMap& map, const ViewClick& click)
{
    const HitTest test(click.window, *map.style.font, HitDetail::Parts, map.style.PenScale());
    Things things;
    for (const auto& element : map.source.QueryDrawing(click.window))
        for (const DisplayItem& item : element->body)
            if (Hit hit = test.Test(item); hit.found)
                things.push_back(MovedBy(std::move(hit.parts), Negative(click.position)));
    return things;
}

// Keeps pieces of exactly two points, as CrossingIn reads both ends of each without a test. Single
// points drop out here.
HitParts Segments(Things things)
{
    HitParts segments;
    for (HitParts& parts : things)
        for (QvPoints3& part : parts)
            if (part.size() == 2)
                segments.push_back(std::move(part));
    return segments;
}

// Of several places the one nearest to the click.
class Nearest
{
public:
    // The default click fits places that are relative to it. For map coordinates the click has to
    // be given, as PointAt does.
    explicit Nearest(const CQvPoint2& click = {0, 0}) : click_(click) {}

    void Add(const CQvPoint2& place)
    {
        const double distance = GMVectLen(click_, place);
        // Of places equally near, the first one added stays. The starting distance must exceed any
        // real one, or the first place would not be taken.
        if (distance < distance_)
            distance_ = distance, place_ = place;
    }
    const std::optional<CQvPoint2>& Place() const { return place_; }

private:
    CQvPoint2 click_;
    double distance_ = NotSet;
    std::optional<CQvPoint2> place_;
};

std::optional<CQvPoint2> CrossingIn(Things things, const CQvRect& square)
{
    const HitParts segments = Segments(std::move(things));
    Nearest nearest;
    // Compares each pair once: four segments make six tests.
    for (auto one = segments.begin(); one != segments.end(); ++one)
        for (auto other = one + 1; other != segments.end(); ++other) {
            // Two segments that both meet the window may still cross outside it, so the crossing
            // itself is checked against the square. Other kinds of meeting than these two give no
            // place.
            const GMIntersection found = GMInters((*one)[0], (*one)[1], (*other)[0], (*other)[1], GMLineMode::Segments);
            if ((found.meeting == GMMeeting::Crossing || found.meeting == GMMeeting::EndPoint) &&
                square.Contains(found.point))
                nearest.Add(found.point);
        }
    return nearest.Place();
}

// A point goes before the lines that it lies on.
std::optional<CQvPoint2> PointOf(const Things& things)
{
    // A piece of a single point comes from a point, not from a line. Without such a piece the
    // result is empty, and SnapToNearest goes on to the lines.
    Nearest nearest;
    for (const HitParts& parts : things)
        for (const QvPoints3& part : parts)
            if (part.size() == 1)
                nearest.Add(part.front());
    return nearest.Place();
}

std::optional<CQvPoint2> PlaceOnLine(const Things& things)
{
    Nearest nearest;
    // The click is {0, 0} here, because the pieces are relative to it. Their first and last points
    // are read untested, so a piece must not be empty.
    for (const HitParts& parts : things)
        for (const QvPoints3& part : parts)
            nearest.Add(GMPointProjectionOnSegment(part.front(), part.back(), {0, 0}, false).point);
    return nearest.Place();
}

// Points that only stand for the curve of an arc are no corners.
std::optional<CQvPoint2> CornerOf(const Things& things)
{
    // Takes corners of the pieces wherever they lie, even outside the window; PlaceMeant weighs
    // that later.
    Nearest nearest;
    for (const HitParts& parts : things)
        for (const QvPoints3& part : parts)
            for (const CQvPoint3& point : part)
                if (!point.flags.Has(VertexFlag::OnArc))
                    nearest.Add(point);
    return nearest.Place();
}

std::optional<CQvPoint2> CentreOfArcIn(const DisplayList& list, const CQvRect& square)
{
    // One flagged end is enough, because the first and last chord of an arc join a point of the
    // curve to an end of the arc, which need not carry the flag.
    const auto isCurve = [&square](const QvPoints3& line) {
        for (std::size_t i = 1; i < line.size(); ++i)
            if ((line[i - 1].flags | line[i].flags).Has(VertexFlag::OnArc) &&
                GMVectCrossRect(line[i - 1], line[i], square))
                return true;
        return false;
    };
    for (const DisplayItem& item : list.body) {
        const auto* stroke = std::get_if<StrokeItem>(&item);
        // Stops two points before the end, since an arc takes three: its start, a point on it and
        // its end.
        for (std::size_t i = 0; stroke && i + 2 < stroke->points.size(); ++i) {
            const std::span<const CQvPoint3> arc = std::span(stroke->points).subspan(i, 3);
            // The arc is laid out as fine chords to see whether the curve itself passes through
            // the square. Its centre may lie far away from there.
            if (!arc[0].flags.Has(VertexFlag::ArcStart) || !isCurve(GMArcPoly2Poly(arc, MeasuringArcStep)))
                continue;
            // When the three points give no circle, the search goes on with the next arc.
            if (const auto circle = CircleThrough(arc[0], arc[1], arc[2]))
                return circle->centre;
        }
    }
    return {};
}

// The first arc that is hit decides, not the nearest centre. Objects are asked before the drawing,
// which counts only if they give nothing.
std::optional<CQvPoint2> ArcCentre(const ShownMap& map, const ViewClick& click)
{
    const CQvRect& square = click.window;
    for (const OBJHANDLE object : ObjectsAt(map, CodeType::Line | CodeType::Area, click))
        if (const auto list = map.source.GetList(object))
            if (const auto centre = CentreOfArcIn(*list, square))
                return centre;
    for (const auto& element : map.source.QueryDrawing(square))
        if (const auto centre = CentreOfArcIn(*element, square))
            return centre;
    return {};
}

// In the order in which they are drawn.
std::vector<SymbolOfObject> SymbolsAt(const ShownMap& map, const CQvRect& window,
                                      const std::vector<DrawnObject>& objects)
{
    const HitTest test(window, *map.style.font);
    std::vector<SymbolOfObject> found;
    // Tests the symbols of the presentation and not the items of the list, because callers need
    // the symbol's own record. Those without a symbol, not drawn or without a position are passed
    // over.
    for (const DrawnObject& drawn : objects)
        for (const OBJSYMBSTC& symbol : map.content.GetPresentation(drawn.key.object).symbols)
            if (symbol.symbol && symbol.drawn && !symbol.position.IsNull() &&
                test.Test(SymbolItem{symbol.symbol, symbol.position, symbol.angle, symbol.scaleX, symbol.scaleY}).found)
                found.push_back({drawn.key.object, symbol});
    return found;
}

// Where it stands; a click on its symbol is enough.
std::optional<CQvPoint2> PointAt(const ShownMap& map, const ViewClick& click)
{
    const std::vector<DrawnObject> objects = QueryWithPatience(map.source, click.window);
    const auto position = [&map](OBJHANDLE point) { return map.database.GetObjectByHandle(point)->position; };
    // Works in map coordinates, so distances are measured from the click's own position.
    Nearest nearest(click.position);
    // A symbol may stand apart from its point, so for a point object its position counts and not
    // that of the symbol. Lines and areas have no such position, and the symbol's place is taken.
    for (const auto& [object, symbol] : SymbolsAt(map, click.window, objects))
        nearest.Add(object.Kind() == ObjectKind::Point ? CQvPoint2(position(object)) : symbol.position);
    // Adds points whose position lies in the window even if no symbol was hit. One that was added
    // above changes nothing, since an equal distance is not nearer.
    for (const DrawnObject& drawn : objects)
        if (drawn.key.kind == DrawKind::Point && click.window.Contains(position(drawn.key.object)))
            nearest.Add(position(drawn.key.object));
    return nearest.Place();
}

// Where an object gives a place under the click, the drawing doesn't count: so borders stay joined. The corners of a
// side that passes there may lie far away, though; then the nearer place is meant. Both are relative to the click.
std::optional<CQvPoint2> PlaceMeant(const std::optional<CQvPoint2>& onObject, const std::optional<CQvPoint2>& onDrawing,
                                    const CQvRect& square)
{
    // With one place missing the other is taken; with both missing the result is empty.
    if (!onObject || !onDrawing)
        return onObject ? onObject : onDrawing;
    // Half the window's width serves both directions, so the window has to be a square around the
    // click. With a width of 4, a corner of an object at (1.5, 0) beats one of the drawing at
    // (0.5, 0); at (30, 0) it would lose to it.
    const double reach = (square.maxX - square.minX) / 2;
    const bool isUnderClick = std::abs(onObject->x) <= reach && std::abs(onObject->y) <= reach;
    return isUnderClick || GMVectLen({0, 0}, *onObject) <= GMVectLen({0, 0}, *onDrawing) ? onObject : onDrawing;
}

std::optional<CQvPoint2> SnapTo(const ShownMap& map, ViewMode mode, const ViewClick& click)
{
    // Back from places relative to the click to the map; nothing stays nothing.
    const auto onMap = [&click](std::optional<CQvPoint2> found) {
        if (found)
            found = CQvPoint2{found->x + click.position.x, found->y + click.position.y};
        return found;
    };
    // Runs `place` twice, on the objects and on the drawing, so that PlaceMeant can compare the
    // results.
    const auto find = [&](CodeTypes types, auto place) {
        return onMap(
            PlaceMeant(place(PartsOfObjects(map, types, click)), place(PartsOfDrawing(map, click)), click.window));
    };
    switch (mode) {
    case ViewMode::SnapToPoint:
        return PointAt(map, click);
    case ViewMode::SnapToIntersection:
        // The window is moved to the click as well, since the crossings are compared with it in
        // relative coordinates.
        return find(shapes, [&click](Things things) {
            const CQvRect& window = click.window;
            const CQvPoint2& centre = click.position;
            return CrossingIn(std::move(things), {window.minX - centre.x, window.minY - centre.y,
                                                  window.maxX - centre.x, window.maxY - centre.y});
        });
    case ViewMode::SnapToNearest:
        // Points of objects win even over a nearer line; the drawing has no say in this first
        // step.
        if (const auto point = PointOf(PartsOfObjects(map, CodeType::Point, click)))
            return onMap(point);
        return find(shapes | CodeType::Info | CodeType::Text, PlaceOnLine);
    case ViewMode::SnapToVertex:
        return find(shapes, CornerOf);
    case ViewMode::SnapToCentre:
        return ArcCentre(map, click);
    // Other modes don't snap: the click is returned unchanged, so a result is certain.
    default:
        return click.position;
    }
}

} // namespace

std::optional<SymbolOfObject> FindSymbolAt(const ShownMap& map, const CQvRect& window)
{
    std::vector<SymbolOfObject> found = SymbolsAt(map, window, QueryWithPatience(map.source, window));
    // The last symbol was drawn over the others, so it is the one that is seen. The list must not
    // be empty for back().
    if (found.empty())
        return {};
    return std::move(found.back());
}

std::optional<LabelOfObject> FindLabelAt(const ShownMap& map, const CQvRect& window)
{
    const HitTest test(window, *map.style.font);
    // Ranks by the higher kind first and by the lower index within a kind, so the result doesn't
    // depend on the order of the query.
    const auto isBefore = [](OBJHANDLE a, OBJHANDLE b) {
        return a.Kind() != b.Kind() ? a.Kind() > b.Kind() : a.Index() < b.Index();
    };
    std::optional<LabelOfObject> found;
    for (const DrawnObject& drawn : QueryWithPatience(map.source, window)) {
        const OBJHANDLE object = drawn.key.object;
        // Objects that wouldn't rank before the one found are skipped before their labels are
        // tested: after index 7, index 9 of the same kind is passed over, but 3 is still tried.
        if (!drawn.list || drawn.key.kind == DrawKind::Blanking || (found && !isBefore(object, found->object)) ||
            map.database.GetObjectByHandle(object)->flags.Has(ObjectFlag::Original))
            continue;
        for (const DisplayItem& item : drawn.list->labels) {
            const auto* text = std::get_if<TextItem>(&item);
            // A negative number must be ruled out before the cast, which would turn it into a huge
            // index. The first label hit stands for its object.
            if (text && text->label >= 0 && test.Test(item).found) {
                found = {object, static_cast<std::size_t>(text->label)};
                break;
            }
        }
    }
    return found;
}

std::optional<CQvPoint2> Snap(const ShownMap& map, ViewMode mode, const ViewClick& click)
{
    // Wide lines lie over each other: one whose axis is near goes before one that only reaches as far.
    MapStyle thin = map.style;
    thin.lineWidths = false;
    const auto place = SnapTo({map.database, map.content, map.source, thin}, mode, click);
    // Without line widths the second search would repeat the first, so it is left out.
    return place || !map.style.lineWidths ? place : SnapTo(map, mode, click);
}

} // namespace qv
