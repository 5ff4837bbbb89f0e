// Parts of a raster: kept alone, or emptied.
#pragma once

#include "core/rasters/rasterstc.h"
#include "qvcommon/base/result.h"

#include <span>

namespace qv {

// What lies in the rectangle, in whole pixels of the raster. Fails outside the raster. The state before is kept.
Result<RASTERSTC> CutRaster(const RASTERSTC& raster, const CQvRect& rectangle);
// What lies in the area, on white paper.
Result<RASTERSTC> CutRaster(const RASTERSTC& raster, std::span<const CQvPoint2> area);
// Leaves white paper in the area.
Result<RASTERSTC> EraseArea(const RASTERSTC& raster, std::span<const CQvPoint2> area);

} // namespace qv
