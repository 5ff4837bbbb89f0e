/*
 * Converts between an axis and the outline of an area with two marked edges, and turns an axis to
 * suit the direction of its area. To get an axis, the outline is marked, its arcs are split, the
 * edges are found again by their marks, cross lines are laid between them, and the middles of
 * these lines are joined. The way back sets a line on either side of the axis. The turning
 * functions decide by the direction of the area or, with several contours, by that of each
 * contour.
 */
#include "qvcommon/geometry/axes.h"

#include "qvcommon/geometry/arclines.h"
#include "qvcommon/geometry/contours.h"
#include "qvcommon/geometry/crosslines.h"
#include "qvcommon/geometry/edgeruns.h"
#include "qvcommon/geometry/measures.h"
#include "qvcommon/geometry/reversal.h"
#include "qvcommon/geometry/tolerances.h"
#include "qvcommon/geometry/vectors.h"

#include <algorithm>

namespace {

// Given edges are marked, so that they survive the splitting of arcs.
void MarkEdges(QvPoints3& outline, const GMMarkedEdges& edges)
{
    for (std::size_t i = 0; i < outline.size(); ++i) {
        const auto index = static_cast<std::ptrdiff_t>(i);
        outline[i].flags.Set(VertexFlag::FirstEdge, index >= edges.first1 && index <= edges.last1);
        outline[i].flags.Set(VertexFlag::SecondEdge, index >= edges.first2 && index <= edges.last2);
    }
}

// What leads from one edge to the other is no edge: a cross line near the end of a road would be cut short by it.
void EndEdges(QvPoints3& outline, const GMMarkedEdges& edges)
{
    // The mark goes on the vertex where the connecting piece begins. Where one edge ends on the
    // very vertex that starts the other, there is no such piece and nothing to mark.
    for (const auto& [last, next] : {std::pair(edges.last1, edges.first2), std::pair(edges.last2, edges.first1)})
        if (last != next)
            outline[static_cast<std::size_t>(last)].flags |= VertexFlag::Gap;
}

qv::Vertices EdgeOf(qv::Vertices outline, std::ptrdiff_t first, std::ptrdiff_t last)
{
    // Both indices belong to the edge, hence the 1: from 2 to 5 there are four vertices.
    return outline.subspan(static_cast<std::size_t>(first), static_cast<std::size_t>(last - first) + 1);
}

// The middles of the cross lines, begun and ended by the middles of the outline's short sides.
QvPoints3 JoinMiddles(const std::vector<CQvVector>& lines, const CQvPoint2& start, const CQvPoint2& end)
{
    QvPoints3 axis;
    for (const CQvVector& line : lines)
        axis.emplace_back(qv::Middle(line.from, line.to));
    // The cross lines may come in either direction along the area, so the end nearer to the first
    // middle is put in front. Without cross lines the axis runs straight from start to end.
    const bool isTurned = !axis.empty() && GMVectLen(start, axis[0]) > GMVectLen(end, axis[0]);
    axis.insert(axis.begin(), CQvPoint3(isTurned ? end : start));
    axis.emplace_back(isTurned ? start : end);
    return axis;
}

// Works from the end and tests each vertex against the last one kept, not the last one seen. The
// first and last vertices always stay.
QvPoints3 WithoutStraightVertices(const QvPoints3& line)
{
    QvPoints3 kept;
    for (auto point = line.rbegin(); point != line.rend(); ++point) {
        const bool isInner = point != line.rbegin() && point + 1 != line.rend();
        if (!isInner || !GMCheckPntInLineSect(*(point + 1), kept.back(), *point, qv::SamePlace))
            kept.push_back(*point);
    }
    return {kept.rbegin(), kept.rend()};
}

QvPoints3 Turned(qv::Vertices axis)
{
    return GMChngPolylineTwist(GMArc2Points2Arc3Points(axis));
}

// An axis of several contours: outer ones must run clockwise and holes counter-clockwise.
std::optional<QvPoints3> ContoursTurnedRight(qv::Vertices axis)
{
    QvPoints3 result;
    bool isChanged = false;
    for (const qv::Vertices contour : qv::ContoursOf(axis)) {
        // Contours of three vertices or fewer do not enter the result.
        if (contour.size() <= 3)
            continue;
        const int wanted = contour[0].flags.Has(VertexFlag::Hole) ? 1 : -1;
        // A contour whose direction comes out as 0 counts as right and is copied unchanged.
        const bool isWrong = GMPolyDirection(contour) == -wanted;
        const QvPoints3 part = isWrong ? Turned(contour) : QvPoints3(contour.begin(), contour.end());
        result.insert(result.end(), part.begin(), part.end());
        isChanged = isChanged || isWrong;
    }
    return isChanged ? std::optional(result) : std::nullopt;
}

// The direction of the area decides, but it is the axis that is turned.
std::optional<QvPoints3> TurnedWhen(int direction, qv::Vertices area, qv::Vertices axis)
{
    const bool isMarked = std::any_of(
        area.begin(), area.end(), [](const CQvPoint3& point) { return point.flags.HasAny(ContourStart | AnyEdge); });
    return isMarked && GMPolyDirection(area) == direction ? std::optional(Turned(axis)) : std::nullopt;
}

} // namespace

