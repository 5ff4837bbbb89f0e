#include "qvcommon/clip/sweep.h"

#include "qvcommon/clip/exactside.h"

#include <algorithm>
#include <array>

namespace qv::clip {

namespace {

// What the rings say about a place: the bits of the polygons that it lies in, or how often they surround it.
using Cover = std::int32_t;

// For polygons, in which a place lies when an odd number of contours surround it.
class ByPolygon
{
public:
    explicit ByPolygon(QvPoOp operation) : isInResult_(MembershipFor(operation)) {}

    static Cover ChangeAt(const RingVertex& edge, bool) { return edge.polygon; }
    static Cover Sum(Cover a, Cover b) { return a ^ b; }
    bool IsInResult(Cover place) const { return isInResult_[static_cast<std::size_t>(place)]; }

private:
    using Membership = std::array<bool, 4>;

    static Membership MembershipFor(QvPoOp operation)
    {
        switch (operation) {
        case QvPoOp::Difference:
            return {false, true, false, false};
        case QvPoOp::Intersection:
            return {false, false, false, true};
        case QvPoOp::Xor:
            return {false, true, true, false};
        case QvPoOp::Union:
            return {false, true, true, true};
        }
        return {};
    }

    Membership isInResult_;
};

// For ways around places: those run around in the wanted direction are the result.
class ByTurns
{
public:
    explicit ByTurns(Turning wanted) : sign_(wanted == Turning::Left ? 1 : -1) {}

    static Cover ChangeAt(const RingVertex&, bool runsEast) { return runsEast ? 1 : -1; }
    static Cover Sum(Cover a, Cover b) { return static_cast<Cover>(a + b); }
    bool IsInResult(Cover place) const { return place * sign_ > 0; }

private:
    int sign_;
};

// A stretch of a ring on which nothing happens to the sweep: it runs from west to east and meets other edges at its
// ends only. Edges of both polygons in one place are one stretch.
struct Stretch
{
    std::int32_t west; // ring vertices
    std::int32_t east;
    bool isForward; // runs along the ring from west to east
    Cover change;   // from its south to its north
    Cover south = 0;
    bool isBoundary = false;       // of the result
    bool runsEast = false;         // the result lies to the left of its boundary
    bool startsAtTouch = false;    // other parts of the boundary pass the start, too
    std::int32_t otherSource = -1; // the edge of the other polygon in the same place
    std::int32_t westNode;
    std::int32_t eastNode = -1;
    std::int32_t next = -1; // the boundary goes on with this stretch

    std::int32_t StartNode() const { return runsEast ? westNode : eastNode; }
};

// Moves a line that runs from south to north over the plane from west to east, and keeps the stretches that it crosses
// in their order. Only those that begin or end in a node are touched there.
template <typename Rule>
class Sweep
{
public:
    Sweep(Rule rule, const Rings& rings) : rule_(rule), rings_(rings) {}

    // Nothing when the rings do not fit together.
    std::optional<std::vector<Stretch>> Run()
    {
        const std::vector<std::int32_t> order = SortNodes();
        std::int32_t node = 0;
        for (std::size_t first = 0, last = 0; first < order.size(); first = last, ++node) {
            while (last < order.size() && PointAt(order[last]) == PointAt(order[first]))
                ++last;
            if (!PassNode(node, {order.data() + first, last - first}))
                return std::nullopt;
        }
        if (!crossed_.empty())
            return std::nullopt;
        return std::move(stretches_);
    }

private:
    const CQvPoint2& PointAt(std::int32_t vertex) const { return rings_[vertex].point; }
    static Cover NorthOf(const Stretch& stretch) { return Rule::Sum(stretch.south, stretch.change); }

