/*
 * Shifts and scales coordinates through one template, Moved, which takes the arithmetic as a
 * function: Into subtracts the origin and then divides, Back multiplies and then adds. The two
 * undo each other when they get the same scale and origin.
 */
#include "qvcommon/geometry/localframe.h"

namespace {

template <typename Point, typename Move>
Point Moved(Point point, const CQvPoint2& origin, Move move)
{
    if (!point.IsNull() && !origin.IsNull()) {
        // The height of a CQvPoint3 is neither moved nor scaled.
        point.x = move(point.x, origin.x);
        point.y = move(point.y, origin.y);
    }
    return point;
}

auto Into(double scale)
{
    return [scale](double coordinate, double origin) { return (coordinate - origin) / scale; };
}

auto Back(double scale)
{
    return [scale](double coordinate, double origin) { return coordinate * scale + origin; };
}

template <typename Point>
CQvPoint2 MoveInto(std::span<Point> points, double scale, std::optional<CQvPoint2> origin)
{
    if (points.empty())
        return {0, 0};
    // A copy, since the loop overwrites the first point, from which it may come.
    const CQvPoint2 zero = origin ? *origin : points.front();
    for (Point& point : points)
        point = Moved(point, zero, Into(scale));
    // Subtracting the negative origin adds it again at scale 1: with the origin (100, 200), the
    // point (103, 204) becomes (3, 4), and 3 - (-100) is 103.
    return {-zero.x, -zero.y};
}

} // namespace

CQvPoint2 GMNormalizePoint2(const CQvPoint2& point, double scale, const CQvPoint2& origin)
{
    return Moved(point, origin, Into(scale));
}

CQvPoint3 GMNormalizePoint3(const CQvPoint3& point, double scale, const CQvPoint2& origin)
{
    return Moved(point, origin, Into(scale));
}

CQvPoint2 GMDeNormalizePoint2(const CQvPoint2& point, double scale, const CQvPoint2& origin)
{
    return Moved(point, origin, Back(scale));
}

CQvPoint3 GMDeNormalizePoint(const CQvPoint3& point, double scale, const CQvPoint2& origin)
{
    return Moved(point, origin, Back(scale));
}

CQvPoint2 GMNormalizePoly(std::span<CQvPoint2> points, std::optional<CQvPoint2> origin)
{
    return MoveInto(points, 1, origin);
}

CQvPoint2 GMNormalizePoly(std::span<CQvPoint3> points, std::optional<CQvPoint2> origin)
{
    return MoveInto(points, 1, origin);
}

CQvPoint2 GMNormalizePoly(std::span<CQvPoint3> points, double scale, std::optional<CQvPoint2> origin)
{
    return MoveInto(points, scale, origin);
}

void GMDeNormalizePoly(std::span<CQvPoint3> points, double scale, const CQvPoint2& origin)
{
    for (CQvPoint3& point : points)
        point = Moved(point, origin, Back(scale));
}
