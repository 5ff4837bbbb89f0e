/*
 * Cuts lines by an area and makes lines into areas. ClipPolylineByPolygon has every segment cut by
 * ClipSegmentByPolygon and joins the pieces where their ends are exactly equal, so the cutting
 * must give back the ends of a segment unchanged. LineToThinPolygon works on its own.
 */
#include "core/settlement/settledlines.h"

#include "qvcommon/geometry/contours.h"
#include "qvcommon/geometry/measures.h"
#include "qvcommon/geometry/tolerances.h"
#include "qvcommon/geometry/vectors.h"

#include <algorithm>

std::vector<std::pair<CQvPoint2, CQvPoint2>> ClipSegmentByPolygon(const CQvPoint2& from, const CQvPoint2& to,
                                                                  std::span<const CQvPoint3> polygon)
{
    const double length = GMVectLen(from, to);
    const auto at = [&](double distance) {
        const double share = distance / length;
        // At the full length the given end is returned itself, because a computed one could differ
        // in the last digits and break the joining of pieces. Otherwise it is interpolated: from x
        // 10 to x 20, a distance of 4 gives x 14.
        return share >= 1 ? to : CQvPoint2{from.x + share * (to.x - from.x), from.y + share * (to.y - from.y)};
    };
    std::vector<std::pair<CQvPoint2, CQvPoint2>> parts;
    // Stretches no longer than SamePlace are mere touches of the boundary and are dropped.
    for (const qv::Stretch& stretch : qv::StretchesInArea(polygon, from, to))
        if (stretch.to - stretch.from > qv::SamePlace)
            parts.emplace_back(at(stretch.from), at(stretch.to));
    return parts;
}

std::vector<QvPoints2> ClipPolylineByPolygon(std::span<const CQvPoint3> polygon, std::span<const CQvPoint3> polyline)
{
    std::vector<QvPoints2> parts;
    for (std::size_t i = 1; i < polyline.size(); ++i) {
        if (qv::StartsContour(polyline[i]))
            continue;
        for (const auto& [from, to] : ClipSegmentByPolygon(polyline[i - 1], polyline[i], polygon)) {
            if (parts.empty() || parts.back().back() != from)
                parts.push_back({from});
            parts.back().push_back(to);
        }
    }
    // A closed line may begin inside.
    if (parts.size() > 1 && parts.back().back() == parts.front().front()) {
        // The first part continues the last one; its first point is left out, as it is already
        // there.
        parts.back().insert(parts.back().end(), parts.front().begin() + 1, parts.front().end());
        parts.erase(parts.begin());
    }
    return parts;
}

QvPoints3 LineToThinPolygon(std::span<const CQvPoint3> line)
{
    constexpr double width = 0.00005;
    constexpr double sharpest = 0.01; // of a corner, so that its tip does not run away
    QvPoints3 contour;
    // Repeated points are dropped, since a segment without length has no direction and would lead
    // to a division by zero. Flags of the line are not copied.
    for (const CQvPoint3& point : line)
        if (contour.empty() || std::abs(point.x - contour.back().x) > qv::SamePlace ||
            std::abs(point.y - contour.back().y) > qv::SamePlace)
            contour.push_back({point.x, point.y});
    const std::size_t count = contour.size();
    if (count < 2)
        return {};
    const auto direction = [&](std::size_t segment) {
        const CQvPoint2 way = qv::Difference(contour[segment], contour[segment + 1]);
        const double length = std::hypot(way.x, way.y);
        return CQvPoint2{way.x / length, way.y / length};
    };
    // The way back runs from the last point to the first, beside the line, which closes the ring.
    // The new points are added behind the first `count`, so the indices of the line stay valid. At
    // both ends the two directions are the same.
    for (std::size_t i = count; i-- > 0;) {
        const CQvPoint2 before = direction(i > 0 ? i - 1 : 0), after = direction(std::min(i, count - 2));
        // On a straight stretch the product is 1, the share is half the width and the two normals
        // add up to the full width. At a right angle it is 0, and the point moves by 1.41 widths,
        // to where the shifted sides meet.
        const double share = width / std::max(1 + qv::Dot(before, after), sharpest);
        contour.push_back({contour[i].x - share * (before.y + after.y), contour[i].y + share * (before.x + after.x)});
    }
    contour.front().flags = VertexFlag::OuterContour;
    return contour;
}
