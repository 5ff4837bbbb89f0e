// Points known twice: where they lie now, and where they belong. Rasters are fitted and coordinates transformed by
// them, and both exchange them in a text file.
#pragma once

#include "core/database/objecttypes.h"
#include "qvcommon/base/qvpoint.h"

#include <algorithm>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace qv {

// What reports tell of a point beside its places.
struct PointData
{
    OBJHANDLE object; // that it was taken from, as long as it agrees with it
    std::string code, name, newNumber, formerNumber, precinct, sheet, application;

    friend bool operator==(const PointData&, const PointData&) = default;
};

struct TiePoint
{
    CQvPoint3 primary; // the height may be unset
    CQvPoint3 secondary;
    PointData data = {};
};

struct TiePointFile
{
    std::vector<TiePoint> points;
    std::vector<std::size_t> unreadable; // numbers of the lines that hold values but no whole point
};

// Of deviations and mean errors, which the few decimals of coordinates would show as none.
constexpr int DeviationDecimals(int coordinateDecimals)
{
    return std::max(coordinateDecimals, 4);
}

// "Xp, Yp, Hp, Xw, Yw, Hw" in each line. Tabs separate as well; a comma between them is that of a decimal.
TiePointFile ReadTiePoints(std::string_view text);
std::string FormatTiePoints(std::span<const TiePoint> points);

} // namespace qv
