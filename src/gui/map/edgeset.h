// Remembers the edges of one batch of lines. Neighbouring areas share edges, and a smooth line drawn twice looks twice
// as thick.
#pragma once

#include <QPointF>

#include <cstdint>
#include <vector>

namespace qv {

class EdgeSet
{
public:
    // False when the edge is there already, in either direction.
    bool Insert(QPointF from, QPointF to);
    void Clear();

private:
    // The number of the batch, and the rest of it from a hash of the ends: these would take four times the memory, and
    // two edges hardly ever have the same 48 bits.
    using Edge = std::uint64_t;
    static constexpr int BatchBits = 16;

    Edge& Find(Edge edge);
    void Grow();

    std::vector<Edge> edges_ = std::vector<Edge>(64); // a power of two
    std::size_t count_ = 0;
    Edge batch_ = 1;
};

} // namespace qv
