// From a point to the lines and areas whose vertices name it, lines first, each in table order. Originals count.
//
// The lists of a loaded job lie side by side, since it has millions of vertices. A list that changes later is kept
// apart from then on.
#pragma once

#include "core/database/objecttypes.h"
#include "qvcommon/base/parallel.h"

#include <algorithm>
#include <atomic>
#include <span>
#include <unordered_map>
#include <utility>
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
        FreeAside(std::exchange(changed_, {}));
        begins_.assign(points + 1, 0);
        forEachVertex([this](std::uint32_t point, OBJHANDLE) {
            std::atomic_ref(begins_[point]).fetch_add(1, std::memory_order_relaxed);
        });
        // First the end of each list; it goes down to the beginning while the list is filled.
        std::uint32_t end = 0;
        for (std::uint32_t& place : begins_)
            place = end += place;
        users_.assign(end, {});
        forEachVertex([this](std::uint32_t point, OBJHANDLE user) {
            users_[std::atomic_ref(begins_[point]).fetch_sub(1, std::memory_order_relaxed) - 1] = user;
        });
        constexpr std::size_t blockSize = 8192;
        ForBlocks(points, blockSize, [this](std::size_t from, std::size_t to) {
            for (std::size_t point = from; point < to; ++point) {
                const std::span list = std::span(users_).subspan(begins_[point], begins_[point + 1] - begins_[point]);
                std::ranges::sort(list);
                std::ranges::fill(std::ranges::unique(list), OBJHANDLE());
            }
        });
    }

    // A user that names the point twice is kept once.
    void Add(std::uint32_t point, OBJHANDLE user)
    {
        std::vector<OBJHANDLE>& users = Change(point);
        if (const auto place = std::ranges::lower_bound(users, user); place == users.end() || *place != user)
            users.insert(place, user);
    }

    void Remove(std::uint32_t point, OBJHANDLE user)
    {
        std::vector<OBJHANDLE>& users = Change(point);
        if (const auto place = std::ranges::lower_bound(users, user); place != users.end() && *place == user)
            users.erase(place);
    }

    bool IsUsed(std::uint32_t point) const { return !ListOf(point).empty(); }

    std::vector<OBJHANDLE> UsersOf(std::uint32_t point) const
    {
        const std::span<const OBJHANDLE> list = ListOf(point);
        return {list.begin(), list.end()};
    }

private:
    std::span<const OBJHANDLE> ListOf(std::uint32_t point) const
    {
        if (const auto changed = changed_.find(point); changed != changed_.end())
            return changed->second;
        if (point + std::size_t(1) >= begins_.size())
            return {};
        std::span list = std::span(users_).subspan(begins_[point], begins_[point + 1] - begins_[point]);
        while (!list.empty() && !list.back()) // a user named the point twice
            list = list.first(list.size() - 1);
        return list;
    }

    std::vector<OBJHANDLE>& Change(std::uint32_t point)
    {
        auto place = changed_.find(point);
        if (place == changed_.end())
            place = changed_.emplace(point, UsersOf(point)).first;
        return place->second;
    }

    std::vector<std::uint32_t> begins_; // one more than there are points
    std::vector<OBJHANDLE> users_;
    std::unordered_map<std::uint32_t, std::vector<OBJHANDLE>> changed_;
};

} // namespace qv
