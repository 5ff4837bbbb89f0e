// The texts that one thread met a moment ago. Most values of a county repeat themselves; the others are hardly ever met
// again, and asking the pool that all threads share for each of them takes longer than keeping some twice.
#pragma once

#include "core/database/arena.h"
#include "core/database/textpool.h"
#include "qvcommon/base/hash.h"

#include <algorithm>
#include <cstring>
#include <vector>

namespace qv {

class PoolCache
{
public:
    explicit PoolCache(TextPool& pool) : room_(pool.Memory()), recent_(Places) {}

    PooledText Add(std::string_view text)
    {
        if (text.empty())
            return {};
        PooledText& recent = recent_[PlaceOf(text)];
        if (recent.View() != text)
            recent = PooledText::Write(text, room_);
        return recent;
    }
    // For what goes with the texts.
    Arena::Room& Room() { return room_; }

private:
    static constexpr int PlaceBits = 12;
    static constexpr std::size_t Places = std::size_t(1) << PlaceBits;

    // The ends tell apart what fields hold.
    static std::size_t PlaceOf(std::string_view text)
    {
        std::uint64_t start = 0, end = 0;
        const std::size_t size = std::min(text.size(), sizeof(start));
        std::memcpy(&start, text.data(), size);
        std::memcpy(&end, text.data() + text.size() - size, size);
        return MixInto(MixInto(start, text.size()), end) >> (64 - PlaceBits);
    }

    Arena::Room room_;
    std::vector<PooledText> recent_;
};

} // namespace qv
