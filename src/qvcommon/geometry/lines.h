// Lines, and where points lie on them.
#pragma once

#include "qvcommon/base/qvpoint.h"

#include <cstddef>
#include <optional>
#include <span>

// The line A x + B y + K = 0. K grows with the distance from the origin, so give it points in a frame near by.
struct GMLine
{
    double a = 0;
    double b = 0;
    double k = 0;
};

GMLine GMPoints2Line(const CQvPoint2& p1, const CQvPoint2& p2);

// The line through `point` with the direction (a, b): the perpendicular to a line with these coefficients.
GMLine GMLinePoint2PerpLine(double a, double b, const CQvPoint2& point);

// Nothing for lines that are parallel or nearly so.
std::optional<CQvPoint2> GMLinesCross2Point(const GMLine& first, const GMLine& second);

// From the line through p1 and p2, not only from the segment; from p1 when both are one point.
double GMPntFromLineDistance(const CQvPoint2& point, const CQvPoint2& p1, const CQvPoint2& p2);

// True when the point lies on the segment p1-p2 or beside it, up to the tolerance.
bool GMCheckPntInLineSect(const CQvPoint2& p1, const CQvPoint2& p2, const CQvPoint2& point, double tolerance);

enum class GMInLine
{
    Off = 0,
    OnSegment = 1,
    AtVertex = 2
};

// Takes all points as one polyline, whatever their flags.
GMInLine GMPntInLine(const CQvPoint2& point, std::span<const CQvPoint3> line, double tolerance);

enum class GMFoot
{
    OnExtension = 0,
    OnSegment = 1,
    EndPoint = 2
};

struct GMProjection
{
    GMFoot foot = GMFoot::OnSegment;
    CQvPoint2 point;
};

// The foot of the perpendicular from `point`. Beyond the segment it is the nearer end, or the foot on the extension
// when that is allowed.
GMProjection GMPointProjectionOnSegment(const CQvPoint2& p1, const CQvPoint2& p2, const CQvPoint2& point,
                                        bool allowOutside);

// First and last vertex of the two marked edges of an outline; -1 where an edge is missing.
struct GMMarkedEdges
{
    std::ptrdiff_t first1 = -1;
    std::ptrdiff_t last1 = -1;
    std::ptrdiff_t first2 = -1;
    std::ptrdiff_t last2 = -1;

    constexpr bool AreComplete() const { return first1 >= 0 && first2 >= 0; }
};

// Finds nothing in an outline whose first vertex carries neither a contour nor an edge mark.
GMMarkedEdges GMFindEdges(std::span<const CQvPoint3> outline);
