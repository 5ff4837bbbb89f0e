// What a code allows for each single vertex, and how many there must be.
#include "core/checks/shape.h"
#include "core/database/positioncheck.h"

#include <algorithm>

namespace qv {

namespace {

struct Allowed
{
    bool edges, arcs, gaps, removedPoints;
};

GeometryFault CheckPoint(const Shape& shape, const VERTSTC& vertex, bool isSingle, bool mayBeRemoved)
{
    const MapObject* point = shape.PointOf(vertex);
    if (!point)
        return GeometryFault::LostPoint;
    if (!point->active && shape.object.active && !shape.object.flags.Has(ObjectFlag::Original) && !mayBeRemoved)
        return GeometryFault::RemovedPoint;
    const std::vector<int>& codes = shape.object.code->vertexCodes;
    const bool needsNoCode = isSingle && point->IsVertexPoint() && shape.Allows(CodeFlag::SingleVertex);
    if (!needsNoCode && std::ranges::find(codes, point->code->number) == codes.end())
        return GeometryFault::PointCode;
    if (!point->IsVertexPoint())
        return GeometryFault::None;
    return static_cast<GeometryFault>(CheckObjectCoordinates(shape.database, *point).GetCode());
}

GeometryFinding CheckEach(const Shape& shape, VertexList list, const Allowed& allowed)
{
    const std::span<const VERTSTC> vertices = shape.Vertices(list);
    for (std::size_t i = 0; i < vertices.size(); ++i) {
        const VertexFlags flags = vertices[i].flags;
        GeometryFault fault = CheckPoint(shape, vertices[i], vertices.size() == 1, allowed.removedPoints);
        if (fault == GeometryFault::None && flags.HasAny(AnyEdge) && !allowed.edges)
            fault = GeometryFault::EdgeNotAllowed;
        if (fault == GeometryFault::None && flags.Has(VertexFlag::ArcStart) && !allowed.arcs)
            fault = GeometryFault::ArcNotAllowed;
        if (fault == GeometryFault::None && flags.Has(VertexFlag::Gap) && !allowed.gaps)
            fault = GeometryFault::GapNotAllowed;
        if (fault != GeometryFault::None)
            return {fault, list, i};
    }
    return {};
}

GeometryFinding CheckContourCount(const Shape& shape)
{
    const auto check = [&](CodeFlag onlyOne, VertexFlag start, GeometryFault fault) -> GeometryFinding {
        if (!shape.Allows(onlyOne))
            return {};
        for (const VertexList list : {VertexList::Visible, VertexList::Primary})
            if (std::ranges::count_if(shape.Vertices(list),
                                      [&](const VERTSTC& vertex) { return vertex.flags.Has(start); }) > 1)
                return {fault, list};
        return {};
    };
    if (const GeometryFinding found = check(CodeFlag::OneHole, VertexFlag::Hole, GeometryFault::ManyHoles))
        return found;
    return check(CodeFlag::OneOuterContour, VertexFlag::OuterContour, GeometryFault::ManyContours);
}

} // namespace

GeometryFinding CheckVertices(const Shape& shape)
{
    const std::span<const VERTSTC> visible = shape.Vertices(VertexList::Visible);
    const std::span<const VERTSTC> primary = shape.Vertices(VertexList::Primary);
    if (!primary.empty() && !shape.Allows(CodeFlag::PrimaryList))
        return {GeometryFault::PrimaryNotAllowed, VertexList::Primary};

    // What is drawn is also the primary geometry when there is no other.
    const Allowed inVisible = {.edges = shape.Allows(CodeFlag::EdgesVisible) &&
                                        (!primary.empty() || shape.Allows(CodeFlag::EdgesPrimary)),
                               .arcs = shape.Allows(CodeFlag::Arcs),
                               .gaps = shape.Allows(CodeFlag::Gaps),
                               .removedPoints = false};
    if (const GeometryFinding found = CheckEach(shape, VertexList::Visible, inVisible))
        return found;
    const bool mayBePlain =
        shape.Allows(CodeFlag::PlainVisible) || (primary.empty() && shape.Allows(CodeFlag::PlainPrimary));
    if (!mayBePlain && visible.size() >= 2 && !HasEdges(visible))
        return {GeometryFault::EdgesMissing, VertexList::Visible};

    const Allowed inPrimary = {.edges = shape.Allows(CodeFlag::EdgesPrimary),
                               .arcs = shape.Allows(CodeFlag::Arcs),
                               .gaps = false,
                               .removedPoints = true};
    if (const GeometryFinding found = CheckEach(shape, VertexList::Primary, inPrimary))
        return found;
    if (!shape.Allows(CodeFlag::PlainPrimary) && primary.size() >= 2 && !HasEdges(primary))
        return {GeometryFault::EdgesMissing, VertexList::Primary};
    return CheckContourCount(shape);
}

GeometryFinding CheckVertexCount(const Shape& shape)
{
    const bool isArea = shape.object.Kind() == ObjectKind::Area;
    const bool isPrimary = !shape.Vertices(VertexList::Primary).empty() || shape.IsDirectional();
    const VertexList list = isPrimary ? VertexList::Primary : VertexList::Visible;
    const std::size_t count = shape.Vertices(list).size();
    const std::size_t fewest = isArea ? 4 : 2; // an area repeats its first vertex
    const bool isEnough = count >= fewest || (count == 1 && shape.Allows(CodeFlag::SingleVertex)) ||
                          (count == 0 && shape.Allows(CodeFlag::NoGeometry));
    if (!isEnough)
        return {GeometryFault::VertexCount, list};
    if (shape.IsDirectional() && shape.Vertices(VertexList::Visible).size() == 1)
        return {GeometryFault::VertexCount, VertexList::Visible};
    return {};
}

} // namespace qv
