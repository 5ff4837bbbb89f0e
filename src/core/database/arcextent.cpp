#include "core/database/arcextent.h"

#include <cmath>

namespace qv {

namespace {

// Twice the area of the triangle; its sign tells on which side of the line a-b the third point lies.
double Side(const CQvPoint2& a, const CQvPoint2& b, const CQvPoint2& c)
{
    return (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
}

} // namespace

CQvRect ArcExtent(const CQvPoint2& start, const CQvPoint2& middle, const CQvPoint2& end)
{
    CQvRect extent;
    if (start.IsNull() || middle.IsNull() || end.IsNull())
        return extent;
    const CQvPoint2 b{middle.x - start.x, middle.y - start.y};
    const CQvPoint2 c{end.x - start.x, end.y - start.y};
    const double side = Side({0, 0}, c, b);
    const double bb = b.x * b.x + b.y * b.y;
    const double cc = c.x * c.x + c.y * c.y;
    const CQvPoint2 centre{(b.y * cc - c.y * bb) / (2 * side), (c.x * bb - b.x * cc) / (2 * side)};
    const double radius = std::hypot(centre.x, centre.y);
    if (!std::isfinite(radius) || radius > 1e7)
        return extent;
    for (const CQvPoint2& point : {start, middle, end})
        extent.Include(point);
    const CQvPoint2 outermost[] = {{centre.x + radius, centre.y},
                                   {centre.x - radius, centre.y},
                                   {centre.x, centre.y + radius},
                                   {centre.x, centre.y - radius}};
    // The arc is the part of its circle on the side of the chord where its middle lies.
    for (const CQvPoint2& point : outermost)
        if (Side({0, 0}, c, point) * side > 0)
            extent.Include(CQvPoint2{start.x + point.x, start.y + point.y});
    return extent;
}

} // namespace qv
