// Where two lines or segments meet. The numbers of the results are part of the interface.
#pragma once

#include "qvcommon/base/qvpoint.h"

#include <cstddef>
#include <optional>
#include <span>

enum class GMMeeting
{
    EndPoint = 2, // the two share an end point
    OneLine = 3,  // both lie on one line; segments overlap
    Overlap = 4,  // segments on one line that overlap and share an end point
    Crossing = 5, // one common point; one segment may end inside the other
    None = 6,
};

enum class GMLineMode
{
    Lines = 0,
    Segments = 1
};

struct GMIntersection
{
    GMMeeting meeting = GMMeeting::None;
    CQvPoint2 point; // not set for None and OneLine
};

// The lines p1-p2 and p3-p4. Exact: ends meet only when they are the same point, but for rounding.
GMIntersection GMInters(const CQvPoint2& p1, const CQvPoint2& p2, const CQvPoint2& p3, const CQvPoint2& p4,
                        GMLineMode mode);

// The same with a tolerance: a crossing near an end of either segment is EndPoint and gives that end. Never Overlap.
// Segments that nearly have one direction count as parallel.
GMIntersection GMInters(const CQvPoint2& p1, const CQvPoint2& p2, const CQvPoint2& p3, const CQvPoint2& p4,
                        GMLineMode mode, double tolerance);

// EndPoint, Crossing or None, decided by the first two segments that meet.
GMMeeting GMIntersLines(std::span<const CQvPoint3> line1, std::span<const CQvPoint3> line2, double tolerance);

// True when p1 or p2 lies on the line; crossings between them are not looked for. The segment that ends at vertex
// `skipSegment` is left out.
bool GMIntersVect(const CQvPoint2& p1, const CQvPoint2& p2, std::span<const CQvPoint3> line,
                  std::ptrdiff_t skipSegment = -1);

namespace qv {

// Where the line through p1 and p2 meets the segment from-to, which may end a millimetre short of it. Nothing for a
// segment along the line.
std::optional<CQvPoint2> CutByLine(const CQvPoint2& from, const CQvPoint2& to, const CQvPoint2& p1,
                                   const CQvPoint2& p2);

} // namespace qv
