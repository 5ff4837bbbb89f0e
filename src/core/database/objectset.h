// A set of objects that may hold all those of a county: one bit for each. One that holds few takes little room, too.
#pragma once

#include "core/database/objecttypes.h"

#include <array>
#include <cstdint>
#include <span>
#include <vector>

namespace qv {

class ObjectSet
{
public:
    ObjectSet() = default;
    explicit ObjectSet(std::span<const OBJHANDLE> objects) { Insert(objects); }

    // False when it was there already.
    bool Insert(OBJHANDLE object)
    {
        std::vector<Block>& blocks = blocks_[KindOf(object)];
        const std::size_t place = object.Index() / bitsInBlock;
        if (place >= blocks.size())
            blocks.resize(place + 1);
        if (blocks[place].empty())
            blocks[place].resize(bitsInBlock / bitsInWord);
        std::uint64_t& word = blocks[place][WordOf(object)];
        const std::uint64_t before = word;
        word |= BitOf(object);
        return word != before;
    }
    void Insert(std::span<const OBJHANDLE> objects)
    {
        for (const OBJHANDLE object : objects)
            Insert(object);
    }
    bool Contains(OBJHANDLE object) const
    {
        const std::vector<Block>& blocks = blocks_[KindOf(object)];
        const std::size_t place = object.Index() / bitsInBlock;
        return place < blocks.size() && !blocks[place].empty() && (blocks[place][WordOf(object)] & BitOf(object)) != 0;
    }

private:
    using Block = std::vector<std::uint64_t>; // empty: none of its objects

    static constexpr std::size_t bitsInWord = 64, bitsInBlock = 16384;

    static std::size_t KindOf(OBJHANDLE object) { return static_cast<std::size_t>(object.Kind()); }
    static std::size_t WordOf(OBJHANDLE object) { return object.Index() % bitsInBlock / bitsInWord; }
    static std::uint64_t BitOf(OBJHANDLE object) { return std::uint64_t(1) << object.Index() % bitsInWord; }

    std::array<std::vector<Block>, 16> blocks_; // by kind, as far as a handle can tell one
};

} // namespace qv
