// A free station is written behind the sightings that it was computed from. Where those of the station before end, no
// recorder says.
#pragma once

#include "core/fieldbook/observation.h"

#include <span>

namespace qv {

// The first of the observations that were made from the new station. `oldest` is the first that may be: before it
// stands what surely belongs to the station before.
std::size_t FirstFromFreeStation(std::span<const REGISTERDATA_STC> observations, std::size_t oldest,
                                 const REGISTERDATA_STC& station);

// The same where the recorder marks such sightings: all of them, but for checks that the station before ended with.
std::size_t FirstOfResection(std::span<const REGISTERDATA_STC> observations, std::size_t oldest,
                             const REGISTERDATA_STC& station);

} // namespace qv
