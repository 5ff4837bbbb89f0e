// Lists of points for the older interfaces.
#pragma once

#include "qvcommon/base/qvpoint.h"
#include "qvcommon/text/qvarray.h"

using CQvPoint2Array = CQvArray<CQvPoint2>;
using CQvPoint3Array = CQvArray<CQvPoint3>;
using CQvPoint2ArrayArray = CQvArray<CQvPoint2Array>;
using CQvPoint3ArrayArray = CQvArray<CQvPoint3Array>;
