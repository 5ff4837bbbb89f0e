// Takes out of a polygon what is too fine for a map.
#pragma once

#include "qvcommon/clip/polygonclip.h"

namespace qv::clip {

// Removes vertices less than a millimetre from the next one, spikes, on which a contour runs to a point and straight
// back, and the contours of which no three vertices are left. Returns whether it removed anything.
bool Clean(PO_POLYGON& polygon);

} // namespace qv::clip
