// Places at equal distances along a line.
#pragma once

#include "qvcommon/geometry/vectors.h"

#include <cmath>

namespace qv {

// How many steps fit into a length. A length of whole steps must not lose one by rounding; millions of steps are no
// drawing but a coordinate gone wrong, and give none.
inline int StepsIn(double length, double step)
{
    constexpr double slack = 1e-9;
    constexpr double mostSteps = 1e6;
    const double steps = std::floor(length / step + slack);
    return steps > 0 && steps <= mostSteps ? static_cast<int>(steps) : 0;
}

inline CQvPoint2 PointAlong(const CQvPoint2& from, const CQvPoint2& to, double distance)
{
    const double share = distance / GMVectLen(from, to);
    return {from.x + share * (to.x - from.x), from.y + share * (to.y - from.y)};
}

} // namespace qv
