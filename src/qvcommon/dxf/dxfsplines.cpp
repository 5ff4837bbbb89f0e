/*
 * Turns control points, knots and optional weights into points along the curve. Points checks the
 * numbers first, then asks At for places in each span between two knots. At relies on that check
 * and makes none itself.
 */
#include "qvcommon/dxf/dxfsplines.h"

#include <algorithm>
#include <array>

namespace qv {

namespace {

// Also sets the size of the array in At, so IsValid must refuse anything higher.
constexpr int highestDegree = 10;

struct Weighted
{
    double x = 0, y = 0, z = 0, weight = 1;
};

// Mixes the weight like a coordinate; the division by it waits until the end of At.
Weighted Between(const Weighted& a, const Weighted& b, double share)
{
    const auto mix = [share](double from, double to) { return from + (to - from) * share; };
    return {mix(a.x, b.x), mix(a.y, b.y), mix(a.z, b.z), mix(a.weight, b.weight)};
}

} // namespace

// Degree 3 with 4 control points needs 8 knots. The degree is clamped before the conversion, as a
// negative one would become a huge size.
bool DxfSpline::IsValid() const
{
    const std::size_t order = static_cast<std::size_t>(std::clamp(degree, 0, highestDegree)) + 1;
    return degree >= 1 && degree <= highestDegree && controls.size() >= order &&
           knots.size() == controls.size() + order && std::ranges::is_sorted(knots) &&
           (weights.empty() || (weights.size() == controls.size() && std::ranges::min(weights) > 0));
}

// De Boor's scheme: the control points of one span are joined pair by pair until one point is left.
CQvPoint3 DxfSpline::At(std::size_t span, double place) const
{
    const auto order = static_cast<std::size_t>(degree);
    const CQvPoint3& origin = controls.front(); // keeps the numbers small
    std::array<Weighted, highestDegree + 1> points;
    for (std::size_t i = 0; i <= order; ++i) {
        const std::size_t control = span - order + i;
        const CQvPoint3& point = controls[control];
        const double weight = weights.empty() ? 1 : weights[control];
        points[i] = {(point.x - origin.x) * weight, (point.y - origin.y) * weight,
                     (IsSet(point.z) ? point.z : 0) * weight, weight};
    }
    // Runs downwards because points[i - 1] must still hold the value of the level before. Equal
    // knots give a share of 0 instead of a division by zero.
    for (std::size_t level = 1; level <= order; ++level)
        for (std::size_t i = order; i >= level; --i) {
            const double from = knots[span - order + i], to = knots[span + 1 + i - level];
            points[i] = Between(points[i - 1], points[i], to > from ? (place - from) / (to - from) : 0);
        }
    const Weighted& point = points[order];
    return {origin.x + point.x / point.weight, origin.y + point.y / point.weight, point.z / point.weight};
}

// Each span gives 8 points without its end, and spans of no length give none. Knots 0, 0, 0, 0, 1,
// 1, 1, 1 make one span: 8 points from 0 to 7/8, then the end at 1.
QvPoints3 DxfSpline::Points() const
{
    constexpr int pointsOfSpan = 8;
    if (!IsValid())
        return controls;
    QvPoints3 points;
    for (auto span = static_cast<std::size_t>(degree); span < controls.size(); ++span)
        for (int i = 0; i < pointsOfSpan && knots[span + 1] > knots[span]; ++i)
            points.push_back(At(span, knots[span] + (knots[span + 1] - knots[span]) * i / pointsOfSpan));
    // Steps back over empty spans at the end, so that the last point is computed in a span that
    // has a length.
    std::size_t last = controls.size() - 1;
    while (last > static_cast<std::size_t>(degree) && knots[last] == knots[last + 1])
        --last;
    points.push_back(At(last, knots[last + 1]));
    return points.size() > 1 ? points : controls;
}

} // namespace qv
