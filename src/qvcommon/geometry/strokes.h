// The straight lines of which symbols are drawn.
#pragma once

#include "qvcommon/base/qvpoint.h"

#include <vector>

struct GMStroke
{
    CQvPoint2 from;
    CQvPoint2 to;

    friend bool operator==(const GMStroke&, const GMStroke&) = default;
};

using GMStrokes = std::vector<GMStroke>;
