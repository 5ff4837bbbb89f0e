// The same numbers on every machine for the same seed: the distributions of the standard library promise less.
// Arguments of one call are evaluated in any order, so no call may ask for two of these numbers.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

class Random
{
public:
    explicit Random(std::uint64_t seed) : state_(seed * 0x9E3779B97F4A7C15 + 1) {}

    double Between(double least, double most) { return least + (most - least) * Next(); }
    int Below(int count) { return static_cast<int>(Next() * count); }
    bool Chance(double share) { return Next() < share; }
    template <typename List>
    const auto& Of(const List& list)
    {
        return list[static_cast<std::size_t>(Below(static_cast<int>(std::size(list))))];
    }

private:
    // 0 included, 1 left out.
    double Next()
    {
        state_ += 0x9E3779B97F4A7C15;
        std::uint64_t mixed = state_;
        mixed = (mixed ^ mixed >> 30) * 0xBF58476D1CE4E5B9;
        mixed = (mixed ^ mixed >> 27) * 0x94D049BB133111EB;
        return static_cast<double>((mixed ^ mixed >> 31) >> 11) * 0x1p-53;
    }

    std::uint64_t state_;
};
