// Parcels, points and buildings are numbered within a precinct: each village has its own 115. Addresses are numbered
// along their street.
#pragma once

#include "core/database/gdatabase.h"

namespace qv {

// Also where one of them says nothing, and the map does not either.
bool MayShareNumbers(const CGDatabase& database, const MapObject& a, const MapObject& b);

// A new object that only has the precinct of the job gets that of the parcels on which it lies.
MapObject InPrecinctOfPlace(const CGDatabase& database, MapObject object);

} // namespace qv
