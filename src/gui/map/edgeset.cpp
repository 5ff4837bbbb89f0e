#include "gui/map/edgeset.h"

#include <algorithm>
#include <bit>
#include <utility>

namespace qv {

namespace {

std::uint64_t Hash(const QPointF& a, const QPointF& b)
{
    // One product does not wait for the other.
    const auto bits = [](double value) { return std::bit_cast<std::uint64_t>(value); };
    const std::uint64_t first = (bits(a.x()) ^ std::rotl(bits(a.y()), 29)) * 0x9E3779B97F4A7C15ULL;
    const std::uint64_t second = (bits(b.x()) ^ std::rotl(bits(b.y()), 31)) * 0xC2B2AE3D27D4EB4FULL;
    const std::uint64_t both = (first ^ first >> 32) + std::rotl(second ^ second >> 29, 17);
    return (both ^ both >> 31) * 0xD6E8FEB86659FD93ULL;
}

} // namespace

// The place of the edge, or the free place where it belongs.
EdgeSet::Edge& EdgeSet::Find(Edge edge)
{
    const std::size_t mask = edges_.size() - 1;
    const Edge inBatch = (Edge(1) << BatchBits) - 1;
    std::size_t place = edge >> BatchBits & mask;
    while ((edges_[place] & inBatch) == batch_ && edges_[place] != edge)
        place = (place + 1) & mask;
    return edges_[place];
}

bool EdgeSet::Insert(QPointF from, QPointF to)
{
    if (std::pair(to.x(), to.y()) < std::pair(from.x(), from.y()))
        std::swap(from, to);
    const Edge edge = Hash(from, to) >> BatchBits << BatchBits | batch_;
    Edge& place = Find(edge);
    if (place == edge)
        return false;
    place = edge;
    if (++count_ * 2 > edges_.size())
        Grow();
    return true;
}

void EdgeSet::Clear()
{
    count_ = 0;
    if (++batch_ >> BatchBits == 0)
        return;
    std::ranges::fill(edges_, 0);
    batch_ = 1;
}

void EdgeSet::Grow()
{
    const std::vector<Edge> old = std::exchange(edges_, std::vector<Edge>(edges_.size() * 2));
    for (const Edge edge : old)
        if ((edge & ((Edge(1) << BatchBits) - 1)) == batch_)
            Find(edge) = edge;
}

} // namespace qv
