// Where cutting lines cross a reference line that may be moved sideways.
#pragma once

#include "qvcommon/base/qvpoint.h"

#include <optional>

namespace qv {

struct Line
{
    CQvPoint2 from, to;
};

// To the right of the direction of the line; a negative distance moves it to the left.
Line MovedSideways(const Line& line, double distance);

enum class Crossing
{
    WithinBoth,
    OfExtensions
};
std::optional<CQvPoint2> Intersect(const Line& reference, const Line& cutting, Crossing where);

} // namespace qv
