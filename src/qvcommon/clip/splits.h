// The places in which edges of rings are to be split.
#pragma once

#include "qvcommon/clip/rings.h"

#include <span>
#include <utility>

namespace qv::clip {

struct Split
{
    std::int32_t edge;
    float reach;     // how far along the edge the one that crosses it there stays close to it
    double distance; // from the start of the edge along both axes: an edge turns back on neither
    CQvPoint2 point;

    // Two points at one distance are told apart, too, so that repetitions come one behind the other.
    auto Order() const { return std::pair(distance, point.x); }
};

class Splits
{
public:
    explicit Splits(const Rings& rings)
        : found_(rings.get_allocator()), sorted_(rings.get_allocator()), before_(rings.get_allocator())
    {
        found_.reserve(rings.size());
    }

    void Add(const Split& split) { found_.push_back(split); }
    std::size_t CountFound() const { return found_.size(); }

    // Sorts all that were added by edge and distance, without repetitions. What is asked below holds from then on.
    void Sort(std::size_t vertexCount);

    bool AreEmpty() const { return sorted_.empty(); }
    std::span<const Split> All() const { return sorted_; }
    std::span<const Split> OfEdge(std::int32_t edge) const
    {
        return {sorted_.data() + before_[edge], sorted_.data() + before_[edge + 1]};
    }
    // How many stand before those of each edge.
    std::span<const std::int32_t> CountsBefore() const { return before_; }

    void ApplyTo(Rings& rings) const;

private:
    void Group(std::size_t vertexCount);

    Scratch<Split> found_;
    Scratch<Split> sorted_;
    Scratch<std::int32_t> before_;
};

} // namespace qv::clip
