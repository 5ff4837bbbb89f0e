// The common area of two contours without building it: the edges of both, taken in pairs above one another, add or
// take off the strip below the lower of the two.
#include "qvcommon/geometry/contours.h"
#include "qvcommon/geometry/measures.h"
#include "qvcommon/geometry/vectors.h"

#include <cmath>
#include <utility>

namespace {

// An edge turned so that it runs north; `sign` tells which way the contour goes.
struct NorthEdge
{
    CQvPoint2 from;
    CQvPoint2 to;
    double slope;
    double sign;

    double YAt(double x) const { return x == to.x ? to.y : from.y + (x - from.x) * slope; }
};

// Edges that can matter within `window`, from south to north and measured from `zero`.
std::vector<NorthEdge> NorthEdges(qv::Vertices contour, const CQvRect& window, const CQvPoint2& zero)
{
    std::vector<NorthEdge> edges;
    for (std::size_t i = 0; i < contour.size(); ++i) {
        const CQvPoint2 a = contour[i];
        const CQvPoint2 b = contour[i + 1 == contour.size() ? 0 : i + 1];
        const auto [south, north] = a.x < b.x ? std::pair(a, b) : std::pair(b, a);
        if (south.x == north.x || north.x <= window.minX || south.x >= window.maxX)
            continue;
        const CQvPoint2 from = qv::Difference(zero, south);
        const CQvPoint2 to = qv::Difference(zero, north);
        edges.push_back({from, to, (to.y - from.y) / (to.x - from.x), a.x < b.x ? 1.0 : -1.0});
    }
    std::sort(edges.begin(), edges.end(), [](const NorthEdge& a, const NorthEdge& b) { return a.from.x < b.from.x; });
    return edges;
}

// The area between the axis and the lower of the two edges, over the stretch that both cover.
double AreaBelowBoth(const NorthEdge& e, const NorthEdge& f)
{
    const double start = std::max(e.from.x, f.from.x);
    const double end = std::min(e.to.x, f.to.x);
    const double e1 = e.YAt(start);
    const double e2 = e.YAt(end);
    const double f1 = f.YAt(start);
    const double f2 = f.YAt(end);
    const double gap1 = f1 - e1;
    const double gap2 = f2 - e2;
    const double length = end - start;
    const double below = (std::min(e1, f1) + std::min(e2, f2)) / 2 * length;
    if (gap1 * gap2 >= 0)
        return below;
    // Where the edges cross, the lower one rises above the line between the two lower ends.
    const double share = gap1 / (gap1 - gap2);
    const double crossing = e1 + share * (e2 - e1);
    return (std::min(e1, f1) + crossing) / 2 * length * share +
           (crossing + std::min(e2, f2)) / 2 * length * (1 - share);
}

// Adds the pairs of `edge` with those of `open`, and drops from `open` what ends before it.
double PairUp(const NorthEdge& edge, std::vector<const NorthEdge*>& open)
{
    std::erase_if(open, [&edge](const NorthEdge* other) { return other->to.x <= edge.from.x; });
    double sum = 0;
    for (const NorthEdge* other : open)
        sum += other->sign * AreaBelowBoth(edge, *other);
    return edge.sign * sum;
}

} // namespace

double qv::ContourIntArea(std::span<const CQvPoint3> a, std::span<const CQvPoint3> b)
{
    const CQvRect boxA = GMPolyBoundaryRect(a);
    const CQvRect boxB = GMPolyBoundaryRect(b);
    if (a.size() < 3 || b.size() < 3 || !boxA.Overlaps(boxB))
        return 0;
    const CQvRect window{std::max(boxA.minX, boxB.minX), std::max(boxA.minY, boxB.minY), std::min(boxA.maxX, boxB.maxX),
                         std::min(boxA.maxY, boxB.maxY)};
    const CQvPoint2 zero{window.minX, window.minY};
    const std::vector<NorthEdge> edgesA = NorthEdges(a, window, zero);
    const std::vector<NorthEdge> edgesB = NorthEdges(b, window, zero);

    std::vector<const NorthEdge*> openA;
    std::vector<const NorthEdge*> openB;
    double sum = 0;
    auto nextB = edgesB.begin();
    for (const NorthEdge& edge : edgesA) {
        for (; nextB != edgesB.end() && nextB->from.x < edge.from.x; ++nextB) {
            sum += PairUp(*nextB, openA);
            openB.push_back(&*nextB);
        }
        sum += PairUp(edge, openB);
        openA.push_back(&edge);
    }
    for (; nextB != edgesB.end(); ++nextB)
        sum += PairUp(*nextB, openA);
    return std::abs(sum);
}

double GMPolyIntArea(std::span<const CQvPoint3> areaA, std::span<const CQvPoint3> areaB)
{
    const std::vector<qv::Vertices> contoursA = qv::ContoursOf(areaA);
    const std::vector<qv::Vertices> contoursB = qv::ContoursOf(areaB);
    const auto isHole = [](qv::Vertices contour) { return contour.front().flags.Has(VertexFlag::Hole); };
    double sum = 0;
    for (const qv::Vertices a : contoursA)
        for (const qv::Vertices b : contoursB)
            sum += isHole(a) == isHole(b) ? qv::ContourIntArea(a, b) : -qv::ContourIntArea(a, b);
    return std::max(sum, 0.0);
}
