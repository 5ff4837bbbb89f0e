// Short ways to write areas in tests.
#pragma once

#include "qvcommon/base/qvpoint.h"

#include <ostream>

inline constexpr VertexFlag Outer = VertexFlag::OuterContour;
inline constexpr VertexFlag Hole = VertexFlag::Hole;

// Coordinates this large leave a double steps of about 1e-9, so shapes moved here also test
// tolerances.
inline constexpr CQvPoint2 National{5600000, 7500000};

// Closed: the first vertex comes again as the fifth, without the mark, so that boxes can be joined
// with + and still be told apart by their starts.
inline QvPoints3 Box(double x1, double y1, double x2, double y2, VertexFlags start = Outer)
{
    return {{x1, y1, start}, {x2, y1}, {x2, y2}, {x1, y2}, {x1, y1}};
}

inline QvPoints3 operator+(QvPoints3 a, const QvPoints3& b)
{
    a.insert(a.end(), b.begin(), b.end());
    return a;
}

inline QvPoints3 Moved(QvPoints3 points, const CQvPoint2& by)
{
    for (CQvPoint3& point : points) {
        point.x += by.x;
        point.y += by.y;
    }
    return points;
}

// GoogleTest finds this by the type of the point and uses it in its messages; a height that is not
// set is left out.
inline void PrintTo(const CQvPoint3& point, std::ostream* out)
{
    *out << '(' << point.x << ' ' << point.y;
    if (qv::IsSet(point.z))
        *out << ' ' << point.z;
    if (!point.flags.IsEmpty())
        *out << " flags " << point.flags.ToBits();
    *out << ')';
}
