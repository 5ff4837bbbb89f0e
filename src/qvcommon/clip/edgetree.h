// Finds the edges of rings that come near each other, or near a point. Neighbouring edges of a ring lie close together,
// so they are taken in short runs, and a tree of rectangles stands over the runs.
#pragma once

#include "qvcommon/clip/rings.h"
#include "qvcommon/geometry/qvrect.h"

#include <algorithm>
#include <array>
#include <span>

namespace qv::clip {

inline CQvRect ExtentOf(const CQvPoint2& a, const CQvPoint2& b)
{
    return {std::min(a.x, b.x), std::min(a.y, b.y), std::max(a.x, b.x), std::max(a.y, b.y)};
}

inline CQvRect CommonPart(const CQvRect& a, const CQvRect& b)
{
    return {std::max(a.minX, b.minX), std::max(a.minY, b.minY), std::min(a.maxX, b.maxX), std::min(a.maxY, b.maxY)};
}

class EdgeTree
{
public:
    // Edges no farther apart than `reach` count as touching. The tree lives in the memory of the rings.
    explicit EdgeTree(const Rings& rings, double reach = 0);

    // Calls visit(i, j) once for every two edges whose extents touch.
    template <typename Visit>
    void VisitPairs(const Rings& rings, Visit visit) const
    {
        if (!boxes_.empty())
            VisitPairs(rings, height_, boxes_.back(), boxes_.back(), visit);
    }

    // Calls visit(i) for every edge whose extent holds the point.
    template <typename Visit>
    void VisitAt(const Rings& rings, const CQvPoint2& point, Visit visit) const
    {
        VisitIn(
            rings, [&](const CQvRect& extent) { return extent.Contains(point); }, visit);
    }

    // Calls visit(i) for every edge whose extent is wanted, in any order. An extent that holds a wanted one must be
    // wanted, too.
    template <typename IsWanted, typename Visit>
    void VisitIn(const Rings& rings, IsWanted isWanted, Visit visit) const
    {
        if (!boxes_.empty())
            VisitIn(rings, height_, boxes_.back(), isWanted, visit);
    }

    // To be called when edges were split: edge i became those from i + splitsBefore[i] on.
    void FollowSplits(std::span<const std::int32_t> splitsBefore)
    {
        for (std::size_t run = 0; run < runCount_; ++run) {
            boxes_[run].first += splitsBefore[boxes_[run].first];
            boxes_[run].last += splitsBefore[boxes_[run].last];
        }
    }

private:
    static constexpr std::int32_t Fan = 8;

    struct Box
    {
        CQvRect extent;
        std::int32_t first = 0; // range of edges, or of boxes one step lower
        std::int32_t last = 0;
        bool isStraight = false; // edges run in one direction along an axis, so only neighbours meet, in their ends
    };

    static CQvRect ExtentOfEdge(const Rings& rings, std::int32_t edge)
    {
        return ExtentOf(rings[edge].point, rings[edge + 1].point);
    }
    void AddRuns(const Rings& rings);
    bool AreRunsScattered() const;
    void SortRuns();

    template <typename Visit>
    void VisitPairs(const Rings& rings, int height, const Box& a, const Box& b, Visit& visit) const
    {
        if (height == 0) {
            if (&a != &b || !a.isStraight)
                VisitEdges(rings, a, b, visit);
            return;
        }
        const CQvRect common = CommonPart(a.extent, b.extent);
        for (std::int32_t i = a.first; i < a.last; ++i) {
            const CQvRect extent = boxes_[i].extent.Enlarged(reach_);
            if (!Touch(extent, common))
                continue;
            for (std::int32_t j = &a == &b ? i : b.first; j < b.last; ++j)
                if (Touch(extent, boxes_[j].extent))
                    VisitPairs(rings, height - 1, boxes_[i], boxes_[j], visit);
        }
    }

    template <typename Visit>
    void VisitEdges(const Rings& rings, const Box& a, const Box& b, Visit& visit) const
    {
        const CQvRect common = CommonPart(a.extent, b.extent).Enlarged(reach_);
        std::array<CQvRect, Fan> extents;
        std::array<std::int32_t, Fan> edges;
        std::size_t count = 0;
        for (std::int32_t j = b.first; j < b.last; ++j) {
            extents[count] = ExtentOfEdge(rings, j);
            edges[count] = j;
            count += Touch(extents[count], common);
        }
        for (std::int32_t i = a.first; i < a.last; ++i) {
            const CQvRect extent = ExtentOfEdge(rings, i).Enlarged(reach_);
            if (Touch(extent, common))
                for (std::size_t j = &a == &b ? i + 1 - a.first : 0; j < count; ++j)
                    if (Touch(extent, extents[j]))
                        visit(i, edges[j]);
        }
    }

    // Without a jump for each of the comparisons, which nobody could foretell.
    static bool Touch(const CQvRect& a, const CQvRect& b)
    {
        return (a.minX <= b.maxX) & (b.minX <= a.maxX) & (a.minY <= b.maxY) & (b.minY <= a.maxY);
    }

    template <typename IsWanted, typename Visit>
    void VisitIn(const Rings& rings, int height, const Box& box, IsWanted& isWanted, Visit& visit) const
    {
        for (std::int32_t i = box.last; i-- > box.first;) {
            if (!isWanted(height == 0 ? ExtentOfEdge(rings, i) : boxes_[i].extent))
                continue;
            if (height == 0)
                visit(i);
            else
                VisitIn(rings, height - 1, boxes_[i], isWanted, visit);
        }
    }

    double reach_;
    Scratch<Box> boxes_; // first the runs of edges, then what stands over them, up to one box
    std::size_t runCount_ = 0;
    int height_ = 0;
};

} // namespace qv::clip
