// The lengths of the edges of an area, written beside them.
#pragma once

#include "core/presentation/displaylist.h"
#include "qvcommon/ucs/qvucs.h"

#include <span>

namespace qv {

// As measured on the ground, like the lengths in lists and records. An arc has one length, at its middle.
std::vector<TextItem> EdgeLengthTexts(std::span<const CQvPoint3> area, double height, const CQvUcs& ucs);

} // namespace qv
