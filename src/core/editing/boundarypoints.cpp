/*
 * Finds the lines and areas that share a boundary point or side, and takes points out of their
 * boundaries or puts new ones in. An unused point is first widened to all points of its place, so
 * that objects which meet there through different points are treated alike. TakePointOut and
 * PutPointsBetween work on a copy and give it back only when its geometry passes the check.
 * ChangeBoundary runs such a change over several objects inside one transaction.
 */
#include "core/editing/boundarypoints.h"

#include "core/checks/modification.h"
#include "core/checks/objectanalysis.h"
#include "core/editing/objectedit.h"
#include "core/editing/vertexlists.h"
#include "qvcommon/geometry/edgeruns.h"
#include "qvcommon/geometry/lines.h"
#include "qvcommon/geometry/tolerances.h"
#include "qvcommon/geometry/vectors.h"
#include "qvcommon/text/codepage.h"

#include <algorithm>

namespace {

// The primary geometry is the one to change, and the visible one only where there is no primary.
// The reference points into the object, so it is good only as long as that object lives.
std::vector<VERTSTC>& BoundaryOf(MapObject& object)
{
    ObjectParts& parts = object.EditParts();
    return parts.primary.empty() ? parts.visible : parts.primary;
}

CQvError Refusal(const CGDatabase& database, const MapObject& object, const char* reason)
{
    return CQvError(std::string(reason) + "\n" + object.code->name + " " + database.GetObjectName(object));
}

bool IsIn(std::span<const OBJHANDLE> place, const VERTSTC& vertex)
{
    return std::ranges::find(place, OBJHANDLE(ObjectKind::Point, vertex.point)) != place.end();
}

void AddObjects(std::vector<OBJHANDLE>& all, const std::vector<OBJHANDLE>& more)
{
    all.insert(all.end(), more.begin(), more.end());
    // Sorting comes first because unique drops only neighbours that are equal.
    std::ranges::sort(all);
    all.erase(std::ranges::unique(all).begin(), all.end());
}

// Without the arcs that the vertex takes part in: they would bend over the next vertices.
void StraightenArcsAt(qv::StoredVertices& contour, std::size_t vertex, bool isRing)
{
    // An arc spans three vertices, so one that touches this vertex starts one or two places back;
    // its own start flag goes when the vertex is erased. The closing vertex of a ring is not
    // counted: with four corners, vertex 0 clears 3 and 2. In an open contour places before the
    // beginning are skipped.
    const std::size_t count = contour.size() - isRing;
    for (std::size_t back = 1; back <= 2 && back < count; ++back)
        if (vertex >= back || isRing)
            contour[(vertex + count - back) % count].flags.Set(VertexFlag::ArcStart, false);
}

qv::StoredVertices WithoutPlace(qv::StoredVertices contour, std::span<const OBJHANDLE> place)
{
    const bool isRing = contour.size() > 1 && contour.front().point == contour.back().point;
    // Kept aside now, because the vertices that carry these flags may be the ones that go.
    const VertexFlags start = contour.front().flags & ContourStart;
    const VertexFlags end = contour.back().flags;
    // This must come before erasing, as the steps back are counted in the full contour.
    for (std::size_t i = 0; i < contour.size() - isRing; ++i)
        if (IsIn(place, contour[i]))
            StraightenArcsAt(contour, i, isRing);
    // The ring P A B C P without P loses its closing vertex, then P itself; A then takes over the
    // start flags and is repeated at the end, which gives A B C A.
    if (isRing)
        contour.pop_back();
    std::erase_if(contour, [place](const VERTSTC& vertex) { return IsIn(place, vertex); });
    // What led to the point and back has become a place where the line stands still.
    contour.erase(std::ranges::unique(contour, {}, &VERTSTC::point).begin(), contour.end());
    if (contour.empty())
        return contour;
    contour.front().flags |= start;
    if (isRing)
        contour.push_back({contour.front().point, end & AnyEdge});
    return contour;
}

// Points on the side itself have one sensible order, whichever was clicked first. A course beside it, round a bay say,
// stays as it was shown.
std::vector<OBJHANDLE> InOrderAlong(const CGDatabase& database, OBJHANDLE from, OBJHANDLE to,
                                    std::span<const OBJHANDLE> points)
{
    std::vector<OBJHANDLE> ordered(points.begin(), points.end());
    const MapObject *start = database.GetLiveObject(from), *end = database.GetLiveObject(to);
    if (!start || !end)
        return ordered;
    const double tolerance = database.GetSettings().checkPrecision;
    const double length = GMVectLen(start->position, end->position);
    // How far along the side the point lies, by its projection. It does not ask whether the point
    // is live, so it may be used only after isOnSide has said yes to all of them.
    const auto along = [&](OBJHANDLE point) {
        const CQvPoint2 &place = database.GetLiveObject(point)->position, &first = start->position;
        return qv::Dot({place.x - first.x, place.y - first.y}, {end->position.x - first.x, end->position.y - first.y}) /
               length;
    };
    const auto runsBack = [&](OBJHANDLE one, OBJHANDLE next) { return along(next) < along(one) - tolerance; };
    const auto isOnSide = [&](OBJHANDLE point) {
        const MapObject* object = database.GetLiveObject(point);
        return object && GMCheckPntInLineSect(start->position, end->position, object->position, tolerance);
    };
    // On a side of length 10, points clicked at 7 and 3 become 3 and 7. A step back within the
    // tolerance is no disorder, and a single point off the side leaves the whole order as given.
    if (std::ranges::all_of(ordered, isOnSide) && std::ranges::adjacent_find(ordered, runsBack) != ordered.end())
        std::ranges::stable_sort(ordered, {}, along);
    return ordered;
}

// The arc may start at the side's first vertex or at the one before, since it covers two sides.
bool IsOnArc(const qv::StoredVertices& list, std::size_t side)
{
    return list[side].flags.Has(VertexFlag::ArcStart) || (side > 0 && list[side - 1].flags.Has(VertexFlag::ArcStart));
}

} // namespace

