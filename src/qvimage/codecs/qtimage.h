// Pictures on their way to a painter, and back.
#pragma once

#include "qvimage/data/rasterimage.h"

class QImage;

namespace qv {

// Of the same depth; four bits become eight, which Qt has.
QImage ToQImage(const RasterImage& image);
// For formats that have a palette, which Qt does not give away. A picture with too many colours comes back as it is.
QImage Indexed(const QImage& image);
// Keeps palettes of 1 and 8 bits; `depth` 4 packs a palette of at most 16 colours. What is transparent shows white
// paper unless it is kept, which takes 32 bits.
RasterImage FromQImage(const QImage& image, int depth = 8, Transparency transparency = Transparency::OnPaper);

} // namespace qv
