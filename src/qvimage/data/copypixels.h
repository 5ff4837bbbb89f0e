// Parts of rows, copied and painted. Maps with two colours are copied many pixels at a time.
#pragma once

#include "qvimage/data/rasterimage.h"

namespace qv {

// `count` pixels from column `from` on to column `to` on.
void CopyPixels(std::span<const std::uint8_t> source, int from, std::span<std::uint8_t> target, int to, int count,
                int depth);
void FillPixels(std::span<std::uint8_t> row, int begin, int end, int depth, std::uint32_t value);
// Every pixel of the picture.
void Fill(RasterImage& image, std::uint32_t value);

// The part of this size whose upper left pixel is the given one; it must lie inside the picture.
RasterImage IMGCloneR(const RasterImage& image, int x, int y, int width, int height);

} // namespace qv
