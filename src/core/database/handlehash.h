// From a hash to the objects that have it. Several objects may share one; the caller compares the real keys.
#pragma once

#include "core/database/objecttypes.h"
#include "qvcommon/base/parallel.h"

#include <algorithm>
#include <atomic>
#include <bit>
#include <vector>

namespace qv {

// Keeps a multimap from 32-bit hashes to handles in two arrays: heads_, whose size is a power of
// two so that a mask picks the chain, and nodes_, linked by index. Build fills both at once;
// Insert and Erase then change single entries, and the places that Erase frees form a second chain
// from free_, which Insert uses up first. Before the first Build or Insert heads_ is empty, and no
// chain may be looked up.
class HandleHash
{
public:
    struct Entry
    {
        std::uint32_t hash = 0;
        OBJHANDLE handle;
    };

    // Everything anew, on all cores, from lists that several threads made.
    void Build(const std::vector<std::vector<Entry>>& lists)
    {
        std::vector<std::uint32_t> begins;
        count_ = 0;
        for (const std::vector<Entry>& list : lists) {
            begins.push_back(static_cast<std::uint32_t>(count_));
            count_ += list.size();
        }
        heads_.assign(std::bit_ceil(count_), None);
        nodes_.assign(count_, {});
        free_ = None;
        // Each list owns the places from its value in begins on, so the threads write different
        // nodes; only the heads are shared, hence the atomic exchange. Lists of 3 and 2 entries
        // start at 0 and 3.
        ForBlocks(lists.size(), 1, [&](std::size_t i, std::size_t) {
            std::uint32_t place = begins[i];
            for (const Entry& entry : lists[i]) {
                nodes_[place] = {entry.hash, entry.handle, std::atomic_ref(Head(entry.hash)).exchange(place)};
                ++place;
            }
        });
    }

    // Equal pairs are not looked for: what is inserted twice must be erased twice.
    void Insert(std::uint32_t hash, OBJHANDLE handle)
    {
        if (count_ == heads_.size())
            Rehash(std::max<std::size_t>(16, heads_.size() * 2));
        std::uint32_t place = free_;
        if (place == None) {
            place = static_cast<std::uint32_t>(nodes_.size());
            nodes_.emplace_back();
        } else {
            free_ = nodes_[place].next;
        }
        std::uint32_t& head = Head(hash);
        nodes_[place] = {hash, handle, head};
        head = place;
        ++count_;
    }

    void Erase(std::uint32_t hash, OBJHANDLE handle)
    {
        if (heads_.empty())
            return;
        for (std::uint32_t* link = &Head(hash); *link != None; link = &nodes_[*link].next) {
            const std::uint32_t place = *link;
            if (nodes_[place].handle != handle || nodes_[place].hash != hash)
                continue;
            *link = nodes_[place].next;
            // From here on the link serves the free chain, so the chain of the hash has to be
            // closed first.
            nodes_[place].next = free_;
            free_ = place;
            --count_;
            return;
        }
    }

    // The visitor must not insert or erase: both change the links that this loop walks along.
    template <typename Visit>
    void ForEach(std::uint32_t hash, Visit visit) const
    {
        if (heads_.empty())
            return;
        for (std::uint32_t place = heads_[hash & (heads_.size() - 1)]; place != None; place = nodes_[place].next)
            if (nodes_[place].hash == hash)
                visit(nodes_[place].handle);
    }

private:
    static constexpr std::uint32_t None = 0xFFFFFFFF;

    struct Node
    {
        std::uint32_t hash = 0;
        OBJHANDLE handle;
        std::uint32_t next = None;
    };

    std::uint32_t& Head(std::uint32_t hash) { return heads_[hash & (heads_.size() - 1)]; }

    void Rehash(std::size_t size)
    {
        std::vector<std::uint32_t> old(size, None);
        old.swap(heads_);
        for (std::uint32_t place : old) {
            while (place != None) {
                // Read before the node is linked anew, or the rest of the old chain would be lost.
                // Hash 21 moves from head 5 of 16 to head 21 of 32.
                const std::uint32_t next = nodes_[place].next;
                std::uint32_t& head = Head(nodes_[place].hash);
                nodes_[place].next = head;
                head = place;
                place = next;
            }
        }
    }

    std::vector<std::uint32_t> heads_;
    std::vector<Node> nodes_;
    std::uint32_t free_ = None;
    std::size_t count_ = 0;
};

} // namespace qv
