// Finds the boundary of what a polygon operation leaves.
#pragma once

#include "qvcommon/clip/contours.h"
#include "qvcommon/clip/edgetree.h"
#include "qvcommon/clip/operations.h"

#include <optional>

namespace qv::clip {

inline constexpr std::uint8_t SubjectBit = 1;
inline constexpr std::uint8_t ClipBit = 2;

// For rings that meet in nodes only, and the tree of their edges. Nothing when rings meet elsewhere.
std::optional<Contours> BoundaryOf(QvPoOp operation, const Rings& rings, const EdgeTree& tree);

// The same for the places that the rings run around to the left, or to the right, more often than the other way.
std::optional<Contours> BoundaryOf(Turning wanted, const Rings& rings, const EdgeTree& tree);

// The contour that begins farthest east comes first.
void SortFromEast(Contours& contours);

} // namespace qv::clip
