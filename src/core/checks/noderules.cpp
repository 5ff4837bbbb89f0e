// Conduits meet at their ends, and there stands a node.
#include "core/attributes/dictionaries.h"
#include "core/checks/shape.h"

#include <algorithm>

namespace qv {

namespace {

constexpr int endPoints = 1; // classes of codes
constexpr int conduits = 2;

bool EndsAt(std::span<const VERTSTC> line, std::uint32_t point)
{
    return !line.empty() && (line.front().point == point || line.back().point == point);
}

bool RunsThrough(std::span<const VERTSTC> line, std::uint32_t point)
{
    return line.size() > 2 && std::ranges::any_of(line.subspan(1, line.size() - 2),
                                                  [&](const VERTSTC& vertex) { return vertex.point == point; });
}

// Not removed, nor about to be: a divided line stays until its parts are stored.
bool IsNeighbour(const Shape& line, OBJHANDLE other)
{
    return other != line.object.handle && std::ranges::find(line.replaced, other) == line.replaced.end();
}

// The first vertex at which one of the other lines there breaks the rule.
template <typename Rule>
GeometryFinding FindInnerNode(const Shape& line, std::span<const VERTSTC> vertices, VertexList list, Rule isBroken)
{
    for (std::size_t i = 0; i < vertices.size(); ++i) {
        const std::uint32_t point = vertices[i].point;
        const bool isEnd = i == 0 || i + 1 == vertices.size();
        for (const OBJHANDLE user :
             line.database.FindObjectsOnPoint(OBJHANDLE(ObjectKind::Point, point), OBJSEL::Lines))
            if (IsNeighbour(line, user) && isBroken(*line.database.GetObjectByHandle(user), point, isEnd))
                return {GeometryFault::InnerNode, list, i};
    }
    return {};
}

// The ends of these lines are devices, which no other such line runs through.
GeometryFinding CheckNetworkNodes(const Shape& line, VertexList list)
{
    const std::span<const VERTSTC> vertices = line.Vertices(list);
    const bool needsDevices = IsFNPValueGR(line.object);
    for (const std::size_t end : {std::size_t(0), vertices.size() - 1})
        if (needsDevices && line.PointOf(vertices[end])->IsVertexPoint())
            return {GeometryFault::PlainNode, list, end};
    return FindInnerNode(line, vertices, list, [&](const MapObject& other, std::uint32_t point, bool isEnd) {
        const std::span<const VERTSTC> shape = other.TopologyVertices();
        return other.code->codeClass == endPoints &&
               (isEnd ? needsDevices && RunsThrough(shape, point) : EndsAt(shape, point) && IsFNPValueGR(other));
    });
}

// Conduits of one function end where they meet.
GeometryFinding CheckNetworkNodesByFNP(const Shape& line, VertexList list)
{
    const std::string_view function = GetFNPValue(line.database, line.object).value_or("");
    if (function.empty())
        return {};
    return FindInnerNode(line, line.Vertices(list), list, [&](const MapObject& other, std::uint32_t point, bool isEnd) {
        return GetFNPValue(line.database, other) == function && !(isEnd && EndsAt(other.TopologyVertices(), point));
    });
}

} // namespace

GeometryFinding CheckNodes(const Shape& line)
{
    const VertexList list = line.Vertices(VertexList::Primary).empty() ? VertexList::Visible : VertexList::Primary;
    if (line.Vertices(list).empty())
        return {};
    switch (line.object.code->codeClass) {
    case endPoints:
        return CheckNetworkNodes(line, list);
    case conduits:
        return CheckNetworkNodesByFNP(line, list);
    default:
        return {};
    }
}

} // namespace qv
