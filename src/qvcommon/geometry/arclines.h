// Arcs in lists of vertices. A vertex marked ArcStart begins an arc through the next vertex to the one after it. When
// the next vertex is marked too, the arc ends there already and the third one only fixes the circle.
#pragma once

#include "qvcommon/base/qvpoint.h"
#include "qvcommon/geometry/angles.h"

#include <optional>
#include <span>

// Turns every arc into chords that each turn by less than `step` (radians); 0 or NotSet leaves the arcs. Given points
// stay, generated ones are marked OnArc and take over the edge marks of the arc's start.
QvPoints3 GMArcPoly2Poly(std::span<const CQvPoint3> line, double step);

// The same for one arc, without its middle point.
QvPoints3 GMArc2Poly(const CQvPoint3& p1, const CQvPoint3& p2, const CQvPoint3& p3, double step);

// The step at which a chord lies about `chordHeight` from its arc: whole degrees between 1 and 20, in radians.
double GMAngle4ArcPoly2Poly(double radius, double chordHeight);

struct GMRadii
{
    double max = 0;
    double min = 0;
};

// Nothing for a line without arcs.
std::optional<GMRadii> GMArcPoly2MaxMinRadius(std::span<const CQvPoint3> line);

// Makes arcs again of the points that GMArcPoly2Poly or GMArc2Poly generated.
QvPoints3 GMPoly2ArcPoly(std::span<const CQvPoint3> line);

// Gives every arc that ends at the start of the next one a middle point of its own.
QvPoints3 GMArc2Points2Arc3Points(std::span<const CQvPoint3> line);

namespace qv {

bool HasArcs(std::span<const CQvPoint3> line);

// The steps that drawing and computing use.
inline constexpr double FineArcStep = Degree;
inline constexpr double UsualArcStep = 5 * Degree;
// For lengths and areas, which miss what lies between the chords and the arc: with whole degrees that was a square
// metre for every hundred metres of a wide bend. With this step wide arcs get more chords than their angle needs.
inline constexpr double MeasuringArcStep = Degree / 10;

} // namespace qv