QvPoints3 GMOutline2Axis(std::span<const CQvPoint3> outline, const GMMarkedEdges& edges)
{
    constexpr double noArea = 0.01;
    constexpr double leastSpacing = 0.2;
    QvPoints3 line(outline.begin(), outline.end());
    // Marks must be set before the arcs are split, since splitting adds vertices and the given
    // indices no longer fit.
    if (edges.AreComplete()) {
        MarkEdges(line, edges);
        line[0].flags |= VertexFlag::OuterContour;
    }
    line = GMArcPoly2Poly(line, qv::FineArcStep);
    const GMMarkedEdges found = GMFindEdges(line);
    if (!found.AreComplete())
        return {};
    const qv::Vertices edge1 = EdgeOf(line, found.first1, found.last1);
    const qv::Vertices edge2 = EdgeOf(line, found.first2, found.last2);
    const double length1 = GMPolyLen(edge1);
    const double length2 = GMPolyLen(edge2);
    // Also keeps the spacing below from a division by zero.
    if (length1 + length2 == 0)
        return {};
    // The shorter edge, unless it has no length: lengths of 0 and 12 select the second edge, 12
    // and 0 the first.
    const qv::Vertices reference = length2 == 0 || (length1 > 0 && length1 < length2) ? edge1 : edge2;
    const double area = GMPolyArea(line);
    if (area <= noArea)
        return {reference.begin(), reference.end()};
    // Half the mean width: a road 100 long and 6 wide gives 600 / 200 = 3. The lower limit keeps a
    // very narrow area from being filled with cross lines.
    const double spacing = std::max(area / (length1 + length2), leastSpacing);
    // Changes flags only. edge1, edge2 and reference are views into `line`, so no vertex may be
    // added or removed from here on.
    EndEdges(line, found);
    // The edges follow each other round the outline and thus run in opposite directions: the front
    // of one faces the back of the other.
    const QvPoints3 axis =
        JoinMiddles(GMLines4OneAreaPoliline(line, reference, spacing), qv::Middle(edge1.front(), edge2.back()),
                    qv::Middle(edge1.back(), edge2.front()));
    return WithoutStraightVertices(axis);
}

QvPoints3 GMAxis2Outline(std::span<const CQvPoint3> axis, double halfWidth)
{
    QvPoints3 outline = GMMakeDistLine(axis, halfWidth);
    // The left line is reversed, so that the outline goes out along one side and returns along the
    // other.
    QvPoints3 back = GMChngPolylineDirect(GMMakeDistLine(axis, -halfWidth));
    for (CQvPoint3& point : outline)
        point.flags |= VertexFlag::FirstEdge;
    for (CQvPoint3& point : back)
        point.flags |= VertexFlag::SecondEdge;
    outline.insert(outline.end(), back.begin(), back.end());
    return outline;
}

std::optional<QvPoints3> GMLeftDirectAxis(std::span<const CQvPoint3> area, std::span<const CQvPoint3> axis)
{
    return TurnedWhen(-1, area, axis);
}

std::optional<QvPoints3> GMRightDirectAxis(std::span<const CQvPoint3> area, std::span<const CQvPoint3> axis)
{
    // Only the first marked vertex counts: if it starts a contour and the axis has several, each
    // contour is judged by itself; otherwise the axis is turned as a whole.
    const auto marked = std::find_if(area.begin(), area.end(),
                                     [](const CQvPoint3& point) { return point.flags.HasAny(ContourStart | AnyEdge); });
    // A mark on the first vertex does not make a second contour. The size is tested first because
    // an empty axis has no position after its beginning.
    const bool hasContours = axis.size() > 1 && std::any_of(axis.begin() + 1, axis.end(), qv::StartsContour);
    if (marked != area.end() && qv::StartsContour(*marked) && hasContours)
        return ContoursTurnedRight(axis);
    return TurnedWhen(1, area, axis);
}
