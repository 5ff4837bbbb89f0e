// Known coordinates for stations and reference points that lack them.
#pragma once

#include "core/database/gdatabase.h"
#include "core/fieldbook/observation.h"

namespace qv {

// From another record of the same point, else from the map. Gives the number of records that were completed.
std::size_t CompleteCoordinates(const CGDatabase& database, Observations& records);

} // namespace qv
