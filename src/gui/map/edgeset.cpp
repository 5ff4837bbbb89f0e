#include "gui/map/edgeset.h"

#include <bit>
#include <utility>

namespace qv {

namespace {

std::size_t Hash(const QPointF& a, const QPointF& b)
{
    constexpr std::uint64_t factor = 0x9E3779B97F4A7C15ULL;
    std::uint64_t hash = 0;
    for (const double value : {a.x(), a.y(), b.x(), b.y()})
        hash = (std::rotl(hash, 23) ^ std::bit_cast<std::uint64_t>(value)) * factor;
    return hash ^ hash >> 32;
}

// QPointF's own comparison allows for rounding.
bool IsSame(const QPointF& a, const QPointF& b)
{
    return a.x() == b.x() && a.y() == b.y();
}

} // namespace

// The place of the edge, or the free place where it belongs.
EdgeSet::Edge& EdgeSet::Find(QPointF from, QPointF to)
{
    const std::size_t mask = edges_.size() - 1;
    std::size_t place = Hash(from, to) & mask;
    while (edges_[place].batch == batch_ && !(IsSame(edges_[place].from, from) && IsSame(edges_[place].to, to)))
        place = (place + 1) & mask;
    return edges_[place];
}

bool EdgeSet::Insert(QPointF from, QPointF to)
{
    if (std::pair(to.x(), to.y()) < std::pair(from.x(), from.y()))
        std::swap(from, to);
    Edge& edge = Find(from, to);
    if (edge.batch == batch_)
        return false;
    edge = {from, to, batch_};
    if (++count_ * 2 > edges_.size())
        Grow();
    return true;
}

void EdgeSet::Grow()
{
    const std::vector<Edge> old = std::exchange(edges_, std::vector<Edge>(edges_.size() * 4));
    for (const Edge& edge : old)
        if (edge.batch == batch_)
            Find(edge.from, edge.to) = edge;
}

} // namespace qv
