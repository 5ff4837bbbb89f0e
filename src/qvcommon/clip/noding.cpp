#include "qvcommon/clip/noding.h"

#include "qvcommon/clip/edgetree.h"
#include "qvcommon/clip/exactside.h"

#include <algorithm>
#include <tuple>

namespace qv::clip {

namespace {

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
    explicit Splitter(const Rings& rings) : rings_(rings), tree_(rings) {}

    // True when an edge passes a vertex so closely that it may run into its cell once it is bent elsewhere.
    bool HasNarrowMiss() const { return hasNarrowMiss_; }

    std::vector<Split> Find()
    {
        tree_.VisitPairs([this](std::int32_t a, std::int32_t b) { Compare(a, b); });
        std::sort(crossings_.begin(), crossings_.end(), IsBefore);
        crossings_.erase(std::unique(crossings_.begin(), crossings_.end()), crossings_.end());
        for (const CQvPoint2& crossing : crossings_)
            tree_.VisitAt(crossing, [&](std::int32_t edge) { SplitWhenNear(edge, crossing); });
        std::sort(splits_.begin(), splits_.end());
        splits_.erase(std::unique(splits_.begin(), splits_.end()), splits_.end());
        return std::move(splits_);
    }

private:
    const CQvPoint2& From(std::int32_t edge) const { return rings_[edge].point; }
    const CQvPoint2& To(std::int32_t edge) const { return rings_[rings_[edge].next].point; }

    void Compare(std::int32_t a, std::int32_t b)
    {
        for (const CQvPoint2& end : {From(a), To(a)})
            if (ExtentOf(From(b), To(b)).Contains(end))
                SplitWhenNear(b, end);
        for (const CQvPoint2& end : {From(b), To(b)})
            if (ExtentOf(From(a), To(a)).Contains(end))
                SplitWhenNear(a, end);
        if (Side(From(a), To(a), From(b)) * Side(From(a), To(a), To(b)) < 0 &&
            Side(From(b), To(b), From(a)) * Side(From(b), To(b), To(a)) < 0) {
            const CQvPoint2 crossing = Crossing(a, b);
            crossings_.push_back(crossing);
            AddSplit(a, crossing);
            AddSplit(b, crossing);
        }
    }

    void SplitWhenNear(std::int32_t edge, const CQvPoint2& point)
    {
        const CQvPoint2& from = From(edge);
        const CQvPoint2& to = To(edge);
        if (point == from || point == to)
            return;
        constexpr double Margin = 2; // grid steps; bending moves an edge by less
        const CQvPoint2 along{to.x - from.x, to.y - from.y};
        const double area = along.x * (point.y - from.y) - along.y * (point.x - from.x);
        if (std::abs(area) > Margin * (std::abs(along.x) + std::abs(along.y)))
            return;
        if (PassesCell(from, to, point))
            AddSplit(edge, point);
        else
            hasNarrowMiss_ = true;
    }

    void AddSplit(std::int32_t edge, const CQvPoint2& point)
    {
        const CQvPoint2& from = From(edge);
        if (point != from && point != To(edge))
            splits_.push_back({edge, std::abs(point.x - from.x) + std::abs(point.y - from.y), point});
    }

    // The grid point nearest to where the edges cross.
    CQvPoint2 Crossing(std::int32_t a, std::int32_t b) const
    {
        const CQvPoint2 alongA{To(a).x - From(a).x, To(a).y - From(a).y};
        const CQvPoint2 alongB{To(b).x - From(b).x, To(b).y - From(b).y};
        const CQvPoint2 between{From(b).x - From(a).x, From(b).y - From(a).y};
        const double share = PreciseCross(between, alongB) / PreciseCross(alongA, alongB);
        const CQvRect extentA = ExtentOf(From(a), To(a));
        const CQvRect extentB = ExtentOf(From(b), To(b));
        return {std::clamp(std::floor(From(a).x + share * alongA.x + 0.5), std::max(extentA.minX, extentB.minX),
                           std::min(extentA.maxX, extentB.maxX)),
                std::clamp(std::floor(From(a).y + share * alongA.y + 0.5), std::max(extentA.minY, extentB.minY),
                           std::min(extentA.maxY, extentB.maxY))};
    }

    const Rings& rings_;
    EdgeTree tree_;
    std::vector<CQvPoint2> crossings_;
    std::vector<Split> splits_;
    bool hasNarrowMiss_ = false;
};

Rings Apply(const std::vector<Split>& splits, const Rings& rings)
{
    Rings result;
    result.reserve(rings.size() + splits.size());
    auto split = splits.begin();
    std::size_t start = 0;
    for (std::int32_t i = 0; i < static_cast<std::int32_t>(rings.size()); ++i) {
        result.push_back(rings[i]);
        for (; split != splits.end() && split->edge == i; ++split) {
            result.push_back(rings[i]);
            result.back().point = split->point;
        }
        if (rings[i].next != i + 1) {
            CloseRing(result, start);
            start = result.size();
        }
    }
    return result;
}

} // namespace

Rings SplitAtCrossings(Rings rings)
{
    for (;;) {
        Splitter splitter(rings);
        const std::vector<Split> splits = splitter.Find();
        if (!splits.empty())
            rings = Apply(splits, rings);
        if (splits.empty() || !splitter.HasNarrowMiss())
            return rings;
    }
}

} // namespace qv::clip
