/*
 * Checks the coordinates of drawing primitives against a fixed bound, and the other numbers of
 * texts and blocks for being finite.
 */
#include "core/database/place.h"

#include <algorithm>
#include <cmath>

bool qv::IsOnEarth(const CQvPoint2& point)
{
    constexpr double farthest = 1e8; // metres
    // A NaN compares false, so it fails here too.
    return std::abs(point.x) <= farthest && std::abs(point.y) <= farthest;
}

bool qv::HasPlace(const CPrimPolyline& line)
{
    // A line without points passes.
    return std::ranges::all_of(line.points, IsOnEarth);
}

bool qv::HasPlace(const CPrimText& text)
{
    return IsOnEarth(text.position) && std::isfinite(text.height) && std::isfinite(text.angle);
}

bool qv::HasPlace(const CPrimPoint& point)
{
    return IsOnEarth(point.position);
}

bool qv::HasPlace(const CPrimBlock& block)
{
    return IsOnEarth(block.position) && std::isfinite(block.angle) && std::isfinite(block.scaleX) &&
           std::isfinite(block.scaleY);
}
