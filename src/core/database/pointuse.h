// From a point to the lines and areas whose vertices name it, lines first, each in table order. Originals count.
#pragma once

#include "core/database/objecttypes.h"
#include "qvcommon/base/parallel.h"

#include <algorithm>
#include <atomic>
#include <span>
#include <vector>

namespace qv {

class PointUse
{
public:
    // Everything anew, on all cores. `forEachVertex` calls what it is given with the point and the user of every
    // vertex, on several threads at once. It is called twice: to count, and to fill.
    template <typename ForEachVertex>
    void Build(std::size_t points, ForEachVertex forEachVertex)
    {
        std::vector<std::uint32_t> begins(points + 1);
        forEachVertex([&](std::uint32_t point, OBJHANDLE) {
            std::atomic_ref(begins[point]).fetch_add(1, std::memory_order_relaxed);
        });
        // First the end of each list; it goes down to the beginning while the list is filled.
        std::uint32_t end = 0;
        for (std::uint32_t& place : begins)
            place = end += place;
        nodes_.assign(end, {});
        free_ = None;
        forEachVertex([&](std::uint32_t point, OBJHANDLE user) {
            nodes_[std::atomic_ref(begins[point]).fetch_sub(1, std::memory_order_relaxed) - 1].user = user;
        });
        first_.assign(points, None);
        constexpr std::size_t blockSize = 8192;
        ForBlocks(points, blockSize, [&](std::size_t from, std::size_t to) {
            for (std::size_t point = from; point < to; ++point)
                if (begins[point] < begins[point + 1])
                    first_[point] = Link(begins[point], begins[point + 1]);
        });
    }

    // A user that names the point twice is kept once.
    void Add(std::uint32_t point, OBJHANDLE user)
    {
        if (point >= first_.size())
            first_.resize(point + 1, None);
        std::uint32_t* link = &first_[point];
        while (*link != None && nodes_[*link].user < user)
            link = &nodes_[*link].next;
        if (*link != None && nodes_[*link].user == user)
            return;
        const Node node{user, *link};
        if (free_ == None) {
            // The link may lie among the nodes, which move when they grow.
            *link = static_cast<std::uint32_t>(nodes_.size());
            nodes_.push_back(node);
        } else {
            const std::uint32_t place = free_;
            free_ = nodes_[place].next;
            *link = place;
            nodes_[place] = node;
        }
    }

    void Remove(std::uint32_t point, OBJHANDLE user)
    {
        if (point >= first_.size())
            return;
        for (std::uint32_t* link = &first_[point]; *link != None; link = &nodes_[*link].next) {
            if (nodes_[*link].user != user)
                continue;
            const std::uint32_t place = *link;
            *link = nodes_[place].next;
            nodes_[place].next = free_;
            free_ = place;
            return;
        }
    }

    bool IsUsed(std::uint32_t point) const { return point < first_.size() && first_[point] != None; }

    std::vector<OBJHANDLE> UsersOf(std::uint32_t point) const
    {
        std::vector<OBJHANDLE> users;
        if (point < first_.size())
            for (std::uint32_t place = first_[point]; place != None; place = nodes_[place].next)
                users.push_back(nodes_[place].user);
        return users;
    }

private:
    static constexpr std::uint32_t None = 0xFFFFFFFF;

    struct Node
    {
        OBJHANDLE user;
        std::uint32_t next = None;
    };

    // Makes one list of nodes that lie side by side, and gives its beginning.
    std::uint32_t Link(std::uint32_t begin, std::uint32_t end)
    {
        const std::span list = std::span(nodes_).subspan(begin, end - begin);
        std::ranges::sort(list, {}, &Node::user);
        const auto repeated = std::ranges::unique(list, {}, &Node::user);
        for (std::uint32_t place = begin; place + 1 < end - repeated.size(); ++place)
            nodes_[place].next = place + 1;
        return begin;
    }

    std::vector<std::uint32_t> first_;
    std::vector<Node> nodes_;
    std::uint32_t free_ = None;
};

} // namespace qv
