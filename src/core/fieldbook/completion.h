// Known coordinates for stations and reference points that lack them.
#pragma once

#include "core/database/gdatabase.h"
#include "core/fieldbook/observation.h"

namespace qv {

struct Completion
{
    std::size_t completed = 0;
    std::vector<std::size_t> missing; // records that still lack coordinates
};

// From another record of the same point, else from the map. Recorders know many stations and reference points only by
// their number: that is enough where the map has a single point of that number.
Completion CompleteCoordinates(const CGDatabase& database, Observations& records);

} // namespace qv
