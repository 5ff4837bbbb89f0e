// Carries many points through a transformation on all processors.
#pragma once

#include "qvcommon/base/progress.h"
#include "qvcommon/base/qvpoint.h"

#include <functional>
#include <span>

namespace qv {

// Replaces the points by the transformed ones. Several threads call it at once.
using BlockTransformation = std::function<void(std::span<CQvPoint2>)>;

// False when `progress` stopped the work: some points are transformed then and others are not.
bool TransformInBlocks(std::span<CQvPoint2> points, const BlockTransformation& transform,
                       const ProgressFunction& progress);

} // namespace qv
