#include "gui/map/edgeset.h"

#include <bit>
#include <utility>

namespace qv {

namespace {

std::uint64_t Hash(const QPointF& a, const QPointF& b)
{
    constexpr std::uint64_t factor = 0x9E3779B97F4A7C15ULL;
    std::uint64_t hash = 0;
    for (const double value : {a.x(), a.y(), b.x(), b.y()}) {
        hash = (std::rotl(hash, 23) ^ std::bit_cast<std::uint64_t>(value)) * factor;
        hash ^= hash >> 32;
    }
    return hash;
}

} // namespace

// The place of the edge, or the free place where it belongs.
EdgeSet::Edge& EdgeSet::Find(std::uint64_t hash)
{
    const std::size_t mask = edges_.size() - 1;
    std::size_t place = hash & mask;
    while (edges_[place].batch == batch_ && edges_[place].hash != hash)
        place = (place + 1) & mask;
    return edges_[place];
}

bool EdgeSet::Insert(QPointF from, QPointF to)
{
    if (std::pair(to.x(), to.y()) < std::pair(from.x(), from.y()))
        std::swap(from, to);
    const std::uint64_t hash = Hash(from, to);
    Edge& edge = Find(hash);
    if (edge.batch == batch_)
        return false;
    edge = {hash, batch_};
    if (++count_ * 2 > edges_.size())
        Grow();
    return true;
}

void EdgeSet::Grow()
{
    const std::vector<Edge> old = std::exchange(edges_, std::vector<Edge>(edges_.size() * 4));
    for (const Edge& edge : old)
        if (edge.batch == batch_)
            Find(edge.hash) = edge;
}

} // namespace qv
