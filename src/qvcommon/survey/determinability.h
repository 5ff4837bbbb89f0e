// Whether the observations are enough to determine each point at all.
#pragma once

#include "qvcommon/survey/network.h"

#include <vector>

namespace qv {

// For each point the number of independent elements that determine it; coordinates of a fixed point are two.
std::vector<std::size_t> CountDeterminingElements(const QvNetwork& network);

} // namespace qv
