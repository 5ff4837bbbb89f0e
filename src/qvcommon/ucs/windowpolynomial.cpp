/*
 * Replaces a costly mapping between planes by a polynomial, fitted over one window and handed out
 * only after a test. Fit samples the exact way at 12 by 12 Chebyshev nodes, relative to where the
 * middle goes, and FitFactors turns the samples into factors of plain powers. AgreesWith then
 * compares both ways on a separate grid. After that a call only scales the point to the window and
 * evaluates two nested sums.
 */
#include "qvcommon/ucs/windowpolynomial.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace qv {

namespace {

constexpr std::size_t terms = WindowPolynomial::Terms;
using Row = WindowPolynomial::Row;
using Factors = WindowPolynomial::Factors;

// More nodes than terms, so that what the polynomial leaves out does not fold back into it.
constexpr std::size_t nodes = terms + 3;
using Samples = std::array<std::array<double, nodes>, nodes>;

double Node(std::size_t i)
{
    // The zeros of the Chebyshev polynomial of degree `nodes`, falling from about 0.991 to -0.991.
    // The window's edges are thus never sampled.
    return std::cos(std::numbers::pi * (double(i) + 0.5) / nodes);
}

// The powers that make up each Chebyshev polynomial.
constexpr Factors ChebyshevPolynomials()
{
    Factors powers{};
    powers[0][0] = 1;
    powers[1][1] = 1;
    // Each polynomial is 2x times the last minus the one before it: for k = 2 this gives 2 at x²
    // and -1 at x⁰, that is 2x² - 1.
    for (std::size_t k = 2; k < terms; ++k)
        for (std::size_t i = 0; i <= k; ++i)
            powers[k][i] = (i > 0 ? 2 * powers[k - 1][i - 1] : 0) - powers[k - 2][i];
    return powers;
}

// The share of the Chebyshev polynomials k (north) and l (east) in a function known at the nodes.
double Share(const Samples& samples, std::size_t k, std::size_t l)
{
    // Over these nodes the cosines of different orders cancel out, so a weighted sum isolates one
    // order. The squares add up to `nodes` for order 0 but to half of that for the others, hence
    // 1/12 against 2/12.
    const auto weight = [](std::size_t order, std::size_t node) {
        return (order == 0 ? 1. : 2.) / nodes *
               std::cos(std::numbers::pi * double(order) * (double(node) + 0.5) / nodes);
    };
    double share = 0;
    for (std::size_t i = 0; i < nodes; ++i) {
        double along = 0;
        for (std::size_t j = 0; j < nodes; ++j)
            along += weight(l, j) * samples[i][j];
        share += weight(k, i) * along;
    }
    return share;
}

Factors FitFactors(const Samples& samples)
{
    static constexpr Factors powers = ChebyshevPolynomials();
    Factors factors{};
    // Only the 45 pairs with k + l below 9 are used. Their powers never exceed k and l, so factors
    // outside that triangle stay zero, and SumOfEast can leave them out.
    for (std::size_t k = 0; k < terms; ++k)
        for (std::size_t l = 0; k + l < terms; ++l) {
            const double share = Share(samples, k, l);
            for (std::size_t i = 0; i <= k; ++i)
                for (std::size_t j = 0; j <= l; ++j)
                    factors[i][j] += share * powers[k][i] * powers[l][j];
        }
    return factors;
}

// Written out by the compiler as one long term, which keeps all partial sums in registers: four times as fast as loops.
template <std::size_t North, std::size_t East = 0>
double SumOfEast(const Factors& factors, double east)
{
    // Horner's scheme: each level adds its factor to `east` times the rest, and the recursion
    // stops at the edge of the triangle. For North = 8 only the constant remains.
    if constexpr (North + East + 1 < terms)
        return factors[North][East] + east * SumOfEast<North, East + 1>(factors, east);
    else
        return factors[North][East];
}

template <std::size_t North = 0>
double Sum(const Factors& factors, double north, double east)
{
    if constexpr (North + 1 < terms)
        return SumOfEast<North>(factors, east) + north * Sum<North + 1>(factors, north, east);
    else
        return SumOfEast<North>(factors, east);
}

} // namespace

// The window needs both a height and a width, since calls divide by half_.
WindowPolynomial::WindowPolynomial(const CQvUcs::Window& window)
    : window_(window), middle_{(window.bottom + window.top) / 2, (window.left + window.right) / 2},
      half_{(window.top - window.bottom) / 2, (window.right - window.left) / 2}
{
}

CQvPoint2 WindowPolynomial::At(double north, double east) const
{
    return {middle_.x + north * half_.x, middle_.y + east * half_.y};
}

std::optional<WindowPolynomial> WindowPolynomial::Fit(const CQvUcs::Window& window, const Way& exact)
{
    WindowPolynomial polynomial(window);
    polynomial.target_ = exact(polynomial.middle_);
    Samples x, y;
    for (std::size_t i = 0; i < nodes; ++i)
        for (std::size_t j = 0; j < nodes; ++j) {
            const CQvPoint2 result = exact(polynomial.At(Node(i), Node(j)));
            // Keeping only the difference from the middle's target leaves small numbers to fit, so
            // that large coordinates do not cost digits against the tolerance.
            x[i][j] = result.x - polynomial.target_.x;
            y[i][j] = result.y - polynomial.target_.y;
        }
    polynomial.x_ = FitFactors(x);
    polynomial.y_ = FitFactors(y);
    return polynomial.AgreesWith(exact) ? std::optional(polynomial) : std::nullopt;
}

bool WindowPolynomial::AgreesWith(const Way& exact) const
{
    // The corners, the edges and between the nodes: there a polynomial strays most.
    constexpr int steps = 6;
    for (int i = -steps; i <= steps; ++i)
        for (int j = -steps; j <= steps; ++j) {
            const CQvPoint2 point = At(double(i) / steps, double(j) / steps);
            const CQvPoint2 expected = exact(point);
            const CQvPoint2 found = (*this)(point);
            // Written as a negated "<=" so that a NaN from either way counts as a failure.
            if (!(std::hypot(found.x - expected.x, found.y - expected.y) <= Tolerance))
                return false;
        }
    return true;
}

CQvPoint2 WindowPolynomial::operator()(const CQvPoint2& point) const
{
    const double north = (point.x - middle_.x) / half_.x;
    const double east = (point.y - middle_.y) / half_.y;
    return {target_.x + Sum(x_, north, east), target_.y + Sum(y_, north, east)};
}

} // namespace qv
