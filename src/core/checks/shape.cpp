#include "core/checks/shape.h"

#include "core/database/positioncheck.h"

#include <algorithm>

bool qv::HasEdges(std::span<const VERTSTC> vertices)
{
    return std::ranges::any_of(vertices, [](const VERTSTC& vertex) { return vertex.flags.HasAny(AnyEdge); });
}

const MapObject* qv::Shape::PointOf(const VERTSTC& vertex) const
{
    if (editedPoint && editedPoint->handle.Index() == vertex.point)
        return editedPoint;
    const MapObject* point = database.GetVertexPoint(vertex);
    // A version from before stands where its points were, whatever became of them since.
    return point && (point->IsLive() || object.flags.Has(ObjectFlag::Original)) ? point : nullptr;
}

QvPoints3 qv::Shape::PointsOf(std::span<const VERTSTC> vertices) const
{
    QvPoints3 points;
    points.reserve(vertices.size());
    for (const VERTSTC& vertex : vertices) {
        points.emplace_back(PointOf(vertex)->position);
        points.back().flags = vertex.flags;
    }
    return points;
}

bool qv::Shape::IsPlaceRight(const VERTSTC& vertex) const
{
    return !database.GetJob().ucs.IsSet() || !CheckPointInUcs(database, PointOf(vertex)->position).IsError();
}
