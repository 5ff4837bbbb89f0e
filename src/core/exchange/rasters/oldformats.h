// Picture files of older programs: PCX, RLC (scanned maps as runs of ink) and SLD (drawings of lines).
#pragma once

#include "qvcommon/base/result.h"
#include "qvimage/data/rasterimage.h"

#include <filesystem>
#include <string>
#include <string_view>

namespace qv {

Result<RasterImage> ReadPcxFile(std::string_view bytes);
Result<RasterImage> ReadRlcFile(std::string_view bytes);
Result<RasterImage> ReadSlideFile(std::string_view bytes);

// Pictures with a palette; four bits are written as eight, which every reader knows.
Result<std::string> EncodePcx(const RasterImage& image);

} // namespace qv
