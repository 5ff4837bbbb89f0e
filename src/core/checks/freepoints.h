// Finds points that are there for a line or an area, but have none.
#pragma once

#include "core/database/gdatabase.h"

// A boundary point belongs to a parcel, a device to a conduit. Other points pass.
CQvError CheckFreePoint(const CGDatabase& database, const MapObject& object);
