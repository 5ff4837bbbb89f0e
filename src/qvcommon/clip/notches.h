// Leaves out of a way what its zone does not show.
#pragma once

#include "qvcommon/base/qvpoint.h"

#include <span>

namespace qv::clip {

// A closed way that leads straight over the narrow notches on its right side. The zone of `distance` metres on that
// side grows by less than a millimetre, and its size no longer depends on how densely the way was measured.
QvPoints2 WithoutNotches(std::span<const CQvPoint2> way, double distance);

} // namespace qv::clip
