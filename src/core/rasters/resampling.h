// A raster gets new pixels: turned about a point, or fitted to the map by a transformation. Around it the paper is
// white.
#pragma once

#include "core/rasters/rasterstc.h"
#include "qvcommon/base/progress.h"
#include "qvcommon/base/result.h"
#include "qvcommon/ucs/qvcommonpointstransformation.h"

namespace qv {

// The raster as it lies behind the transformation, along X and Y again, with pixels of the old size unless its scale
// was quite another one. Its state before that is kept with it. Cancelled when the progress says so.
Result<RASTERSTC> FitRaster(const RASTERSTC& raster, const QvCommonPointsTransformation& transformation,
                            const ProgressFunction& progress = {});
// By an angle in radians, clockwise on the map.
Result<RASTERSTC> RotateRaster(const RASTERSTC& raster, const CQvPoint2& centre, double angle,
                               const ProgressFunction& progress = {});

} // namespace qv
