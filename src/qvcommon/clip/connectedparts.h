// Takes an area apart into the pieces in which its inside hangs together.
#pragma once

#include "qvcommon/base/qvpoint.h"

#include <cstdint>
#include <span>
#include <vector>

namespace qv::clip {

// Indexes of vertices in the order of a closed way; the inside of the area lies to its left on the map.
using Outline = std::vector<std::int32_t>;

// A hole that touches the outline belongs to it: the way then passes the common vertex twice.
struct ConnectedPart
{
    Outline outline;
    std::vector<Outline> holes;
};

// The contours may touch themselves and each other in vertices.
std::vector<ConnectedPart> ConnectedParts(std::span<const CQvPoint3> points, const std::vector<Outline>& contours);

} // namespace qv::clip
