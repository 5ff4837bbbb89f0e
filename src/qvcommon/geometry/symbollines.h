// Small symbols that consist of a few lines on the outline of an object. The outline marks its edges with FirstEdge and
// SecondEdge.
#pragma once

#include "qvcommon/geometry/strokes.h"

#include <cstddef>
#include <span>

// Rungs between the two edges, which run in opposite directions.
GMStrokes GMGetLines4CrossingTracks(std::span<const CQvPoint3> outline);

// The rungs, and a cross between every two of them.
GMStrokes GMGetLines4CrossingOverRailway(std::span<const CQvPoint3> outline);

// Two lines from the ends of the first edge to the middle of the rest of the outline, or none.
GMStrokes GMGetLines4Veranda(std::span<const CQvPoint3> outline);

// Three short lines at each end of a ford and two along it.
GMStrokes GMGetLines4Ford(std::span<const CQvPoint3> outline, std::span<const CQvPoint3> axis, double lineLength);

// The line parallel to the edge between two vertices, inside the outline and ending on the neighbouring sides.
QvPoints3 GMDistEdgeFitToSides(double distance, std::span<const CQvPoint3> outline, std::size_t first,
                               std::size_t last);
