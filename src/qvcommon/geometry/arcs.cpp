/*
 * Computes with arcs given by three points. CircleThrough finds the circle and GMArcDirection the
 * turn; lengths and azimuths follow from these, with Sweep handling the jump from the full circle
 * to 0. A GMArc has its azimuths in clockwise order, so the turn of its points can no longer be
 * read from it. Other functions go the opposite way and build points from a centre or a radius.
 */
#include "qvcommon/geometry/arcs.h"

#include "qvcommon/geometry/angles.h"
#include "qvcommon/geometry/tolerances.h"
#include "qvcommon/geometry/vectors.h"

using qv::Cross;
using qv::Difference;

int GMArcDirection(const CQvPoint2& p1, const CQvPoint2& p2, const CQvPoint2& p3)
{
    // Points on a line give 0 and count as clockwise.
    return Cross(Difference(p1, p2), Difference(p2, p3)) < 0 ? -1 : 1;
}

std::optional<GMCircle> qv::CircleThrough(const CQvPoint2& p1, const CQvPoint2& p2, const CQvPoint2& p3)
{
    // Start and end in one place make the cross product 0, so this case has to come before the
    // test below.
    if (p1 == p3 && p1 != p2)
        return GMCircle{Middle(p1, p2), GMVectLen(p1, p2) / 2};
    const CQvPoint2 p = Difference(p1, p2);
    const CQvPoint2 q = Difference(p1, p3);
    const double product = Cross(p, q);
    const double noise = std::max({CoordinateNoise(p1), CoordinateNoise(p2), CoordinateNoise(p3)});
    // The limit grows with the noise of the coordinates and the size of the chords. Equality
    // counts too, so a product of 0 never reaches the divisions.
    if (std::abs(product) <= noise * (Span(p) + Span(q)))
        return {};
    // Everything is relative to p1, which keeps the squares small. (0,0), (1,1) and (2,0) give p =
    // (1,1), q = (2,0), product -2 and the centre (1,0) with radius 1.
    const double squareP = Dot(p, p);
    const double squareQ = Dot(q, q);
    const CQvPoint2 centre{(q.y * squareP - p.y * squareQ) / (2 * product),
                           (p.x * squareQ - q.x * squareP) / (2 * product)};
    return GMCircle{{p1.x + centre.x, p1.y + centre.y}, GMVectLen({0, 0}, centre)};
}

double qv::Sweep(double fromAz, double toAz, int direction)
{
    // From 350 to 10 degrees it is 20 clockwise and 340 counter-clockwise. Equal azimuths give 0
    // clockwise, but the full circle counter-clockwise.
    const double clockwise = toAz < fromAz ? toAz - fromAz + FullCircle : toAz - fromAz;
    return direction > 0 ? clockwise : FullCircle - clockwise;
}

CQvPoint2 qv::BesideChord(const CQvPoint2& from, const CQvPoint2& to, double offset)
{
    const CQvPoint2 middle = Middle(from, to);
    const double share = offset / GMVectLen(from, to);
    return {middle.x - share * (to.y - from.y), middle.y + share * (to.x - from.x)};
}

std::optional<GMArc> GMArc3Point2CenRadAng(const CQvPoint2& p1, const CQvPoint2& p2, const CQvPoint2& p3, GMArcEnd end)
{
    constexpr double noSweep = 1e-5;
    const std::optional<GMCircle> circle = qv::CircleThrough(p1, p2, p3);
    if (!circle)
        return {};
    double startAz = GMVectAngle(circle->centre, p1);
    if (p1 == p3)
        return GMArc{*circle, startAz, startAz};
    double endAz = GMVectAngle(circle->centre, end == GMArcEnd::Third ? p3 : p2);
    if (std::abs(startAz - endAz) < noSweep)
        return {};
    // A counter-clockwise arc runs against growing azimuth, so its ends change places.
    if (GMArcDirection(p1, p2, p3) < 0)
        std::swap(startAz, endAz);
    return GMArc{*circle, startAz, endAz};
}

double GMArcLen(const CQvPoint2& p1, const CQvPoint2& p2, const CQvPoint2& p3)
{
    const std::optional<GMArc> arc = GMArc3Point2CenRadAng(p1, p2, p3);
    return arc ? arc->radius * qv::Sweep(arc->startAz, arc->endAz, 1) : 0;
}

