// Whether something lies where a map can show it. One damaged number would otherwise stretch the whole map until
// nothing can be seen on it.
#pragma once

#include "core/database/jobdrawing.h"

namespace qv {

// False also for a point without a position.
bool IsOnEarth(const CQvPoint2& point);

bool HasPlace(const CPrimPolyline& line);
bool HasPlace(const CPrimText& text);
bool HasPlace(const CPrimPoint& point);
bool HasPlace(const CPrimBlock& block);

} // namespace qv
