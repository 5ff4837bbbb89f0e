// Pictures as map files and bitmap files hold them: a header of 40 bytes, the colours, and the rows, the lowest first.
#pragma once

#include "qvcommon/base/result.h"
#include "qvimage/data/rasterimage.h"

#include <string>
#include <string_view>

namespace qv {

struct DibHeader
{
    std::uint32_t size = 40;
    std::int32_t width = 0;
    std::int32_t height = 0;
    std::uint16_t planes = 1;
    std::uint16_t depth = 0;
    std::uint32_t compression = 0;
    std::uint32_t rowsSize = 0;
    std::int32_t resolutionX = 0; // dots per metre
    std::int32_t resolutionY = 0;
    std::uint32_t colours = 0;
    std::uint32_t importantColours = 0;
};
static_assert(sizeof(DibHeader) == 40);

// Fails when the bytes hold no whole picture.
Result<RasterImage> ReadDib(std::string_view bytes);
std::string WriteDib(const RasterImage& image);
std::size_t DibSize(const RasterImage& image);
// The same with the head of a bitmap file in front.
std::string WriteBmp(const RasterImage& image);

} // namespace qv
