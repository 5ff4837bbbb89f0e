// Arcs as exchange formats write them: one bulge for each vertex, the tangent of a quarter of the angle by which the
// line turns up to the next vertex. Positive is counter-clockwise, 0 straight.
#pragma once

#include "qvcommon/geometry/arcs.h"

#include <span>
#include <vector>

// 0 when the points give no arc; a full circle has no bulge.
double GMArc3Point2Bulge(const CQvPoint2& p1, const CQvPoint2& p2, const CQvPoint2& p3, GMArcEnd end = GMArcEnd::Third);

// Nothing when the bulge gives no arc.
std::optional<CQvPoint2> GMBulge2ArcMidPoint(double bulge, const CQvPoint2& from, const CQvPoint2& to);

struct GMBulgeLine
{
    QvPoints2 vertices;
    std::vector<double> bulges;
};

GMBulgeLine GMPoint3Arr2PointsBulges(std::span<const CQvPoint3> line);

// Two segments on one circle become a single arc. Lists of different length give the vertices without arcs.
QvPoints3 GMPointsBulges2Point3Arr(std::span<const CQvPoint2> vertices, std::span<const double> bulges);
QvPoints3 GMPointsBulges2Point3Arr(std::span<const CQvPoint3> vertices, std::span<const double> bulges);
