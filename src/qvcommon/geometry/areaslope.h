// The hachures of a slope that is drawn as an area.
#pragma once

#include "qvcommon/geometry/strokes.h"

#include <span>

struct GMSlopeStyle
{
    double spacing = 0;          // 0: chosen for each contour by its shape
    double minLength = 0;        // of short ticks, which otherwise have half the length
    bool allLong = false;        // otherwise long and short ones take turns
    bool centreForClosed = true; // contours with no top edge, or nothing else, get lines to their centre
};

// The vertices of the top edge carry FirstEdge. A contour begins at every OuterContour.
GMStrokes GMGetLines4AreaSlope(std::span<const CQvPoint3> outline, const GMSlopeStyle& style = {});
