// Cuts the area into strips along the east axis; a point meets only the edges of its own strip, in their old order.
#include "qvcommon/geometry/contours.h"
#include "qvcommon/geometry/pointprobe.h"

namespace qv {

// Visits the edges twice with the same strip rule: the first pass counts them for each strip, the
// second stores them. Both passes must pick the same strips, or the offsets in strips_ no longer
// fit.
AreaLocator::AreaLocator(std::span<const CQvPoint3> area, double tolerance) : tolerance_(tolerance)
{
    double rise = 0;
    for (const CQvPoint3& vertex : area)
        extent_.Include(vertex);
    VisitEdges(area, [&rise](const CQvPoint2& from, const CQvPoint2& to) {
        rise += std::abs(to.y - from.y);
        return true;
    });
    // An edge is held in every strip within this reach of it, so a point just across a strip
    // border still meets it.
    const double reach =
        tolerance + CoordinateNoise({extent_.maxX, extent_.maxY}) + CoordinateNoise({extent_.minX, extent_.minY});
    extent_ = extent_.Enlarged(reach);

    // One strip for each vertex, or fewer where long edges would be held too often.
    constexpr double copiesOfAnEdge = 4;
    const auto count = static_cast<double>(area.size());
    // With 100 vertices, a height of 50 and a rise of 400 this is max(0.5, 400 / 400) = 1, which
    // gives about 50 strips.
    const double height = std::max((extent_.maxY - extent_.minY) / count, rise / (copiesOfAnEdge * count));
    stripsPerMetre_ = height > 0 ? 1 / height : 0;

    const auto visitStrips = [&](auto visit) {
        VisitEdges(area, [&](const CQvPoint2& from, const CQvPoint2& to) {
            const auto [low, high] = std::minmax(from.y, to.y);
            const std::size_t last = StripAt(high + reach);
            for (std::size_t strip = StripAt(low - reach); strip <= last; ++strip)
                visit(strip, Edge{from, to});
            return true;
        });
    };
    if (area.empty())
        return;
    // One entry more than there are strips: after the sums, strip s holds the edges from
    // strips_[s] up to strips_[s + 1].
    strips_.assign(StripAt(extent_.maxY) + 2, 0);
    visitStrips([this](std::size_t strip, const Edge&) { ++strips_[strip + 1]; });
    for (std::size_t i = 1; i < strips_.size(); ++i)
        strips_[i] += strips_[i - 1];
    edges_.resize(strips_.back());
    // A copy serves as write positions, because strips_ must keep the starts.
    std::vector<std::size_t> next = strips_;
    visitStrips([&](std::size_t strip, const Edge& edge) { edges_[next[strip]++] = edge; });
}

std::size_t AreaLocator::StripAt(double y) const
{
    // Clamping keeps the index within the strips that were laid out, also for an edge widened by
    // the reach.
    const double strip = (std::clamp(y, extent_.minY, extent_.maxY) - extent_.minY) * stripsPerMetre_;
    return strip > 0 ? static_cast<std::size_t>(strip) : 0;
}

GMPosition AreaLocator::Locate(const CQvPoint2& point) const
{
    if (!extent_.Contains(point))
        return GMPosition::Outside;
    PointProbe probe(point, tolerance_);
    const std::size_t strip = StripAt(point.y);
    for (std::size_t i = strips_[strip]; i < strips_[strip + 1] && probe.Pass(edges_[i].from, edges_[i].to); ++i) {
    }
    return probe.Position();
}

} // namespace qv
