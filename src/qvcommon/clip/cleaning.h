// Takes out of a polygon what is too fine for a map.
#pragma once

#include "qvcommon/clip/polygonclip.h"

namespace qv::clip {

// Without vertices less than a millimetre from the one before, spikes, on which a contour runs to a point and straight
// back, and contours of which no three vertices are left. Contours still meet in single points only.
PO_POLYGON Cleaned(PO_POLYGON polygon);

} // namespace qv::clip