    // The vertices at which stretches begin or end, in the order of the sweep.
    std::vector<std::int32_t> SortNodes() const
    {
        struct Entry
        {
            CQvPoint2 point;
            std::int32_t vertex;
        };
        std::vector<Entry> entries;
        for (const RingVertex& vertex : rings_) {
            const bool comesFromWest = IsBefore(PointAt(vertex.previous), vertex.point);
            const bool goesWest = IsBefore(PointAt(vertex.next), vertex.point);
            if (vertex.isNode || comesFromWest == goesWest)
                entries.push_back({vertex.point, static_cast<std::int32_t>(&vertex - rings_.data())});
        }
        std::sort(entries.begin(), entries.end(),
                  [](const Entry& a, const Entry& b) { return IsBefore(a.point, b.point); });
        std::vector<std::int32_t> order;
        order.reserve(entries.size());
        for (const Entry& entry : entries)
            order.push_back(entry.vertex);
        return order;
    }

    // Moves the known east end on to the edge that the sweep has reached, which passes `point` or ends there.
    int SideOf(Stretch& stretch, const CQvPoint2& point)
    {
        while (IsBefore(PointAt(stretch.east), point))
            stretch.east = stretch.isForward ? rings_[stretch.east].next : rings_[stretch.east].previous;
        const std::int32_t west = stretch.isForward ? rings_[stretch.east].previous : rings_[stretch.east].next;
        return Side(PointAt(west), PointAt(stretch.east), point);
    }

    // False when the places to the north of the node differ between its western and its eastern side.
    bool PassNode(std::int32_t node, std::span<const std::int32_t> vertices)
    {
        const CQvPoint2& point = PointAt(vertices[0]);
        const auto ending = std::partition_point(crossed_.begin(), crossed_.end(), [&](std::int32_t stretch) {
            return SideOf(stretches_[stretch], point) > 0;
        });
        auto endOfEnding = ending;
        for (; endOfEnding != crossed_.end() && SideOf(stretches_[*endOfEnding], point) == 0; ++endOfEnding)
            stretches_[*endOfEnding].eastNode = node;

        const auto northOf = [&](auto crossed) {
            return crossed == crossed_.begin() ? Cover{0} : NorthOf(stretches_[crossed[-1]]);
        };
        const Cover northInWest = northOf(endOfEnding);
        const std::int32_t firstNew = AddBeginning(node, vertices);
        Cover cover = northOf(ending);
        for (std::size_t i = firstNew; i < stretches_.size(); ++i) {
            Stretch& stretch = stretches_[i];
            stretch.south = cover;
            cover = NorthOf(stretch);
            stretch.runsEast = rule_.IsInResult(cover);
            stretch.isBoundary = rule_.IsInResult(stretch.south) != stretch.runsEast;
        }
        JoinBoundary(firstNew, {ending, endOfEnding});
        Replace(ending, endOfEnding, firstNew);
        return cover == northInWest;
    }

    // Adds the stretches that begin in a node, from south to north.
    std::int32_t AddBeginning(std::int32_t node, std::span<const std::int32_t> vertices)
    {
        const auto firstNew = static_cast<std::int32_t>(stretches_.size());
        for (const std::int32_t vertex : vertices) {
            const RingVertex& here = rings_[vertex];
            for (const bool isForward : {true, false}) {
                const std::int32_t east = isForward ? here.next : here.previous;
                if (IsBefore(here.point, PointAt(east)))
                    AddStretch(firstNew, {.west = vertex,
                                          .east = east,
                                          .isForward = isForward,
                                          .change = Rule::ChangeAt(here, isForward),
                                          .westNode = node});
            }
        }
        // Edges in one place may take each other away.
        stretches_.erase(std::remove_if(stretches_.begin() + firstNew, stretches_.end(),
                                        [](const Stretch& stretch) { return stretch.change == 0; }),
                         stretches_.end());
        return firstNew;
    }

    void AddStretch(std::int32_t firstNew, const Stretch& added)
    {
        auto place = stretches_.end();
        while (place != stretches_.begin() + firstNew) {
            Stretch& southern = place[-1];
            const int side = Side(PointAt(southern.west), PointAt(southern.east), PointAt(added.east));
            if (side == 0) {
                southern.change = Rule::Sum(southern.change, added.change);
                southern.otherSource = rings_[added.isForward ? added.west : added.east].source;
                return;
            }
            if (side > 0)
                break;
            --place;
        }
        stretches_.insert(place, added);
    }

