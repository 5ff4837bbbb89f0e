// Finds points that lie (nearly) at the same place.
#pragma once

#include "qvcommon/base/progress.h"
#include "qvcommon/base/qvpoint.h"

#include <optional>
#include <span>
#include <vector>

namespace qv {

struct ClosePair
{
    std::size_t first, second; // places in the list of points
    double distance;
};

struct ClosePairs
{
    std::vector<ClosePair> pairs; // by the x of the first point, which is the smaller one
    bool isComplete = true;       // false: there are more than `most`
};

// Points without a place are near to none. Nothing when `progress` stopped it.
std::optional<ClosePairs> FindClosePoints(std::span<const CQvPoint2> points, double tolerance, std::size_t most,
                                          const ProgressFunction& progress = {});

} // namespace qv
