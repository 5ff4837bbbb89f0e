// The edges of a road, a ditch or a wall from one measured line and its width.
#pragma once

#include "qvcommon/base/qvpoint.h"

#include <span>

namespace qv {

enum class OutlineLine
{
    Axis,
    LeftEdge,
    RightEdge
};

// For an axis the left and the right point of each measured one, else the points of the other edge. Repeated points
// count once; fewer than two give nothing.
QvPoints2 ComputeOutline(std::span<const CQvPoint2> measured, OutlineLine line, double width);

} // namespace qv
