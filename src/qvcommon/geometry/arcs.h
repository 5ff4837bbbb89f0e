// Single circular arcs. An arc is never stored as centre and radius: it is three points, start, any point between and
// end. Azimuths grow clockwise on the map.
#pragma once

#include "qvcommon/base/qvpoint.h"

#include <array>
#include <optional>

// +1 clockwise, -1 counter-clockwise.
int GMArcDirection(const CQvPoint2& p1, const CQvPoint2& p2, const CQvPoint2& p3);

struct GMCircle
{
    CQvPoint2 centre;
    double radius = 0;
};

struct GMArc : GMCircle
{
    // The arc runs from startAz to endAz with growing azimuth, whichever way its points turn.
    double startAz = 0;
    double endAz = 0;
};

enum class GMArcEnd
{
    Second = 0, // from p1 to p2, on the circle through all three points
    Third = 1,  // from p1 through p2 to p3
};

// Nothing for points on a line, nor for an arc that ends where it starts. When p3 is p1, the circle on the diameter
// p1-p2, with equal azimuths.
std::optional<GMArc> GMArc3Point2CenRadAng(const CQvPoint2& p1, const CQvPoint2& p2, const CQvPoint2& p3,
                                           GMArcEnd end = GMArcEnd::Third);

// 0 when the points give no arc.
double GMArcLen(const CQvPoint2& p1, const CQvPoint2& p2, const CQvPoint2& p3);

struct GMArcLengths
{
    double len12 = qv::NotSet;
    double len23 = qv::NotSet;
};
GMArcLengths GMPartialArcLen(const CQvPoint2& p1, const CQvPoint2& p2, const CQvPoint2& p3);

// Which of the two arcs about a centre is meant.
enum class GMArcKind
{
    Longer = 0,
    Shorter = 1,
    CounterClockwise = 2,
    Clockwise = 3
};

// The middle of the arc from p1 to p2; its height is their mean. The radius is that of p1 unless given.
CQvPoint3 GMArc3Point4CenPoint(const CQvPoint3& p1, const CQvPoint3& p2, const CQvPoint2& centre, GMArcKind kind,
                               std::optional<double> radius = {});

// The middle of the arc with this radius, not set when both points are the same place. Points further apart than the
// diameter get a middle at `radius` from the chord.
CQvPoint2 GMArc2PointRad4Arc3Point(const CQvPoint2& from, const CQvPoint2& to, double radius, bool counterClockwise,
                                   bool large);

// First, middle and last point of the clockwise arc; equal azimuths give a full circle. Nothing for bad input.
std::optional<std::array<CQvPoint2, 3>> GMCenRadAng2Arc3Point(const CQvPoint2& centre, double radius, double startAz,
                                                              double endAz);

std::array<CQvPoint2, 3> GMCenRad2Circle3Point(const CQvPoint2& centre, double radius);

namespace qv {

std::optional<GMCircle> CircleThrough(const CQvPoint2& p1, const CQvPoint2& p2, const CQvPoint2& p3);

// The angle from one azimuth to another, turning clockwise (+1) or counter-clockwise (-1).
double Sweep(double fromAz, double toAz, int direction);

// The point `offset` to the right of the middle of a chord.
CQvPoint2 BesideChord(const CQvPoint2& from, const CQvPoint2& to, double offset);

} // namespace qv
