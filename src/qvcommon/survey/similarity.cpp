/*
 * Finds the turn, scale and shift that lay one set of points onto another by least squares,
 * working from the means of both sets.
 */
#include "qvcommon/survey/similarity.h"

#include "qvcommon/geometry/tolerances.h"
#include "qvcommon/geometry/vectors.h"

#include <algorithm>
#include <cmath>

namespace qv {

std::optional<Similarity> FitPoints(std::span<const PointPair> pairs, Scale scale)
{
    CQvPoint2 fromMean{0, 0};
    CQvPoint2 toMean{0, 0};
    const auto count = static_cast<double>(pairs.size());
    for (const PointPair& pair : pairs) {
        fromMean = {fromMean.x + pair.from.x / count, fromMean.y + pair.from.y / count};
        toMean = {toMean.x + pair.to.x / count, toMean.y + pair.to.y / count};
    }
    double squares = 0;
    double along = 0;
    double across = 0;
    for (const PointPair& pair : pairs) {
        const CQvPoint2 from = Difference(fromMean, pair.from);
        const CQvPoint2 to = Difference(toMean, pair.to);
        squares += Dot(from, from);
        along += Dot(from, to);
        across += Cross(from, to);
    }
    const double size = std::hypot(along, across);
    constexpr double onePlace = SamePlace * SamePlace;
    // The size also vanishes when no turn fits better than another, as for a square against its
    // mirror image. Both values are divisors below.
    if (squares < onePlace || size < onePlace)
        return {};
    const double measured = size / squares;
    // A measured scale of 1.005 is cut to 1.002.
    const double factor = scale == Scale::Kept ? 1 : std::clamp(measured, 1 - MostScale, 1 + MostScale);
    Similarity result{factor * along / size, factor * across / size, {0, 0}};
    // The shift is still 0 here, so Apply only turns and scales the mean.
    result.shift = Difference(result.Apply(fromMean), toMean);
    return result;
}

} // namespace qv
