// A colour as files hold it: 0x00BBGGRR.
#pragma once

#include <cstdint>

namespace qv {

struct Colour
{
    std::uint32_t value = 0;

    static constexpr Colour FromRgb(std::uint8_t red, std::uint8_t green, std::uint8_t blue)
    {
        return {red | std::uint32_t(green) << 8 | std::uint32_t(blue) << 16};
    }
    constexpr std::uint8_t Red() const { return value & 0xFF; }
    constexpr std::uint8_t Green() const { return value >> 8 & 0xFF; }
    constexpr std::uint8_t Blue() const { return value >> 16 & 0xFF; }
    friend constexpr bool operator==(Colour, Colour) = default;
};

// Stands for "the colour of the layer" in drawing data, and for "the colour of the object" in labels.
inline constexpr Colour InheritedColour{0xFFFFFFFF};

} // namespace qv
