// Finds the rectangles that touch another one. They are taken in runs, as neighbours along a line lie close together,
// with a tree of larger rectangles over the runs.
#pragma once

#include "qvcommon/geometry/qvrect.h"

#include <algorithm>
#include <vector>

namespace qv {

class BoxTree
{
public:
    explicit BoxTree(std::vector<CQvRect> boxes) : levels_{std::move(boxes)}
    {
        while (levels_.back().size() > 1) {
            const std::vector<CQvRect>& below = levels_.back();
            std::vector<CQvRect> level((below.size() + Run - 1) / Run);
            for (std::size_t i = 0; i < below.size(); ++i)
                level[i / Run].Include(below[i]);
            levels_.push_back(std::move(level));
        }
    }

    // Calls visit(index) for every rectangle that touches `box`, in order.
    template <typename Visit>
    void VisitTouching(const CQvRect& box, Visit visit) const
    {
        VisitWhere([&box](const CQvRect& other) { return other.Overlaps(box); }, visit);
    }

    // The same for every rectangle that `isHit` accepts, which must then accept all larger ones around it.
    template <typename IsHit, typename Visit>
    void VisitWhere(IsHit isHit, Visit visit) const
    {
        VisitRun(levels_.size() - 1, 0, isHit, visit);
    }

private:
    static constexpr std::size_t Run = 8;

    template <typename IsHit, typename Visit>
    void VisitRun(std::size_t level, std::size_t first, IsHit& isHit, Visit& visit) const
    {
        const std::vector<CQvRect>& boxes = levels_[level];
        const std::size_t end = std::min(first + Run, boxes.size());
        for (std::size_t i = first; i < end; ++i) {
            if (!isHit(boxes[i]))
                continue;
            if (level == 0)
                visit(i);
            else
                VisitRun(level - 1, i * Run, isHit, visit);
        }
    }

    std::vector<std::vector<CQvRect>> levels_; // the given rectangles first, one around all of them last
};

} // namespace qv
