// The closed rings that a polygon operation works on, in whole numbers of grid steps.
#pragma once

#include "qvcommon/base/qvpoint.h"

#include <cstdint>
#include <vector>

namespace qv::clip {

// A vertex together with the edge that leaves it.
struct RingVertex
{
    CQvPoint2 point;
    std::int32_t previous = 0;
    std::int32_t next = 0;
    std::int32_t source = 0;  // the original edge: all parts of one edge share it
    std::uint8_t polygon = 0; // the bit of the polygon that the ring belongs to
    bool isNode = false;      // other edges may end here, too
};

// All rings of an operation one behind the other, without edges of no length.
using Rings = std::vector<RingVertex>;

// Joins the vertices from `start` up to `end` into one ring.
inline void CloseRing(Rings& rings, std::size_t start, std::size_t end)
{
    const auto first = static_cast<std::int32_t>(start);
    const auto last = static_cast<std::int32_t>(end) - 1;
    for (std::int32_t i = first; i <= last; ++i) {
        rings[i].previous = i == first ? last : i - 1;
        rings[i].next = i == last ? first : i + 1;
    }
}

} // namespace qv::clip
