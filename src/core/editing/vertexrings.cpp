// The contours of an area: closed runs of vertices, sorted by which lies in which.
#include "core/database/gdatabase.h"
#include "core/database/geometry.h"
#include "core/editing/vertexlists.h"
#include "qvcommon/geometry/edgeruns.h"
#include "qvcommon/geometry/inpoly.h"
#include "qvcommon/geometry/measures.h"

#include <algorithm>
#include <span>
#include <unordered_map>

namespace qv {

namespace {

// Cuts a run of vertices at every point that it passes twice. What then remains open becomes a ring with `close`.
void ExtractLoops(std::span<const VERTSTC> run, bool close, std::vector<StoredVertices>& rings)
{
    StoredVertices path;
    // Where each point stands in `path`; these places must stay in step whenever the path is cut.
    std::unordered_map<std::uint32_t, std::size_t> places;
    bool carriedLoop = false; // the last vertex
    for (const VERTSTC& vertex : run) {
        // Only the way to a loop and back is left of a hole that was drawn in one stroke.
        if (carriedLoop && path.size() > 1 && path[path.size() - 2].point == vertex.point) {
            places.erase(path.back().point);
            path.pop_back();
            path.back().flags = vertex.flags;
            // carriedLoop stays set, so a way of several vertices is taken back one by one. In A B
            // X Y Z X B, the loop X Y Z X is cut out first, then B removes X and leaves A B.
            continue;
        }
        carriedLoop = false;
        const auto [place, isNew] = places.try_emplace(vertex.point, path.size());
        const std::size_t from = place->second;
        // With A B C D in the path, a second B cuts out B C D B and leaves A B. In A B A the loop
        // would have three entries only, so it stays in the path.
        if (!isNew && path.size() - from + 1 >= FewestInRing) {
            StoredVertices& ring = rings.emplace_back(path.begin() + static_cast<std::ptrdiff_t>(from), path.end());
            // The closing vertex keeps its edge marks alone, as no side of this ring follows it.
            ring.push_back({vertex.point, vertex.flags & AnyEdge});
            // Places of the vertices cut out would point beyond the path. A point that also stands
            // further forward has its place there and keeps it.
            for (std::size_t i = from + 1; i < path.size(); ++i)
                if (const auto inner = places.find(path[i].point); inner != places.end() && inner->second == i)
                    places.erase(inner);
            path.resize(from);
            carriedLoop = true;
        }
        path.push_back(vertex);
    }
    // Without `close` the rest is dropped.
    if (!close || path.size() < FewestInRing - 1)
        return;
    if (path.back().point != path.front().point)
        path.push_back({path.front().point, {}});
    rings.push_back(std::move(path));
}

std::vector<StoredVertices> SplitIntoRings(std::span<const VERTSTC> rest)
{
    std::vector<StoredVertices> rings;
    while (!rest.empty()) {
        // Each run goes from the first point to its next repeat, both included: 1 2 3 1 5 6 7 5
        // gives two runs of four. If the first point does not come again, all that is left is one
        // run and is closed.
        const auto next = std::find_if(rest.begin() + 1, rest.end(),
                                       [&](const VERTSTC& vertex) { return vertex.point == rest.front().point; });
        if (next == rest.end()) {
            ExtractLoops(rest, true, rings);
            break;
        }
        const auto count = static_cast<std::size_t>(next - rest.begin()) + 1;
        ExtractLoops(rest.first(count), false, rings);
        rest = rest.subspan(count);
    }
    return rings;
}

struct ClosedContour
{
    StoredVertices vertices;
    QvPoints3 polygon;
    // Polygon, area and extent are filled in only when there are several contours to compare.
    double area = 0;
    CQvRect extent;
    // Indices into the vector that holds this contour, so its order must not change after
    // FindParents.
    std::vector<std::size_t> children;
    bool isInside = false;
};

bool LiesIn(const ClosedContour& inner, const ClosedContour& outer)
{
    if (!inner.extent.Overlaps(outer.extent))
        return false;
    for (const CQvPoint3& point : inner.polygon) {
        // A point on the outline decides nothing, and the next is tried. The first clear one
        // speaks for the whole contour, which presumes that contours do not cross. With all points
        // on the outline the answer is no.
        const GMPosition position = GMInPoly(outer.polygon, point, 0.001);
        if (position == GMPosition::Inside || position == GMPosition::Outside)
            return position == GMPosition::Inside;
    }
    return false;
}

void FindParents(std::vector<ClosedContour>& contours)
{
    constexpr double smallestArea = 0.01;
    for (std::size_t i = 0; i < contours.size(); ++i) {
        ClosedContour* parent = nullptr;
        for (ClosedContour& candidate : contours) {
            // The smallest contour around it is the parent: with nested areas of 100, 50 and 10,
            // the last belongs to 50. A parent must be strictly larger, so no contour becomes its
            // own parent or closes a circle, which InOrderOfNesting relies on to reach them all.
            // Tiny contours get no parent and end up as outer ones.
            if (contours[i].area < candidate.area && contours[i].area > smallestArea &&
                (!parent || candidate.area < parent->area) && LiesIn(contours[i], candidate))
                parent = &candidate;
        }
        if (parent) {
            parent->children.push_back(i);
            contours[i].isInside = true;
        }
    }
}

StoredVertices InOrderOfNesting(const std::vector<ClosedContour>& contours)
{
    struct Step
    {
        std::size_t contour;
        VertexFlag mark;
    };
    std::vector<Step> open;
    // Pushed from the back, so that the stack gives them out in their original order; the children
    // below likewise.
    for (std::size_t i = contours.size(); i-- > 0;)
        if (!contours[i].isInside)
            open.push_back({i, VertexFlag::OuterContour});
    StoredVertices result;
    while (!open.empty()) {
        // A copy, because the entry is gone after pop_back.
        const auto [index, mark] = open.back();
        open.pop_back();
        const ClosedContour& contour = contours[index];
        result.insert(result.end(), contour.vertices.begin(), contour.vertices.end());
        result[result.size() - contour.vertices.size()].flags |= mark;
        // The marks alternate with depth: what lies in a hole is an outer contour again.
        const VertexFlag inner = mark == VertexFlag::Hole ? VertexFlag::OuterContour : VertexFlag::Hole;
        for (std::size_t i = contour.children.size(); i-- > 0;)
            open.push_back({contour.children[i], inner});
    }
    return result;
}

// A line that is marked as an outline does not repeat its first point.
void TrimClosingRepeat(StoredVertices& list)
{
    // A last vertex that belongs to the second edge is that edge's end, not a repeat, and stays.
    if (list.size() >= 3 && list.front().flags.Has(VertexFlag::FirstEdge) && list.back().point == list.front().point &&
        !list.back().flags.Has(VertexFlag::SecondEdge))
        list.pop_back();
}

} // namespace

namespace {

QvPoints3 PolygonOf(const VertexPositions& positionOf, const StoredVertices& contour)
{
    QvPoints3 points;
    points.reserve(contour.size());
    for (const VERTSTC& vertex : contour) {
        points.emplace_back(positionOf(vertex));
        // The marks go along so that arcs are built as curves; nesting is then judged by the real
        // outline and not by the chords.
        points.back().flags = vertex.flags;
    }
    return BuildArcPolyline(points, ObjectKind::Area, Degree);
}

VertexPositions PositionsIn(const CGDatabase& database)
{
    // Refers to the database, which must outlive the returned function.
    return [&database](const VERTSTC& vertex) {
        const MapObject* point = database.GetVertexPoint(vertex);
        return point ? point->position : CQvPoint2();
    };
}

StoredVertices RingsOf(const VertexPositions& positionOf, const StoredVertices& list)
{
    std::span<const VERTSTC> rest(list);
    // Repeats at either end go first: A A B C C becomes A B C. Otherwise SplitIntoRings would take
    // A A for a run of its own.
    while (rest.size() > 1 && rest[1].point == rest[0].point) {
        rest = rest.subspan(1);
    }
    while (rest.size() > 1 && rest[rest.size() - 2].point == rest.back().point)
        rest = rest.first(rest.size() - 1);
    if (rest.size() < 3)
        return {rest.begin(), rest.end()};
    std::vector<StoredVertices> rings = SplitIntoRings(rest);
    // Nothing that could be an area: better the list as it was than none.
    if (rings.empty())
        return {rest.begin(), rest.end()};

    std::vector<ClosedContour> contours;
    for (StoredVertices& ring : rings) {
        // Old contour marks no longer fit the new rings; InOrderOfNesting sets them afresh.
        for (VERTSTC& vertex : ring)
            vertex.flags = vertex.flags.Without(ContourStart);
        contours.push_back({std::move(ring), {}, 0, {}, {}, false});
    }
    // A single contour is the outer one, and no position is needed for it. With several, all areas
    // and extents must be there before FindParents compares them.
    if (contours.size() > 1) {
        for (ClosedContour& contour : contours) {
            contour.polygon = PolygonOf(positionOf, contour.vertices);
            contour.area = GMPolyArea(contour.polygon);
            contour.extent = GMPolyBoundaryRect(contour.polygon);
        }
        FindParents(contours);
    }
    return InOrderOfNesting(contours);
}

} // namespace

StoredVertices NormalizedRings(const CGDatabase& database, const StoredVertices& list)
{
    return RingsOf(PositionsIn(database), list);
}

MapObject Normalized(const CGDatabase& database, MapObject object)
{
    return Normalized(PositionsIn(database), std::move(object));
}

MapObject Normalized(const VertexPositions& positionOf, MapObject object)
{
    // Kinds before Line and objects with two empty lists come back unchanged.
    if (object.Kind() < ObjectKind::Line || (object.Parts().visible.empty() && object.Parts().primary.empty()))
        return object;
    ObjectParts& parts = object.EditParts();
    if (object.Kind() == ObjectKind::Line) {
        TrimClosingRepeat(parts.visible);
        TrimClosingRepeat(parts.primary);
    } else if (object.code->flags.Has(CodeFlag::Directional) && !parts.primary.empty()) {
        // The primary list is the area here, and the visible one is treated as a line. Without a
        // primary list the visible one is the area.
        parts.primary = RingsOf(positionOf, parts.primary);
        TrimClosingRepeat(parts.visible);
    } else {
        parts.visible = RingsOf(positionOf, parts.visible);
    }
    return object;
}

} // namespace qv
