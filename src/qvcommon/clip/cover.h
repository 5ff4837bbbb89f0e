// Tells what lies on both sides of the stretches of rings.
#pragma once

#include "qvcommon/clip/arrangement.h"
#include "qvcommon/clip/edgetree.h"

#include <optional>

namespace qv::clip {

// The cover to the right of every stretch. Nothing when the rings do not fit together.
std::optional<Scratch<Cover>> CoversToTheRight(const Arrangement& arrangement, const Rings& rings, const EdgeTree& tree,
                                               Counting counting);

} // namespace qv::clip
