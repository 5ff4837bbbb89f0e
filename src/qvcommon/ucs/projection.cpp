#include "qvcommon/ucs/projection.h"

#include <algorithm>
#include <cmath>
#include <complex>
#include <numbers>

namespace qv {

namespace {

constexpr double GradsPerRadian = 200 / std::numbers::pi;

// std::complex guards its products against infinities, which costs more than the product itself.
struct Complex
{
    double re;
    double im;

    friend Complex operator*(Complex a, Complex b) { return {a.re * b.re - a.im * b.im, a.re * b.im + a.im * b.re}; }
    friend Complex operator*(double a, Complex b) { return {a * b.re, a * b.im}; }
    friend Complex operator+(double a, Complex b) { return {a + b.re, b.im}; }
    friend Complex operator-(Complex a, Complex b) { return {a.re - b.re, a.im - b.im}; }
};

// The sum of c[j] sin(2jz), by Clenshaw's recurrence, from the sine and cosine of 2z.
Complex SineSum(const std::array<double, 4>& c, Complex sine, Complex cosine)
{
    const Complex u = 2 * cosine;
    const Complex b3 = c[2] + c[3] * u;
    const Complex b2 = c[1] + (u * b3 - Complex{c[3], 0});
    const Complex b1 = c[0] + (u * b2 - b3);
    return b1 * sine;
}

double SineSum(const std::array<double, 4>& c, double sine, double cosine)
{
    const double u = 2 * cosine;
    const double b3 = c[2] + c[3] * u;
    const double b2 = c[1] + u * b3 - c[3];
    const double b1 = c[0] + u * b2 - b3;
    return b1 * sine;
}

// Both series stop where they always have: stored coordinates depend on it.
Complex Tangent(Complex z)
{
    const Complex q = z * z;
    return z * (1 + q * (1. / 3 + q * (2. / 15 + q * (17. / 315 + 62. / 2835 * q))));
}

Complex ArcTangent(Complex z)
{
    const Complex q = z * z;
    return z * (1 + q * (-1. / 3 + q * (1. / 5 + q * (-1. / 7 + 1. / 9 * q))));
}

// e·artanh(e·sin φ), by its series: the eccentricity of the earth is small.
double IsometricDifference(double eccentricity, double sine)
{
    const double x = eccentricity * sine;
    const double q = x * x;
    const double sum = 1 + q * (1. / 3 + q * (1. / 5 + q * (1. / 7 + q * (1. / 9 + q * (1. / 11 + q / 13)))));
    return eccentricity * x * sum;
}

} // namespace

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
    const double sine = std::sin(centre.latitude * SecondsToRadians);
    const double gaussianRadius = ellipsoid.SemiMinorAxis() / (1 - ellipsoid.SquaredEccentricity() * sine * sine);
    projection.metres_ = 2 * gaussianRadius * scale;
    projection.halfSphere_ = 2 * gaussianRadius / projection.series_.radius;
    projection.centreAlong_ = projection.ToTransverse(centre).along;
    return projection;
}

Projection::Transverse Projection::ToTransverse(GeodeticPoint point) const
{
    const double latitude = point.latitude * SecondsToRadians;
    const double longitude = (point.longitude - centralMeridian_) * SecondsToRadians;
    const double sinLatitude = std::sin(latitude);

    // Sine and cosine of the conformal latitude, both times the length of (up, across, out).
    const double shift = std::sinh(IsometricDifference(eccentricity_, sinLatitude));
    const double cosLatitude = std::cos(latitude);
    const double up = sinLatitude * std::sqrt(1 + shift * shift) - shift;
    const double across = cosLatitude * std::sin(longitude);
    const double out = cosLatitude * std::cos(longitude);

    // On the sphere: along = atan(up/out), away = artanh(across/length). Their double angles need no further
    // trigonometry.
    const double meridian = up * up + out * out;
    const double length = std::sqrt(meridian + across * across);
    const double sin2 = 2 * up * out / meridian;
    const double cos2 = (out * out - up * up) / meridian;
    const double sinh2 = 2 * across * length / meridian;
    const double cosh2 = 1 + 2 * across * across / meridian;
    const Complex sum = SineSum(series_.forward, {sin2 * cosh2, cos2 * sinh2}, {cos2 * cosh2, -sin2 * sinh2});
    return {std::atan2(up, out) + sum.re, std::atanh(across / length) + sum.im};
}

