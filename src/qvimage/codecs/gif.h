// GIF files, which may hold several frames that are shown one after the other.
#pragma once

#include "qvcommon/base/result.h"
#include "qvimage/data/rasterimage.h"

#include <string>
#include <string_view>
#include <vector>

namespace qv {

struct GifFrame
{
    RasterImage image;
    int delay = 0; // milliseconds until the next one
};

struct GifFile
{
    std::vector<GifFrame> frames;
    int repetitions = 0; // below 0 without end
};

// Each frame comes as it is seen, whatever part of it the file holds.
Result<GifFile> ReadGif(std::string_view bytes);
Result<std::string> EncodeGif(const GifFile& file);

} // namespace qv
