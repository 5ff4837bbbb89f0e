// Removes what is too fine for a map from the result of an operation.
#pragma once

#include "qvcommon/clip/contours.h"

namespace qv::clip {

// Vertices less than a millimetre apart become one, and spikes vanish. Returns whether that changed anything: narrow
// parts may overlap then.
bool Clean(Contours& contours);

} // namespace qv::clip
