// Azimuths, lengths and sides of single vectors. An azimuth runs clockwise from north (+x) towards east (+y).
#pragma once

#include "qvcommon/geometry/qvrect.h"

#include <cmath>

// 0 <= azimuth < 2 pi; 0 for two points in the same place.
double GMVectAngle(const CQvPoint2& from, const CQvPoint2& to);

inline double GMVectLen(const CQvPoint2& from, const CQvPoint2& to)
{
    const double dx = to.x - from.x;
    const double dy = to.y - from.y;
    return std::sqrt(dx * dx + dy * dy);
}

inline CQvPoint2 GMPolar(const CQvPoint2& from, double azimuth, double distance)
{
    return {from.x + distance * std::cos(azimuth), from.y + distance * std::sin(azimuth)};
}

// Turns clockwise on the map for a positive angle.
CQvPoint2 GMRotatePoint(const CQvPoint2& centre, double angle, const CQvPoint2& point);

// +1 when `point` lies to the right of the direction from-to, -1 to the left, 0 on the line.
int GMSituationPnt(const CQvPoint2& from, const CQvPoint2& to, const CQvPoint2& point);

// True when the segment touches or crosses the rectangle or lies in it.
bool GMVectCrossRect(const CQvPoint2& p1, const CQvPoint2& p2, const CQvRect& rect);

namespace qv {

constexpr CQvPoint2 Difference(const CQvPoint2& from, const CQvPoint2& to)
{
    return {to.x - from.x, to.y - from.y};
}

// Twice the area between two vectors; positive when `b` points to the right of `a`.
constexpr double Cross(const CQvPoint2& a, const CQvPoint2& b)
{
    return a.x * b.y - a.y * b.x;
}

constexpr double Dot(const CQvPoint2& a, const CQvPoint2& b)
{
    return a.x * b.x + a.y * b.y;
}

constexpr CQvPoint2 Middle(const CQvPoint2& a, const CQvPoint2& b)
{
    return {a.x + (b.x - a.x) / 2, a.y + (b.y - a.y) / 2};
}

// The sum of both parts: an upper bound of the length that costs no root.
inline double Span(const CQvPoint2& vector)
{
    return std::abs(vector.x) + std::abs(vector.y);
}

} // namespace qv
