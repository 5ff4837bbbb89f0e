// From a point to the lines and areas whose vertices name it, lines first, each in table order. Originals count.
#pragma once

#include "core/database/objecttypes.h"

#include <vector>

namespace qv {

class PointUse
{
public:
    void Reserve(std::size_t points, std::size_t uses)
    {
        first_.reserve(points);
        nodes_.reserve(uses);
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

    std::vector<std::uint32_t> first_;
    std::vector<Node> nodes_;
    std::uint32_t free_ = None;
};

} // namespace qv
