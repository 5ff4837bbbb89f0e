// Known points whose coordinates were typed, into the instrument or the list, and are not those of the map.
#pragma once

#include "core/database/gdatabase.h"
#include "core/fieldbook/observation.h"
#include "core/fieldbook/places.h"

namespace qv {

struct MapDifference
{
    std::size_t record;
    PointPlace onMap; // the nearest that the map has under the number
    double distance;  // metres
};

// Each point once.
std::vector<MapDifference> FindMapDifferences(const CGDatabase& database, const Observations& records);

} // namespace qv
