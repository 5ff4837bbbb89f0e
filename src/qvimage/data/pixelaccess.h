// Single pixels for loops that visit all of a scanned map: the depth is known to the compiler.
#pragma once

#include <cstddef>
#include <cstdint>

namespace qv {

// Reads and writes one pixel in a row of packed bytes, with the depth fixed at compile time so
// that inner loops need not branch on it. ForDepth() makes that choice once, outside the loop, and
// hands the fitting access to the caller's work. Neither method checks x against the row's length.
template <int Depth>
struct PixelAccess
{
    static constexpr std::size_t size = Depth / 8;

    static std::uint32_t Get(const std::uint8_t* row, std::size_t x)
    {
        // The leftmost pixel is the highest bit: x = 10 is bit 5 of byte 1.
        if constexpr (Depth == 1)
            return row[x / 8] >> (7 - x % 8) & 1;
        else if constexpr (Depth == 4)
            return row[x / 2] >> (x % 2 == 0 ? 4 : 0) & 0xF;
        else {
            // Lowest byte first: 0x11, 0x22, 0x33 give 0x332211.
            std::uint32_t value = 0;
            for (std::size_t i = 0; i < size; ++i)
                value |= std::uint32_t(row[x * size + i]) << 8 * i;
            return value;
        }
    }
    static void Set(std::uint8_t* row, std::size_t x, std::uint32_t value)
    {
        if constexpr (Depth == 1) {
            const std::size_t bit = 7 - x % 8;
            // The other seven pixels of the byte are kept; a value other than 0 sets the bit.
            row[x / 8] = static_cast<std::uint8_t>((row[x / 8] & ~(1u << bit)) | std::uint32_t(value != 0) << bit);
        } else if constexpr (Depth == 4) {
            const int shift = x % 2 == 0 ? 4 : 0;
            row[x / 2] = static_cast<std::uint8_t>((row[x / 2] & ~(0xFu << shift)) | (value & 0xF) << shift);
        } else
            for (std::size_t i = 0; i < size; ++i)
                row[x * size + i] = static_cast<std::uint8_t>(value >> 8 * i);
    }
};

// Calls `work` with the access that fits the depth: ForDepth(image.Depth(), [&]<typename Pixels>() { ... }).
template <typename Work>
decltype(auto) ForDepth(int depth, const Work& work)
{
    // The result type is deduced, so `work` must return the same type for each depth.
    switch (depth) {
    case 1:
        return work.template operator()<PixelAccess<1>>();
    case 4:
        return work.template operator()<PixelAccess<4>>();
    case 8:
        return work.template operator()<PixelAccess<8>>();
    case 24:
        return work.template operator()<PixelAccess<24>>();
    default:
        return work.template operator()<PixelAccess<32>>();
    }
}

} // namespace qv
