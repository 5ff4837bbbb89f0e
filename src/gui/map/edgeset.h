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
    void Clear() { ++batch_, count_ = 0; }

private:
    // Its ends would take three times the memory, and two edges hardly ever have the same 64 bits.
    struct Edge
    {
        std::uint64_t hash = 0;
        std::uint32_t batch = 0;
    };
    Edge& Find(std::uint64_t hash);
    void Grow();

    std::vector<Edge> edges_ = std::vector<Edge>(64); // a power of two
    std::size_t count_ = 0;
    std::uint32_t batch_ = 1;
};

} // namespace qv
