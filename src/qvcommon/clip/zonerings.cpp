/*
 * Collects closed rings and ways, and has the places around them found in one go. Find turns the
 * ways into rings by Gather and passes them on with the added rings. When very many steps had to
 * be cut it first tries the quicker gathering that overlooks them, and HasGaps decides whether
 * that result may stand. Neither changes the stored rings and ways.
 */
#include "qvcommon/clip/zonerings.h"

#include "qvcommon/geometry/boxtree.h"
#include "qvcommon/geometry/vectors.h"

#include <algorithm>

namespace qv::clip {

namespace {

double SquaredDistance(const CQvRect& box, const CQvPoint2& point)
{
    // Zero for a point within the box, else the distance to its nearest side: 13 against 0 to 10
    // gives 3. No edge in the box can be nearer, so skipping far boxes misses none.
    const double x = std::max({box.minX - point.x, point.x - box.maxX, 0.});
    const double y = std::max({box.minY - point.y, point.y - box.maxY, 0.});
    return x * x + y * y;
}

struct WayEdge
{
    CQvPoint2 from;
    CQvPoint2 to;

    double SquaredDistanceTo(const CQvPoint2& point) const
    {
        const CQvPoint2 along = Difference(from, to);
        const CQvPoint2 way = Difference(from, point);
        // Clamping keeps the nearest place on the edge. From (0,0) to (10,0), the point (13,4) has
        // share 1.3, taken as 1, and the square is 9 + 16 = 25.
        const double share = std::clamp(Dot(way, along) / Dot(along, along), 0., 1.);
        const CQvPoint2 rest{way.x - share * along.x, way.y - share * along.y};
        return Dot(rest, rest);
    }
};

std::vector<WayEdge> EdgesOf(const std::vector<QvPoints2>& ways)
{
    std::vector<WayEdge> edges;
    for (const QvPoints2& way : ways)
        for (std::size_t i = 0; i < way.size(); ++i)
            edges.push_back({way[i], way[i + 1 < way.size() ? i + 1 : 0]});
    return edges;
}

std::vector<CQvRect> BoxesOf(const std::vector<WayEdge>& edges)
{
    // Box i belongs to edge i; HasGaps relies on this when the tree hands back an index.
    std::vector<CQvRect> boxes(edges.size());
    for (std::size_t i = 0; i < edges.size(); ++i) {
        boxes[i].Include(edges[i].from);
        boxes[i].Include(edges[i].to);
    }
    return boxes;
}

} // namespace

PO_POLYGON ZoneRings::Find(Turning wanted) const
{
    // The limit grows with the ways: 800 corners allow 100 + 100 = 200 cuts before the quicker
    // gathering is tried.
    const Gathered gathered = Gather(Steps::Minded);
    // A way with steps all along: most of them leave no gap, and minding each would take many times as long.
    if (gathered.cuts > 100 + gathered.corners / 8)
        if (PO_POLYGON found = PlacesInside(Gather(Steps::Overlooked).rings, wanted, Detail::OfMaps); !HasGaps(found))
            return found;
    return PlacesInside(gathered.rings, wanted, Detail::OfMaps);
}

ZoneRings::Gathered ZoneRings::Gather(Steps steps) const
{
    Gathered gathered{rings_};
    for (const QvPoints2& way : ways_) {
        WayBeside beside = BesideWay(way, width_, steps);
        gathered.rings.push_back({std::move(beside.way)});
        gathered.cuts += beside.cuts;
        gathered.corners += way.size();
    }
    return gathered;
}

// A gap has a vertex that lies nearer to a way than the border of a zone ever does.
bool ZoneRings::HasGaps(const PO_POLYGON& found) const
{
    constexpr double ofChords = 0.998; // arcs are polylines
    constexpr double ofMaps = 0.002;
    // A width of 10 gives 9.978. Without the lower bound of zero a tiny width would turn negative,
    // and its square would make a positive limit.
    const double least = std::max(ofChords * width_ - ofMaps, 0.);
    const double tooNear = least * least;
    const std::vector<WayEdge> edges = EdgesOf(ways_);
    const BoxTree tree(BoxesOf(edges));
    bool hasGaps = false;
    const auto look = [&](const CQvPoint2& vertex) {
        // Once a gap is found no box passes any more, so the remaining vertices cost little.
        tree.VisitWhere([&](const CQvRect& box) { return !hasGaps && SquaredDistance(box, vertex) < tooNear; },
                        [&](std::size_t i) { hasGaps |= edges[i].SquaredDistanceTo(vertex) < tooNear; });
    };
    for (const PO_VERTEX_LIST& contour : found)
        std::ranges::for_each(contour.vertices, look);
    return hasGaps;
}

} // namespace qv::clip
