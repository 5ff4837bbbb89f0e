// Boolean operations on areas: difference, intersection, exclusive or and union. Safe from any thread.
#pragma once

#include "qvcommon/base/qvpoint.h"

#include <span>
#include <vector>

// One closed contour; its first vertex is not repeated.
struct PO_VERTEX_LIST
{
    QvPoints2 vertices;
    // Set in results. Operations do not read it: a place is inside a polygon when an odd number of its contours
    // surround it.
    bool isHole = false;

    friend bool operator==(const PO_VERTEX_LIST&, const PO_VERTEX_LIST&) = default;
};

using PO_POLYGON = std::vector<PO_VERTEX_LIST>;

// The numbers are part of the interface.
enum class QvPoOp
{
    Difference = 0, // what of the subject lies outside the clip polygon
    Intersection = 1,
    Xor = 2,
    Union = 3,
};

// The contours of the result touch themselves and each other in single points at most. Outer ones run counter-clockwise
// on the map, holes clockwise; the one that begins farthest east comes first. Vertices less than a millimetre apart
// become one, so parts thinner than that vanish.
PO_POLYGON POPolygonClip(QvPoOp operation, const PO_POLYGON& subject, const PO_POLYGON& clip);

// The same on areas; holes come last. With an empty operand the other one comes back as it is, heights and flags
// included, where the operation allows; otherwise the vertices of the result have no height.
QvPoints3 POPolygonClip(QvPoOp operation, std::span<const CQvPoint3> subject, std::span<const CQvPoint3> clip);

// Takes and gives one contour behind the other without marks between them.
QvPoints2 POPolygonClip(QvPoOp operation, std::span<const CQvPoint2> subject, std::span<const CQvPoint2> clip);
