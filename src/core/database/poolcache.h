// The texts that one thread met a moment ago, in front of the pool that all threads share. The values of a county
// repeat themselves, and eight threads would mostly wait for the locks of the pool.
#pragma once

#include "core/database/textpool.h"

#include <algorithm>
#include <cstring>
#include <vector>

namespace qv {

class PoolCache
{
public:
    explicit PoolCache(TextPool& pool) : pool_(pool), recent_(Places) {}

    PooledText Add(std::string_view text)
    {
        if (text.empty())
            return {};
        PooledText& recent = recent_[PlaceOf(text)];
        if (recent.View() != text)
            recent = pool_.Add(text);
        return recent;
    }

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
        constexpr std::uint64_t prime = 0x9E3779B97F4A7C15ULL;
        return ((start * prime ^ end) + text.size()) * prime >> (64 - PlaceBits);
    }

    TextPool& pool_;
    std::vector<PooledText> recent_;
};

} // namespace qv
