// Azimuths, distances and angles along a row of points.
#pragma once

#include "qvcommon/base/qvpoint.h"
#include "qvcommon/ucs/qvucs.h"

#include <span>
#include <vector>

namespace qv {

struct AzimuthRow
{
    double azimuth = NotSet;  // radians, from this point back to the one before
    double distance = NotSet; // to the one before
    double angle = NotSet;    // radians, clockwise from the point before to the next one
};

// Points that are not set part the row. With a coordinate system the distances get its length correction.
std::vector<AzimuthRow> ComputeAzimuths(std::span<const CQvPoint2> points, const CQvUcs* corrected);

} // namespace qv
