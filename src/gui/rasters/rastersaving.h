// Saves a raster of the job in the kind of file that the user chooses, with the files that tell its place.
#pragma once

#include "core/rasters/rasterstc.h"
#include "gui/shell/workplace.h"

#include <filesystem>
#include <optional>

namespace qv {

// The file that was written; nothing when the user gave up or it failed, which the user is told.
std::optional<std::filesystem::path> SaveRasterAs(Workplace& place, const RASTERSTC& raster, QWidget* parent);

} // namespace qv
