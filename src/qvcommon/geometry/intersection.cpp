/*
 * Finds where lines and segments meet, allowing for rounding. GMInters settles the special cases
 * first, namely segments without length, parallel ones and shared ends, because the division that
 * gives the crossing needs two clearly different directions. GMIntersLines and GMIntersVect walk
 * along polylines, the former with the tolerant overload of GMInters. CutByLine rejects segments
 * to one side of the line before it asks GMInters for the crossing.
 */
#include "qvcommon/geometry/intersection.h"

#include "qvcommon/geometry/lines.h"
#include "qvcommon/geometry/tolerances.h"
#include "qvcommon/geometry/vectors.h"

#include <array>

namespace {

struct Segment
{
    CQvPoint2 from;
    CQvPoint2 to;

    CQvPoint2 Direction() const { return qv::Difference(from, to); }
    bool IsPoint() const { return from == to; }
    bool EndsAt(const CQvPoint2& point) const { return from == point || to == point; }
};

// A segment without length against a proper one.
GMIntersection PointOnSegment(const CQvPoint2& point, const Segment& segment)
{
    if (segment.EndsAt(point))
        return {GMMeeting::EndPoint, point};
    // The point itself is given back, not its foot on the segment, from which it may be up to
    // SamePlace away.
    if (GMCheckPntInLineSect(segment.from, segment.to, point, qv::SamePlace))
        return {GMMeeting::Crossing, point};
    return {};
}

// Both segments lie on one line. Their order is judged along the axis they run along most, since the other
// coordinate may hold nothing but rounding.
GMIntersection MeetingOnOneLine(const Segment& first, const Segment& second)
{
    const CQvPoint2 direction = first.Direction();
    const auto axis = std::abs(direction.x) >= std::abs(direction.y) ? &CQvPoint2::x : &CQvPoint2::y;
    const auto [low1, high1] = std::minmax(first.from.*axis, first.to.*axis);
    const auto [low2, high2] = std::minmax(second.from.*axis, second.to.*axis);
    if (high1 < low2 || high2 < low1)
        return {};

    struct SharedEnd
    {
        const CQvPoint2 &end1, &end2, &other1, &other2;
    };
    const std::array<SharedEnd, 4> pairs{{{first.from, second.from, first.to, second.to},
                                          {first.from, second.to, first.to, second.from},
                                          {first.to, second.from, first.from, second.to},
                                          {first.to, second.to, first.from, second.from}}};
    GMIntersection result{GMMeeting::OneLine, {}};
    for (const SharedEnd& pair : pairs) {
        if (pair.end1 != pair.end2)
            continue;
        // Other ends on opposite sides of the shared one mean that the segments merely touch: 0-5
        // and 5-9 give EndPoint at 5. On the same side they cover each other in part: 2-5 and 0-5
        // give Overlap at 5. For equal segments the first shared end found is kept.
        const bool apart = (pair.other1.*axis < pair.end1.*axis) != (pair.other2.*axis < pair.end1.*axis);
        if (apart)
            return {GMMeeting::EndPoint, pair.end1};
        if (result.meeting == GMMeeting::OneLine)
            result = {GMMeeting::Overlap, pair.end1};
    }
    return result;
}

// Puts a share that only rounding keeps from an end of the segment onto that end.
double Snapped(double share, double noise)
{
    if (std::abs(share) <= noise)
        return 0;
    return std::abs(share - 1) <= noise ? 1 : share;
}

bool IsAtEnd(double share)
{
    return std::abs(share) <= qv::EndShare || std::abs(share - 1) <= qv::EndShare;
}

bool IsWithin(double share)
{
    return share >= 0 && share <= 1;
}

} // namespace

