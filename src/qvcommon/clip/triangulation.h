// Cuts areas into triangles.
#pragma once

#include "qvcommon/base/qvpoint.h"

#include <array>
#include <cstdint>
#include <span>
#include <vector>

// Indexes of the corners in the given list of points.
struct GM_TRIANGLE
{
    std::array<std::int32_t, 3> corners{};
    friend bool operator==(const GM_TRIANGLE&, const GM_TRIANGLE&) = default;
};

struct GMTriangulation
{
    std::vector<GM_TRIANGLE> triangles;
    bool isComplete = true; // false when some of the area is not covered, because it crosses itself
};

GMTriangulation GMPoly2Triangles(std::span<const CQvPoint3> polygon);

// An area with all its contours. Its first vertex must carry a contour mark.
GMTriangulation GMPolygons2Triangles(std::span<const CQvPoint3> area);
