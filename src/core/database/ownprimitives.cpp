/*
 * Turns the polylines and splines an object brings with it into point lists, vertex by vertex,
 * with curves shown by flagged arc points or a finer polyline.
 */
#include "core/database/ownprimitives.h"

#include "qvcommon/geometry/bulges.h"
#include "qvcommon/geometry/curves.h"

#include <cmath>

QvPoints3 PolylinePrimToPoints(const CPrimObjPolyline& polyline)
{
    constexpr double straightBulge = 1e-6;
    QvPoints3 points;
    for (std::size_t i = 0; i < polyline.vertices.size(); ++i) {
        const CPrimObjPolyVertex& vertex = polyline.vertices[i];
        points.emplace_back(vertex.x, vertex.y, vertex.z);
        // The last vertex has no next one, so its bulge is ignored.
        if (polyline.kind != PrimitiveKind::BulgedPolyline || std::abs(vertex.bulge) <= straightBulge ||
            i + 1 == polyline.vertices.size())
            continue;
        const CPrimObjPolyVertex& next = polyline.vertices[i + 1];
        // The arc's end comes with the next round. From (0,0) to (2,0) a bulge of 1 gives a half
        // circle of radius 1; without a middle the segment stays straight.
        if (const auto middle = GMBulge2ArcMidPoint(vertex.bulge, {vertex.x, vertex.y}, {next.x, next.y})) {
            points.back().flags = VertexFlag::ArcStart;
            points.emplace_back(*middle);
        }
    }
    return points;
}

QvPoints3 SplinePrimToPoints(const CPrimObjSpline& spline)
{
    constexpr double tolerance = 0.01; // metres
    QvPoints3 points;
    for (const CPrimObjVertex& control : spline.controls)
        points.emplace_back(control.x, control.y, control.z);
    return spline.kind == PrimitiveKind::Spline ? GMBSpline2Polyline(points, tolerance) : points;
}
