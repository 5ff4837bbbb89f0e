// Roads, watercourses and slopes exist as an axis and as an area whose outline has two marked edges. These functions
// turn one into the other.
#pragma once

#include "qvcommon/geometry/distbuffer.h"
#include "qvcommon/geometry/lines.h"

#include <optional>

// The line half-way between the two edges, which are found by their marks unless they are given. Nothing without both
// edges; an outline that encloses nothing gives its shorter edge.
QvPoints3 GMOutline2Axis(std::span<const CQvPoint3> outline, const GMMarkedEdges& edges = {});

// FirstEdge to the right of the axis, then SecondEdge back on its left; not closed.
QvPoints3 GMAxis2Outline(std::span<const CQvPoint3> axis, double halfWidth);

// The line at a distance, positive to the right.
inline QvPoints3 GMMakeDistLine(std::span<const CQvPoint3> line, double distance)
{
    return GMDistBuffer(line, distance, GMBufferForm::Line);
}

// The axis turned round, when it must be for the area to lie on its left (or right); nothing when it may stay. Areas
// without any contour or edge mark leave every axis as it is.
std::optional<QvPoints3> GMLeftDirectAxis(std::span<const CQvPoint3> area, std::span<const CQvPoint3> axis);
std::optional<QvPoints3> GMRightDirectAxis(std::span<const CQvPoint3> area, std::span<const CQvPoint3> axis);
