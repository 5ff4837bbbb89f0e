/*
 * Tests points of a parallel line against the line it was made from. The constructor turns the
 * corners into segments and tips, each with a tree of boxes, and a closed line also gets a locator
 * for its area. The three tests only read these and can be called in any order; whether there is
 * an area tells them if the line is closed.
 */
#include "qvcommon/geometry/clearance.h"

#include "qvcommon/geometry/crossing.h"
#include "qvcommon/geometry/lines.h"
#include "qvcommon/geometry/pointprobe.h"

namespace qv {

namespace {

template <typename Shape>
std::vector<CQvRect> BoxesOf(const std::vector<Shape>& shapes, double reach)
{
    std::vector<CQvRect> boxes;
    // Boxes grow by the reach, so that a segment within that distance of a point is found with the
    // small box around the point.
    for (const Shape& shape : shapes)
        boxes.push_back(BoxOf(shape).Enlarged(std::abs(reach)));
    return boxes;
}

bool IsInside(const std::array<CQvPoint2, 4>& tip, const CQvPoint2& point)
{
    PointProbe probe(point, SameCorner);
    for (std::size_t i = 0; i < tip.size(); ++i)
        if (!probe.Pass(tip[i], tip[(i + 1) % tip.size()]))
            return false;
    return probe.Position() == GMPosition::Inside;
}

} // namespace

Clearance::Clearance(const OffsetLine& line, const Corners& corners, double distance)
    : distance_(distance), segments_(SegmentsOf(line, corners)), nearSegments_(BoxesOf(segments_, distance)),
      tips_(corners.tips), nearTips_(BoxesOf(tips_, 0))
{
    if (!line.isClosed)
        return;
    QvPoints3 area;
    for (const OffsetVertex& vertex : line.vertices)
        area.emplace_back(vertex.at);
    area_.emplace(area, SameCorner);
}

// The sides between marked edges hold no parallel off.
std::vector<Clearance::Segment> Clearance::SegmentsOf(const OffsetLine& line, const Corners& corners)
{
    std::vector<Segment> segments;
    // A closed line has one more segment, from the last corner back to the first.
    for (std::size_t i = 0; i + (line.isClosed ? 0 : 1) < corners.list.size(); ++i) {
        const Segment segment{corners.list[i].vertex.at, corners.list[(i + 1) % corners.list.size()].vertex.at};
        if (corners.list[i].run != Corner::Run::Side && segment[0] != segment[1])
            segments.push_back(segment);
    }
    return segments;
}

bool Clearance::IsFarEnough(const CQvPoint2& point) const
{
    bool isFar = true;
    const CQvRect box = BoxOf(std::array{point});
    // The tree visits all candidates; with isFar tested first, those after a failure cost no
    // further measuring.
    nearSegments_.VisitTouching(box, [&](std::size_t i) { isFar = isFar && !IsTooNear(segments_[i], point); });
    nearTips_.VisitTouching(box, [&](std::size_t i) { isFar = isFar && !IsInside(tips_[i], point); });
    return isFar;
}

// An open line has a parallel on one side only; what lies on the other side does not matter.
bool Clearance::IsTooNear(const Segment& segment, const CQvPoint2& point) const
{
    const double side = Cross(Difference(segment[0], segment[1]), Difference(segment[0], point));
    // The tolerance lets a point pass that lies at just the distance but for rounding.
    return (area_ || side * distance_ >= 0) &&
           GMVectLen(point, GMPointProjectionOnSegment(segment[0], segment[1], point, false).point) <
               std::abs(distance_) - SameCorner;
}

bool Clearance::IsOnWantedSide(const CQvPoint2& point) const
{
    // A point on the edge itself is on neither side and fails for both signs of the distance.
    return !area_ || area_->Locate(point) == (distance_ < 0 ? GMPosition::Inside : GMPosition::Outside);
}

bool Clearance::IsBehind(const CQvPoint2& point, const CQvPoint2& from, const CQvPoint2& to) const
{
    const CQvPoint2 foot = GMPointProjectionOnSegment(from, to, point, false).point;
    bool isBehind = false;
    nearSegments_.VisitTouching(BoxOf(std::array{foot, point}), [&](std::size_t i) {
        const auto crossing = CrossingOf(foot, point, segments_[i][0], segments_[i][1]);
        // Counts segments that cut the way from the foot to the point: with the point 5 away and
        // another bank at 3, share1 is 0.6. A cut at the foot is the point's own segment or its
        // neighbour and does not count.
        isBehind = isBehind || (crossing && crossing->share1 > SameCorner && crossing->share1 <= 1 &&
                                crossing->share2 >= 0 && crossing->share2 <= 1);
    });
    return isBehind;
}

} // namespace qv
