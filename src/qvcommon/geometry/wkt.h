// Geometries as well-known text, the form that databases and other map programs read.
#pragma once

#include "qvcommon/geometry/inpoly.h"

#include <string>

struct GMWktStyle
{
    bool joinPieces = false;       // a line with gaps becomes a single one
    bool swapXY = false;           // east first
    bool closedLineAsArea = false; // for a line whose first vertex begins a contour
};

// Empty for what the kind cannot hold (several vertices as a point, or a line of a single one) and for coordinates that
// are not set.
std::string GMGeometry2WKT(std::span<const CQvPoint3> geometry, GMGeometryKind kind, const GMWktStyle& style = {});
