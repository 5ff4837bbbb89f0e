// Crossings of segments in the coordinates of a parallel line, which begin at its first vertex.
#pragma once

#include "qvcommon/geometry/offsetline.h"
#include "qvcommon/geometry/vectors.h"

#include <optional>
#include <span>

namespace qv {

// Where the lines of two segments meet, with its place along each of them.
struct Crossing
{
    CQvPoint2 point;
    double share1;
    double share2;

    bool IsInner() const { return share1 > 0 && share1 < 1 && share2 > 0 && share2 < 1; }
};

inline std::optional<Crossing> CrossingOf(const CQvPoint2& p1, const CQvPoint2& p2, const CQvPoint2& p3,
                                          const CQvPoint2& p4)
{
    constexpr double parallel = 1e-12;
    const CQvPoint2 u = Difference(p1, p2);
    const CQvPoint2 v = Difference(p3, p4);
    const double turn = Cross(u, v);
    if (std::abs(turn) < parallel)
        return {};
    const CQvPoint2 offset = Difference(p1, p3);
    const double share1 = Cross(offset, v) / turn;
    return Crossing{{p1.x + share1 * u.x, p1.y + share1 * u.y}, share1, Cross(offset, u) / turn};
}

inline CQvRect BoxOf(std::span<const CQvPoint2> points)
{
    CQvRect box;
    for (const CQvPoint2& point : points)
        box.Include(point);
    return box.Enlarged(SameCorner);
}

} // namespace qv
