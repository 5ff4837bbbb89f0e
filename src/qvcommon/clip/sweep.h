// Finds the boundary of what a polygon operation leaves.
#pragma once

#include "qvcommon/clip/polygonclip.h"
#include "qvcommon/clip/rings.h"

#include <optional>

namespace qv::clip {

inline constexpr std::uint8_t SubjectBit = 1;
inline constexpr std::uint8_t ClipBit = 2;

// Coordinates of the result are whole grid steps too. Nothing when rings meet elsewhere than in their nodes.
std::optional<PO_POLYGON> SweepRings(QvPoOp operation, const Rings& rings);

} // namespace qv::clip
