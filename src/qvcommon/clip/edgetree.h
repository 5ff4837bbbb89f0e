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
    explicit EdgeTree(std::span<const RingVertex> rings, double reach = 0);

    // Calls visit(i, j) once for every two edges whose extents touch.
    template <typename Visit>
    void VisitPairs(Visit visit) const
    {
        if (!levels_.empty())
            VisitPairs(levels_.size() - 1, 0, 0, visit);
    }

    // Calls visit(i) for every edge whose extent holds the point.
    template <typename Visit>
    void VisitAt(const CQvPoint2& point, Visit visit) const
    {
        if (!levels_.empty())
            VisitAt(levels_.size() - 1, 0, point, visit);
    }

private:
    static constexpr std::int32_t Fan = 8;

    struct Box
    {
        CQvRect extent;
        std::int32_t first = 0; // range of edges, or of boxes on the level below
        std::int32_t last = 0;
    };

    CQvRect ExtentOfEdge(std::int32_t edge) const
    {
        return ExtentOf(rings_[edge].point, rings_[rings_[edge].next].point);
    }
    std::vector<Box> Runs() const;

    template <typename Visit>
    void VisitPairs(std::size_t level, std::int32_t a, std::int32_t b, Visit& visit) const
    {
        const Box& boxA = levels_[level][a];
        const Box& boxB = levels_[level][b];
        const CQvRect common = Common(boxA.extent, boxB.extent);
        if (level == 0) {
            VisitEdges(boxA, boxB, common, visit);
            return;
        }
        for (std::int32_t i = boxA.first; i < boxA.last; ++i) {
            const CQvRect extent = levels_[level - 1][i].extent.Enlarged(reach_);
            if (!extent.Overlaps(common))
                continue;
            for (std::int32_t j = a == b ? i : boxB.first; j < boxB.last; ++j)
                if (extent.Overlaps(levels_[level - 1][j].extent))
                    VisitPairs(level - 1, i, j, visit);
        }
    }

    template <typename Visit>
    void VisitEdges(const Box& a, const Box& b, const CQvRect& common, Visit& visit) const
    {
        std::array<CQvRect, Fan> extents;
        for (std::int32_t j = b.first; j < b.last; ++j)
            extents[j - b.first] = ExtentOfEdge(j);
        for (std::int32_t i = a.first; i < a.last; ++i) {
            const CQvRect extent = ExtentOfEdge(i).Enlarged(reach_);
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

    template <typename Visit>
    void VisitAt(std::size_t level, std::int32_t box, const CQvPoint2& point, Visit& visit) const
    {
        const Box& inside = levels_[level][box];
        for (std::int32_t i = inside.first; i < inside.last; ++i) {
            if (level == 0) {
                if (ExtentOfEdge(i).Contains(point))
                    visit(i);
            } else if (levels_[level - 1][i].extent.Contains(point)) {
                VisitAt(level - 1, i, point, visit);
            }
        }
    }

    std::span<const RingVertex> rings_;
    double reach_;
    std::vector<std::vector<Box>> levels_; // from the runs of edges up to one box
};

} // namespace qv::clip
