// The Boolean operations without the clean-up that maps need.
#pragma once

#include "qvcommon/clip/polygonclip.h"

namespace qv::clip {

// Coordinates are rounded to a grid of 2^-25 m, crossings too; nothing else changes.
PO_POLYGON ClipExactly(QvPoOp operation, const PO_POLYGON& subject, const PO_POLYGON& clip);

} // namespace qv::clip
