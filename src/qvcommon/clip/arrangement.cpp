/*
 * Cuts rings into stretches at their nodes, numbers the nodes by place, and sorts the stretch ends
 * of each node by direction. Where several ends leave a node in the same direction, one stretch
 * takes over the changes of the others, which stay in the lists with a change of 0. The
 * constructor runs the steps in a fixed order, since each reads what the one before has stored.
 */
#include "qvcommon/clip/arrangement.h"

#include "qvcommon/clip/exactside.h"

#include <algorithm>

namespace qv::clip {

Arrangement::Arrangement(const Rings& rings, Counting counting)
    : stretches_(rings.get_allocator()), ends_(rings.get_allocator()), firstEnds_(rings.get_allocator()),
      spokes_(rings.get_allocator())
{
    FindStretches(rings, counting);
    GroupEnds(NumberNodes(rings));
    for (std::size_t node = 0; node < CountNodes(); ++node)
        SortEnds({ends_.data() + firstEnds_[node], ends_.data() + firstEnds_[node + 1]}, rings, counting);
}

void Arrangement::FindStretches(const Rings& rings, Counting counting)
{
    const auto add = [&](std::int32_t first, std::int32_t last) {
        const Cover change = counting == Counting::Polygons ? rings[first].polygon : 1;
        stretches_.push_back({.first = first, .last = last, .startNode = NoNode, .endNode = NoNode, .change = change});
    };
    const auto count = static_cast<std::int32_t>(rings.size());
    stretches_.reserve(rings.size());
    for (std::int32_t start = 0, vertex = 0; start < count; start = ++vertex) {
        while (!rings[vertex].isNode && !rings[vertex].isClosing)
            ++vertex;
        // No vertex before the closing one is a node, so the whole ring is one stretch and its
        // nodes stay NoNode.
        if (rings[vertex].isClosing) {
            add(start, vertex);
            continue;
        }
        const std::int32_t firstNode = vertex;
        std::int32_t node = vertex;
        while (!rings[++vertex].isClosing)
            if (rings[vertex].isNode) {
                add(node, vertex);
                node = vertex;
            }
        // In a ring of vertices 0 to 4 with nodes at 1 and 3 the last stretch runs from 3 across
        // the closing vertex to 1. With nodes at 0 and 2 it ends at 4 and not at 0, because
        // SortEnds reads the vertex before the last one.
        add(node, firstNode == start ? vertex : firstNode);
    }
}

// Returns how many there are.
std::size_t Arrangement::NumberNodes(const Rings& rings)
{
    PlaceNumbers nodes(stretches_.size(), rings.get_allocator().resource());
    for (std::size_t i = 0, firstOfRing = 0; i < stretches_.size(); ++i) {
        Stretch& stretch = stretches_[i];
        if (!rings[stretch.first].isNode) {
            firstOfRing = i + 1;
            continue;
        }
        // Places are looked up for starts only. A stretch ends where the next one of its ring
        // starts, and the last one where the first one starts.
        stretch.startNode = nodes.NumberOf(rings[stretch.first].point);
        const bool isLastOfRing = i + 1 == stretches_.size() || stretches_[i + 1].first != stretch.last;
        if (i > firstOfRing)
            stretches_[i - 1].endNode = stretch.startNode;
        if (isLastOfRing) {
            stretch.endNode = stretches_[firstOfRing].startNode;
            firstOfRing = i + 1;
        }
    }
    return nodes.Count();
}

void Arrangement::GroupEnds(std::size_t nodes)
{
    // Counts go two entries further on, so that after summing entry n + 1 tells where node n
    // begins; filling moves it to where node n + 1 begins. Nodes with 2 and 4 ends give 0 0 2 6,
    // then 0 2 6 6, and the surplus last entry is dropped.
    firstEnds_.assign(nodes + 2, 0);
    for (const Stretch& stretch : stretches_)
        if (stretch.startNode != NoNode) {
            ++firstEnds_[stretch.startNode + 2];
            ++firstEnds_[stretch.endNode + 2];
        }
    for (std::size_t i = 2; i < firstEnds_.size(); ++i)
        firstEnds_[i] += firstEnds_[i - 1];
    ends_.resize(firstEnds_.back());
    for (std::size_t i = 0; i < stretches_.size(); ++i)
        if (stretches_[i].startNode != NoNode) {
            const auto stretch = static_cast<std::int32_t>(i);
            ends_[firstEnds_[stretches_[i].startNode + 1]++] = {stretch, true};
            ends_[firstEnds_[stretches_[i].endNode + 1]++] = {stretch, false};
        }
    firstEnds_.pop_back();
}

void Arrangement::SortEnds(std::span<StretchEnd> ends, const Rings& rings, Counting counting)
{
    spokes_.clear();
    CQvPoint2 node;
    for (const StretchEnd& end : ends) {
        const Stretch& stretch = stretches_[end.stretch];
        node = rings[end.isStart ? stretch.first : stretch.last].point;
        const CQvPoint2& towards = rings[end.isStart ? stretch.first + 1 : stretch.last - 1].point;
        spokes_.push_back({end, IsBefore(towards, node), towards});
    }
    std::sort(spokes_.begin(), spokes_.end(), [&](const Spoke& a, const Spoke& b) {
        // Side can order directions only within half a turn, so the two halves are separated
        // first.
        return a.runsWest != b.runsWest ? b.runsWest : Side(node, a.towards, b.towards) > 0;
    });
    for (std::size_t i = 0, kept = 0; i < spokes_.size(); ++i) {
        ends[i] = spokes_[i].end;
        const Spoke& last = spokes_[kept];
        if (i > 0 && last.runsWest == spokes_[i].runsWest && Side(node, last.towards, spokes_[i].towards) == 0)
            Merge(last, spokes_[i], rings, counting);
        else
            kept = i;
    }
}

void Arrangement::Merge(const Spoke& kept, const Spoke& other, const Rings& rings, Counting counting)
{
    Stretch& stretch = stretches_[kept.end.stretch];
    Stretch& merged = stretches_[other.end.stretch];
    // Stretches that leave in one direction must reach the same next vertex and the same far node,
    // or they overlap without being one.
    isSound_ &= kept.towards == other.towards && NodeAt(kept.end.Other()) == NodeAt(other.end.Other());
    if (kept.runsWest) // done in the node at the other end
        return;
    // When counting turns, two stretches that run the same way give 1 + 1 = 2, and opposite ones 1
    // - 1 = 0. The polygon bits 1 and 2 give 3 either way.
    stretch.change = kept.end.isStart == other.end.isStart ? SumOf(counting, stretch.change, merged.change)
                                                           : Without(counting, stretch.change, merged.change);
    stretch.otherSource = rings[merged.first].source;
    merged.change = 0;
}

} // namespace qv::clip
