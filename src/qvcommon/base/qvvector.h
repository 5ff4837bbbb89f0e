// A stretch from one point to another.
#pragma once

#include "qvcommon/base/qvpoint.h"

struct CQvVector
{
    CQvPoint3 from;
    CQvPoint3 to;
};
