// Drawings that old programs exchange (WMF): the orders that once drew them, carried out again.
#pragma once

#include "qvcommon/base/result.h"
#include "qvimage/data/rasterimage.h"

#include <filesystem>
#include <string_view>

namespace qv {

// On white paper, four times as large as the drawing wants to be seen on a screen, so that thin lines can be told
// apart. Its texts need an application.
Result<RasterImage> DecodeMetafile(std::string_view bytes);
Result<RasterImage> LoadMetafile(const std::filesystem::path& path);

} // namespace qv
