// The piece that an area cuts out of a line.
#pragma once

#include "qvcommon/geometry/intersection.h"

struct GMChord
{
    GMMeeting meeting = GMMeeting::None; // Crossing for a chord, EndPoint for a single common point
    CQvPoint2 out1;
    CQvPoint2 out2;
};

// The chord of the line through p1 and p2 on which p1 or p2 lies, else the last one. Edges that begin at a Gap do not
// cut.
GMChord GMIntersAreaVect(std::span<const CQvPoint3> area, const CQvPoint2& p1, const CQvPoint2& p2);
