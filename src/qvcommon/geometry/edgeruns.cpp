/*
 * Reads outlines whose vertices carry marks for a first and a second edge. Neighbouring vertices
 * with one mark become a run of indices, both ends included, and the stretches between runs become
 * sides; the search for the nearest visible points builds on these runs. The width between the
 * edges is measured without runs, on segments whose two ends share a mark.
 */
#include "qvcommon/geometry/edgeruns.h"

#include "qvcommon/geometry/arclines.h"
#include "qvcommon/geometry/contours.h"
#include "qvcommon/geometry/intersection.h"
#include "qvcommon/geometry/measures.h"
#include "qvcommon/geometry/tolerances.h"
#include "qvcommon/geometry/vectors.h"

#include <algorithm>

namespace {

// Where two edges meet, a vertex may carry both marks. Alone, it is no edge of its own beside the real one.
void DropMeetingPoints(std::vector<CQvEdgeLine>& runs, qv::Vertices outline)
{
    const auto isMeetingPoint = [&](const CQvEdgeLine& run) {
        // With FirstEdge on 0 to 3 and again on 6, where SecondEdge ends, the run 6 to 6 is such a
        // point and goes, as 0 to 3 is real. If a kind has no real run, its single vertices stay,
        // so the kind does not vanish.
        return run.first == run.last && outline[run.first].flags.Has(AnyEdge);
    };
    for (const GMEdgeKind kind : {GMEdgeKind::First, GMEdgeKind::Second}) {
        const auto isReal = [&](const CQvEdgeLine& run) { return run.kind == kind && !isMeetingPoint(run); };
        if (std::any_of(runs.begin(), runs.end(), isReal))
            std::erase_if(runs, [&](const CQvEdgeLine& run) { return run.kind == kind && isMeetingPoint(run); });
    }
}

std::vector<CQvEdgeLine> MarkedRuns(qv::Vertices outline)
{
    struct OpenRun
    {
        GMEdgeKind kind;
        VertexFlag mark;
        std::optional<std::size_t> first;
    };
    OpenRun open[]{{GMEdgeKind::First, VertexFlag::FirstEdge, {}}, {GMEdgeKind::Second, VertexFlag::SecondEdge, {}}};
    std::vector<CQvEdgeLine> runs;
    // The two kinds are followed independently, so their runs may share a vertex. The extra step
    // past the last vertex closes runs that are still open there.
    for (std::size_t i = 0; i <= outline.size(); ++i)
        for (OpenRun& run : open) {
            if (i < outline.size() && outline[i].flags.Has(run.mark)) {
                run.first = run.first.value_or(i);
            } else if (run.first) {
                runs.push_back({run.kind, *run.first, i - 1});
                run.first.reset();
            }
        }
    DropMeetingPoints(runs, outline);
    return runs;
}

std::vector<std::size_t> ContourStarts(qv::Vertices outline)
{
    std::vector<std::size_t> starts;
    // An outline that does not begin with a contour mark yields no starts, even if a mark follows
    // later.
    if (!outline.empty() && qv::StartsContour(outline[0]))
        for (std::size_t i = 0; i < outline.size(); ++i)
            if (qv::StartsContour(outline[i]))
                starts.push_back(i);
    return starts;
}

// Collects the sides; one that reaches into the next contour is cut where that begins.
class SideList
{
public:
    SideList(std::vector<CQvEdgeLine>& runs, std::vector<std::size_t> starts)
        : runs_(runs), starts_(starts.size() > 1 ? std::move(starts) : std::vector<std::size_t>())
    {
    }

    void Add(std::size_t first, std::size_t last)
    {
        // Relies on ascending starts. A side from 3 to 12 with a contour beginning at 8 becomes 3
        // to 7 and 8 to 12.
        for (const std::size_t start : starts_) {
            if (start <= first || start > last)
                continue;
            Append(first, start - 1);
            first = start;
        }
        Append(first, last);
    }

