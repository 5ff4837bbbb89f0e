// A line parallel to one edge of an outline, cut off or drawn out to the sides beside that edge.
#include "qvcommon/geometry/contours.h"
#include "qvcommon/geometry/distbuffer.h"
#include "qvcommon/geometry/inpoly.h"
#include "qvcommon/geometry/intersection.h"
#include "qvcommon/geometry/lines.h"
#include "qvcommon/geometry/measures.h"
#include "qvcommon/geometry/symbollines.h"
#include "qvcommon/geometry/vectors.h"

#include <algorithm>

namespace {

// The segment cut at every crossing with the boundary.
QvPoints3 CutByBoundary(const CQvPoint3& from, const CQvPoint3& to, qv::Vertices area)
{
    // Both ends belong to the list, so that after sorting by distance from the start neighbouring
    // entries bound the stretches between crossings.
    QvPoints3 cuts{from, to};
    qv::VisitEdges(area, [&](const CQvPoint2& start, const CQvPoint2& end) {
        const GMIntersection cut = GMInters(from, to, start, end, GMLineMode::Segments);
        if (!cut.point.IsNull())
            cuts.emplace_back(cut.point);
        return true;
    });
    std::sort(cuts.begin(), cuts.end(),
              [&from](const CQvPoint3& a, const CQvPoint3& b) { return GMVectLen(from, a) < GMVectLen(from, b); });
    return cuts;
}

// What lies in the area; a Gap stands before every stretch that was left out.
QvPoints3 ClippedTo(qv::Vertices area, qv::Vertices line)
{
    const qv::AreaLocator locator(area);
    QvPoints3 result;
    for (std::size_t i = 1; i < line.size(); ++i) {
        if (line[i - 1].flags.Has(VertexFlag::Gap))
            continue;
        const QvPoints3 cuts = CutByBoundary(line[i - 1], line[i], area);
        for (std::size_t k = 1; k < cuts.size(); ++k) {
            // No crossing lies between two neighbouring cuts, so the middle speaks for the whole
            // stretch; one on the boundary is kept. A crossing at a vertex can be found on two
            // edges, and the length test drops the empty stretch between the copies.
            if (GMVectLen(cuts[k - 1], cuts[k]) < qv::SamePoint ||
                locator.Locate(qv::Middle(cuts[k - 1], cuts[k])) == GMPosition::Outside)
                continue;
            // With cuts at 0, 4, 6 and 10 and the middle stretch outside, the result is 0, 4 with
            // a Gap, 6 and 10.
            const bool goesOn = !result.empty() && result.back().EqualsXY(cuts[k - 1], qv::SamePoint);
            if (!goesOn) {
                if (!result.empty())
                    result.back().flags |= VertexFlag::Gap;
                result.emplace_back(CQvPoint2(cuts[k - 1]));
            } else if (k > 1) {
                result.pop_back(); // a cut that only touched the boundary
            }
            result.emplace_back(CQvPoint2(cuts[k]));
        }
    }
    return result;
}

// Draws the end of a line out to the side on which it should stop.
CQvPoint2 DrawnOut(const CQvPoint2& end, const CQvPoint2& before, const CQvPoint2& sideFrom, const CQvPoint2& sideTo)
{
    // Without a cut on the side the end stays where it is.
    return qv::CutByLine(sideFrom, sideTo, before, end).value_or(end);
}

} // namespace

QvPoints3 GMDistEdgeFitToSides(double distance, std::span<const CQvPoint3> outline, std::size_t first, std::size_t last)
{
    if (first >= last || last >= outline.size())
        return {};
    QvPoints3 edge;
    // Copies the position alone: marks of the outline would otherwise split or close the line in
    // GMDistBuffer.
    for (const CQvPoint3& point : outline.subspan(first, last - first + 1))
        edge.emplace_back(CQvPoint2(point));
    const double inside = std::abs(distance);
    const int direction = GMPolyDirection(outline);
    // An edge that ends where it began goes all the way round and leaves no sides to stop at.
    const bool hasSides = !edge.front().EqualsXY(edge.back(), qv::SamePlace);
    // The sign of the given distance does not matter. A positive direction has the area on the
    // left, and GMDistBuffer counts the left as negative.
    QvPoints3 line = ClippedTo(outline, GMDistBuffer(edge, direction > 0 ? -inside : inside, GMBufferForm::Line));
    if (line.size() < 2 || !hasSides)
        return line;
    const bool isRing = CQvPoint2(outline.front()) == CQvPoint2(outline.back());
    // The repeated vertex must not count, or the step round the end would find the same place
    // again. In a ring of 5 vertices count is 4: before vertex 0 comes 3, and after vertex 4 comes
    // 1.
    const std::size_t count = isRing ? outline.size() - 1 : outline.size();
    const auto drawOut = [&](CQvPoint3& end, const CQvPoint3& before, const CQvPoint3& from, const CQvPoint3& to) {
        // An end on the boundary has been cut there already; one still inside stopped short of its
        // side.
        if (GMInPoly(outline, end) == GMPosition::Inside) {
            const CQvPoint2 point = DrawnOut(end, before, from, to);
            end.x = point.x;
            end.y = point.y;
        }
    };
    drawOut(line.front(), line[1], outline[first], outline[(first + count - 1) % count]);
    // The front was moved along its own segment, so even a line of two points still has its old
    // direction here.
    drawOut(line.back(), line[line.size() - 2], outline[last], outline[(last + 1) % count]);
    return line;
}