// A segment without length is tested against the other as a segment, whatever the mode. Parallel
// lines that lie apart give None in both modes.
GMIntersection GMInters(const CQvPoint2& p1, const CQvPoint2& p2, const CQvPoint2& p3, const CQvPoint2& p4,
                        GMLineMode mode)
{
    const Segment first{p1, p2};
    const Segment second{p3, p4};
    if (first.IsPoint() && second.IsPoint())
        return p1 == p3 ? GMIntersection{GMMeeting::EndPoint, p1} : GMIntersection{};
    if (first.IsPoint())
        return PointOnSegment(p1, second);
    if (second.IsPoint())
        return PointOnSegment(p3, first);

    const CQvPoint2 u = first.Direction();
    const CQvPoint2 v = second.Direction();
    const CQvPoint2 offset = qv::Difference(p1, p3);
    const double noise = qv::CoordinateNoise(p1);
    const double spanU = qv::Span(u);
    const double spanV = qv::Span(v);
    const double spanOffset = qv::Span(offset);
    const double turn = qv::Cross(u, v);
    // The cross product grows with the lengths, and so does its error; the limit therefore rises
    // with both spans. The second test, against the offset to p3, separates parallel lines from
    // those that coincide.
    if (std::abs(turn) < qv::OnLineProduct + noise * (spanU + spanV)) {
        if (std::abs(qv::Cross(u, offset)) >= qv::OnLineProduct + noise * (spanU + spanOffset))
            return {};
        return mode == GMLineMode::Lines ? GMIntersection{GMMeeting::OneLine, {}} : MeetingOnOneLine(first, second);
    }
    // Computed vertices are not on any grid: near one, the shares below may miss an end that both segments have.
    for (const CQvPoint2& end : {p1, p2})
        if (second.EndsAt(end))
            return {GMMeeting::EndPoint, end};
    // The flatter the angle, the smaller `turn` and the larger the error of a share.
    // CrossingShift, divided by the span, caps how far snapping may move the crossing along the
    // segment; RoundingShare is the least slack in any case.
    const auto slack = [&](double span, double otherSpan) {
        const double rounding = noise * (otherSpan + spanOffset) / std::abs(turn);
        return std::max(qv::RoundingShare, std::min(rounding, qv::CrossingShift / span));
    };
    // Solves p1 + along1 * u = p3 + along2 * v. For (0,0)-(10,0) and (4,-3)-(4,3) `turn` is 60,
    // along1 is 24 / 60 = 0.4 and along2 is 30 / 60 = 0.5, which gives the point (4,0).
    const double along1 = Snapped(qv::Cross(offset, v) / turn, slack(spanU, spanV));
    const double along2 = Snapped(qv::Cross(offset, u) / turn, slack(spanV, spanU));
    const CQvPoint2 point{p1.x + along1 * u.x, p1.y + along1 * u.y};
    // An end that meets the inside of the other segment is no shared end and goes on to Crossing.
    if (IsAtEnd(along1) && IsAtEnd(along2))
        return {GMMeeting::EndPoint, point};
    if (mode == GMLineMode::Segments && !(IsWithin(along1) && IsWithin(along2)))
        return {};
    return {GMMeeting::Crossing, point};
}

GMMeeting GMIntersLines(std::span<const CQvPoint3> line1, std::span<const CQvPoint3> line2, double tolerance)
{
    for (std::size_t i = 1; i < line1.size(); ++i)
        for (std::size_t j = 1; j < line2.size(); ++j) {
            const GMMeeting meeting =
                GMInters(line1[i - 1], line1[i], line2[j - 1], line2[j], GMLineMode::Segments, tolerance).meeting;
            // Segments on one line count as Crossing here.
            if (meeting != GMMeeting::None)
                return meeting == GMMeeting::EndPoint ? meeting : GMMeeting::Crossing;
        }
    return GMMeeting::None;
}

bool GMIntersVect(const CQvPoint2& p1, const CQvPoint2& p2, std::span<const CQvPoint3> line, std::ptrdiff_t skipSegment)
{
    CQvRect box;
    box.Include(p1);
    box.Include(p2);
    for (std::size_t i = 1; i < line.size(); ++i) {
        if (static_cast<std::ptrdiff_t>(i) == skipSegment)
            continue;
        CQvRect segmentBox;
        segmentBox.Include(line[i - 1]);
        segmentBox.Include(line[i]);
        if (segmentBox.Overlaps(box) && (GMCheckPntInLineSect(line[i - 1], line[i], p1, qv::SamePlace) ||
                                         GMCheckPntInLineSect(line[i - 1], line[i], p2, qv::SamePlace)))
            return true;
    }
    return false;
}

std::optional<CQvPoint2> qv::CutByLine(const CQvPoint2& from, const CQvPoint2& to, const CQvPoint2& p1,
                                       const CQvPoint2& p2)
{
    const CQvPoint2 direction = Difference(p1, p2);
    const double side1 = Cross(direction, Difference(p1, from));
    const double side2 = Cross(direction, Difference(p1, to));
    // The products are distances from the line multiplied by its length, so the reach is scaled by
    // the span as well. An end just short of the line passes this test; the crossing, found beyond
    // that end in Lines mode, must then lie within SamePlace of the segment.
    const double reach = (SamePlace + CoordinateNoise(p1)) * Span(direction);
    if ((side1 > reach && side2 > reach) || (side1 < -reach && side2 < -reach))
        return {};
    const GMIntersection cut = GMInters(from, to, p1, p2, GMLineMode::Lines);
    const bool isPoint = cut.meeting == GMMeeting::Crossing || cut.meeting == GMMeeting::EndPoint;
    return isPoint && GMCheckPntInLineSect(from, to, cut.point, SamePlace) ? std::optional(cut.point) : std::nullopt;
}
