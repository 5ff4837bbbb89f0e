/*
 * Searches a palette for the entry nearest to a colour, and for its lightest and darkest entries.
 * Each search walks the whole palette and takes the first of equal entries. With a palette the
 * answer is an index, without one a colour value or 0.
 */
#include "qvimage/data/palettes.h"

#include <algorithm>
#include <cstdlib>

namespace qv {

namespace {

long Cube(int value)
{
    // Widened before multiplying. Cubes make one difference of 30 (27000) outweigh three of 10
    // (3000).
    return std::abs(static_cast<long>(value) * value * value);
}

long Distance(Colour one, Colour other)
{
    return Cube(one.Red() - other.Red()) + Cube(one.Green() - other.Green()) + Cube(one.Blue() - other.Blue());
}

// As the eye weighs the colours.
int Lightness(Colour colour)
{
    // The weights add up to 1000 and stay whole numbers, so white gives 255000 without rounding.
    return 299 * colour.Red() + 587 * colour.Green() + 114 * colour.Blue();
}

} // namespace

int FindNearestPaletteIndex(Colour colour, const RasterImage& image)
{
    const auto& palette = image.Palette();
    const auto nearest = std::ranges::min_element(palette, {}, [&](Colour entry) { return Distance(colour, entry); });
    return nearest == palette.end() ? 0 : static_cast<int>(nearest - palette.begin());
}

std::uint32_t PaperOf(const RasterImage& image)
{
    const auto& palette = image.Palette();
    return image.HasPalette()
               ? static_cast<std::uint32_t>(std::ranges::max_element(palette, {}, Lightness) - palette.begin())
               : White.value;
}

std::uint32_t InkOf(const RasterImage& image)
{
    const auto& palette = image.Palette();
    return image.HasPalette()
               ? static_cast<std::uint32_t>(std::ranges::min_element(palette, {}, Lightness) - palette.begin())
               : 0;
}

} // namespace qv
