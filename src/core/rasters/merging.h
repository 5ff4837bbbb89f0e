// Neighbouring map sheets become one.
#pragma once

#include "core/rasters/rasterstc.h"
#include "qvcommon/base/result.h"

namespace qv {

// Rasters of two colours. The new one lies on the pixels of `lower` and shows the ink of both.
Result<RASTERSTC> MergeRasters(const RASTERSTC& lower, const RASTERSTC& upper);

} // namespace qv
