// The decimals of coordinates in files for others.
#pragma once

#include "core/database/gdatabase.h"
#include "qvcommon/geometry/gmround.h"

namespace qv {

inline double RoundForExport(const CGDatabase& database, double coordinate, bool fullPrecision)
{
    return fullPrecision || !IsSet(coordinate) ? coordinate
                                               : GMRound(coordinate, -database.GetSettings().coordinateDecimals);
}

} // namespace qv
