// Removes vertices that add nothing to an area.
#pragma once

#include "qvcommon/base/qvpoint.h"

#include <span>

enum class GMContourEnds
{
    StayClosed = 0, // a contour that was closed is closed again
    StayOpen = 1,
};

// Takes out repeated vertices and spikes, on which a contour runs to a point and straight back, and the contours of
// which nothing else is left.
QvPoints3 GMDeleteDoubleStcFrtrs(std::span<const CQvPoint3> structure, GMContourEnds ends = GMContourEnds::StayClosed);
