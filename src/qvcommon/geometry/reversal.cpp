/*
 * Reorders vertex lists and then repairs the marks, which sit on the vertex that begins an arc, a
 * gap or a contour and would otherwise be left at its end. Both public functions reorder first and
 * then call MoveMarks. Its passes go forwards and set marks at or before the vertex they have
 * reached, so a moved mark is not met a second time.
 */
#include "qvcommon/geometry/reversal.h"

#include "qvcommon/geometry/lines.h"

#include <algorithm>

namespace {

constexpr VertexFlags onArc = VertexFlag::OnArc;
constexpr VertexFlags arcStart = VertexFlag::ArcStart;
constexpr VertexFlags gap = VertexFlag::Gap;

// The last vertex at or before `i` that no arc put there.
std::size_t BeforeArcPoints(const QvPoints3& points, std::size_t i)
{
    while (i > 0 && points[i].flags.Has(onArc))
        --i;
    return i;
}

// An arc now begins where it ended before: two vertices back, or beyond the points that it was turned into.
void MoveArcStarts(QvPoints3& points)
{
    for (std::size_t i = 1; i < points.size(); ++i) {
        // Take five vertices with arcs marked at 0 and 2. Reversed, the marks are found at 4 and
        // 2: the one at 2 goes to 0 first, which frees vertex 2 for the one from 4.
        if (!points[i].flags.Has(arcStart))
            continue;
        points[i].flags.Set(arcStart, false);
        const bool hasArcPoints = points[i - 1].flags.Has(onArc);
        points[hasArcPoints ? BeforeArcPoints(points, i - 1) : i - std::min<std::size_t>(i, 2)].flags.Set(arcStart);
    }
}

// Where the edge, or the arc, that ended in vertex `i` before the reversal begins now.
std::size_t StartOfEdge(const QvPoints3& points, std::size_t i)
{
    if (i == 1 || !points[i - 2].flags.HasAny(arcStart | onArc) || points[i - 1].flags.Has(arcStart))
        return i - 1;
    return BeforeArcPoints(points, i - 2);
}

void MoveGaps(QvPoints3& points)
{
    // No edge began in this vertex before the reversal, so a mark here has nowhere to go.
    points[0].flags.Set(gap, false);
    for (std::size_t i = 1; i < points.size(); ++i) {
        if (!points[i].flags.Has(gap))
            continue;
        points[i].flags.Set(gap, false);
        points[StartOfEdge(points, i)].flags.Set(gap);
    }
}

void MoveContourStarts(QvPoints3& points)
{
    std::size_t start = 0;
    // Contours of 4 and 3 vertices, reversed, have their marks at 2 and 6; these go to 0 and 3.
    for (std::size_t i = 1; i < points.size(); ++i) {
        const VertexFlags marks = points[i].flags & ContourStart;
        if (marks.IsEmpty())
            continue;
        points[i].flags.Set(ContourStart, false);
        points[start].flags.Set(marks);
        start = i + 1;
    }
}

void MoveMarks(QvPoints3& reversed)
{
    // Arcs go first, since StartOfEdge looks for their marks in the new direction.
    MoveArcStarts(reversed);
    MoveGaps(reversed);
    MoveContourStarts(reversed);
}

bool IsSamePoint(const CQvPoint3& a, const CQvPoint3& b)
{
    return a.EqualsXY(b, 0) && a.z == b.z;
}

void AppendBackwards(QvPoints3& to, const QvPoints3& from, std::size_t last, std::size_t first)
{
    // Compares before counting down, so the unsigned index can reach 0; nothing is added when
    // `first` is `last` + 1.
    for (std::size_t i = last + 1; i-- > first;)
        to.push_back(from[i]);
}

// The outline begins with the edge marked `own`, which ends in vertex `last`; the edge marked `other` begins in
// `otherFirst`.
QvPoints3 TwistFromEdge(const QvPoints3& outline, std::size_t last, std::size_t otherFirst, VertexFlag own,
                        VertexFlag other, bool isClosed)
{
    const bool repeatsFirst = IsSamePoint(outline.front(), outline.back());
    // For vertices 0 to 3 and a repeated 0, closed, with the edge from 0 to 1, the result is 1, 0,
    // 3, 2, 1: the edge still comes first, and the outline now closes in 1.
    const std::size_t end = outline.size() - (repeatsFirst ? 2 : 1);
    const bool returnsToEdge = otherFirst == last || isClosed;
    QvPoints3 result;
    result.reserve(outline.size() + 1);
    AppendBackwards(result, outline, last, 0);
    result.front().flags.Set(other, false);
    // The repeated vertex is dropped, so its mark of the other edge passes to the copy that stays.
    if (repeatsFirst)
        result.back().flags.Set(other, outline.back().flags.Has(other));
    AppendBackwards(result, outline, end, returnsToEdge ? last : last + 1);
    // Vertex `last` now stands at both ends of the list; the second copy closes the outline and
    // must not count as part of the edge at the start.
    if (returnsToEdge)
        result.back().flags.Set(own, false);
    return result;
}

} // namespace

QvPoints3 GMChngPolylineDirect(QvPoints3 points)
{
    if (points.size() < 2)
        return points;
    std::reverse(points.begin(), points.end());
    MoveMarks(points);
    for (CQvPoint3& point : points) {
        // The copy is needed because the first Set overwrites what the second one reads.
        const VertexFlags before = point.flags;
        point.flags.Set(VertexFlag::FirstEdge, before.Has(VertexFlag::SecondEdge));
        point.flags.Set(VertexFlag::SecondEdge, before.Has(VertexFlag::FirstEdge));
    }
    return points;
}

QvPoints3 GMChngPolylineTwist(QvPoints3 outline)
{
    if (outline.size() < 2)
        return outline;
    const GMMarkedEdges edges = GMFindEdges(outline);
    if (edges.first1 == -1 && edges.first2 == -1)
        return GMChngPolylineDirect(std::move(outline));
    const bool isClosed = outline.size() > 2 && outline.front().flags.HasAny(ContourStart) &&
                          IsSamePoint(outline.front(), outline.back());
    if (edges.first1 == 0)
        outline =
            TwistFromEdge(outline, edges.last1, edges.first2, VertexFlag::FirstEdge, VertexFlag::SecondEdge, isClosed);
    else if (edges.first2 == 0)
        outline =
            TwistFromEdge(outline, edges.last2, edges.first1, VertexFlag::SecondEdge, VertexFlag::FirstEdge, isClosed);
    else
        std::reverse(outline.begin(), outline.end());
    MoveMarks(outline);
    return outline;
}
