// Hashes of keys that are numbers or places, for tables of any kind.
#pragma once

#include "qvcommon/base/qvpoint.h"

#include <bit>
#include <cstddef>
#include <cstdint>

namespace qv {

// The hash of a key with one more value. Its upper bits depend on all that came in, the lower ones do not: tables made
// by hand look at the upper ones.
constexpr std::uint64_t MixInto(std::uint64_t hash, std::uint64_t value)
{
    constexpr std::uint64_t goldenRatio = 0x9E3779B97F4A7C15ULL;
    return (hash ^ hash >> 32 ^ value) * goldenRatio;
}

// -0 and 0 are the same place.
constexpr std::uint64_t BitsOfReal(double coordinate)
{
    return std::bit_cast<std::uint64_t>(coordinate + 0.0);
}

constexpr std::uint64_t MixInto(std::uint64_t hash, const CQvPoint2& place)
{
    return MixInto(MixInto(hash, BitsOfReal(place.x)), BitsOfReal(place.y));
}

// For the tables of the standard library, which look at the lower bits.
template <typename... Values>
constexpr std::size_t HashOf(const Values&... values)
{
    std::uint64_t hash = 0;
    ((hash = MixInto(hash, values)), ...);
    return hash ^ hash >> 32;
}

} // namespace qv
