// Pictures as map files and bitmap files hold them: a header of 40 bytes, the colours, and the rows, the lowest first.
#pragma once

#include "qvcommon/base/result.h"
#include "qvimage/data/rasterimage.h"

#include <string>
#include <string_view>

namespace qv {

// Fails when the bytes hold no whole picture.
Result<RasterImage> ReadDib(std::string_view bytes);
std::string WriteDib(const RasterImage& image);
std::size_t DibSize(const RasterImage& image);
// The same with the head of a bitmap file in front.
std::string WriteBmp(const RasterImage& image);

} // namespace qv
