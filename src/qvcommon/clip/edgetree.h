// Finds the edges of rings that come near each other, or near a point. Neighbouring edges of a ring lie close together,
// so they are taken in short runs, and a tree of rectangles stands over the runs.
#pragma once

#include "qvcommon/clip/rings.h"
#include "qvcommon/geometry/qvrect.h"

#include <algorithm>
#include <array>
#include <span>
#include <vector>

namespace qv::clip {

inline CQvRect ExtentOf(const CQvPoint2& a, const CQvPoint2& b)
{
    return {std::min(a.x, b.x), std::min(a.y, b.y), std::max(a.x, b.x), std::max(a.y, b.y)};
}

class EdgeTree
{
public:
    // Edges no farther apart than `reach` count as touching.
    explicit EdgeTree(const Rings& rings, double reach = 0);

    // Calls visit(i, j) once for every two edges whose extents touch.
    template <typename Visit>
    void VisitPairs(const Rings& rings, Visit visit) const
    {
        if (!levels_.empty())
            VisitPairs(rings, levels_.size() - 1, 0, 0, visit);
    }

    // Calls visit(i) for every edge whose extent holds the point.
    template <typename Visit>
    void VisitAt(const Rings& rings, const CQvPoint2& point, Visit visit) const
    {
        VisitIn(
            rings, [&](const CQvRect& extent) { return extent.Contains(point); }, visit);
    }

    // Calls visit(i) for every edge whose extent is wanted, from north-east to south-west, roughly. An extent that
    // holds a wanted one must be wanted, too.
    template <typename IsWanted, typename Visit>
    void VisitIn(const Rings& rings, IsWanted isWanted, Visit visit) const
    {
        if (!levels_.empty())
            VisitIn(rings, levels_.size() - 1, 0, isWanted, visit);
    }

    // To be called when edges were split: edge i became those from i + splitsBefore[i] on.
    void FollowSplits(std::span<const std::int32_t> splitsBefore)
    {
        for (Box& run : levels_.front()) {
            run.first += splitsBefore[run.first];
            run.last += splitsBefore[run.last];
        }
    }

private:
    static constexpr std::int32_t Fan = 8;

    struct Box
    {
        CQvRect extent;
        std::int32_t first = 0; // range of edges, or of boxes on the level below
        std::int32_t last = 0;
    };

    static CQvRect ExtentOfEdge(const Rings& rings, std::int32_t edge)
    {
        return ExtentOf(rings[edge].point, rings[edge + 1].point);
    }
    static std::vector<Box> Runs(const Rings& rings);

    template <typename Visit>
    void VisitPairs(const Rings& rings, std::size_t level, std::int32_t a, std::int32_t b, Visit& visit) const
    {
        const Box& boxA = levels_[level][a];
        const Box& boxB = levels_[level][b];
        const CQvRect common = Common(boxA.extent, boxB.extent);
        if (level == 0) {
            VisitEdges(rings, boxA, boxB, common, visit);
            return;
        }
        for (std::int32_t i = boxA.first; i < boxA.last; ++i) {
            const CQvRect extent = levels_[level - 1][i].extent.Enlarged(reach_);
            if (!extent.Overlaps(common))
                continue;
            for (std::int32_t j = a == b ? i : boxB.first; j < boxB.last; ++j)
                if (extent.Overlaps(levels_[level - 1][j].extent))
                    VisitPairs(rings, level - 1, i, j, visit);
        }
    }

    template <typename Visit>
    void VisitEdges(const Rings& rings, const Box& a, const Box& b, const CQvRect& common, Visit& visit) const
    {
        std::array<CQvRect, Fan> extents;
        for (std::int32_t j = b.first; j < b.last; ++j)
            extents[j - b.first] = ExtentOfEdge(rings, j);
        for (std::int32_t i = a.first; i < a.last; ++i) {
            const CQvRect extent = ExtentOfEdge(rings, i).Enlarged(reach_);
            if (!extent.Overlaps(common))
                continue;
            for (std::int32_t j = &a == &b ? i + 1 : b.first; j < b.last; ++j)
                if (extent.Overlaps(extents[j - b.first]))
                    visit(i, j);
        }
    }

    static CQvRect Common(const CQvRect& a, const CQvRect& b)
    {
        return {std::max(a.minX, b.minX), std::max(a.minY, b.minY), std::min(a.maxX, b.maxX), std::min(a.maxY, b.maxY)};
    }

    template <typename IsWanted, typename Visit>
    void VisitIn(const Rings& rings, std::size_t level, std::int32_t box, IsWanted& isWanted, Visit& visit) const
    {
        const Box& inside = levels_[level][box];
        for (std::int32_t i = inside.last; i-- > inside.first;) {
            if (!isWanted(level == 0 ? ExtentOfEdge(rings, i) : levels_[level - 1][i].extent))
                continue;
            if (level == 0)
                visit(i);
            else
                VisitIn(rings, level - 1, i, isWanted, visit);
        }
    }

    double reach_;
    std::vector<std::vector<Box>> levels_; // from the runs of edges up to one box
};

} // namespace qv::clip
