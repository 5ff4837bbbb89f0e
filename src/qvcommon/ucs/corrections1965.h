// Polynomials that fit the computed coordinates of the five 1965 zones to those of their control network. Their
// coefficients come in a file of their own; without it the zones stay uncorrected.
#pragma once

#include "qvcommon/base/qvpoint.h"
#include "qvcommon/base/result.h"

#include <array>
#include <filesystem>
#include <string_view>
#include <vector>

namespace qv {

class Corrections1965
{
public:
    static constexpr std::string_view FileName = "uklad1965.txt";

    // Without coefficients.
    Corrections1965() = default;
    // A missing file gives corrections without coefficients; a broken one is a failure.
    static Result<Corrections1965> Load(const std::filesystem::path& file);
    // Blank-separated numbers, "#" begins a comment. The sets stand in the order zones 1 to 5 towards the zone, zones
    // 1 to 5 away from it. A set holds the polynomial of x, then that of y; a polynomial of degree n holds for each
    // power i = 0..n of the first variable the factors of the powers 0..n-i of the second one.
    static Result<Corrections1965> Parse(std::string_view text);

    bool HasCoefficients() const { return !sets_[0].x.empty(); }

    // `zone` runs from 1 to 5; any other one leaves the point alone.
    // To coordinates that a projection has just given.
    CQvPoint2 CorrectionXYTo1965(int zone, const CQvPoint2& point) const { return Apply(zone, 0, point); }
    // To coordinates that are about to leave the zone.
    CQvPoint2 CorrectionXYFrom1965(int zone, const CQvPoint2& point) const { return Apply(zone, ZoneCount, point); }

private:
    static constexpr int ZoneCount = 5;
    struct Coefficients
    {
        std::vector<double> x;
        std::vector<double> y;
    };
    CQvPoint2 Apply(int zone, int firstSet, const CQvPoint2& point) const;

    std::array<Coefficients, 2 * ZoneCount> sets_;
};

} // namespace qv
