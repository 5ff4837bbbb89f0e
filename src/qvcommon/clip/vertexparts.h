// Cuts the vertices of an object into the parts that lie in an area.
#pragma once

#include "qvcommon/base/qvpoint.h"

#include <span>
#include <vector>

enum class GMPartsOf
{
    Line = 0,
    Area = 1,
};

// `origin` is that of the frame in which the cutter is given; the parts are in the frame of the geometry. Heights are
// taken over, and between known ones their mean. Nothing when the geometry lies outside, or inside without a cut.
std::vector<QvPoints3> GMCreateVertexParts4Area(std::span<const CQvPoint3> geometry, std::span<const CQvPoint3> cutter,
                                                const CQvPoint2& origin, GMPartsOf kind);
