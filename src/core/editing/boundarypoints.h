// Points that come into the boundary which lines and areas share, or go from it. A point that is given here and that no
// line or area uses stands for all points of its place: a device set on a pipe's vertex is a point beside that vertex.
#pragma once

#include "core/database/gdatabase.h"
#include "qvcommon/base/result.h"

#include <functional>
#include <span>
#include <vector>

namespace qv {

std::vector<OBJHANDLE> FindPointsInPlace(const CGDatabase& database, OBJHANDLE point);
// Lines, then areas, that turn in this place, or have a side between these two.
std::vector<OBJHANDLE> FindObjectsInPlace(const CGDatabase& database, OBJHANDLE point);
std::vector<OBJHANDLE> FindObjectsOnSide(const CGDatabase& database, OBJHANDLE from, OBJHANDLE to);

// Copies of the object with the change made; an error tells why there can be none.
Result<MapObject> TakePointOut(const CGDatabase& database, const MapObject& object, OBJHANDLE point);
// The points stand in their order from `from` to `to`, whichever way the object runs.
Result<MapObject> PutPointsBetween(const CGDatabase& database, const MapObject& object, OBJHANDLE from, OBJHANDLE to,
                                   std::span<const OBJHANDLE> points);

using BoundaryChange = std::function<Result<MapObject>(const MapObject& object)>;
// All objects in one step, or none: neighbours must go on sharing their points.
CQvError ChangeBoundary(CGDatabase& database, std::span<const OBJHANDLE> objects, const BoundaryChange& change);

} // namespace qv