GeodeticPoint Projection::FromTransverse(Transverse point) const
{
    const double sin2 = std::sin(2 * point.along);
    const double cos2 = std::cos(2 * point.along);
    const double growth = std::exp(2 * point.away);
    const double sinh2 = (growth - 1 / growth) / 2;
    const double cosh2 = (growth + 1 / growth) / 2;
    const Complex sum = SineSum(series_.backward, {sin2 * cosh2, cos2 * sinh2}, {cos2 * cosh2, -sin2 * sinh2});

    const double along = point.along + sum.re;
    const double across = std::sinh(point.away + sum.im);
    const double up = std::sin(along);
    const double out = std::cos(along);
    const double parallel = std::sqrt(out * out + across * across);
    const double squaredLength = 1 + across * across;
    const double conformal = std::atan2(up, parallel);
    const double latitude = conformal + SineSum(series_.latitude, 2 * up * parallel / squaredLength,
                                                (parallel * parallel - up * up) / squaredLength);
    return {latitude * RadiansToSeconds, std::atan2(across, out) * RadiansToSeconds + centralMeridian_};
}

CQvPoint2 Projection::Forward(GeodeticPoint point) const
{
    if (kind_ == Kind::None || point.IsNull())
        return {};
    const Transverse sphere = ToTransverse(point);
    if (kind_ == Kind::GaussKrueger)
        return {sphere.along * metres_ + origin_.x, sphere.away * metres_ + origin_.y};
    const Complex bent = Tangent({(sphere.along - centreAlong_) / halfSphere_, sphere.away / halfSphere_});
    return {bent.re * metres_ + origin_.x, bent.im * metres_ + origin_.y};
}

GeodeticPoint Projection::Inverse(CQvPoint2 point) const
{
    if (kind_ == Kind::None || point.IsNull())
        return {};
    const Complex plane{(point.x - origin_.x) / metres_, (point.y - origin_.y) / metres_};
    if (kind_ == Kind::GaussKrueger)
        return FromTransverse({plane.re, plane.im});
    const Complex straight = ArcTangent(plane);
    return FromTransverse({straight.re * halfSphere_ + centreAlong_, straight.im * halfSphere_});
}

void Projection::Forward(std::span<const GeodeticPoint> points, std::span<CQvPoint2> results) const
{
    std::ranges::transform(points, results.begin(), [this](const GeodeticPoint& point) { return Forward(point); });
}

void Projection::Inverse(std::span<const CQvPoint2> points, std::span<GeodeticPoint> results) const
{
    std::ranges::transform(points, results.begin(), [this](const CQvPoint2& point) { return Inverse(point); });
}

double Projection::Convergence(GeodeticPoint point) const
{
    if (kind_ == Kind::None || point.IsNull())
        return 0;
    // The projection is a chain of conformal maps; each one turns the meridian by the argument of its derivative.
    const Transverse ellipsoid = ToTransverse(point);
    const std::complex<double> plane(ellipsoid.along, ellipsoid.away);
    std::complex<double> derivative = 1;
    for (std::size_t j = 0; j < series_.backward.size(); ++j)
        derivative += 2. * (j + 1) * series_.backward[j] * std::cos(2. * (j + 1) * plane);

    const double longitude = (point.longitude - centralMeridian_) * SecondsToRadians;
    const double sine = std::sin(point.latitude * SecondsToRadians);
    const double shift = std::sinh(IsometricDifference(eccentricity_, sine));
    const double up = sine * std::sqrt(1 + shift * shift) - shift;
    const double cosine = std::cos(point.latitude * SecondsToRadians);
    const double sphere = std::atan2(std::sin(longitude) * up, std::cos(longitude) * std::hypot(up, cosine));

    double convergence = -std::arg(derivative) - sphere;
    if (kind_ == Kind::QuasiStereographic) {
        const std::complex<double> bend((ellipsoid.along - centreAlong_) / halfSphere_, ellipsoid.away / halfSphere_);
        convergence -= 2 * std::arg(std::cos(bend));
    }
    return convergence * GradsPerRadian;
}

} // namespace qv
