// The order in which the report of an adjustment lists the points: from one border of the network to the other, so
// that neighbours stand near each other.
#pragma once

#include "qvcommon/survey/network.h"

#include <vector>

namespace qv {

std::vector<std::size_t> NumberPoints(const QvNetwork& network);

} // namespace qv
