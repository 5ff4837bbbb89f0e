/*
 * Finds pairs of points no farther apart than a tolerance without comparing every point with every
 * other. The tolerance, widened for rounding, becomes the width of the columns into which the
 * points are sorted. Then the set points are taken in order of x, and each looks for partners in
 * its own column and the two to the right. Ranks in that order let each pair in only once.
 */
#include "core/methods/closepoints.h"

#include "qvcommon/geometry/vectors.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>

namespace {

// Points in columns as wide as the tolerance, each column sorted by y: partners of a point lie in its own column or in
// the next one, within a short run.
class Columns
{
public:
    Columns(std::span<const CQvPoint2> points, double width) : points_(points), width_(width), order_(points.size())
    {
        std::iota(order_.begin(), order_.end(), std::size_t(0));
        // ForEachNear searches by bisection and relies on exactly this order: column first, then
        // y.
        std::ranges::sort(order_, [this](std::size_t a, std::size_t b) {
            const double columnA = ColumnOf(a), columnB = ColumnOf(b);
            return columnA != columnB ? columnA < columnB : points_[a].y < points_[b].y;
        });
    }

    template <typename Visit>
    void ForEachNear(std::size_t point, double column, Visit visit) const
    {
        // The run also contains the point itself, and corners farther away than the width, so the
        // visitor has to measure and sort out.
        const double lowest = points_[point].y - width_;
        const auto first = std::ranges::partition_point(order_, [&](std::size_t other) {
            const double its = ColumnOf(other);
            return its < column || (its == column && points_[other].y < lowest);
        });
        for (auto other = first;
             other != order_.end() && ColumnOf(*other) == column && points_[*other].y <= points_[point].y + width_;
             ++other)
            visit(*other);
    }
    double ColumnOf(std::size_t point) const { return std::floor(points_[point].x / width_); }

private:
    std::span<const CQvPoint2> points_;
    double width_;
    std::vector<std::size_t> order_;
};

// Coordinates of millions of metres end some nanometres beside the centimetre that they mean.
double WithRounding(std::span<const CQvPoint2> points, double tolerance)
{
    // At 5,000,000 m this adds about 2.2 nanometres.
    double largest = 0;
    for (const CQvPoint2& point : points)
        if (!point.IsNull())
            largest = std::max({largest, std::abs(point.x), std::abs(point.y)});
    return tolerance + 2 * largest * std::numeric_limits<double>::epsilon();
}

} // namespace

std::optional<qv::ClosePairs> qv::FindClosePoints(std::span<const CQvPoint2> points, double tolerance, std::size_t most,
                                                  const ProgressFunction& progress)
{
    // Points that are not set keep rank 0, so the test for a greater rank below never accepts them
    // as partners.
    std::vector<std::size_t> byX(points.size()), rank(points.size());
    std::iota(byX.begin(), byX.end(), std::size_t(0));
    std::erase_if(byX, [points](std::size_t index) { return points[index].IsNull(); });
    std::ranges::stable_sort(byX, {}, [points](std::size_t index) { return points[index].x; });
    for (std::size_t i = 0; i < byX.size(); ++i)
        rank[byX[i]] = i;

    const double farthest = WithRounding(points, tolerance);
    const Columns columns(points, farthest);
    ClosePairs found;
    constexpr std::size_t step = 1024;
    for (std::size_t i = 0; i < byX.size(); ++i) {
        if (progress && i % step == 0 && !progress(100. * static_cast<double>(i) / static_cast<double>(byX.size())))
            return {};
        const std::size_t first = byX[i], before = found.pairs.size();
        const auto add = [&](std::size_t second) {
            const double distance = GMVectLen(points[first], points[second]);
            // Partners of lower rank had their turn as the first point and found this one then.
            if (rank[second] > i && distance <= farthest)
                found.pairs.push_back({first, second, distance});
        };
        // Rounding may put a partner exactly at the tolerance one column further.
        for (const double next : {0., 1., 2.})
            columns.ForEachNear(first, columns.ColumnOf(first) + next, add);
        // The columns deliver partners by y; sorting this point's share by rank makes the whole
        // list follow x, also where it is cut.
        std::sort(found.pairs.begin() + static_cast<std::ptrdiff_t>(before), found.pairs.end(),
                  [&rank](const ClosePair& a, const ClosePair& b) { return rank[a.second] < rank[b.second]; });
        // Exactly `most` pairs still pass as complete; only one more cuts the list and ends the
        // search.
        if (found.pairs.size() > most) {
            found.pairs.resize(most);
            found.isComplete = false;
            return found;
        }
    }
    return found;
}
