#include "qvcommon/clip/splits.h"

#include <algorithm>

namespace qv::clip {

void Splits::Sort(std::size_t vertexCount)
{
    if (found_.empty()) {
        before_.assign(vertexCount + 1, 0);
        return;
    }
    Group(vertexCount);
    auto kept = sorted_.begin();
    for (std::size_t edge = 0; edge < vertexCount; ++edge) {
        const auto first = sorted_.begin() + before_[edge];
        const auto last = sorted_.begin() + before_[edge + 1];
        before_[edge] = static_cast<std::int32_t>(kept - sorted_.begin());
        if (last - first > 1)
            std::sort(first, last, [](const Split& a, const Split& b) { return a.Order() < b.Order(); });
        const auto firstKept = kept;
        for (auto split = first; split != last; ++split)
            if (kept == firstKept || kept[-1].point != split->point)
                *kept++ = *split;
    }
    before_[vertexCount] = static_cast<std::int32_t>(kept - sorted_.begin());
    sorted_.erase(kept, sorted_.end());
}

// Counting takes less time than comparing: there are hardly ever many splits in one edge.
void Splits::Group(std::size_t vertexCount)
{
    before_.assign(vertexCount + 2, 0);
    for (const Split& split : found_)
        ++before_[split.edge + 2];
    for (std::size_t i = 2; i < before_.size(); ++i)
        before_[i] += before_[i - 1];
    sorted_.resize(found_.size());
    for (const Split& split : found_)
        sorted_[before_[split.edge + 1]++] = split;
    before_.pop_back();
}

// From the last edge to the first, so that the vertices move within their place in memory.
void Splits::ApplyTo(Rings& rings) const
{
    const std::size_t count = rings.size();
    std::size_t to = count + sorted_.size();
    std::size_t closing = 0;
    auto split = sorted_.rbegin();
    rings.resize(to);
    for (std::size_t from = count; from-- > 0;) {
        const RingVertex start = rings[from];
        for (; split != sorted_.rend() && split->edge == static_cast<std::int32_t>(from); ++split) {
            rings[--to] = start;
            rings[to].point = split->point;
            rings[to].isNode = true;
        }
        // Edges that were led through one point run there and back between it and their common vertex.
        const bool isSplit = split != sorted_.rend() && split->edge + 1 == static_cast<std::int32_t>(from);
        const bool isTip = isSplit && !start.isClosing && rings[to].point == split->point;
        rings[--to] = start;
        rings[to].isNode |= isTip;
        if (start.isClosing)
            closing = to;
        if (from == 0 || rings[from - 1].isClosing) {
            rings[closing].source = static_cast<std::int32_t>(to);
            rings[to].isNode |= rings[to + 1].point == rings[closing - 1].point;
        }
    }
}

} // namespace qv::clip
