// Areas, lengths, orientation and extent of lines and areas. Arcs count as their chords; GMArcPoly2Poly turns them
// into points first.
#pragma once

#include "qvcommon/geometry/qvrect.h"

#include <cstddef>
#include <span>
#include <vector>

// Of one contour when `start` is its first vertex (`count` -1: up to the next contour), or of the whole area with its
// holes taken off.
double GMPolyArea(std::span<const CQvPoint3> area, std::ptrdiff_t start = -1, std::ptrdiff_t count = -1);

// +1 for a contour that runs counter-clockwise on the map (north up), -1 for clockwise, 0 for one without area.
int GMPolyDirection(std::span<const CQvPoint3> area, std::ptrdiff_t start = 0, std::ptrdiff_t count = -1);

// The area that both have in common.
double GMPolyIntArea(std::span<const CQvPoint3> areaA, std::span<const CQvPoint3> areaB);

// Jumps between contours and closing edges do not count.
double GMPolyLen(std::span<const CQvPoint3> line);

// Length of the part of a line, or of the segment p1-p2, that lies in the area or on its boundary.
double GMPolyIntLen(std::span<const CQvPoint3> area, std::span<const CQvPoint3> line);
double GMPolyIntLen1Seg(std::span<const CQvPoint3> area, const CQvPoint2& p1, const CQvPoint2& p2);

CQvRect GMPolyBoundaryRect(std::span<const CQvPoint3> points);

// Height of the plane through three points; along an edge when they form no triangle in plan.
double GMGetPntsHOnFace(std::span<const CQvPoint3, 3> triangle, const CQvPoint2& point);

double GMTriangleInSpaceArea(std::span<const CQvPoint3, 3> triangle);

namespace qv {

// Where the segment p1-p2 lies in the area or on its boundary: distances from p1, in order.
struct Stretch
{
    double from;
    double to;
};
std::vector<Stretch> StretchesInArea(std::span<const CQvPoint3> area, const CQvPoint2& p1, const CQvPoint2& p2);

// The common area of two single contours, whatever their flags. A contour that winds twice around a place counts it
// as often, so a figure of eight differs from its own area.
double ContourIntArea(std::span<const CQvPoint3> a, std::span<const CQvPoint3> b);

} // namespace qv
