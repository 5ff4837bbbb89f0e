// Takes out of a contour what is too fine for a map.
#pragma once

#include "qvcommon/base/qvpoint.h"

namespace qv::clip {

// Removes vertices less than a millimetre from the next one, and spikes: vertices at which the contour turns back to
// where it came from. Returns whether anything was removed; two vertices or less are no contour any more.
bool CleanContour(QvPoints2& vertices);

} // namespace qv::clip
