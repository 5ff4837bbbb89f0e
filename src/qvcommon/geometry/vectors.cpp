/*
 * Works out directions, turns and sides from difference vectors. Subtracting before multiplying
 * keeps the products small even when the coordinates are in the millions. The side of a point and
 * the rectangle test both rest on the sign of a cross product.
 */
#include "qvcommon/geometry/vectors.h"

#include "qvcommon/geometry/angles.h"
#include "qvcommon/geometry/tolerances.h"

double GMVectAngle(const CQvPoint2& from, const CQvPoint2& to)
{
    const CQvPoint2 vector = qv::Difference(from, to);
    if (std::abs(vector.x) <= qv::SamePoint && std::abs(vector.y) <= qv::SamePoint)
        return 0;
    // With x to the north, atan2 already runs clockwise, but from -pi to pi: a vector (0, -1)
    // gives -pi/2, which becomes 3/2 pi.
    const double angle = std::atan2(vector.y, vector.x);
    return angle < 0 ? GMNormalizeAngle(angle) : angle;
}

CQvPoint2 GMRotatePoint(const CQvPoint2& centre, double angle, const CQvPoint2& point)
{
    const CQvPoint2 arm = qv::Difference(centre, point);
    const double c = std::cos(angle);
    const double s = std::sin(angle);
    return {centre.x + arm.x * c - arm.y * s, centre.y + arm.x * s + arm.y * c};
}

int GMSituationPnt(const CQvPoint2& from, const CQvPoint2& to, const CQvPoint2& point)
{
    const CQvPoint2 direction = qv::Difference(from, to);
    const CQvPoint2 arm = qv::Difference(from, point);
    const double product = qv::Cross(direction, arm);
    // Rounding of the coordinates grows with the lengths it is multiplied by. At x = 7,000,000
    // with both spans 100, the noise adds about 6e-7 to the fixed 5e-7.
    const double limit = qv::SideProduct + qv::CoordinateNoise(from) * (qv::Span(direction) + qv::Span(arm));
    return product > limit ? 1 : product < -limit ? -1 : 0;
}

bool GMVectCrossRect(const CQvPoint2& p1, const CQvPoint2& p2, const CQvRect& rect)
{
    CQvRect box;
    box.Include(p1);
    box.Include(p2);
    if (!box.Overlaps(rect))
        return false;
    if (rect.Contains(p1) || rect.Contains(p2))
        return true;
    // The boxes overlap, so the segment misses the rectangle only when all four corners lie on one side of its line.
    const CQvPoint2 direction = qv::Difference(p1, p2);
    bool left = false;
    bool right = false;
    for (const CQvPoint2 corner : {CQvPoint2{rect.minX, rect.minY}, CQvPoint2{rect.minX, rect.maxY},
                                   CQvPoint2{rect.maxX, rect.minY}, CQvPoint2{rect.maxX, rect.maxY}}) {
        const double side = qv::Cross(direction, qv::Difference(p1, corner));
        // A corner exactly on the line sets both flags, so a mere touch counts as crossing.
        left |= side <= 0;
        right |= side >= 0;
    }
    return left && right;
}
