// What all texts on the map have in common, those of objects and those of the drawing.
#pragma once

#include "qvcommon/geometry/angles.h"

#include <cstddef>

namespace qv {

inline constexpr std::size_t LongestMapText = 63; // job files have no room for more
inline constexpr double East = Pi / 2;            // the azimuth of a text that lies level

} // namespace qv
