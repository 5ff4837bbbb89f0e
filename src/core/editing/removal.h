// Takes an object out of the job, on request with the points that it stands on.
#pragma once

#include "core/database/gdatabase.h"

#include <vector>

namespace qv {

enum class Removal
{
    Remove, // it stays, marked, for the centre
    Erase
};

CQvError CheckRemoval(const CGDatabase& database, const MapObject& object, Removal how);
// Points that others still need, or that the user may not touch, stay.
CQvError TakeOut(CGDatabase& database, OBJHANDLE object, Removal how, bool withPoints = false);

// Others have changed these objects. A removed point comes back when something stands on it; gives these points.
std::vector<OBJHANDLE> RestoreNeededPoints(CGDatabase& database, const std::vector<OBJHANDLE>& objects);

} // namespace qv