std::vector<OBJHANDLE> qv::FindPointsInPlace(const CGDatabase& database, OBJHANDLE point)
{
    const MapObject* object = database.GetLiveObject(point);
    if (!object)
        return {};
    if (!database.FindObjectsOnPoint(point).empty())
        return {point};
    std::vector<OBJHANDLE> points = database.FindPointsNear(object->position, SamePlace / 2);
    // The point belongs to its place even if the search does not bring it; a double is dropped.
    AddObjects(points, {point});
    return points;
}

std::vector<OBJHANDLE> qv::FindObjectsInPlace(const CGDatabase& database, OBJHANDLE point)
{
    std::vector<OBJHANDLE> objects;
    for (const OBJHANDLE one : FindPointsInPlace(database, point))
        AddObjects(objects, database.FindObjectsOnPoint(one));
    return objects;
}

std::vector<OBJHANDLE> qv::FindObjectsOnSide(const CGDatabase& database, OBJHANDLE from, OBJHANDLE to)
{
    std::vector<OBJHANDLE> objects;
    const std::vector<OBJHANDLE> ends = FindPointsInPlace(database, to);
    // Every pair is tried, because an object may use any point of either place as the end of its
    // side.
    for (const OBJHANDLE start : FindPointsInPlace(database, from))
        for (const OBJHANDLE end : ends)
            AddObjects(objects, database.FindObjectsOnSegment(start, end));
    return objects;
}

qv::Result<MapObject> qv::TakePointOut(const CGDatabase& database, const MapObject& object, OBJHANDLE point)
{
    MapObject changed = object;
    std::vector<VERTSTC>& boundary = BoundaryOf(changed);
    const std::vector<OBJHANDLE> place = FindPointsInPlace(database, point);
    StoredVertices rest;
    for (const StoredVertices& contour : SplitContours(boundary)) {
        const StoredVertices shorter = WithoutPlace(contour, place);
        // Only contours that became shorter are judged, and only those of areas; the closing
        // vertex counts in the size. A line may lose a whole contour here, and the geometry check
        // below has the last word.
        if (shorter.size() < contour.size() && object.Kind() == ObjectKind::Area && shorter.size() < qv::FewestInRing)
            return Refusal(database, object, "Bez tego punktu obiekt straciłby kontur."_pl);
        rest.insert(rest.end(), shorter.begin(), shorter.end());
    }
    boundary = std::move(rest);
    if (CQvError fault = CheckObjectDefinition(database, changed, AnalysisPart::Geometry).error; fault.IsError())
        return fault;
    return changed;
}

qv::Result<MapObject> qv::PutPointsBetween(const CGDatabase& database, const MapObject& object, OBJHANDLE from,
                                           OBJHANDLE to, std::span<const OBJHANDLE> points)
{
    MapObject changed = object;
    std::vector<VERTSTC>& boundary = BoundaryOf(changed);
    // The boundary is emptied and built again vertex by vertex, with the new points put in
    // wherever the side is passed. If it is passed nowhere, the same vertices come out.
    const StoredVertices before = std::exchange(boundary, {});
    const std::vector<OBJHANDLE> start = FindPointsInPlace(database, from), end = FindPointsInPlace(database, to);
    const std::vector<OBJHANDLE> between = InOrderAlong(database, from, to, points);
    for (std::size_t i = 0; i < before.size(); ++i) {
        boundary.push_back(before[i]);
        // No side leads from the last vertex of a contour to the first of the next.
        if (i + 1 == before.size() || before[i + 1].flags.HasAny(ContourStart))
            continue;
        const bool isForward = IsIn(start, before[i]) && IsIn(end, before[i + 1]);
        if (!isForward && !(IsIn(end, before[i]) && IsIn(start, before[i + 1])))
            continue;
        if (IsOnArc(before, i))
            return Refusal(database, object, "Nie można dodać punktów do łuku."_pl);
        // The new vertices carry on the gap of the side that they divide. An edge flag passes to
        // them only if both ends have it, so one that marks a single end does not spread.
        const VertexFlags flags =
            (before[i].flags & VertexFlag::Gap) | (before[i].flags & before[i + 1].flags & AnyEdge);
        std::vector<OBJHANDLE> ordered = between;
        // Points 1 and 2 given from A to B become B 2 1 A in an object that runs from B to A.
        if (!isForward)
            std::ranges::reverse(ordered);
        for (const OBJHANDLE point : ordered)
            boundary.push_back({point.Index(), flags});
    }
    if (CQvError fault = CheckObjectDefinition(database, changed, AnalysisPart::Geometry).error; fault.IsError())
        return fault;
    return changed;
}

CQvError qv::ChangeBoundary(CGDatabase& database, std::span<const OBJHANDLE> objects, const BoundaryChange& change)
{
    // Every return before Commit leaves the step uncommitted, including objects that were already
    // stored in it.
    CGDatabase::Transaction together(database);
    for (const OBJHANDLE handle : objects) {
        // Looked up in each turn, so that the change starts from what the earlier turns have
        // stored.
        const MapObject* object = database.GetLiveObject(handle);
        if (!object)
            return CQvError("Jednego z obiektów nie ma już w robocie."_pl);
        Result<MapObject> changed = change(*object);
        if (changed.IsError())
            return changed.error;
        if (CQvError refusal = CheckObjectModification(database, changed.value); refusal.IsError())
            return refusal;
        if (CQvError error = StoreChanged(database, std::move(changed.value)); error.IsError())
            return error;
    }
    together.Commit();
    return {};
}
