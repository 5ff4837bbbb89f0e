// The middle part of a parallel line: its corners are joined, the line is cut wherever it meets itself, and only the
// cuts that keep their distance from the given line are put together again.
#pragma once

#include "qvcommon/geometry/offsetline.h"

namespace qv {

std::vector<OffsetPiece> PiecesOfParallel(const OffsetLine& line, double distance);

} // namespace qv
