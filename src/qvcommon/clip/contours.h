// The contours that an operation leaves, in whole grid steps.
#pragma once

#include "qvcommon/base/qvpoint.h"
#include "qvcommon/clip/arena.h"

#include <cstdint>

namespace qv::clip {

struct Contour
{
    std::int32_t first; // range of points
    std::int32_t last;
    bool isHole;

    std::int32_t Size() const { return last - first; }
};

struct Contours
{
    explicit Contours(std::pmr::memory_resource* memory) : points(memory), all(memory) {}

    Scratch<CQvPoint2> points; // of all contours, one behind the other
    Scratch<Contour> all;
};

} // namespace qv::clip
