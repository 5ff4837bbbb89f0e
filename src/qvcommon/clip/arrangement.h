// The stretches of rings between the nodes in which they meet, and how they lie around each node.
#pragma once

#include "qvcommon/clip/placenumbers.h"
#include "qvcommon/clip/rings.h"

#include <span>

namespace qv::clip {

// What the rings say about a place: the bits of the polygons that it lies in, or how often they surround it.
using Cover = std::int32_t;

enum class Counting
{
    Polygons, // a place is inside a polygon when an odd number of its contours surround it
    Turns     // to the left count, those to the right take away
};

inline Cover SumOf(Counting counting, Cover a, Cover b)
{
    return counting == Counting::Polygons ? a ^ b : a + b;
}
inline Cover Without(Counting counting, Cover a, Cover b)
{
    return counting == Counting::Polygons ? a ^ b : a - b;
}

constexpr std::int32_t NoNode = -1;

// Runs along a ring, without a node on its way. Stretches of one edge in the same place are one stretch.
struct Stretch
{
    std::int32_t first; // ring vertices; the last one may be the closing one
    std::int32_t last;
    std::int32_t startNode; // NoNode when the stretch is a whole ring that meets no other
    std::int32_t endNode;
    Cover change;                  // from its right to its left; 0 when others in the same place take it away
    std::int32_t otherSource = -1; // the edge of another ring in the same place
};

struct StretchEnd
{
    std::int32_t stretch;
    bool isStart;

    StretchEnd Other() const { return {stretch, !isStart}; }
};

class Arrangement
{
public:
    Arrangement(const Rings& rings, Counting counting);

    // False when stretches meet elsewhere than in nodes.
    bool IsSound() const { return isSound_; }
    std::span<const Stretch> Stretches() const { return stretches_; }
    std::size_t CountNodes() const { return firstEnds_.size() - 1; }

    // The ends of stretches in a node, counter-clockwise from the south.
    std::span<const StretchEnd> EndsAt(std::int32_t node) const
    {
        return {ends_.data() + firstEnds_[node], ends_.data() + firstEnds_[node + 1]};
    }

    std::int32_t NodeAt(const StretchEnd& end) const
    {
        return end.isStart ? stretches_[end.stretch].startNode : stretches_[end.stretch].endNode;
    }

private:
    struct Spoke
    {
        StretchEnd end;
        bool runsWest;
        CQvPoint2 towards;
    };

    void FindStretches(const Rings& rings, Counting counting);
    std::size_t NumberNodes(const Rings& rings);
    void GroupEnds(std::size_t nodes);
    void SortEnds(std::span<StretchEnd> ends, const Rings& rings, Counting counting);
    void Merge(const Spoke& kept, const Spoke& other, const Rings& rings, Counting counting);

    Scratch<Stretch> stretches_;
    Scratch<StretchEnd> ends_;
    Scratch<std::int32_t> firstEnds_; // of each node, and behind the last one
    Scratch<Spoke> spokes_;
    bool isSound_ = true;
};

} // namespace qv::clip