    void AddClosing(std::size_t first, std::size_t lastVertex)
    {
        if (starts_.empty()) {
            // The last index is smaller than the first here: the side runs through the end of the
            // outline and back to vertex 0. Code that walks runs upwards must treat it apart.
            runs_.push_back({GMEdgeKind::Side, first, 0});
            return;
        }
        Add(first, lastVertex);
    }

private:
    void Append(std::size_t first, std::size_t last)
    {
        // A stretch of one vertex has no length and is no side.
        if (first != last)
            runs_.push_back({GMEdgeKind::Side, first, last});
    }

    std::vector<CQvEdgeLine>& runs_;
    std::vector<std::size_t> starts_;
};

// The cut of the line nearest to `point` on the segments whose ends both carry the mark.
std::optional<CQvPoint2> NearestCut(qv::Vertices outline, VertexFlag mark, const CQvPoint2& point,
                                    const CQvPoint2& ahead)
{
    std::optional<CQvPoint2> nearest;
    for (std::size_t i = 1; i < outline.size(); ++i) {
        if (!outline[i - 1].flags.Has(mark) || !outline[i].flags.Has(mark))
            continue;
        // The outline's segment bounds the cut, while the line through the two points goes on
        // beyond them both.
        const auto cut = qv::CutByLine(outline[i - 1], outline[i], point, ahead);
        if (cut && (!nearest || GMVectLen(point, *cut) < GMVectLen(point, *nearest)))
            nearest = cut;
    }
    return nearest;
}

bool IsSeen(qv::Vertices outline, const CQvPoint2& from, const CQvPoint2& vertex)
{
    for (std::size_t i = 1; i < outline.size(); ++i)
        if (GMInters(from, vertex, outline[i - 1], outline[i], GMLineMode::Segments).meeting == GMMeeting::Crossing)
            return false;
    return true;
}

std::optional<CQvPoint2> NearestSeen(qv::Vertices outline, const CQvEdgeLine& run, const CQvPoint2& point)
{
    // Needs first <= last, which holds for marked runs but not for a side that closes the outline.
    QvPoints3 vertices(outline.begin() + static_cast<std::ptrdiff_t>(run.first),
                       outline.begin() + static_cast<std::ptrdiff_t>(run.last) + 1);
    std::stable_sort(vertices.begin(), vertices.end(), [&point](const CQvPoint3& a, const CQvPoint3& b) {
        return GMVectLen(point, a) < GMVectLen(point, b);
    });
    for (const CQvPoint3& vertex : vertices)
        if (IsSeen(outline, point, vertex))
            return vertex;
    return {};
}

} // namespace

std::vector<CQvEdgeLine> GMPartition2Edges(std::span<const CQvPoint3> outline)
{
    std::vector<CQvEdgeLine> runs = MarkedRuns(outline);
    const std::vector<std::size_t> starts = ContourStarts(outline);
    const auto has = [&runs](GMEdgeKind kind) {
        return std::any_of(runs.begin(), runs.end(), [kind](const CQvEdgeLine& run) { return run.kind == kind; });
    };
    // Without contour marks, sides make sense only between two different edges; otherwise the
    // marked runs are returned alone.
    if (runs.empty() || (starts.empty() && !(has(GMEdgeKind::First) && has(GMEdgeKind::Second))))
        return runs;

    // SideList appends to runs while the loop reads, and growth would invalidate its iterators, so
    // the loop goes over a copy.
    const std::vector<CQvEdgeLine> marked = runs;
    SideList sides(runs, starts);
    std::size_t end = 0;
    // In a closed outline of 10 vertices with edges 0 to 3 and 5 to 8, the sides are 3 to 5 and,
    // after the loop, 8 to 9. They follow the marked runs in the result.
    for (const CQvEdgeLine& run : marked) {
        if (run.first > end)
            sides.Add(end, run.first);
        end = run.last;
    }
    const std::size_t lastVertex = outline.size() - 1;
    // With several contours the last vertex closes the last of them, not the first.
    const CQvPoint3& closing = outline[starts.size() > 1 ? starts.back() : 0];
    const bool isClosed = outline[lastVertex].EqualsXY(closing, 0) && outline[lastVertex].z == closing.z;
    if (!isClosed)
        sides.AddClosing(end, lastVertex);
    else if (end < lastVertex)
        sides.Add(end, lastVertex);
    return runs;
}

