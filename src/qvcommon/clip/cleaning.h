// Removes what is too fine for a map from the result of an operation.
#pragma once

#include "qvcommon/clip/contours.h"

namespace qv::clip {

// Square metres. What covers less is no area.
constexpr double SmallestArea = 1e-5;

// Vertices less than a millimetre apart become one, and spikes and specks vanish. Returns whether that changed anything: narrow
// parts may overlap then.
bool Clean(Contours& contours);

} // namespace qv::clip
