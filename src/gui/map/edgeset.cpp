#include "gui/map/edgeset.h"

#include "qvcommon/base/hash.h"

#include <algorithm>
#include <bit>
#include <utility>

namespace qv {

namespace {

std::uint64_t Hash(const QPointF& a, const QPointF& b)
{
    // One product does not wait for the other.
    const auto ofEnd = [](const QPointF& end) {
        return MixInto(BitsOfReal(end.x()), std::rotl(BitsOfReal(end.y()), 29));
    };
    return MixInto(ofEnd(a), std::rotl(ofEnd(b), 17));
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
