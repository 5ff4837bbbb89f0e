// The decimals of coordinates in files for others.
#pragma once

#include "core/database/gdatabase.h"

#include <algorithm>
#include <cmath>

namespace qv {

// Whoever reads whole objects takes their places for the true ones, also those of objects that only came along. Fewer
// decimals are for the eye.
constexpr int leastDecimalsOfObjects = 2;

// Halves go upwards, but the step is a little off, so that 0.125 becomes 0.12. Files that others hold were rounded like
// this, and a point must keep its last digit.
inline double RoundCoordForExport(const CGDatabase& database, double coordinate, bool fullPrecision,
                                  int leastDecimals = 0)
{
    if (fullPrecision || !IsSet(coordinate))
        return coordinate;
    double step = 1;
    for (int i = 0; i < std::max(database.GetSettings().coordinateDecimals, leastDecimals); ++i)
        step *= 0.1;
    const double steps = coordinate / step, whole = std::floor(steps);
    return (steps - whole >= 0.5 ? whole + 1 : whole) * step;
}

} // namespace qv