std::optional<CQvPoint3> GMFindPointEdge(std::span<const CQvPoint3> outline, const CQvPoint2& point, std::size_t edge,
                                         std::size_t from, std::size_t to)
{
    constexpr double onTheLine = 1e-10;
    if (to < from || to >= outline.size() || edge + 1 >= outline.size())
        return {};
    const int inner = GMPolyDirection(outline);
    const CQvPoint2 direction = qv::Difference(outline[edge], outline[edge + 1]);
    std::optional<CQvPoint3> nearest;
    for (const CQvPoint3& vertex : outline.subspan(from, to - from + 1)) {
        const CQvPoint2 arm = qv::Difference(outline[edge + 1], vertex);
        const double left = -qv::Cross(direction, arm);
        // Rounding in the cross product grows with the size of the coordinates and of both
        // vectors, so the tolerance grows with them.
        const double limit = onTheLine + qv::CoordinateNoise(vertex) * (qv::Span(direction) + qv::Span(arm));
        // Vertices on the line of the edge count as inner. If the outline has no direction, they
        // are the only ones that pass.
        const bool isInner = std::abs(left) <= limit || (left > 0 ? inner > 0 : inner < 0);
        if (isInner && (!nearest || GMVectLen(point, vertex) < GMVectLen(point, *nearest)))
            nearest = vertex;
    }
    return nearest;
}

std::optional<GMEdgePoints> GMNearestPointsEdge(std::span<const CQvPoint3> outline, const CQvPoint2& point)
{
    GMEdgePoints found;
    int edges = 0;
    for (const CQvEdgeLine& run : GMPartition2Edges(outline)) {
        if (run.kind == GMEdgeKind::Side)
            continue;
        const auto vertex = NearestSeen(outline, run, point);
        // One edge without a visible vertex ends the search with no result at all.
        if (!vertex)
            return {};
        (run.kind == GMEdgeKind::First ? found.onEdge1 : found.onEdge2) = *vertex;
        ++edges;
    }
    return edges >= 2 ? std::optional(found) : std::nullopt;
}

GMWidth GMDistanceBeetwenEdge(std::span<const CQvPoint3> outline, const CQvPoint2& point, double azimuth,
                              bool arcsAreLines, bool symmetric)
{
    constexpr double probeLength = 10;
    constexpr double equalWidths = 0.01;
    // Arcs are resolved first, because NearestCut looks at straight segments; the edge marks are
    // read from the new points.
    const QvPoints3 line = GMArcPoly2Poly(outline, arcsAreLines ? 0 : qv::UsualArcStep);
    const CQvPoint2 ahead = GMPolar(point, azimuth, probeLength);
    const auto cut1 = NearestCut(line, VertexFlag::FirstEdge, point, ahead);
    const auto cut2 = NearestCut(line, VertexFlag::SecondEdge, point, ahead);
    GMWidth result{{cut1.value_or(CQvPoint2()), cut2.value_or(CQvPoint2())}, 0};
    const double to1 = cut1 ? GMVectLen(point, *cut1) : qv::NotSet;
    const double to2 = cut2 ? GMVectLen(point, *cut2) : qv::NotSet;
    // Within the tolerance both cuts stay as found: 3 and 3.004 give 6.004. If not symmetric and
    // one cut is missing, the width stays 0.
    if (cut1 && cut2 && (!symmetric || std::abs(to1 - to2) < equalWidths)) {
        result.width = to1 + to2;
    } else if (symmetric && to2 < to1) {
        result.onEdge1 = GMPolar(point, GMVectAngle(point, *cut2) + qv::Pi, to2);
        result.width = 2 * to2;
    } else if (symmetric && cut1) {
        // The shorter distance counts twice, and the other edge's point becomes its mirror image:
        // distances 3 and 5 give a width of 6, with the second point 3 away on the opposite side.
        result.onEdge2 = GMPolar(point, GMVectAngle(point, *cut1) + qv::Pi, to1);
        result.width = 2 * to1;
    }
    return result;
}
