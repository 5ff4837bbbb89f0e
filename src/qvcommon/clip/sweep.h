// Finds the boundary of what a polygon operation leaves.
#pragma once

#include "qvcommon/clip/exactclip.h"
#include "qvcommon/clip/rings.h"

#include <optional>

namespace qv::clip {

inline constexpr std::uint8_t SubjectBit = 1;
inline constexpr std::uint8_t ClipBit = 2;

// Coordinates of the result are whole grid steps too. Nothing when rings meet elsewhere than in their nodes.
std::optional<PO_POLYGON> SweepRings(QvPoOp operation, const Rings& rings);

// The places that the rings run around to the left, or to the right, more often than the other way.
std::optional<PO_POLYGON> SweepWays(Turning wanted, const Rings& rings);

} // namespace qv::clip
