// A raster with its place in one file: what a job holds for it, on its own.
#pragma once

#include "core/rasters/rasterstc.h"
#include "qvcommon/base/result.h"

#include <filesystem>

namespace qv {

// The picture is read whole, or the reading fails.
Result<RASTERSTC> ReadPqrFile(const std::filesystem::path& path);
CQvError WritePqrFile(const std::filesystem::path& path, const RASTERSTC& raster);

} // namespace qv
