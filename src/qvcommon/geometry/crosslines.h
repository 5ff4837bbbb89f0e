// Fills areas with straight lines: across the area at equal distances along a reference line, or between its boundary
// and a centre.
#pragma once

#include "qvcommon/base/qvpoint.h"
#include "qvcommon/base/qvvector.h"

#include <span>
#include <vector>

struct GMCrossLineBox
{
    // Where a symbol stands on every line, a box of this length along the reference must fit into the area. Up to
    // 0.2 m there is none.
    double length = 0;
    bool isRelative = false; // in lengths of the line
};

// The area has one outer contour, perhaps with holes. Lines square to the reference, `spacing` apart and centred on it;
// of two that cross, the shorter one stays. A reference shorter than the spacing gets none.
std::vector<CQvVector> GMLines4OneAreaPoliline(std::span<const CQvPoint3> area, std::span<const CQvPoint3> reference,
                                               double spacing, const GMCrossLineBox& box = {});

// The same for each outer contour of an area.
std::vector<CQvVector> GMLines4AreaPoliline(std::span<const CQvPoint3> area, std::span<const CQvPoint3> reference,
                                            double spacing, const GMCrossLineBox& box = {});

struct GMCentreLines
{
    CQvPoint3 centre;
    std::vector<CQvVector> lines;
};

// A centre that is not set becomes the middle of the area's extent, or another inner point when that lies outside.
GMCentreLines GMLines2Center4OneArea(std::span<const CQvPoint3> area, double spacing, bool towardsContour,
                                     const CQvPoint3& centre = {});
