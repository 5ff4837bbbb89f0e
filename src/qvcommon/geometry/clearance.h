// Tells whether a place on a parallel line keeps its distance from the given one.
#pragma once

#include "qvcommon/geometry/boxtree.h"
#include "qvcommon/geometry/inpoly.h"
#include "qvcommon/geometry/offsetline.h"

#include <array>
#include <optional>

namespace qv {

class Clearance
{
public:
    Clearance(const OffsetLine& line, const Corners& corners, double distance);

    bool IsFarEnough(const CQvPoint2& point) const;

    // Of a closed line; an open one has no sides.
    bool IsOnWantedSide(const CQvPoint2& point) const;

    // In a bay narrower than the distance, the parallel of one bank comes out behind the other. `from` and `to` are the
    // segment to which the point belongs.
    bool IsBehind(const CQvPoint2& point, const CQvPoint2& from, const CQvPoint2& to) const;

private:
    using Segment = std::array<CQvPoint2, 2>;
    using Tip = std::array<CQvPoint2, 4>;

    static std::vector<Segment> SegmentsOf(const OffsetLine& line, const Corners& corners);
    bool IsTooNear(const Segment& segment, const CQvPoint2& point) const;

    double distance_;
    std::vector<Segment> segments_;
    BoxTree nearSegments_;
    std::vector<Tip> tips_;
    BoxTree nearTips_;
    std::optional<AreaLocator> area_;
};

} // namespace qv
