// What speaks against the coordinates that were computed from a field book, or is missing in them, though every station
// could be oriented.
#pragma once

#include "core/fieldbook/observation.h"

namespace qv {

// Instruments and known points err by less; systems of heights differ by more. Metres.
inline constexpr double DoubtfulHeight = 0.1;

// One message for each point or kind of fault.
std::vector<std::string> FindContradictions(const Observations& records);

} // namespace qv
