#include "qvcommon/clip/noding.h"

#include "qvcommon/clip/edgetree.h"
#include "qvcommon/clip/exactside.h"

#include <algorithm>
#include <limits>
#include <tuple>

namespace qv::clip {

namespace {

constexpr std::int32_t LastOfRing = -1;
constexpr std::int32_t NoVertex = -1;

struct Split
{
    std::int32_t edge;
    double distance; // from the start of the edge along both axes: an edge turns back on neither
    CQvPoint2 point;

    friend bool operator<(const Split& a, const Split& b)
    {
        return std::tie(a.edge, a.distance) < std::tie(b.edge, b.distance);
    }
    friend bool operator==(const Split& a, const Split& b) { return a.edge == b.edge && a.point == b.point; }
};

// True when the line, known to run through the rectangle of whole numbers around `point`, passes through its cell: the
// square of half a grid step around it. Of its border a cell holds the southern and western side, so cells fill the
// plane without overlapping.
bool PassesCell(const CQvPoint2& from, const CQvPoint2& to, const CQvPoint2& point)
{
    const bool isNorthEast = (to.x > from.x) == (to.y > from.y);
    const double north = isNorthEast ? 0.5 : -0.5;
    const int west = Side(from, to, {point.x + north, point.y - 0.5});
    const int east = Side(from, to, {point.x - north, point.y + 0.5});
    return west * east < 0 || (west == 0 && !isNorthEast);
}

class Splitter
{
public:
    explicit Splitter(Rings& rings) : rings_(rings), tree_(rings) {}

    std::vector<Split> Find()
    {
        tree_.VisitPairs([this](std::int32_t a, std::int32_t b) { Compare(a, b); });
        for (const auto& [point, a, b] : crossings_)
            tree_.VisitAt(point, [&, this](std::int32_t edge) {
                if (edge != a && edge != b)
                    Meet(edge, point, NoVertex);
            });
        SortSplits();
        while (FollowBends())
            SortSplits();
        return std::move(splits_);
    }

    // True when a crossing lies so near the border of two cells that it may have got into the wrong one. Edges bent to
    // it may cross others then.
    bool HasDoubtfulCrossing() const { return hasDoubtfulCrossing_; }

private:
    // An edge that passes a point so closely that it may run into its cell once it is bent elsewhere.
    struct NarrowMiss
    {
        std::int32_t edge;
        std::int32_t vertex; // in that place; NoVertex for a crossing
        CQvPoint2 point;
    };

    struct FoundCrossing
    {
        CQvPoint2 point;
        std::int32_t a;
        std::int32_t b;
    };

    void SortSplits()
    {
        std::sort(splits_.begin(), splits_.end());
        splits_.erase(std::unique(splits_.begin(), splits_.end()), splits_.end());
    }

    // Leads bent edges through the cells that they run into now. Returns whether that bent them further.
    bool FollowBends()
    {
        const std::size_t count = splits_.size();
        for (const auto& [edge, vertex, point] : misses_) {
            const auto bends =
                std::ranges::equal_range(splits_.begin(), splits_.begin() + count, edge, {}, &Split::edge);
            if (bends.empty())
                continue;
            const double distance = DistanceOf(edge, point);
            const auto after = std::ranges::lower_bound(bends, distance, {}, &Split::distance);
            const CQvPoint2 from = after == bends.begin() ? From(edge) : after[-1].point;
            const CQvPoint2 to = after == bends.end() ? To(edge) : after->point;
            if (from != point && to != point && ExtentOf(from, to).Contains(point) && PassesCell(from, to, point)) {
                splits_.push_back({edge, distance, point});
                if (vertex != NoVertex)
                    rings_[vertex].isNode = true;
            }
        }
        return splits_.size() > count;
    }

    const CQvPoint2& From(std::int32_t edge) const { return rings_[edge].point; }
    const CQvPoint2& To(std::int32_t edge) const { return rings_[rings_[edge].next].point; }

    void Compare(std::int32_t a, std::int32_t b)
    {
        const Sides ofA = SidesOf(a, b);
        if (ofA.start * ofA.end > 0)
            return;
        const Sides ofB = SidesOf(b, a);
        if (ofB.start * ofB.end > 0)
            return;
        const int clearEnds = std::abs(ofA.start) + std::abs(ofA.end) + std::abs(ofB.start) + std::abs(ofB.end);
        const bool areNeighbours = rings_[a].next == b || rings_[b].next == a;
        if (clearEnds == 4)
            Cross(a, b);
        if (clearEnds == 4 || (areNeighbours && clearEnds == 2)) // neighbours that meet in their common end only
            return;
        MeetVertex(b, a);
        MeetVertex(b, rings_[a].next);
        MeetVertex(a, b);
        MeetVertex(a, rings_[b].next);
        if (!areNeighbours && Side(From(a), To(a), From(b)) * Side(From(a), To(a), To(b)) < 0 &&
            Side(From(b), To(b), From(a)) * Side(From(b), To(b), To(a)) < 0)
            Cross(a, b);
    }

    void Cross(std::int32_t a, std::int32_t b)
    {
        const CQvPoint2 crossing = Crossing(a, b);
        crossings_.push_back({crossing, a, b});
        LeadThrough(a, crossing);
        LeadThrough(b, crossing);
    }

