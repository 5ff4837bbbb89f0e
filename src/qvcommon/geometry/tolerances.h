// What counts as "the same place" in plane geometry, each limit with its reason. Limits are metres unless said.
#pragma once

#include "qvcommon/base/qvpoint.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace qv {

// Surveys are precise to a centimetre and files hold millimetres: nearer than this is the same place.
inline constexpr double SamePlace = 0.001;

// A vector shorter than this is rounding noise and has no azimuth.
inline constexpr double SamePoint = 1e-6;

// Cross products (square metres) below this are a point on the line, or two lines of one direction.
inline constexpr double OnLineProduct = 1e-7;

// The same for the side of a point, where a caller would rather hear "on the line" than a doubtful side.
inline constexpr double SideProduct = 5e-7;

// Share of a segment's length within which a crossing counts as its end.
inline constexpr double EndShare = 1e-7;

// Share of a segment's length that a computed crossing may lie before or behind it by rounding alone.
inline constexpr double RoundingShare = 1e-10;

// Above this many metres coordinates are national ones, and a crossing at a flat angle may be off by this much.
inline constexpr double CrossingShift = 1e-6;

// How far apart two equal places may be because their coordinates are stored in doubles: nothing near the origin,
// some nanometres at seven million metres. Every absolute limit is widened by it, so that a shape gives the same
// answers wherever it lies.
inline double CoordinateNoise(const CQvPoint2& point)
{
    return 2 * std::numeric_limits<double>::epsilon() * std::max(std::abs(point.x), std::abs(point.y));
}

} // namespace qv
