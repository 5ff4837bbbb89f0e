// The edge of the zone beside a way, from which buffers are made.
#pragma once

#include "qvcommon/base/qvpoint.h"

#include <span>

namespace qv::clip {

enum class Steps
{
    Overlooked, // a step that is much shorter than the distance can leave a gap beside its neighbours
    Minded      // no gaps; takes long for ways with many such steps
};

struct WayBeside
{
    QvPoints2 way;
    std::size_t cuts = 0; // corners that were given more room because of steps; each makes the way cross itself more
};

// Runs along a closed way, `distance` metres to its right on the map, and rounds the corners that lie on this side.
// What it surrounds to the left is what the way itself surrounds, and every place within the distance on its right; it
// may run around such a place several times and cross itself. The way must have two vertices or more, none of them
// repeated at once.
WayBeside BesideWay(std::span<const CQvPoint2> way, double distance, Steps steps);

} // namespace qv::clip
