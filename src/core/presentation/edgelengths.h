// The lengths of the edges of an area, written beside them.
#pragma once

#include "core/presentation/displaylist.h"

#include <span>

namespace qv {

// As measured on the map. An arc has one length, along the curve, at its middle.
std::vector<TextItem> EdgeLengthTexts(std::span<const CQvPoint3> area, double height);

} // namespace qv
