/*
 * Takes a geodetic point to the cone in closed form, and back by a detour: a fixed polynomial
 * leads from the conic plane to a Gauss-Krüger plane, whose inverse gives latitude and longitude.
 * The coefficients fit the cone constants beside them, so neither can change alone.
 */
#include "qvcommon/ucs/lambert.h"

#include "qvcommon/ucs/planepolynomial.h"
#include "qvcommon/ucs/projection.h"

#include <cmath>
#include <numbers>

namespace qv {

namespace {

constexpr double coneRadius = 14526849.9936; // from the apex to the equator
constexpr double apexShift = 1467937.46565;
constexpr double lambertEasting = 2000000;

// From the conic plane to a Gauss-Krüger plane: the centres, the scale, the degree and the coefficients.
// clang-format off
constexpr double toTransverse[] = {
    1611425.02168, 2000000, 1612496.51588, 2000000, 1.38139888605433e-06, 7,
    -832.070912546529, 0, 722570.908436708, 0, 2465.19351096594, 0, -1496.42016005673, 0,
    -35.4482741340802, 0, 3.64806272322332, 0, 0.15158080130238, 0, -0.0109882313050538, 0};
// clang-format on

} // namespace

LambertPlace QvLambertBLH2XY(GeodeticPoint point, const LambertCone& cone)
{
    constexpr double eighth = std::numbers::pi / 4;
    const double latitude = point.latitude * SecondsToRadians;
    const double opening = std::sin(cone.origin.latitude * SecondsToRadians);
    const double eccentricity = std::sqrt(cone.ellipsoid.SquaredEccentricity());
    const double sine = eccentricity * std::sin(latitude);
    // Equals 1 on the equator: the radius there is scale times coneRadius, so that x on the
    // central meridian is -1467937.46565 at any scale.
    const double northing =
        std::tan(latitude / 2 + eighth) / std::pow(std::tan(std::asin(sine) / 2 + eighth), eccentricity);
    const double radius = cone.scale * coneRadius / std::pow(northing, opening);
    const double turn = (point.longitude - cone.origin.longitude) * SecondsToRadians * opening;
    // Radius of the parallel on the ellipsoid; the map's radius times opening, divided by it, is
    // the scale.
    const double parallel = cone.ellipsoid.semiMajorAxis / std::sqrt(1 - sine * sine) * std::cos(latitude);
    return {{cone.scale * coneRadius - apexShift - radius * std::cos(turn), radius * std::sin(turn) + lambertEasting},
            radius * opening / parallel,
            turn * 200 / std::numbers::pi};
}

GeodeticPoint QvLambertXY2BLH(CQvPoint2 point, const LambertCone& cone)
{
    // Built at the first call and kept; value() relies on the table holding 6 + 2 * 8 numbers for
    // degree 7.
    static const PlanePolynomial polynomial = PlanePolynomial::Conformal(toTransverse).value();
    return qv::Projection::GaussKrueger(cone.ellipsoid, cone.origin.longitude, cone.scale, cone.transverseOrigin)
        .Inverse(polynomial(point));
}

} // namespace qv
