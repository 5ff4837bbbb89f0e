// Parcels, points and buildings are numbered within a precinct: each village has its own 115.
#pragma once

#include "core/database/gdatabase.h"

namespace qv {

// Also where one of them says nothing, and the map does not either.
bool MayShareNumbers(const CGDatabase& database, const MapObject& a, const MapObject& b);

} // namespace qv
