// A smooth way from one plane to another as a polynomial of both coordinates over a window: some forty products for a
// point in place of the sines and arcs of two projections.
#pragma once

#include "qvcommon/ucs/qvucs.h"

#include <array>
#include <functional>
#include <optional>

namespace qv {

class WindowPolynomial
{
public:
    using Way = std::function<CQvPoint2(const CQvPoint2&)>;

    // How far results may lie from those of the exact way, in metres.
    static constexpr double Tolerance = 1e-7;
    // Nothing where no polynomial of this degree comes that close.
    static std::optional<WindowPolynomial> Fit(const CQvUcs::Window& window, const Way& exact);

    bool Covers(const CQvPoint2& point) const { return window_.Contains(point); }
    // Only for points that it covers.
    CQvPoint2 operator()(const CQvPoint2& point) const;

    // Powers of two variables go together while their sum is below this number.
    static constexpr std::size_t Terms = 9;
    using Row = std::array<double, Terms>;
    // [i][j] is the factor of north^i * east^j.
    using Factors = std::array<Row, Terms>;

private:
    explicit WindowPolynomial(const CQvUcs::Window& window);
    // The place in the window for coordinates from -1 to 1.
    CQvPoint2 At(double north, double east) const;
    bool AgreesWith(const Way& exact) const;

    CQvUcs::Window window_;
    CQvPoint2 middle_;
    CQvPoint2 half_;   // half the window's size
    CQvPoint2 target_; // where the middle goes
    Factors x_{};
    Factors y_{};
};

} // namespace qv
