/*
 * Clips two polygons, triangulates the remaining area and chains neighbouring triangles into
 * strips. Strips hold indexes into the area's points until the end, so shared corners are compared
 * as numbers, not coordinates.
 */
#include "qvcommon/clip/trianglestrips.h"

#include "qvcommon/clip/operations.h"
#include "qvcommon/clip/polygonpoints.h"
#include "qvcommon/clip/triangulation.h"

#include <algorithm>

namespace {

using Corners = std::array<std::int32_t, 3>;

bool IsIn(std::int32_t vertex, const Corners& triangle)
{
    return std::ranges::find(triangle, vertex) != triangle.end();
}

// Lengthens the strip when the triangle lies at its end.
bool TryAppend(std::vector<std::int32_t>& strip, const Corners& triangle)
{
    // The first triangle of a strip may still be turned.
    if (strip.size() == 3)
        std::ranges::stable_partition(strip, [&](std::int32_t vertex) { return !IsIn(vertex, triangle); });
    // With strip 0, 1, 2 and triangle 0, 2, 3, the strip is now 1, 0, 2 and becomes 1, 0, 2, 3.
    const std::int32_t a = strip[strip.size() - 2];
    const std::int32_t b = strip.back();
    // A refused triangle may still have reordered a strip of three, but its corners stay the same.
    if (!IsIn(a, triangle) || !IsIn(b, triangle))
        return false;
    strip.push_back(*std::ranges::find_if(triangle, [&](std::int32_t vertex) { return vertex != a && vertex != b; }));
    return true;
}

} // namespace

PO_TRISTRIP POTristripClip(QvPoOp operation, const PO_POLYGON& subject, const PO_POLYGON& clip)
{
    const QvPoints3 points = qv::clip::AreaOf(qv::clip::Clip(operation, subject, clip, qv::clip::Detail::All));
    std::vector<std::vector<std::int32_t>> strips;
    // Only the newest strip can grow, so the order of the triangles decides how many strips
    // result.
    for (const GM_TRIANGLE& triangle : GMPolygons2Triangles(points).triangles)
        if (strips.empty() || !TryAppend(strips.back(), triangle.corners))
            strips.emplace_back(triangle.corners.begin(), triangle.corners.end());

    PO_TRISTRIP result;
    for (const std::vector<std::int32_t>& strip : strips) {
        QvPoints2& vertices = result.emplace_back();
        for (const std::int32_t vertex : strip)
            vertices.push_back(points[vertex]);
    }
    return result;
}

PO_TRISTRIP POPolygonToTristrip(const PO_POLYGON& polygon)
{
    // Subtracting an empty polygon leaves the whole area.
    return POTristripClip(QvPoOp::Difference, polygon, {});
}
