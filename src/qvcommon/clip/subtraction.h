// Takes one area off another that it shares vertices with, without computing a single new point.
#pragma once

#include "qvcommon/base/qvpoint.h"
#include "qvcommon/base/result.h"

#include <span>

// The vertices of the result are those of the two areas, heights included: callers keep numbers of points there. An
// area inside the other one becomes a hole. Fails when the two have no common part, when their edges cross between
// vertices, and when the shared vertices lie in different contours.
qv::Result<QvPoints3> GMSubStcFromStc(std::span<const CQvPoint3> from, std::span<const CQvPoint3> region);
