/*
 * Rounds each part by itself, measures what is then lacking or left over against the whole in
 * units of 10^power, and moves that many parts by one unit each. GMRoundAreasInArea drives the
 * steps: scale, round, count the units, sort, correct. Rounding holds the unit and gives each part
 * the key by which it is sorted, and Part carries the index along, so that a correction finds its
 * way back to the given order.
 */
#include "qvcommon/geometry/arearounding.h"

#include "qvcommon/text/gmround.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

struct Part
{
    std::size_t index;
    double rounded;
    double key; // parts with the smallest keys take the corrections
};

class Rounding
{
public:
    Rounding(QvRoundErrType type, int power) : type_(type), power_(power), unit_(std::pow(10.0, power)) {}

    double Round(double area) const { return GMRound(area, power_); }
    long long Units(double difference) const { return std::llround(GMRound(difference / unit_, 0)); }
    double Corrected(double rounded, long long units) const
    {
        // Rounded again, since adding the unit can leave binary residue in the last digits.
        return Round(units > 0 ? rounded + unit_ : rounded - unit_);
    }

    double Key(double area, double rounded, long long units) const
    {
        // A hundredth of the unit, but at most 0.01: 0.001 for a unit of 0.1, and 0.01 for a unit
        // of 100.
        const double nothing = 0.01 * std::min(unit_, 1.0);
        // Parts that were rounded to nothing come last of all, behind those that a correction
        // would make vanish.
        if (rounded < nothing)
            return std::numeric_limits<double>::max();
        if (units < 0 && rounded - unit_ < nothing) // a land use must not vanish while others can take the correction
            return std::numeric_limits<double>::max() / 2;
        const double shift = units > 0 ? unit_ : -unit_;
        // The shift is the same for all parts and does not alter their order here; the lower bound
        // keeps the division from zero.
        if (type_ == QvRoundErrType::BySize)
            return 1 / std::max(area, nothing) + shift;
        // The error left after the correction. When a unit of 1 is added, 10.4 rounded to 10 gives
        // 0.6 and 7.1 rounded to 7 gives 0.9, so the first part is served before the second.
        const double error = rounded - area + shift;
        return type_ == QvRoundErrType::Relative ? error / area : error;
    }

private:
    QvRoundErrType type_;
    int power_;
    double unit_;
};

} // namespace

GMRoundedAreas GMRoundAreasInArea(double whole, std::span<const double> parts, QvRoundErrType type, int power,
                                  double total)
{
    GMRoundedAreas result{GMRoundResult::Done, whole, {parts.begin(), parts.end()}};
    if (whole < 0) {
        result.result = GMRoundResult::NegativeWhole;
        return result;
    }
    const Rounding rounding(type, power);
    std::vector<double> areas = result.parts;
    // A whole of 0 cannot be scaled, so `total` is then ignored.
    if (total > 0 && whole != 0) {
        result.whole = rounding.Round(total);
        for (double& area : areas)
            area *= result.whole / whole;
        if (areas.size() == 1) {
            result.parts[0] = result.whole;
            return result;
        }
    }
    double sum = 0;
    for (const double area : areas)
        sum += rounding.Round(area);
    // For a whole of 10 and three parts of 3.33 rounded to 3, the sum is 9 and one unit is
    // lacking.
    const long long units = rounding.Units(result.whole - sum);
    const auto count = static_cast<std::size_t>(std::abs(units));
    // No part takes more than one unit. On this way out the parts are still as given, not scaled,
    // though the whole may already be the rounded total.
    if (count > areas.size()) {
        result.result = units > 0 ? GMRoundResult::PartsTooSmall : GMRoundResult::PartsTooLarge;
        return result;
    }
    std::vector<Part> order;
    for (std::size_t i = 0; i < areas.size(); ++i) {
        result.parts[i] = rounding.Round(areas[i]);
        order.push_back({i, result.parts[i], rounding.Key(areas[i], result.parts[i], units)});
    }
    // Stable, so that among equal keys the part given first is corrected first: 3.33 three times
    // in a whole of 10 becomes 4, 3, 3.
    std::stable_sort(order.begin(), order.end(), [](const Part& a, const Part& b) { return a.key < b.key; });
    for (std::size_t i = 0; i < count; ++i)
        result.parts[order[i].index] = rounding.Corrected(order[i].rounded, units);
    return result;
}