    // Leads the boundary of the result through a node so that it turns left as far as it can: parts of the result that
    // only touch there stay apart.
    void JoinBoundary(std::int32_t firstNew, std::span<const std::int32_t> ending)
    {
        around_.clear(); // counter-clockwise on the map
        for (std::size_t i = firstNew; i < stretches_.size(); ++i)
            if (stretches_[i].isBoundary)
                around_.push_back(static_cast<std::int32_t>(i));
        const std::size_t beginning = around_.size();
        for (std::size_t i = ending.size(); i-- > 0;)
            if (stretches_[ending[i]].isBoundary)
                around_.push_back(ending[i]);
        for (std::size_t i = 0; i < around_.size(); ++i) {
            const bool leavesNode = stretches_[around_[i]].runsEast == (i < beginning);
            if (leavesNode) {
                stretches_[around_[i]].startsAtTouch = around_.size() > 2;
                stretches_[around_[i + 1 < around_.size() ? i + 1 : 0]].next = around_[i];
            }
        }
    }

    void Replace(std::vector<std::int32_t>::iterator first, std::vector<std::int32_t>::iterator last,
                 std::int32_t firstNew)
    {
        auto added = firstNew;
        const auto end = static_cast<std::int32_t>(stretches_.size());
        for (; first != last && added != end; ++first, ++added)
            *first = added;
        if (first != last)
            crossed_.erase(first, last);
        for (; added != end; ++added)
            first = crossed_.insert(first, added) + 1;
    }

    Rule rule_;
    const Rings& rings_;
    std::vector<Stretch> stretches_;
    std::vector<std::int32_t> crossed_; // the stretches that the line crosses now, from south to north
    std::vector<std::int32_t> around_;
};

// Follows the boundary and cuts it wherever it comes back to a node, so that no contour touches itself.
class ContourBuilder
{
public:
    ContourBuilder(const Rings& rings, std::vector<Stretch> stretches) : rings_(rings), stretches_(std::move(stretches))
    {
        std::int32_t nodes = 0;
        for (const Stretch& stretch : stretches_)
            nodes = std::max(nodes, stretch.eastNode + 1);
        placeInPath_.assign(nodes, -1);
    }

    PO_POLYGON Build()
    {
        for (std::size_t i = 0; i < stretches_.size(); ++i)
            if (stretches_[i].isBoundary)
                Follow(static_cast<std::int32_t>(i));
        std::sort(contours_.begin(), contours_.end(),
                  [](const Contour& a, const Contour& b) { return a.firstStretch > b.firstStretch; });
        PO_POLYGON polygon;
        polygon.reserve(contours_.size());
        for (Contour& contour : contours_)
            polygon.push_back(std::move(contour.outline));
        return polygon;
    }

private:
    struct Contour
    {
        std::int32_t firstStretch; // the southern one at its westernmost vertex
        PO_VERTEX_LIST outline;
    };

    // An edge in the direction of the boundary.
    struct Edge
    {
        CQvPoint2 from;
        CQvPoint2 to;
        std::int32_t source;
        std::int32_t otherSource;
    };

    void Follow(std::int32_t stretch)
    {
        path_.clear();
        while (stretches_[stretch].isBoundary) {
            stretches_[stretch].isBoundary = false;
            placeInPath_[stretches_[stretch].StartNode()] = static_cast<std::int32_t>(path_.size());
            path_.push_back(stretch);
            stretch = stretches_[stretch].next;
            const std::int32_t start = placeInPath_[stretches_[stretch].StartNode()];
            if (start >= 0) {
                AddContour(std::span(path_).subspan(start));
                path_.resize(start);
            }
        }
    }

