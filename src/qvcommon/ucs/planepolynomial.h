// Conformal polynomials that carry points from one plane to another about a centre in each of them.
#pragma once

#include "qvcommon/base/qvpoint.h"

#include <optional>
#include <span>
#include <vector>

namespace qv {

class PlanePolynomial
{
public:
    // The three forms of parameters. All begin with the centres in source and target. Nothing is made when a
    // parameter is missing or not set or the degree is out of range.

    // Scale of the reduced coordinates, degree 1 to 12, complex coefficients from the constant one on.
    static std::optional<PlanePolynomial> Conformal(std::span<const double> parameters);
    // Scale, degree 1 to 13, coefficients from the linear one on; a correction added to the shifted point.
    static std::optional<PlanePolynomial> Correction(std::span<const double> parameters);
    // Three coefficients; the reduced coordinates stay in metres.
    static std::optional<PlanePolynomial> Conformal2(std::span<const double> parameters);

    CQvPoint2 operator()(const CQvPoint2& point) const;

private:
    PlanePolynomial(std::span<const double> centres, double scale, std::span<const double> coefficients);

    CQvPoint2 source_;
    CQvPoint2 target_;
    double scale_;
    bool addsToPoint_ = false;
    std::vector<CQvPoint2> coefficients_; // real part in x, imaginary part in y; the constant one first
};

} // namespace qv
