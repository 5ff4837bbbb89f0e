// Exact tests on points whose coordinates are whole numbers. Sides decide the order of edges, and a single wrong one
// tears a contour apart, so no answer here depends on rounding.
#pragma once

#include "qvcommon/base/qvpoint.h"

#include <cmath>
#include <cstdint>

namespace qv::clip {

// The order from west to east, and from south to north within one meridian.
inline bool IsBefore(const CQvPoint2& a, const CQvPoint2& b)
{
    return a.y < b.y || (a.y == b.y && a.x < b.x);
}

// The sign of a * b - c * d, where rounding has made both products equal. They differ by less than a 64-bit number
// holds, so it does not matter that the products themselves are cut to that length.
inline int SignOfRest(double a, double b, double c, double d)
{
    // Twice the value, because corners of cells lie half a step beside the grid.
    const auto whole = [](double value) { return static_cast<std::uint64_t>(static_cast<std::int64_t>(2 * value)); };
    const auto rest = static_cast<std::int64_t>(whole(a) * whole(b) - whole(c) * whole(d));
    return (rest > 0) - (rest < 0);
}

// +1 when `point` lies to the left of the direction from-to on the map, -1 to the right, 0 on the line.
inline int Side(const CQvPoint2& from, const CQvPoint2& to, const CQvPoint2& point)
{
    const double dx = to.x - from.x;
    const double dy = to.y - from.y;
    const double px = point.x - from.x;
    const double py = point.y - from.y;
    const double left = dy * px;
    const double right = dx * py;
    if (left != right)
        return left > right ? 1 : -1; // rounding may make two products equal, but never swaps them
    return SignOfRest(dy, px, dx, py);
}

// a.x * b.y - a.y * b.x, precise also when the two products nearly cancel.
inline double PreciseCross(const CQvPoint2& a, const CQvPoint2& b)
{
    const double plus = a.x * b.y;
    const double minus = a.y * b.x;
    return (plus - minus) + (std::fma(a.x, b.y, -plus) - std::fma(a.y, b.x, -minus));
}

} // namespace qv::clip
