// Lines parallel to a line or to the boundary of an area. Where the distance is too large for the shape, loops are cut
// away, and the result may come apart into pieces. Arcs stay arcs.
#pragma once

#include "qvcommon/base/qvpoint.h"

#include <span>

enum class GMBufferForm
{
    // A positive distance lies to the right of the direction of travel; a Gap marks the last vertex before the next
    // piece.
    Line,
    // A positive distance lies outside the area, also for a hole; every piece is a closed contour that begins with
    // OuterContour.
    Contour,
};

QvPoints3 GMDistBuffer(std::span<const CQvPoint3> contour, double distance, GMBufferForm form);

// A whole area, contour by contour, when the first vertex starts a contour; otherwise one line. Contours keep the marks
// of their first vertex.
QvPoints3 GMDistBuffer(std::span<const CQvPoint3> points, double distance);

// The parallel corners alone, one for each bend, with everything that crosses itself left in.
QvPoints3 GMRawDistance(std::span<const CQvPoint3> line, double distance);
