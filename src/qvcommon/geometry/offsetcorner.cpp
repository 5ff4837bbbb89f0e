/*
 * Moves both segments sideways by the distance and crosses the lines through them.
 */
#include "qvcommon/geometry/offsetcorner.h"

#include "qvcommon/geometry/angles.h"
#include "qvcommon/geometry/intersection.h"
#include "qvcommon/geometry/vectors.h"

CQvPoint2 GetOffsetCorner(const CQvPoint2& before, const CQvPoint2& corner, const CQvPoint2& after, double distance,
                          GMSide side)
{
    constexpr double onePoint = 1e-4; // the line goes nearly straight on, and a crossing would be a matter of chance
    if (distance <= 0)
        return corner;
    // Azimuths grow clockwise from north, so a quarter turn more points to the right.
    const double turn = side == GMSide::Right ? qv::Pi / 2 : -qv::Pi / 2;
    const double across1 = GMVectAngle(before, corner) + turn;
    const double across2 = GMVectAngle(corner, after) + turn;
    const CQvPoint2 end1 = GMPolar(corner, across1, distance);
    const CQvPoint2 start2 = GMPolar(corner, across2, distance);
    if (std::abs(end1.x - start2.x) < onePoint && std::abs(end1.y - start2.y) < onePoint)
        return end1;
    // North from (0, 0) to (10, 0), then east, at 2 to the right: the parallels y = 2 and x = 8
    // meet at (8, 2).
    const CQvPoint2 crossing =
        GMInters(GMPolar(before, across1, distance), end1, start2, GMPolar(after, across2, distance), GMLineMode::Lines)
            .point;
    return crossing.IsNull() ? end1 : crossing;
}
