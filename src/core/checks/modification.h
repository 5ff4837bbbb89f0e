// Whether an edited copy may take the place of its stored object: the right to edit it, and for a point that the lines
// and areas on it stay sound.
#pragma once

#include "core/database/gdatabase.h"

CQvError CheckObjectModification(const CGDatabase& database, const MapObject& edited);
// Of a point that moved or changed its code.
CQvError CheckPointChange(const CGDatabase& database, const MapObject& editedPoint);
