// Lines, and areas drawn between two marked edges: the edges follow each other and do not cross.
#include "core/checks/shape.h"
#include "qvcommon/geometry/intersection.h"
#include "qvcommon/geometry/measures.h"
#include "qvcommon/geometry/tolerances.h"

#include <algorithm>

namespace qv {

namespace {

// The closing vertex of an area only repeats the first one, unless it belongs to the second edge alone.
std::span<const VERTSTC> WithoutClosingVertex(const Shape& shape, std::span<const VERTSTC> vertices)
{
    const bool isRepeated = shape.object.Kind() == ObjectKind::Area && shape.Allows(CodeFlag::EdgeRules) &&
                            vertices.size() > 1 && vertices.front().point == vertices.back().point &&
                            vertices.back().flags != VertexFlag::SecondEdge;
    return isRepeated ? vertices.first(vertices.size() - 1) : vertices;
}

// First and last vertex of each edge.
struct EdgeEnds
{
    std::size_t first1, last1, first2, last2;
};

// Nothing when the marks do not make two edges that follow each other.
std::optional<EdgeEnds> FindEdges(std::span<const VERTSTC> vertices)
{
    const auto first = [&](VertexFlag edge) {
        return static_cast<std::size_t>(
            std::ranges::find_if(vertices, [&](const VERTSTC& vertex) { return vertex.flags.Has(edge); }) -
            vertices.begin());
    };
    const auto last = [&](VertexFlag edge) {
        std::size_t i = vertices.size();
        while (i > 0 && !vertices[i - 1].flags.Has(edge))
            --i;
        return i - 1;
    };
    const std::size_t none = vertices.size();
    const EdgeEnds ends = {first(VertexFlag::FirstEdge), last(VertexFlag::FirstEdge), first(VertexFlag::SecondEdge),
                           last(VertexFlag::SecondEdge)};
    const bool isRight = ends.first1 == 0 && ends.first2 != none && ends.last2 + 1 == vertices.size() &&
                         (ends.first2 == ends.last1 || ends.first2 == ends.last1 + 1);
    return isRight ? std::optional(ends) : std::nullopt;
}

bool DoEdgesCross(const QvPoints3& points, const EdgeEnds& ends)
{
    const auto meet = [&](std::size_t a, std::size_t b) { return points[a].EqualsXY(points[b], SamePoint); };
    const bool areLong = ends.last1 > ends.first1 && ends.last2 > ends.first2;
    if (!areLong)
        return false;
    if (meet(ends.first1, ends.last1) && meet(ends.first2, ends.last2)) {
        const auto direction = [&](std::size_t from, std::size_t to) {
            const QvPoints3 ring(points.begin() + static_cast<std::ptrdiff_t>(from),
                                 points.begin() + static_cast<std::ptrdiff_t>(to + 1));
            return GMPolyDirection(ring);
        };
        const int first = direction(ends.first1, ends.last1);
        return first != 0 && first == direction(ends.first2, ends.last2);
    }
    if (meet(ends.first1, ends.last2) || meet(ends.first2, ends.last1))
        return false;
    return GMInters(points[ends.first1], points[ends.last2], points[ends.first2], points[ends.last1],
                    GMLineMode::Segments)
               .meeting == GMMeeting::Crossing;
}

bool LeavesFirstEdge(std::size_t arc, const EdgeEnds& ends)
{
    return arc <= ends.last1 && ends.last1 < arc + 2 && ends.first2 != arc;
}

} // namespace

GeometryFinding CheckContours(const Shape& shape, VertexList list)
{
    using enum GeometryFault;
    const std::span<const VERTSTC> vertices = WithoutClosingVertex(shape, shape.Vertices(list));
    if (vertices.empty())
        return {};
    if (!shape.IsPlaceRight(vertices.front()))
        return {WrongPosition, list, 0};
    const auto repeated = std::ranges::adjacent_find(vertices, {}, &VERTSTC::point);
    if (repeated != vertices.end())
        return {RepeatedPoint, list, static_cast<std::size_t>(repeated - vertices.begin())};

    std::optional<EdgeEnds> edges;
    if (HasEdges(vertices)) {
        edges = FindEdges(vertices);
        if (!edges || (shape.object.Kind() == ObjectKind::Line && DoEdgesCross(shape.PointsOf(vertices), *edges)))
            return {EdgeMarks, list};
    }
    for (std::size_t i = 0; i < vertices.size(); ++i)
        if (vertices[i].flags.Has(VertexFlag::ArcStart) &&
            (i + 2 >= vertices.size() || (edges && LeavesFirstEdge(i, *edges))))
            return {Arc, list, i};
    return {};
}

} // namespace qv
