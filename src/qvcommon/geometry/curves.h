// Curves that the map cannot hold, as points: circles, ellipses and smooth curves through given points.
#pragma once

#include "qvcommon/base/qvpoint.h"
#include "qvcommon/geometry/angles.h"

#include <array>
#include <span>

// A regular polygon, clockwise from north, its first point not repeated. Nothing for a radius that is not positive.
QvPoints3 GMCircle2Poly(const CQvPoint2& centre, double radius, double step);

// An ellipse with these whole lengths along east and north, turned by `rotation`. Angles start in the unturned north;
// a whole ellipse is closed by its first point.
QvPoints3 GMEllipse2Splajn(const CQvPoint3& centre, double lengthY, double lengthX, double rotation,
                           double startAngle = 0, double endAngle = qv::FullCircle);

// The smooth curve through the points, within `tolerance` metres.
QvPoints3 GMBSpline2Polyline(std::span<const CQvPoint3> points, double tolerance);

class CBezierSpline
{
public:
    // The curve as cubic segments: knot, two control points, knot, two control points ... last knot. It is closed when
    // the last knot is the first one. Nothing for fewer than two knots.
    static QvPoints2 GetBSplineKnots(std::span<const CQvPoint2> knots);

    // One cubic segment as points, both ends included, within `tolerance`.
    static QvPoints2 BSpline2Polyline(const std::array<CQvPoint2, 4>& segment, double tolerance = 1);
};
