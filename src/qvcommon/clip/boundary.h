// Finds the boundary of what a polygon operation leaves.
#pragma once

#include "qvcommon/clip/edgetree.h"
#include "qvcommon/clip/exactclip.h"

#include <optional>

namespace qv::clip {

inline constexpr std::uint8_t SubjectBit = 1;
inline constexpr std::uint8_t ClipBit = 2;

// For rings that meet in nodes only, and the tree of their edges. Coordinates of the result are whole grid steps too.
// Nothing when rings meet elsewhere.
std::optional<PO_POLYGON> BoundaryOf(QvPoOp operation, const Rings& rings, const EdgeTree& tree);

// The same for the places that the rings run around to the left, or to the right, more often than the other way.
std::optional<PO_POLYGON> BoundaryOf(Turning wanted, const Rings& rings, const EdgeTree& tree);

} // namespace qv::clip
