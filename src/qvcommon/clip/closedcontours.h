// Brings areas into the form that the rest of the program expects: closed contours that do not touch themselves, each
// outer one marked OuterContour and followed by its holes.
#pragma once

#include "qvcommon/base/qvpoint.h"

#include <span>

// Cuts a sequence of vertices into contours wherever it returns to an earlier point, drops what encloses nothing, and
// finds out which contours are holes. Points are the same when x, y and z are.
QvPoints3 GMArea2ClosedContours(std::span<const CQvPoint3> points);

namespace qv {

// Cuts a way along points into closed rings wherever it returns to an earlier point, and closes what is left. Repeated
// points and spikes are dropped. The marks of the vertices stay with the edges that they begin.
std::vector<QvPoints3> CutIntoRings(std::span<const CQvPoint3> way);

} // namespace qv
