// The edge of the zone beside a way, from which buffers are made.
#pragma once

#include "qvcommon/base/qvpoint.h"

#include <span>

namespace qv::clip {

// Runs along a closed way, `distance` metres to its right on the map, and rounds the corners that lie on this side.
// What it surrounds to the left is what the way itself surrounds, and every place within the distance on its right; it
// may run around such a place several times and cross itself. The way must have two vertices or more, none of them
// repeated at once.
QvPoints2 BesideWay(std::span<const CQvPoint2> way, double distance);

} // namespace qv::clip
