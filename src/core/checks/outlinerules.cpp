// Areas consist of closed contours that neither cross nor overlap.
#include "core/checks/shape.h"
#include "core/database/geometry.h"
#include "qvcommon/clip/polydef.h"
#include "qvcommon/geometry/arclines.h"

#include <algorithm>

namespace qv {

namespace {

using enum GeometryFault;

struct VertexFault
{
    GeometryFault fault = None;
    std::size_t vertex = 0;
};

VertexFault CheckContoursAreClosed(std::span<const VERTSTC> vertices)
{
    for (std::size_t start = 0; start < vertices.size();) {
        if (!vertices[start].flags.HasAny(ContourStart))
            return {Outline, start};
        std::size_t end = start + 1;
        for (; end < vertices.size() && vertices[end].point != vertices[start].point; ++end)
            if (vertices[end].flags.HasAny(ContourStart))
                return {Outline, end};
        if (end == start + 1)
            return {RepeatedPoint, start};
        if (end == vertices.size() || end == start + 2)
            return {Outline, start};
        start = end + 1;
    }
    return {};
}

// An arc lies in one contour, and wholly on an edge or beside it.
VertexFault CheckArcs(std::span<const VERTSTC> vertices)
{
    for (std::size_t i = 0; i < vertices.size(); ++i) {
        if (!vertices[i].flags.Has(VertexFlag::ArcStart))
            continue;
        if (i + 2 >= vertices.size())
            return {Arc, i};
        const VertexFlags edges = vertices[i].flags & AnyEdge;
        for (const VERTSTC& vertex : vertices.subspan(i + 1, 2)) {
            const bool isOnSameEdge = edges.IsEmpty() ? !vertex.flags.HasAny(AnyEdge) : vertex.flags.HasAny(edges);
            if (!isOnSameEdge || vertex.flags.HasAny(ContourStart))
                return {Arc, i};
        }
    }
    return {};
}

// Each edge is one run of vertices within a contour, and the second one begins where the first one has ended.
VertexFault CheckEdgeRuns(std::span<const VERTSTC> vertices)
{
    VertexFlags open;
    for (std::size_t i = 0; i < vertices.size(); ++i) {
        const auto has = [&](std::size_t vertex, VertexFlag edge) {
            return vertex < vertices.size() && vertices[vertex].flags.Has(edge);
        };
        if (i > 0 && vertices[i].flags.HasAny(ContourStart) && !open.IsEmpty())
            return {EdgeMarks, i};
        const auto closeEnded = [&] {
            for (const VertexFlag edge : {VertexFlag::FirstEdge, VertexFlag::SecondEdge})
                if (open.Has(edge) && !has(i + 1, edge))
                    open = {};
        };
        closeEnded();
        for (const VertexFlag edge : {VertexFlag::FirstEdge, VertexFlag::SecondEdge}) {
            if (!has(i, edge) || (i > 0 && has(i - 1, edge)))
                continue;
            // The marks of an outline may start anywhere on it; what follows says nothing more.
            if (!open.IsEmpty())
                return edge == VertexFlag::FirstEdge ? VertexFault() : VertexFault{EdgeMarks, i};
            open = edge;
            closeEnded();
        }
    }
    return {};
}

VertexFault CheckPolygonDefinition(const Shape& area, std::span<const VERTSTC> vertices)
{
    const QvPoints3 points = area.PointsOf(vertices);
    if (const auto lost = std::ranges::find_if(points, &CQvPoint3::IsNull); lost != points.end())
        return {Outline, static_cast<std::size_t>(lost - points.begin())};
    const QvPoints3 polygon = BuildArcPolyline(points, ObjectKind::Area, UsualArcStep);
    const GMPolyDefinition found = GMCheckPolyDef(polygon);
    if (found.fault == GMPolyFault::None)
        return {};
    // Points that were computed on arcs are no vertices.
    const auto before = std::span(polygon).first(std::min(found.index, polygon.size()));
    const auto computed =
        std::ranges::count_if(before, [](const CQvPoint3& point) { return point.flags.Has(VertexFlag::OnArc); });
    return {Outline, found.index - static_cast<std::size_t>(computed)};
}

VertexFault CheckOutline(const Shape& area, std::span<const VERTSTC> vertices)
{
    if (vertices.size() <= 2)
        return {};
    if (!area.IsPlaceRight(vertices.front()))
        return {WrongPosition, 0};
    for (const auto check : {CheckContoursAreClosed, CheckEdgeRuns, CheckArcs})
        if (const VertexFault found = check(vertices); found.fault != None)
            return found;
    return CheckPolygonDefinition(area, vertices);
}

} // namespace

GeometryFinding CheckAreaOutline(const Shape& area)
{
    for (const VertexList list : {VertexList::Visible, VertexList::Primary}) {
        // The line that a directional area is drawn along is no outline.
        if (list == VertexList::Visible && area.IsDirectional() && !area.Vertices(VertexList::Primary).empty()) {
            if (const GeometryFinding found = CheckContours(area, list))
                return found;
            continue;
        }
        if (const VertexFault found = CheckOutline(area, area.Vertices(list)); found.fault != None)
            return {found.fault, list, found.vertex};
    }
    return {};
}

} // namespace qv
