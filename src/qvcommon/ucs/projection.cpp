/*
 * Projects by way of a conformal sphere: latitude and longitude become a direction on it, the
 * direction becomes transverse coordinates, and a short sine series corrects these for the
 * ellipsoid. The inverse runs the same chain backwards. The quasi-stereographic kind puts a
 * complex tangent behind the Gauss-Krüger result, while the conic kind hands its points to the
 * Lambert functions. The factories prepare the constants, and the projecting methods only read
 * them. Angles come in and go out in seconds, and complex values hold north as real and east as
 * imaginary part.
 */
#include "qvcommon/ucs/projection.h"

#include "qvcommon/ucs/elementary.h"

#include <algorithm>
#include <cmath>
#include <complex>
#include <numbers>

namespace qv {

namespace {

// std::complex guards its products against infinities, which costs more than the product itself.
struct Complex
{
    double re;
    double im;

    friend Complex operator*(Complex a, Complex b) { return {a.re * b.re - a.im * b.im, a.re * b.im + a.im * b.re}; }
    friend Complex operator*(double a, Complex b) { return {a * b.re, a * b.im}; }
    friend Complex operator+(double a, Complex b) { return {a + b.re, b.im}; }
    friend Complex operator+(Complex a, Complex b) { return {a.re + b.re, a.im + b.im}; }
    friend Complex operator-(Complex a, Complex b) { return {a.re - b.re, a.im - b.im}; }
};

// The sum of c[j] sin(2jz) by Clenshaw's recurrence.
inline Complex SineSum(const std::array<double, 4>& c, Complex sin2z, Complex cos2z)
{
    // The first coefficient, c[0], belongs to sin(2z). One sine and one cosine serve all four
    // terms, but both must come from the same angle. With c = {0, 1, 0, 0}, b3 is 0, b2 is 1 and
    // b1 is 2 cos(2z), so the result is 2 cos(2z) sin(2z) = sin(4z).
    const Complex u = 2 * cos2z;
    const Complex b3 = c[2] + c[3] * u;
    const Complex b2 = (c[1] - c[3]) + u * b3;
    const Complex b1 = c[0] + (u * b2 - b3);
    return b1 * sin2z;
}

// The same recurrence in real numbers, for the latitude series of the way back.
inline double SineSum(const std::array<double, 4>& c, double sin2x, double cos2x)
{
    const double u = 2 * cos2x;
    const double b3 = c[2] + c[3] * u;
    const double b2 = (c[1] - c[3]) + u * b3;
    const double b1 = c[0] + (u * b2 - b3);
    return b1 * sin2x;
}

// A direction from the centre of the conformal sphere; its length does not matter.
struct Direction
{
    double up;     // to the north pole
    double across; // to the east of the central meridian
    double out;    // to the central meridian on the equator
};

inline Direction OnSphere(double eccentricity, SineCosine latitude, SineCosine longitude)
{
    // On the meridian the conformal latitude lies below the geodetic one by this hyperbolic angle.
    const SineCosine shift = SmallSines<Hyperbola>(eccentricity * SmallArc<Hyperbola>(eccentricity * latitude.sine));
    // Nothing is divided by the cosine of the latitude, so the poles need no special case: there
    // across and out vanish and up stays. With eccentricity 0 the shift is 0 and the geodetic
    // direction comes out unchanged.
    return {latitude.sine * shift.cosine - shift.sine, latitude.cosine * longitude.sine,
            latitude.cosine * longitude.cosine};
}

// Gauss-Krüger coordinates on the unit sphere: along the central meridian, and away from it as imaginary part.
inline Complex ToTransverse(const KruegerSeries& series, double eccentricity, double latitude, double longitude)
{
    const SineCosine b = Sines<Circle>(latitude);
    const auto [up, across, out] = OnSphere(eccentricity, b, Sines<Circle>(longitude));
    const double meridian = up * up + out * out;
    // The vector is not of unit length, so the formulas below use ratios of its parts.
    const double length = std::sqrt(meridian + across * across);
    // The doubled angles follow from the direction without any further function.
    const double twice = 2 / meridian;
    // With up = out = 1 and across = 0, meridian is 2 and twice is 1; sin2 becomes 1 and cos2
    // becomes 0, which is 45 degrees doubled. The divisor goes to 0 on the equator towards 90
    // degrees from the central meridian, where the east coordinate grows without bound.
    const double sin2 = twice * up * out;
    const double cos2 = twice * out * out - 1;
    const double sinh2 = twice * across * length;
    const double cosh2 = twice * across * across + 1;
    // The angle along the meridian is near the latitude: only the difference has to be found.
    const double along = latitude + Arc<Circle>(up * b.cosine - out * b.sine, out * b.cosine + up * b.sine);
    // The braces hold sine and cosine of the doubled complex angle, split into circular functions
    // of its real part and hyperbolic ones of its imaginary part.
    return Complex{along, Arc<Hyperbola>(across, length)} +
           SineSum(series.forward, {sin2 * cosh2, cos2 * sinh2}, {cos2 * cosh2, -sin2 * sinh2});
}

// Latitude and longitude from the central meridian in radians.
struct Angles
{
    double latitude;
    double longitude;
};

inline Angles FromTransverse(const KruegerSeries& series, Complex point)
{
    const SineCosine along = Sines<Circle>(point.re);
    const SineCosine away = Sines<Hyperbola>(point.im);
    // Doubling by the addition theorem saves two more evaluations of sine and cosine.
    const SineCosine along2 = Turned<Circle>(along, along);
    const SineCosine away2 = Turned<Hyperbola>(away, away);
    const Complex change = SineSum(series.backward, {along2.sine * away2.cosine, along2.cosine * away2.sine},
                                   {along2.cosine * away2.cosine, -along2.sine * away2.sine});

    // Adding the small change to both angles gives the transverse coordinates on the sphere. They
    // are needed only as sines and cosines, so the known ones are turned on by the change.
    const auto [up, out] = Turned<Circle>(along, SmallSines<Circle>(change.re));
    const double across = Turned<Hyperbola>(away, SmallSines<Hyperbola>(change.im)).sine;
    const double parallel = std::sqrt(out * out + across * across);
    // up * up + parallel * parallel equals 1 + across * across, so this divisor is at least 1 and
    // normalizes the doubled latitude angles below.
    const double twice = 2 / (1 + across * across);
    // The conformal latitude is near the angle along the meridian.
    const double conformal = point.re + change.re + Arc<Circle>(up * (out - parallel), parallel * out + up * up);
    return {conformal + SineSum(series.latitude, twice * up * parallel, twice * parallel * parallel - 1),
            Arc<Circle>(across, out)};
}

// Both series stop where they always have: stored coordinates depend on it.
inline Complex Tangent(Complex z)
{
    // The powers run to the ninth. Tangent and ArcTangent are therefore not exact inverses: the
    // first term that ArcTangent omits is z^11 / 11, about 9e-13 for z = 0.1.
    const Complex q = z * z;
    return z * (1 + q * (1. / 3 + q * (2. / 15 + q * (17. / 315 + 62. / 2835 * q))));
}

inline Complex ArcTangent(Complex z)
{
    const Complex q = z * z;
    return z * (1 + q * (-1. / 3 + q * (1. / 5 + q * (-1. / 7 + 1. / 9 * q))));
}

} // namespace

// Leaves metres_ at 1, so each factory that calls it must set that afterwards.
Projection::Projection(Kind kind, const Ellipsoid& ellipsoid, double centralMeridian, CQvPoint2 origin)
    : kind_(kind), series_(SeriesOf(ellipsoid)), eccentricity_(std::sqrt(ellipsoid.SquaredEccentricity())),
      centralMeridian_(centralMeridian), origin_(origin)
{
}

Projection Projection::GaussKrueger(const Ellipsoid& ellipsoid, double centralMeridian, double scale, CQvPoint2 origin)
{
    Projection projection(Kind::GaussKrueger, ellipsoid, centralMeridian, origin);
    projection.metres_ = projection.series_.radius * scale;
    return projection;
}

Projection Projection::QuasiStereographic(const Ellipsoid& ellipsoid, GeodeticPoint centre, double scale,
                                          CQvPoint2 origin)
{
    Projection projection(Kind::QuasiStereographic, ellipsoid, centre.longitude, origin);
    const double latitude = centre.latitude * SecondsToRadians;
    const double sine = std::sin(latitude);
    // The Gaussian radius, the geometric mean of the two principal radii of curvature at the
    // centre.
    const double gaussianRadius = ellipsoid.SemiMinorAxis() / (1 - ellipsoid.SquaredEccentricity() * sine * sine);
    projection.metres_ = 2 * gaussianRadius * scale;
    // Near the centre the tangent equals its argument, and metres_ / bend_ is the sphere's radius
    // times scale: there both projections have the same scale.
    projection.bend_ = 2 * gaussianRadius / projection.series_.radius;
    // Longitude 0, as the centre lies on the central meridian itself. The series and the
    // eccentricity must be in place by now; the constructor sets them.
    projection.centreAlong_ = ToTransverse(projection.series_, projection.eccentricity_, latitude, 0).re;
    return projection;
}

Projection Projection::ConformalConic(const LambertCone& cone)
{
    Projection projection;
    // The other members keep their defaults. That holds only as long as every method turns to
    // cone_ for this kind before it reads them.
    projection.kind_ = Kind::ConformalConic;
    projection.cone_ = cone;
    return projection;
}

// The kind is fixed at compile time, so that loops over many points do not choose it anew for
// each. It tests neither kind_ nor for unset points; the method for a single point does this
// first.
template <Projection::Kind As>
inline CQvPoint2 Projection::ForwardAs(GeodeticPoint point) const
{
    Complex plane = ToTransverse(series_, eccentricity_, point.latitude * SecondsToRadians,
                                 (point.longitude - centralMeridian_) * SecondsToRadians);
    if constexpr (As == Kind::QuasiStereographic)
        plane = Tangent(1 / bend_ * Complex{plane.re - centreAlong_, plane.im});
    return {plane.re * metres_ + origin_.x, plane.im * metres_ + origin_.y};
}

template <Projection::Kind As>
inline GeodeticPoint Projection::InverseAs(CQvPoint2 point) const
{
    const double units = 1 / metres_;
    Complex plane{(point.x - origin_.x) * units, (point.y - origin_.y) * units};
    if constexpr (As == Kind::QuasiStereographic) {
        // Undoes the steps of ForwardAs in reverse order: the tangent first, then the division by
        // bend_, then the shift to the centre.
        const Complex straight = ArcTangent(plane);
        plane = {straight.re * bend_ + centreAlong_, straight.im * bend_};
    }
    const Angles angles = FromTransverse(series_, plane);
    return {angles.latitude * RadiansToSeconds, angles.longitude * RadiansToSeconds + centralMeridian_};
}

QV_ONE_POINT CQvPoint2 Projection::Forward(GeodeticPoint point) const
{
    if (kind_ == Kind::None || point.IsNull())
        return {};
    if (kind_ == Kind::ConformalConic)
        return QvLambertBLH2XY(point, cone_).point;
    return kind_ == Kind::GaussKrueger ? ForwardAs<Kind::GaussKrueger>(point)
                                       : ForwardAs<Kind::QuasiStereographic>(point);
}

QV_ONE_POINT GeodeticPoint Projection::Inverse(CQvPoint2 point) const
{
    if (kind_ == Kind::None || point.IsNull())
        return {};
    if (kind_ == Kind::ConformalConic)
        return QvLambertXY2BLH(point, cone_);
    return kind_ == Kind::GaussKrueger ? InverseAs<Kind::GaussKrueger>(point)
                                       : InverseAs<Kind::QuasiStereographic>(point);
}

QV_MANY_POINTS void Projection::Forward(std::span<const GeodeticPoint> points, std::span<CQvPoint2> results) const
{
    switch (kind_) {
    case Kind::None:
        std::ranges::fill(results, CQvPoint2());
        return;
    case Kind::GaussKrueger:
        // The lambda holds its own copy of the projection. Writing results cannot change that
        // copy, which leaves the compiler free to keep the constants in registers.
        ForEachPoint(points, results,
                     [self = *this](const auto& point) { return self.ForwardAs<Kind::GaussKrueger>(point); });
        return;
    case Kind::QuasiStereographic:
        ForEachPoint(points, results,
                     [self = *this](const auto& point) { return self.ForwardAs<Kind::QuasiStereographic>(point); });
        return;
    case Kind::ConformalConic:
        // Goes through the method for a single point, which also answers unset points.
        std::ranges::transform(points, results.begin(), [this](const auto& point) { return Forward(point); });
        return;
    }
}

QV_MANY_POINTS void Projection::Inverse(std::span<const CQvPoint2> points, std::span<GeodeticPoint> results) const
{
    switch (kind_) {
    case Kind::None:
        std::ranges::fill(results, GeodeticPoint());
        return;
    case Kind::GaussKrueger:
        ForEachPoint(points, results,
                     [self = *this](const auto& point) { return self.InverseAs<Kind::GaussKrueger>(point); });
        return;
    case Kind::QuasiStereographic:
        ForEachPoint(points, results,
                     [self = *this](const auto& point) { return self.InverseAs<Kind::QuasiStereographic>(point); });
        return;
    case Kind::ConformalConic:
        std::ranges::transform(points, results.begin(), [this](const auto& point) { return Inverse(point); });
        return;
    }
}

double Projection::Convergence(GeodeticPoint point) const
{
    if (kind_ == Kind::None || point.IsNull())
        return 0;
    // LambertPlace counts the angle as positive to the east, this method the other way round.
    if (kind_ == Kind::ConformalConic)
        return -QvLambertBLH2XY(point, cone_).convergence;
    // The projection is a chain of conformal maps; each one turns the meridian by the argument of its derivative.
    const double latitude = point.latitude * SecondsToRadians;
    const double longitude = (point.longitude - centralMeridian_) * SecondsToRadians;
    const auto [up, across, out] = OnSphere(eccentricity_, Sines<Circle>(latitude), Sines<Circle>(longitude));
    // Its tangent is the tangent of the longitude times the sine of the conformal latitude: 0 on
    // the central meridian and on the equator.
    const double onSphere = std::atan2(across * up, out * std::hypot(up, across, out));

    const Complex krueger = ToTransverse(series_, eccentricity_, latitude, longitude);
    const std::complex<double> plane(krueger.re, krueger.im);
    std::complex<double> derivative = 1;
    // The derivative of z plus the backward series, which leads from the plane to the sphere. Its
    // argument is therefore subtracted below to get the turn of the forward map.
    for (int j = 1; j <= 4; ++j)
        derivative += 2. * j * series_.backward[j - 1] * std::cos(2. * j * plane);

    double convergence = -std::arg(derivative) - onSphere;
    // The derivative of the tangent is 1 / cos², whose argument is minus twice that of the cosine.
    if (kind_ == Kind::QuasiStereographic)
        convergence -= 2 * std::arg(std::cos((plane - centreAlong_) / bend_));
    constexpr double grads = 200 / std::numbers::pi;
    return convergence * grads;
}

} // namespace qv
