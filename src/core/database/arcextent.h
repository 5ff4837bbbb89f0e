// The extent of an arc through three points, without turning it into chords.
#pragma once

#include "qvcommon/geometry/qvrect.h"

namespace qv {

// Empty when the points lie on a line or one is not set.
CQvRect ArcExtent(const CQvPoint2& start, const CQvPoint2& middle, const CQvPoint2& end);

} // namespace qv
