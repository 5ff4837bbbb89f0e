/*
 * Evaluates polynomials in complex numbers, x being the real and y the imaginary part, which makes
 * the map conformal. Three factories check a flat list of parameters and bring it to one stored
 * form, in which a coefficient's index is its power. The call operator serves all three forms: it
 * shifts to the source centre, scales, sums and shifts to the target centre.
 */
#include "qvcommon/ucs/planepolynomial.h"

#include <algorithm>

namespace qv {

namespace {

constexpr std::size_t scalePlace = 4;
constexpr std::size_t degreePlace = 5;
constexpr std::size_t firstCoefficient = 6;

// The coefficients of a polynomial whose degree stands among its parameters; empty when something is wrong.
std::span<const double> Coefficients(std::span<const double> parameters, int highestDegree, bool withConstant)
{
    if (parameters.size() <= degreePlace)
        return {};
    const double degree = parameters[degreePlace];
    // NaN fails this test too. It must precede the cast, which is undefined for values that do not
    // fit. A fraction is cut off: 12.5 passes as degree 12.
    if (!(degree >= 1 && degree < highestDegree + 1))
        return {};
    // Degree 7 takes 16 numbers with the constant coefficient and 14 without it.
    const std::size_t count = 2 * (static_cast<std::size_t>(degree) + (withConstant ? 1 : 0));
    if (parameters.size() < firstCoefficient + count)
        return {};
    if (!std::ranges::all_of(parameters.first(firstCoefficient + count), IsSet))
        return {};
    return parameters.subspan(firstCoefficient, count);
}

} // namespace

PlanePolynomial::PlanePolynomial(std::span<const double> centres, double scale, std::span<const double> coefficients)
    : source_{centres[0], centres[1]}, target_{centres[2], centres[3]}, scale_(scale)
{
    for (std::size_t i = 0; i + 1 < coefficients.size(); i += 2)
        coefficients_.push_back({coefficients[i], coefficients[i + 1]});
}

std::optional<PlanePolynomial> PlanePolynomial::Conformal(std::span<const double> parameters)
{
    const auto coefficients = Coefficients(parameters, 12, true);
    if (coefficients.empty())
        return {};
    return PlanePolynomial(parameters, parameters[scalePlace], coefficients);
}

std::optional<PlanePolynomial> PlanePolynomial::Correction(std::span<const double> parameters)
{
    const auto coefficients = Coefficients(parameters, 13, false);
    if (coefficients.empty())
        return {};
    PlanePolynomial polynomial(parameters, parameters[scalePlace], coefficients);
    // The zero constant moves the linear coefficient to index 1, where operator() expects it.
    polynomial.coefficients_.insert(polynomial.coefficients_.begin(), CQvPoint2{0, 0});
    polynomial.addsToPoint_ = true;
    return polynomial;
}

std::optional<PlanePolynomial> PlanePolynomial::Conformal2(std::span<const double> parameters)
{
    constexpr std::size_t count = 10;
    if (parameters.size() < count || !std::ranges::all_of(parameters.first(count), IsSet))
        return {};
    return PlanePolynomial(parameters, 1, parameters.subspan(4, 6));
}

CQvPoint2 PlanePolynomial::operator()(const CQvPoint2& point) const
{
    if (point.IsNull())
        return {};
    const CQvPoint2 reduced{point.x - source_.x, point.y - source_.y};
    const CQvPoint2 z{reduced.x * scale_, reduced.y * scale_};
    CQvPoint2 sum{0, 0};
    // Horner's rule from the highest power down: three coefficients give (c2 * z + c1) * z + c0.
    // The index is tested before it is lowered, so 0 is still served and the loop ends there.
    for (std::size_t i = coefficients_.size(); i-- > 0;)
        sum = {sum.x * z.x - sum.y * z.y + coefficients_[i].x, sum.x * z.y + sum.y * z.x + coefficients_[i].y};
    // The offset goes in unscaled: with zero coefficients only the shift between the centres
    // remains.
    if (addsToPoint_)
        sum = {sum.x + reduced.x, sum.y + reduced.y};
    return {target_.x + sum.x, target_.y + sum.y};
}

} // namespace qv
