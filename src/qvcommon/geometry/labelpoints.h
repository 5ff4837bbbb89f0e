// Where a description or a symbol of a line or an area is placed, and at which azimuth.
#pragma once

#include "qvcommon/base/qvpoint.h"

#include <optional>
#include <span>

struct GMLabelPoint
{
    CQvPoint2 point;
    double azimuth = 0;
};

// The middle of the longest segment that is no gap. A single point gets the azimuth of east; nothing for an empty
// line.
std::optional<GMLabelPoint> GMInsPntLine(std::span<const CQvPoint3> line);

// The inner vertex at which the line bends least, among those with six metres of line beside them.
std::optional<GMLabelPoint> GMInsPntLine2(std::span<const CQvPoint3> line);

// The middle of the widest piece that the area has half-way between its west and east ends.
std::optional<CQvPoint2> GMInsPntPoly(std::span<const CQvPoint3> area);
