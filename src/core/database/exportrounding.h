// The decimals of coordinates in files for others.
#pragma once

#include "core/database/gdatabase.h"

#include <cmath>

namespace qv {

// Halves go upwards, but the step is a little off, so that 0.125 becomes 0.12. Files that others hold were rounded like
// this, and a point must keep its last digit.
inline double RoundAsInFiles(double coordinate, int decimals)
{
    double step = 1;
    for (int i = 0; i < decimals; ++i)
        step *= 0.1;
    const double steps = coordinate / step, whole = std::floor(steps);
    return (steps - whole >= 0.5 ? whole + 1 : whole) * step;
}

inline double RoundCoordForExport(const CGDatabase& database, double coordinate, bool fullPrecision)
{
    return fullPrecision || !IsSet(coordinate) ? coordinate
                                               : RoundAsInFiles(coordinate, database.GetSettings().coordinateDecimals);
}

} // namespace qv
