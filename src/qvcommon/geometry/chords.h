// The piece that an area cuts out of a line.
#pragma once

#include "qvcommon/geometry/boxtree.h"
#include "qvcommon/geometry/inpoly.h"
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

namespace qv {

// Answers GMIntersAreaVect for many lines through one area.
class ChordFinder
{
public:
    explicit ChordFinder(std::span<const CQvPoint3> area);

    GMChord Find(const CQvPoint2& p1, const CQvPoint2& p2) const;

private:
    struct Edge
    {
        CQvPoint2 from;
        CQvPoint2 to;
    };
    // A cut is known by its place along the line: by coordinates, rounding would exchange two of them on a line that
    // runs along an axis.
    struct Cut
    {
        double along;
        CQvPoint2 point;
    };

    static std::vector<Edge> EdgesOf(std::span<const CQvPoint3> area);
    static std::vector<CQvRect> BoxesOf(const std::vector<Edge>& edges);
    std::vector<Cut> CutsOf(const CQvPoint2& p1, const CQvPoint2& p2) const;

    std::vector<Edge> edges_;
    BoxTree tree_;
    AreaLocator locator_;
};

} // namespace qv
