// What a picture file tells before the picture is unpacked.
#pragma once

#include "qvimage/data/georeference.h"

#include <optional>
#include <string_view>

namespace qv {

struct ImageHead
{
    RasterSize size;
    int depth = 8;          // of a PNG file
    double resolutionX = 0; // dots per metre; 0 where the file does not tell, for which Qt gives that of the screen
    double resolutionY = 0;
};

// All but the size, which Qt tells; the first bytes are enough.
ImageHead HeadOf(std::string_view bytes);
// Nothing when the file holds no picture.
std::optional<ImageHead> ReadImageHead(const std::filesystem::path& file);

} // namespace qv
