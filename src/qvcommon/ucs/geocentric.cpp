/*
 * Turns latitude, longitude and height into coordinates from the earth's centre and back, and
 * carries points between ellipsoids. Angles are arc-seconds outside and radians inside. Changes
 * between named datums go through GRS-80, so each further datum needs only a map to it and one
 * from it. EllipsoidChange::Apply joins the steps: place the point on the source, apply the datum
 * map, find the vertical on the target.
 */
#include "qvcommon/ucs/geocentric.h"

#include "qvcommon/ucs/elementary.h"

#include <algorithm>
#include <cmath>

namespace qv {

namespace {

constexpr GeocentricMap Moved(double x, double y, double z)
{
    return GeocentricMap({{{1, 0, 0, x}, {0, 1, 0, y}, {0, 0, 1, z}}});
}

// Shifts are in metres. A factor of 4.09e-06 looks tiny but moves a point by some 26 m at the
// earth's radius, so the digits matter.
constexpr GeocentricMap KrasowskiFromGrs80({{
    {1 + 8.407644e-07, 4.08960694e-06, 2.5613907e-07, -33.4297},
    {-4.0896065e-06, 1 + 8.4076292e-07, -1.73888787e-06, 146.5746},
    {-2.5614618e-07, 1.73888682e-06, 1 + 8.4077125e-07, 76.2865},
}});

// Published with factors of its own; it undoes the map above to a micrometre.
constexpr GeocentricMap grs80FromKrasowski = Moved(33.4297, -146.5746, -76.2865)
                                                 .Then(GeocentricMap({{
                                                     {1 - 8.4078048e-07, -4.08959962e-06, -2.5614575e-07, 0},
                                                     {4.08960007e-06, 1 - 8.4078196e-07, 1.73888389e-06, 0},
                                                     {2.5613864e-07, -1.73888494e-06, 1 - 8.4077363e-07, 0},
                                                 }}));

// Without rotation or scale, the way back is just the negated shift.
constexpr GeocentricMap hayfordFromGrs80 = Moved(69.06, 90.71, 142.56);
constexpr GeocentricMap grs80FromHayford = Moved(-69.06, -90.71, -142.56);

// The size has to be tested first: taking the first `count` elements of a shorter span is
// undefined. Further parameters are ignored.
bool AllSet(std::span<const double> parameters, std::size_t count)
{
    return parameters.size() >= count && std::ranges::all_of(parameters.first(count), IsSet);
}

// `normal` is the length of the vertical down to the earth's axis. At a pole it is a²/b, and the
// squared ratio b²/a² turns it into z = b + height.
inline GeocentricPoint Place(SineCosine latitude, SineCosine longitude, double height, const Ellipsoid& ellipsoid)
{
    const double squaredRatio = ellipsoid.AxisRatio() * ellipsoid.AxisRatio();
    const double normal = ellipsoid.semiMajorAxis / std::sqrt(1 - (1 - squaredRatio) * latitude.sine * latitude.sine);
    const double parallel = (normal + height) * latitude.cosine;
    return {parallel * longitude.cosine, parallel * longitude.sine, (squaredRatio * normal + height) * latitude.sine};
}

// The direction that is vertical at a point, by Bowring's formula: near the ground a single step is exact to far below
// a micrometre.
inline SineCosine Vertical(const GeocentricPoint& point, double parallel, const Ellipsoid& ellipsoid)
{
    const double ratio = ellipsoid.AxisRatio();
    const double squaredEccentricity = 1 - ratio * ratio;
    // Start from the reduced latitude, whose tangent is z / (parallel * b/a). The point must not
    // be the earth's centre, where both legs are 0 and no direction exists.
    const double reducedOut = parallel * ratio;
    const double unit = 1 / std::sqrt(point.z * point.z + reducedOut * reducedOut);
    const double sine = point.z * unit;
    const double cosine = reducedOut * unit;
    const double focus = squaredEccentricity * ellipsoid.semiMajorAxis;
    // `up` and `out` are the legs from the centre of the meridian's curvature to the point, so
    // their direction is the vertical. On a sphere `focus` is 0 and they are simply z and the
    // distance from the axis.
    const double up = point.z + focus / ratio * sine * sine * sine;
    const double out = parallel - focus * cosine * cosine * cosine;
    const double scale = 1 / std::sqrt(up * up + out * out);
    return {up * scale, out * scale};
}

inline double Parallel(const GeocentricPoint& point)
{
    return std::sqrt(point.x * point.x + point.y * point.y);
}

} // namespace

GeocentricPoint ToGeocentric(const GeodeticPosition& position, const Ellipsoid& ellipsoid)
{
    const double latitude = position.point.latitude * SecondsToRadians;
    const double longitude = position.point.longitude * SecondsToRadians;
    return Place({std::sin(latitude), std::cos(latitude)}, {std::sin(longitude), std::cos(longitude)}, position.height,
                 ellipsoid);
}

// Undoes ToGeocentric. Longitudes come out between -648000 and 648000 arc-seconds.
GeodeticPosition FromGeocentric(const GeocentricPoint& point, const Ellipsoid& ellipsoid)
{
    const double parallel = Parallel(point);
    const auto [sine, cosine] = Vertical(point, parallel, ellipsoid);
    // Height is measured along the vertical rather than by dividing by the cosine of the latitude,
    // which would fail at the poles.
    const double ground = ellipsoid.semiMajorAxis * std::sqrt(1 - ellipsoid.SquaredEccentricity() * sine * sine);
    return {{std::atan2(sine, cosine) * RadiansToSeconds, std::atan2(point.y, point.x) * RadiansToSeconds},
            parallel * cosine + point.z * sine - ground};
}

QV_ONE_POINT GeodeticPoint EllipsoidChange::Apply(const GeodeticPoint& point) const
{
    if (point.IsNull())
        return {};
    // These sines serve twice: to place the point and to find how far its angles moved.
    const SineCosine b = Sines<Circle>(point.latitude * SecondsToRadians);
    const SineCosine l = Sines<Circle>(point.longitude * SecondsToRadians);
    const GeocentricPoint moved = datum(Place(b, l, height, source));
    // The datum map has already led to the target's axes, so the vertical is that of the target.
    // The new height is dropped.
    const auto [up, out] = Vertical(moved, Parallel(moved), target);
    // Both angles change little: only the differences have to be found.
    const double latitude = Arc<Circle>(up * b.cosine - out * b.sine, out * b.cosine + up * b.sine);
    // The arguments are the sine and cosine of the longitude difference, both times the distance
    // from the axis, which cancels in the quotient. Adding a difference also avoids a jump at 180
    // degrees: a point just below it may end slightly above.
    const double longitude = Arc<Circle>(moved.y * l.cosine - moved.x * l.sine, moved.x * l.cosine + moved.y * l.sine);
    return {point.latitude + latitude * RadiansToSeconds, point.longitude + longitude * RadiansToSeconds};
}

// Goes by names alone; a name other than Krasowski or Hayford counts as being on the datum of
// GRS-80.
GeocentricMap GeocentricMap::BetweenDatums(const Ellipsoid& source, const Ellipsoid& target)
{
    // WGS-84 and GRS-80 share their datum.
    const auto toGrs80 = source.name == Krasowski.name ? grs80FromKrasowski
                         : source.name == Hayford.name ? grs80FromHayford
                                                       : GeocentricMap();
    const auto fromGrs80 = target.name == Krasowski.name ? KrasowskiFromGrs80
                           : target.name == Hayford.name ? hayfordFromGrs80
                                                         : GeocentricMap();
    // Equal names get the exact identity, since going to GRS-80 and back would leave small
    // residues.
    return source.name == target.name ? GeocentricMap() : toGrs80.Then(fromGrs80);
}

std::optional<GeocentricMap> GeocentricMap::Shift(std::span<const double> p)
{
    if (!AllSet(p, 3))
        return {};
    return Moved(p[0], p[1], p[2]);
}

// The scale is the whole factor, near 1, not its deviation from 1.
std::optional<GeocentricMap> GeocentricMap::Helmert7(std::span<const double> p)
{
    if (!AllSet(p, 7))
        return {};
    const double m = p[3];
    // Rotations are scaled, shifts are not. Sines are replaced by the angles and cosines by 1,
    // which holds only for small rotations. With m = 1, a rotation of 1e-6 about z moves x =
    // 6378137 by about 6.4 m towards positive y.
    return GeocentricMap({{
        {m, -m * p[6], m * p[5], p[0]},
        {m * p[6], m, -m * p[4], p[1]},
        {-m * p[5], m * p[4], m, p[2]},
    }});
}

} // namespace qv
