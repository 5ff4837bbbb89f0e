// The hachures of slopes and embankments: ticks square to the top edge, long ones down to the bottom edge and short
// ones half-way, in turn.
#pragma once

#include "qvcommon/geometry/strokes.h"

#include <span>

// The top edge carries FirstEdge, the bottom edge SecondEdge. Short ticks end on the middle line; with `allLong` there
// are none, and no middle line is needed.
GMStrokes GMGetLines4Slope(std::span<const CQvPoint3> outline, std::span<const CQvPoint3> middleLine, double spacing,
                           double minLength, bool allLong);

// An embankment falls away on both sides of its axis; the marked edges are its feet.
GMStrokes GMGetLines4Dyke(std::span<const CQvPoint3> outline, std::span<const CQvPoint3> axis, double spacing,
                          double minLength, double crestHalfWidth);

// For the topographic database, which knows only the axis and the width. The strokes come as pairs of vertices with a
// Gap after each pair.
QvPoints3 GMLinesInTBDSlope(std::span<const CQvPoint3> axis, double width, double minLength, double spacing);
QvPoints3 GMLinesInTBDPit(std::span<const CQvPoint3> axis, double width, double minLength, double spacing);

// With the lines of the crest, or the axis where there is none. Up to `crestThreshold` a crest is not drawn.
QvPoints3 GMLinesInTBDDyke(std::span<const CQvPoint3> axis, double baseWidth, double minLength, double crestWidth,
                           double crestThreshold, double spacing);