    void AddContour(std::span<const std::int32_t> ring)
    {
        std::size_t easternmost = 0;
        std::size_t count = 0; // nearly exact: a stretch may run across the start of its ring
        for (std::size_t i = 0; i < ring.size(); ++i) {
            const Stretch& stretch = stretches_[ring[i]];
            count += std::max(1, stretch.isForward ? stretch.east - stretch.west : stretch.west - stretch.east);
            const std::int32_t node = stretch.StartNode();
            placeInPath_[node] = -1;
            if (node > stretches_[ring[easternmost]].StartNode())
                easternmost = i;
        }
        Contour contour{*std::min_element(ring.begin(), ring.end()), {}};
        contour.outline.isHole = !stretches_[contour.firstStretch].runsEast;
        QvPoints2& vertices = contour.outline.vertices;
        vertices.reserve(count);
        AddBetween(vertices, stretches_[ring[easternmost]]);
        for (std::size_t i = 1; i < ring.size(); ++i) {
            const Stretch& before = stretches_[ring[(easternmost + i - 1) % ring.size()]];
            const Stretch& stretch = stretches_[ring[(easternmost + i) % ring.size()]];
            const Edge first = FirstEdge(stretch);
            if (stretch.startsAtTouch || !GoesOnStraight(LastEdge(before), first))
                vertices.push_back(first.from);
            AddBetween(vertices, stretch);
        }
        vertices.push_back(FirstEdge(stretches_[ring[easternmost]]).from);
        if (vertices.size() > 2)
            contours_.push_back(std::move(contour));
    }

    // Adds the vertices between the ends of a stretch.
    void AddBetween(QvPoints2& vertices, const Stretch& stretch) const
    {
        const bool isForward = stretch.isForward == stretch.runsEast;
        const std::int32_t end = stretch.runsEast ? stretch.east : stretch.west;
        std::int32_t vertex = stretch.runsEast ? stretch.west : stretch.east;
        for (;;) {
            vertex = isForward ? rings_[vertex].next : rings_[vertex].previous;
            if (vertex == end)
                return;
            const RingVertex& here = rings_[vertex];
            if (!IsOnMeridian(rings_[here.previous].point, here.point, rings_[here.next].point))
                vertices.push_back(here.point);
        }
    }

    Edge EdgeBetween(const Stretch& stretch, std::int32_t from, std::int32_t to) const
    {
        const std::int32_t first = rings_[from].next == to ? from : to;
        return {rings_[from].point, rings_[to].point, rings_[first].source, stretch.otherSource};
    }

    Edge FirstEdge(const Stretch& stretch) const
    {
        const std::int32_t from = stretch.runsEast ? stretch.west : stretch.east;
        return EdgeBetween(stretch, from,
                           stretch.isForward == stretch.runsEast ? rings_[from].next : rings_[from].previous);
    }

    Edge LastEdge(const Stretch& stretch) const
    {
        const std::int32_t to = stretch.runsEast ? stretch.east : stretch.west;
        return EdgeBetween(stretch, stretch.isForward == stretch.runsEast ? rings_[to].previous : rings_[to].next, to);
    }

    // A vertex in the middle of a line due north adds nothing to the shape, and callers count on results without it.
    static bool IsOnMeridian(const CQvPoint2& a, const CQvPoint2& b, const CQvPoint2& c)
    {
        return a.y == b.y && b.y == c.y;
    }

    // True when another contour put the vertex between the two into the middle of an edge.
    static bool GoesOnStraight(const Edge& before, const Edge& edge)
    {
        const auto isSourceOfEdge = [&](std::int32_t source) {
            return source >= 0 && (source == edge.source || source == edge.otherSource);
        };
        return IsOnMeridian(before.from, edge.from, edge.to) ||
               ((isSourceOfEdge(before.source) || isSourceOfEdge(before.otherSource)) &&
                Side(before.from, edge.from, edge.to) == 0);
    }

    const Rings& rings_;
    std::vector<Stretch> stretches_;
    std::vector<std::int32_t> placeInPath_; // of every node; -1 for those off the path
    std::vector<std::int32_t> path_;
    std::vector<Contour> contours_;
};

template <typename Rule>
std::optional<PO_POLYGON> Run(Rule rule, const Rings& rings)
{
    std::optional<std::vector<Stretch>> stretches = Sweep(rule, rings).Run();
    if (!stretches)
        return std::nullopt;
    return ContourBuilder(rings, std::move(*stretches)).Build();
}

} // namespace

std::optional<PO_POLYGON> SweepRings(QvPoOp operation, const Rings& rings)
{
    return Run(ByPolygon(operation), rings);
}

std::optional<PO_POLYGON> SweepWays(Turning wanted, const Rings& rings)
{
    return Run(ByTurns(wanted), rings);
}

} // namespace qv::clip
