// The closed rings that a polygon operation works on, in whole numbers of grid steps.
#pragma once

#include "qvcommon/base/qvpoint.h"
#include "qvcommon/clip/arena.h"

#include <cstdint>

namespace qv::clip {

// A vertex together with the edge that leaves it, which ends in the vertex behind it in memory.
struct RingVertex
{
    CQvPoint2 point;
    std::int32_t source = 0;  // the original edge: all parts of one edge share it; where a closing vertex repeats it
    std::uint8_t polygon = 0; // the bit of the polygon that the ring belongs to
    bool isNode = false;      // other edges may end here, too
    bool isClosing = false;   // repeats the first vertex of its ring: no edge leaves it
};

// All rings of an operation one behind the other, without edges of no length. Each ends with its first vertex once
// more.
using Rings = Scratch<RingVertex>;

// Makes a ring of the vertices from `start` to the last one.
inline void CloseRing(Rings& rings, std::size_t start)
{
    if (rings.size() == start)
        return;
    const CQvPoint2 first = rings[start].point;
    rings.push_back({.point = first, .source = static_cast<std::int32_t>(start), .isClosing = true});
}

// The vertex to which the ring goes on; a closing vertex stands for the first one.
inline std::int32_t NextInRing(const Rings& rings, std::int32_t vertex)
{
    return rings[vertex].isClosing ? rings[vertex].source + 1 : vertex + 1;
}

} // namespace qv::clip
