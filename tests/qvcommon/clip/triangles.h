// What triangles cover, for tests of triangulations.
#pragma once

#include "qvcommon/clip/triangulation.h"

#include <cmath>

// Half of the cross product of two sides, without its sign, so the direction of the corners does
// not matter.
inline double TriangleArea(const CQvPoint2& a, const CQvPoint2& b, const CQvPoint2& c)
{
    return std::abs((b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x)) / 2;
}

// Corners are indices, so `points` must be the list the triangulation was made from.
inline double AreaOf(const GMTriangulation& triangulation, const QvPoints3& points)
{
    double sum = 0;
    for (const auto& [corners] : triangulation.triangles)
        sum += TriangleArea(points[corners[0]], points[corners[1]], points[corners[2]]);
    return sum;
}
