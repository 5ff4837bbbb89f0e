// Pictures in TIFF files. Scanned maps keep the depth and the colours that the file gives them.
#pragma once

#include "qvcommon/base/result.h"
#include "qvimage/data/rasterimage.h"

#include <span>
#include <string>
#include <string_view>

namespace qv {

enum class TiffPacking
{
    None = 1,
    Rle = 2, // these three for pictures of one bit only
    Ccitt3 = 3,
    Ccitt4 = 4,
    Lzw = 5
};

bool IsTiff(std::string_view bytes);
int CountTiffPages(std::string_view bytes);
// A page as it is stored: neither turned nor mirrored.
Result<RasterImage> ReadTiff(std::string_view bytes, int page = 0);

struct TiffPage
{
    RasterImage image;
    TiffPacking packing;
};

Result<std::string> WriteTiff(std::span<const TiffPage> pages);
Result<std::string> WriteTiff(const RasterImage& image, TiffPacking packing);

} // namespace qv
