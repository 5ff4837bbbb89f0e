/*
 * Finds the point and direction at which a label starts out, from the geometry of one object. Find
 * chooses by placement: either a point along or within the line, or one of the numbered segments.
 * The line, its direction and the segments are computed at the first request and kept, so the
 * object must not change while the anchors are in use. The database and the object are held by
 * reference and must outlive them.
 */
#include "core/presentation/labelanchors.h"

#include "core/database/geometry.h"
#include "core/presentation/maptexts.h"
#include "qvcommon/geometry/arcs.h"
#include "qvcommon/geometry/labelpoints.h"
#include "qvcommon/geometry/measures.h"
#include "qvcommon/geometry/vectors.h"

#include <algorithm>

namespace qv {

namespace {

bool IsVisible(const CQvPoint3& start)
{
    return !start.flags.Has(VertexFlag::Gap);
}

// Without a place the anchor keeps its unset position, which callers test.
LabelAnchor AnchorOf(const std::optional<GMLabelPoint>& place)
{
    return place ? LabelAnchor{place->point, place->azimuth} : LabelAnchor();
}

// `points` are the vertices at both ends and what an arc between them was split into.
LabelSegment MakeSegment(std::span<const CQvPoint3> points, int index)
{
    const CQvPoint2& from = points.front();
    const CQvPoint2& to = points.back();
    LabelSegment segment{index, Middle(from, to), GMVectAngle(from, to), GMVectLen(from, to)};
    if (points.size() == 2)
        return segment;
    // One or two points lie in the middle.
    const std::size_t left = (points.size() - 1) / 2;
    const std::size_t right = points.size() / 2;
    segment.middle = Middle(points[left], points[right]);
    segment.angle =
        left == right ? GMVectAngle(points[left - 1], points[right + 1]) : GMVectAngle(points[left], points[right]);
    // Taken along the circle through a point of the arc, not as the sum of the short chords.
    segment.length = GMArcLen(from, points[left], to);
    return segment;
}

} // namespace

const QvPoints3& LabelAnchors::Line() const
{
    if (!line_)
        line_ = GetObjectPolyline(database_, object_, EdgeMode::Axis);
    return *line_;
}

int LabelAnchors::Direction() const
{
    // Anything but an area has the direction 0, which matches neither way round.
    if (!direction_)
        direction_ = object_.Kind() == ObjectKind::Area ? GMPolyDirection(Line()) : 0;
    return *direction_;
}

const std::vector<LabelSegment>& LabelAnchors::Segments() const
{
    if (segments_)
        return *segments_;
    // Set before the loop, so that an object without segments is not computed again.
    segments_.emplace();
    const QvPoints3 points = GetObjectPolyline(database_, object_);
    const CQvUcs& ucs = database_.GetJob().ucs;
    std::size_t start = 0;
    int index = 0;
    for (std::size_t end = 1; end < points.size(); ++end) {
        // Points within an arc do not end a segment; `start` waits for the next real vertex.
        if (points[end].flags.Has(VertexFlag::OnArc))
            continue;
        if (IsVisible(points[start]) && !points[end].flags.HasAny(ContourStart)) {
            LabelSegment segment = MakeSegment(std::span(points).subspan(start, end - start + 1), index);
            segment.length = ucs.GroundLength(segment.middle, segment.length);
            segments_->push_back(segment);
        }
        start = end;
        // Gaps and jumps between contours are counted although they give no segment. If the second
        // of three edges is a gap, the segments have the numbers 0 and 2.
        ++index;
    }
    return *segments_;
}

const LabelSegment* LabelAnchors::FindSegment(int index) const
{
    // The number is not the position in the vector, because gaps leave holes. The pointer stays
    // good as long as these anchors exist.
    const auto found = std::ranges::find(Segments(), index, &LabelSegment::index);
    return found == Segments().end() ? nullptr : &*found;
}

LabelAnchor LabelAnchors::Find(LabelPlacement placement, int segment) const
{
    using enum LabelPlacement;
    if (placement == EverySegment) {
        const LabelSegment* found = FindSegment(segment);
        return found ? LabelAnchor{found->middle, found->angle} : LabelAnchor();
    }
    // Relies on the order of the enumerators from LabelPoint to MiddleOfFirstSegment; others
    // outside that range have no anchor.
    if (placement < LabelPoint || placement > MiddleOfFirstSegment || Line().empty())
        return {};
    const QvPoints3& line = Line();
    const bool isArea = object_.Kind() == ObjectKind::Area;
    if (line.size() == 1)
        return placement == LabelPoint ? LabelAnchor{line.front(), East} : LabelAnchor();
    if (placement == LabelPoint)
        return isArea ? LabelAnchor{GMInsPntPoly(line).value_or(CQvPoint2()), East} : AnchorOf(GMInsPntLine(line));
    if (placement == SecondLabelPoint)
        return isArea ? LabelAnchor() : AnchorOf(GMInsPntLine2(line));

    // The last point begins no segment.
    const auto last = line.end() - 1;
    // The anchor is the end of the last visible segment. Of four points the search starts at the
    // third; if a gap begins there, the segment from the second to the third is taken. When all
    // are gaps, the last one serves.
    if (placement == LastSegment) {
        const auto found = std::find_if(std::make_reverse_iterator(last), line.rend(), IsVisible);
        const auto from = found == line.rend() ? last - 1 : found.base() - 1;
        return {from[1], GMVectAngle(from[0], from[1])};
    }
    // The same from the front, with the first segment as the fallback.
    auto from = std::find_if(line.begin(), last, IsVisible);
    from = from == last ? line.begin() : from;
    return {placement == FirstSegment ? CQvPoint2(from[0]) : Middle(from[0], from[1]), GMVectAngle(from[0], from[1])};
}

} // namespace qv
