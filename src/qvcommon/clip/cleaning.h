// Removes what is too fine for a map from the result of an operation.
#pragma once

#include "qvcommon/clip/contours.h"

#include <span>

namespace qv::clip {

// Square metres. What covers less is no area.
constexpr double SmallestArea = 1e-5;

// Vertices less than a millimetre apart become one, and spikes and specks vanish. Returns whether that changed
// anything: narrow parts may overlap then.
bool Clean(Contours& contours);

// A corner that was computed twice may lie in two places, a hair apart. Here all vertices that close to one of `places`
// move there. Returns whether any did.
bool JoinTwins(Contours& contours, std::span<CQvPoint2> places);

} // namespace qv::clip
