// Checks whether an area is built as the rest of the program expects it.
#pragma once

#include "qvcommon/base/qvpoint.h"

#include <cstddef>
#include <span>

// The numbers are part of the interface.
enum class GMPolyFault
{
    None = 0,
    TooFewPoints = 1,  // two points or less in a contour
    RepeatedPoint = 2, // two neighbouring points in one place
    Crossing = 3,      // a contour crosses itself or another one, or two overlap
    WrongKind = 4, // a contour start without a proper mark, or a mark that contradicts how contours lie in each other
    NoArea = 6,
    SharedEdge = 7, // two contours run along one line
};

struct GMPolyDefinition
{
    GMPolyFault fault = GMPolyFault::None;
    std::size_t index = 0; // the point to show: the start of the faulty contour or edge
};

// Reports the fault that comes first. Arcs must have been turned into points.
GMPolyDefinition GMCheckPolyDef(std::span<const CQvPoint3> structure);
