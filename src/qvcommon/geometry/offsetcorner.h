// A single corner of a parallel line, for tools that build one while the user adds its points.
#pragma once

#include "qvcommon/base/qvpoint.h"

enum class GMSide
{
    Left,
    Right
};

// Where the parallels of before-corner and corner-after meet; the side is that of the way of travel. The corner itself
// for a distance of 0 or less. A line that turns right back has no such place: its first parallel then ends here.
CQvPoint2 GetOffsetCorner(const CQvPoint2& before, const CQvPoint2& corner, const CQvPoint2& after, double distance,
                          GMSide side);
