#include "core/checks/structurecheck.h"

#include "core/database/objectset.h"
#include "qvcommon/geometry/angles.h"
#include "qvcommon/geometry/arclines.h"

#include <algorithm>
#include <unordered_map>

namespace qv {

namespace {

constexpr std::uint32_t none = 0xFFFFFFFF;

// By indexes of points, whichever way it runs.
struct Edge
{
    std::uint32_t first = 0;
    std::uint32_t second = 0;
    std::uint32_t third = none; // of an arc
    bool isChained = false;     // another arc begins at its middle point, where this one ends

    friend bool operator==(const Edge&, const Edge&) = default;
};

struct EdgeHash
{
    std::size_t operator()(const Edge& edge) const noexcept
    {
        return qv::HashOf(std::uint64_t(edge.first) << 32 | edge.second,
                          std::uint64_t(edge.third) << 1 | edge.isChained);
    }
};

class EdgeCounter
{
public:
    void Add(std::span<const VERTSTC> vertices)
    {
        constexpr std::size_t fewest = 4; // a triangle, closed
        if (vertices.size() < fewest)
            return;
        const auto startsArc = [&](std::size_t i) { return vertices[i].flags.Has(VertexFlag::ArcStart); };
        // The last arc then runs over the beginning of the list.
        const bool beginsInArc = !startsArc(0) && startsArc(vertices.size() - 2);
        for (std::size_t i = beginsInArc; i + 1 < vertices.size(); ++i) {
            if (vertices[i + 1].flags.HasAny(ContourStart))
                continue;
            if (!startsArc(i)) {
                Count(Straight(vertices[i].point, vertices[i + 1].point));
                continue;
            }
            const std::size_t end = i + 2 < vertices.size() ? i + 2 : 1;
            const bool isChained = startsArc(i + 1);
            Count(Arc(vertices[i].point, vertices[i + 1].point, vertices[end].point, isChained));
            i += !isChained;
        }
    }

    template <typename Visit>
    void ForEachDoubtful(Visit visit) const
    {
        for (std::size_t i = 0; i < edges_.size(); ++i)
            if (uses_[i] != 2)
                visit(edges_[i], uses_[i]);
    }

private:
    static Edge Straight(std::uint32_t a, std::uint32_t b) { return {std::min(a, b), std::max(a, b)}; }
    static Edge Arc(std::uint32_t a, std::uint32_t middle, std::uint32_t b, bool isChained)
    {
        if (!isChained && b < a)
            std::swap(a, b);
        return {a, middle, b, isChained};
    }
    void Count(const Edge& edge)
    {
        const auto [found, isNew] = places_.try_emplace(edge, edges_.size());
        if (isNew) {
            edges_.push_back(edge);
            uses_.push_back(0);
        }
        ++uses_[found->second];
    }

    std::unordered_map<Edge, std::size_t, EdgeHash> places_;
    std::vector<Edge> edges_;
    std::vector<int> uses_;
};

QvPoints3 LineOf(const CGDatabase& database, const Edge& edge)
{
    QvPoints3 points;
    for (const std::uint32_t index : {edge.first, edge.second, edge.third})
        if (const MapObject* point = index == none ? nullptr : database.GetVertexPoint({index, {}}))
            points.emplace_back(point->position);
    if (edge.third == none || points.size() < 3)
        return points;
    constexpr double step = 5 * Degree;
    points.front().flags = VertexFlag::ArcStart;
    QvPoints3 arc = GMArcPoly2Poly(points, step);
    if (!edge.isChained)
        return arc;
    // Its second half belongs to the next arc.
    const auto isMiddle = [&](const CQvPoint3& one) { return CQvPoint2(one) == CQvPoint2(points[1]); };
    if (const auto middle = std::ranges::find_if(arc, isMiddle); middle != arc.end())
        arc.erase(middle + 1, arc.end());
    return arc;
}

} // namespace

std::vector<DoubtfulEdge> CheckStructure(const CGDatabase& database, std::span<const OBJHANDLE> areas)
{
    EdgeCounter counter;
    ObjectSet counted;
    for (const OBJHANDLE handle : areas) {
        const MapObject* area = database.GetLiveObject(handle);
        if (area && area->Kind() == ObjectKind::Area && area->active && counted.Insert(handle))
            counter.Add(area->TopologyVertices());
    }
    std::vector<DoubtfulEdge> doubtful;
    counter.ForEachDoubtful([&](const Edge& edge, int uses) { doubtful.push_back({LineOf(database, edge), uses}); });
    return doubtful;
}

} // namespace qv