    // Where the ends of an edge lie: +1 or -1 when so far to the right or left of the other edge's line that this one
    // cannot be bent to them.
    struct Sides
    {
        int start;
        int end;
    };
    Sides SidesOf(std::int32_t edge, std::int32_t other) const
    {
        return {ClearSide(edge, From(other)), ClearSide(edge, To(other))};
    }

    int ClearSide(std::int32_t edge, const CQvPoint2& point) const
    {
        constexpr double Margin = 2; // grid steps; bending moves an edge by less
        const CQvPoint2& from = From(edge);
        const double dx = To(edge).x - from.x;
        const double dy = To(edge).y - from.y;
        const double area = dx * (point.y - from.y) - dy * (point.x - from.x);
        const double reach = Margin * (std::abs(dx) + std::abs(dy));
        return (area > reach) - (area < -reach);
    }

    void MeetVertex(std::int32_t edge, std::int32_t vertex)
    {
        if (vertex != edge && vertex != rings_[edge].next && Meet(edge, rings_[vertex].point, vertex))
            rings_[vertex].isNode = true;
    }

    // Leads the edge through the point when it passes that closely. Returns whether the edge runs through it then.
    bool Meet(std::int32_t edge, const CQvPoint2& point, std::int32_t vertex)
    {
        const CQvPoint2& from = From(edge);
        const CQvPoint2& to = To(edge);
        if (!ExtentOf(from, to).Contains(point))
            return false;
        if (point != from && point != to) {
            if (ClearSide(edge, point) != 0)
                return false;
            if (!PassesCell(from, to, point)) {
                misses_.push_back({edge, vertex, point});
                return false;
            }
        }
        LeadThrough(edge, point);
        return true;
    }

    void LeadThrough(std::int32_t edge, const CQvPoint2& point)
    {
        if (point == From(edge))
            rings_[edge].isNode = true;
        else if (point == To(edge))
            rings_[rings_[edge].next].isNode = true;
        else
            splits_.push_back({edge, DistanceOf(edge, point), point});
    }

    double DistanceOf(std::int32_t edge, const CQvPoint2& point) const
    {
        return std::abs(point.x - From(edge).x) + std::abs(point.y - From(edge).y);
    }

    // The grid point nearest to where the edges cross.
    CQvPoint2 Crossing(std::int32_t a, std::int32_t b)
    {
        const CQvPoint2 alongA{To(a).x - From(a).x, To(a).y - From(a).y};
        const CQvPoint2 alongB{To(b).x - From(b).x, To(b).y - From(b).y};
        const CQvPoint2 between{From(b).x - From(a).x, From(b).y - From(a).y};
        const double share = PreciseCross(between, alongB) / PreciseCross(alongA, alongB);
        const CQvRect extentA = ExtentOf(From(a), To(a));
        const CQvRect extentB = ExtentOf(From(b), To(b));
        return {std::clamp(From(a).x + Whole(share * alongA.x), std::max(extentA.minX, extentB.minX),
                           std::min(extentA.maxX, extentB.maxX)),
                std::clamp(From(a).y + Whole(share * alongA.y), std::max(extentA.minY, extentB.minY),
                           std::min(extentA.maxY, extentB.maxY))};
    }

    // Rounds a distance along an edge.
    double Whole(double distance)
    {
        const double whole = std::floor(distance + 0.5);
        const double noise = 1e-6 + 4 * std::numeric_limits<double>::epsilon() * std::abs(distance);
        hasDoubtfulCrossing_ |= std::abs(std::abs(distance - whole) - 0.5) < noise;
        return whole;
    }

    Rings& rings_;
    EdgeTree tree_;
    std::vector<FoundCrossing> crossings_;
    std::vector<Split> splits_;
    std::vector<NarrowMiss> misses_;
    bool hasDoubtfulCrossing_ = false;
};

// From the last edge to the first, so that the vertices move within their place in memory.
void Apply(const std::vector<Split>& splits, Rings& rings)
{
    const std::size_t count = rings.size();
    std::size_t to = count + splits.size();
    auto split = splits.rbegin();
    rings.resize(to);
    for (std::size_t from = count; from-- > 0;) {
        const RingVertex start = rings[from];
        const std::size_t end = to;
        for (; split != splits.rend() && split->edge == static_cast<std::int32_t>(from); ++split) {
            rings[--to] = start;
            rings[to].point = split->point;
            rings[to].isNode = true;
        }
        rings[--to] = start;
        const bool isLast = start.next != static_cast<std::int32_t>(from) + 1;
        rings[end - 1].next = isLast ? LastOfRing : 0;
    }
    for (std::size_t i = 0, start = 0; i < rings.size(); ++i)
        if (rings[i].next == LastOfRing) {
            CloseRing(rings, start, i + 1);
            start = i + 1;
        }
}

} // namespace

Rings SplitAtCrossings(Rings rings, Splitting splitting)
{
    for (;;) {
        Splitter splitter(rings);
        const std::vector<Split> splits = splitter.Find();
        if (!splits.empty())
            Apply(splits, rings);
        if (splits.empty() || (splitting == Splitting::Usual && !splitter.HasDoubtfulCrossing()))
            return rings;
    }
}

} // namespace qv::clip
