// Small shapes for the tables of the geometry tests, each tried where it is written and in national coordinates.
#pragma once

#include "qvcommon/base/qvpoint.h"

#include <array>
#include <gtest/gtest.h>
#include <initializer_list>

namespace shapes {

inline constexpr std::array<CQvPoint2, 2> Places{CQvPoint2{0, 0}, CQvPoint2{5600000, 7500000}};

inline CQvPoint2 At(const CQvPoint2& place, const CQvPoint2& point)
{
    return {point.x + place.x, point.y + place.y};
}

inline QvPoints3 At(const CQvPoint2& place, QvPoints3 points)
{
    for (CQvPoint3& point : points) {
        point.x += place.x;
        point.y += place.y;
    }
    return points;
}

// Clockwise on the map, its first vertex not repeated.
inline QvPoints3 Square(double from, double to, VertexFlags flags = {})
{
    return {{from, from, flags}, {to, from}, {to, to}, {from, to}};
}

inline QvPoints3 Joined(std::initializer_list<QvPoints3> contours)
{
    QvPoints3 all;
    for (const QvPoints3& contour : contours)
        all.insert(all.end(), contour.begin(), contour.end());
    return all;
}

inline ::testing::AssertionResult Near(const CQvPoint2& a, const CQvPoint2& b, double tolerance = 1e-7)
{
    if (std::abs(a.x - b.x) <= tolerance && std::abs(a.y - b.y) <= tolerance)
        return ::testing::AssertionSuccess();
    return ::testing::AssertionFailure() << "(" << a.x << ", " << a.y << ") is not (" << b.x << ", " << b.y << ")";
}

} // namespace shapes
