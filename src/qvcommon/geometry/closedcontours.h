// Brings areas into the form that the rest of the program expects: closed contours that do not touch themselves, each
// outer one marked OuterContour and followed by its holes.
#pragma once

#include "qvcommon/base/qvpoint.h"

#include <span>

// Cuts a sequence of vertices into contours wherever it returns to an earlier point, drops what encloses nothing, and
// finds out which contours are holes. Points are the same when x, y and z are.
QvPoints3 GMArea2ClosedContours(std::span<const CQvPoint3> points);

namespace qv {

// Whether a way that is back at its first point goes on from there, or begins anew with the next point.
enum class WayThroughStart
{
    BeginsAnew,
    GoesOn
};

// Cuts a way along points into closed rings wherever it returns to an earlier point, and closes what is left. Repeated
// points and spikes are dropped. The marks of the vertices stay with the edges that they begin.
std::vector<QvPoints3> CutIntoRings(std::span<const CQvPoint3> way,
                                    WayThroughStart throughStart = WayThroughStart::BeginsAnew);

} // namespace qv