GMArcLengths GMPartialArcLen(const CQvPoint2& p1, const CQvPoint2& p2, const CQvPoint2& p3)
{
    const std::optional<GMCircle> circle = qv::CircleThrough(p1, p2, p3);
    if (!circle)
        return {};
    const int direction = GMArcDirection(p1, p2, p3);
    const auto length = [&](const CQvPoint2& from, const CQvPoint2& to) {
        const double sweep = qv::Sweep(GMVectAngle(circle->centre, from), GMVectAngle(circle->centre, to), direction);
        // For equal azimuths, Sweep gives a full circle counter-clockwise; here that means no
        // length.
        return sweep < qv::FullCircle ? circle->radius * sweep : 0;
    };
    return {length(p1, p2), length(p2, p3)};
}

CQvPoint3 GMArc3Point4CenPoint(const CQvPoint3& p1, const CQvPoint3& p2, const CQvPoint2& centre, GMArcKind kind,
                               std::optional<double> radius)
{
    constexpr double chordThroughCentre = 1e-4;
    const CQvPoint2 middle = qv::Middle(p1, p2);
    const bool isDiameter =
        std::abs(middle.x - centre.x) < chordThroughCentre && std::abs(middle.y - centre.y) < chordThroughCentre;
    // With the centre on the chord's middle there is no azimuth from one to the other. The mean of
    // the two opposite azimuths is square to the chord: 0 and 180 degrees give 90.
    const double azimuth =
        isDiameter ? (GMVectAngle(centre, p2) + GMVectAngle(centre, p1)) / 2 : GMVectAngle(centre, middle);
    const double reach = radius.value_or(GMVectLen(p1, centre));
    const CQvPoint2 beyondChord = GMPolar(centre, azimuth, reach);
    const CQvPoint2 opposite = GMPolar(centre, azimuth + qv::Pi, reach);

    const int centreSide = GMSituationPnt(p1, p2, centre);
    // Both arcs are half circles then, so longer and shorter decide nothing.
    if (centreSide == 0 && (kind == GMArcKind::Longer || kind == GMArcKind::Shorter))
        kind = GMArcKind::Clockwise;
    bool takeBeyond = false;
    switch (kind) {
    case GMArcKind::Longer:
    case GMArcKind::Shorter:
        // With a radius that reaches past the chord, the middle of the longer arc lies on the
        // centre's side of it and that of the shorter one across from it.
        takeBeyond = (GMSituationPnt(p1, p2, beyondChord) == centreSide) == (kind == GMArcKind::Longer);
        break;
    case GMArcKind::CounterClockwise:
    case GMArcKind::Clockwise:
        takeBeyond = (GMArcDirection(p1, beyondChord, p2) > 0) == (kind == GMArcKind::Clockwise);
        break;
    }
    CQvPoint3 result(takeBeyond ? beyondChord : opposite);
    if (qv::IsSet(p1.z) && qv::IsSet(p2.z))
        result.z = (p1.z + p2.z) / 2;
    return result;
}

CQvPoint2 GMArc2PointRad4Arc3Point(const CQvPoint2& from, const CQvPoint2& to, double radius, bool counterClockwise,
                                   bool large)
{
    if (std::abs(from.x - to.x) < qv::SamePlace && std::abs(from.y - to.y) < qv::SamePlace)
        return {};
    const double halfChord = GMVectLen(from, to) / 2;
    const double centreToChord = std::sqrt(std::max(radius * radius - halfChord * halfChord, 0.0));
    // Radius 5 and a chord of 8 leave 3 between centre and chord: the small arc rises 2 above the
    // chord, the large one 8.
    const double height = large ? radius + centreToChord : radius - centreToChord;
    return qv::BesideChord(from, to, counterClockwise ? height : -height);
}

std::optional<std::array<CQvPoint2, 3>> GMCenRadAng2Arc3Point(const CQvPoint2& centre, double radius, double startAz,
                                                              double endAz)
{
    if (radius <= 0 || centre.IsNull() || !qv::IsSet(startAz) || !qv::IsSet(endAz))
        return {};
    const double start = GMNormalizeAngle(startAz);
    const double sweep = qv::Sweep(start, GMNormalizeAngle(endAz), 1);
    // Equal azimuths put the middle point opposite the start. From 350 to 10 degrees the sweep is
    // 20 and the middle lies at 360.
    const double middle = start + (sweep == 0 ? qv::FullCircle : sweep) / 2;
    return std::array{GMPolar(centre, start, radius), GMPolar(centre, middle, radius), GMPolar(centre, endAz, radius)};
}

std::array<CQvPoint2, 3> GMCenRad2Circle3Point(const CQvPoint2& centre, double radius)
{
    // Three different points at 0, 120 and 240 degrees, in clockwise order; the start is not
    // repeated as an end.
    return {GMPolar(centre, 0, radius), GMPolar(centre, qv::FullCircle / 3, radius),
            GMPolar(centre, qv::FullCircle * 2 / 3, radius)};
}
