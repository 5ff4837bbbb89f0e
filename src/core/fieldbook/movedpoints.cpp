/*
 * Collects where points stood and where they went, then shifts the placed labels and symbols of
 * the objects on them. Add has to be called for every moved point first, because TakeLabelsAlong
 * passes over objects with a vertex that is not in the list.
 */
#include "core/fieldbook/movedpoints.h"

#include "qvcommon/geometry/vectors.h"

#include <algorithm>
#include <set>

void qv::MovedPoints::Add(OBJHANDLE point, const CQvPoint2& from, const CQvPoint2& to)
{
    // The first origin is kept and only the target replaced: moves from A to B and from B to C
    // become one from A to C.
    if (from != to)
        moves_.try_emplace(point.Index(), from, to).first->second.to = to;
}

void qv::MovedPoints::TakeLabelsAlong(CGDatabase& database) const
{
    // A set, because an object is found once for each of its moved points and its labels must be
    // shifted only once.
    std::set<OBJHANDLE> objects;
    for (const auto& [index, move] : moves_)
        for (const OBJHANDLE object : database.FindObjectsOnPoint(OBJHANDLE(ObjectKind::Point, index)))
            objects.insert(object);
    for (const OBJHANDLE handle : objects) {
        const MapObject object = *database.GetLiveObject(handle);
        const std::span<const VERTSTC> vertices = object.DrawnVertices();
        const PartsView parts = object.Parts();
        if ((parts.descriptionPlacements.empty() && parts.symbolPlacements.empty()) || !HaveAllMoved(vertices))
            continue;
        std::vector<DESCPLACESTC> labels(parts.descriptionPlacements.begin(), parts.descriptionPlacements.end());
        std::vector<SYMBPLACESTC> symbols(parts.symbolPlacements.begin(), parts.symbolPlacements.end());
        for (DESCPLACESTC& label : labels) {
            MoveAlong(label.position, vertices);
            MoveAlong(label.leader, vertices);
        }
        for (SYMBPLACESTC& symbol : symbols)
            MoveAlong(symbol.position, vertices);
        (void)database.CommitPlacements(handle, std::move(labels), std::move(symbols));
    }
}

bool qv::MovedPoints::HaveAllMoved(std::span<const VERTSTC> vertices) const
{
    return std::ranges::all_of(vertices, [this](const VERTSTC& vertex) { return moves_.contains(vertex.point); });
}

// A wrong reference turns everything about the station: each place goes the way of the nearest vertex.
void qv::MovedPoints::MoveAlong(CQvPoint2& place, std::span<const VERTSTC> vertices) const
{
    if (place.IsNull() || vertices.empty())
        return;
    // Labels still stand beside the old places, so distances are measured from there. HaveAllMoved
    // has made sure that at() finds each vertex.
    const VERTSTC& nearest = *std::ranges::min_element(
        vertices, {}, [&](const VERTSTC& vertex) { return GMVectLen(moves_.at(vertex.point).from, place); });
    const auto& [from, to] = moves_.at(nearest.point);
    // With a vertex moved from (10, 20) to (13, 18), a label at (11, 21) goes to (14, 19).
    place = {place.x + to.x - from.x, place.y + to.y - from.y};
}
