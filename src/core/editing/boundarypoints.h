// Points that come into the boundary which lines and areas share, or go from it.
#pragma once

#include "core/database/gdatabase.h"
#include "qvcommon/base/result.h"

#include <functional>
#include <span>
#include <vector>

namespace qv {

// Copies of the object with the change made; an error tells why there can be none.
Result<MapObject> TakePointOut(const CGDatabase& database, const MapObject& object, OBJHANDLE point);
// The points stand in their order from `from` to `to`, whichever way the object runs.
Result<MapObject> PutPointsBetween(const CGDatabase& database, const MapObject& object, OBJHANDLE from, OBJHANDLE to,
                                   std::span<const OBJHANDLE> points);

using BoundaryChange = std::function<Result<MapObject>(const MapObject& object)>;
// All objects in one step, or none: neighbours must go on sharing their points.
CQvError ChangeBoundary(CGDatabase& database, std::span<const OBJHANDLE> objects, const BoundaryChange& change);

} // namespace qv
