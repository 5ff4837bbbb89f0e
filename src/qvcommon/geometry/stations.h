// Places at equal distances along a line.
#pragma once

#include "qvcommon/geometry/vectors.h"

#include <cmath>

namespace qv {

// How many steps fit into a length. A length of whole steps must not lose one by rounding.
inline int StepsIn(double length, double step)
{
    constexpr double slack = 1e-9;
    return static_cast<int>(std::floor(length / step + slack));
}

inline CQvPoint2 PointAlong(const CQvPoint2& from, const CQvPoint2& to, double distance)
{
    const double share = distance / GMVectLen(from, to);
    return {from.x + share * (to.x - from.x), from.y + share * (to.y - from.y)};
}

} // namespace qv
