// Addresses say their street twice: by its name, and by their tie to it.
#pragma once

#include "core/database/gdatabase.h"

namespace qv {

// Each street has a house 1. True where one of them knows no streets.
bool LieAtOneStreet(const CGDatabase& database, const MapObject& a, const MapObject& b);

} // namespace qv
