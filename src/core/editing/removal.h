// Takes an object out of the job, on request with the points that it stands on.
#pragma once

#include "core/database/gdatabase.h"

namespace qv {

enum class Removal
{
    Remove, // it stays, marked, for the centre
    Erase
};

CQvError CheckRemoval(const CGDatabase& database, const MapObject& object, Removal how);
// Points that others still need, or that the user may not touch, stay.
CQvError TakeOut(CGDatabase& database, OBJHANDLE object, Removal how, bool withPoints = false);

} // namespace qv
