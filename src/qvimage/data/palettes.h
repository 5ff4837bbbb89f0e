// Colours of a palette and what they stand for.
#pragma once

#include "qvimage/data/rasterimage.h"

namespace qv {

// The entry whose colour comes nearest; large differences of one colour weigh most. 0 without a palette.
int FindNearestPaletteIndex(Colour colour, const RasterImage& image);

// The pixel value of empty paper: the lightest colour there is. Some files count white as 0, others as 1, and users
// choose colours of their own, so that it must be asked each time.
std::uint32_t PaperOf(const RasterImage& image);
// What the darkest colour has.
std::uint32_t InkOf(const RasterImage& image);

inline constexpr Colour White{0xFFFFFF};

} // namespace qv
