/*
 * Builds parallels by handing one run at a time to the offset code, then puts the resulting pieces
 * back into map coordinates, arcs and contour marks. A whole area is split into contours and a
 * line into its visible runs, and both go through the same function for one run. The offset code
 * works in coordinates relative to the first vertex of the run, so that vertex must be added back
 * to its output.
 */
#include "qvcommon/geometry/distbuffer.h"

#include "qvcommon/geometry/contours.h"
#include "qvcommon/geometry/parallel.h"

#include <algorithm>

namespace {

using qv::OffsetPiece;
using qv::OffsetVertex;

// Of four or more neighbours on one arc the first, the middle and the last one hold it.
void AppendWithArcs(const OffsetPiece& piece, const CQvPoint2& zero, QvPoints3& result)
{
    constexpr std::size_t fewestOnArc = 4;
    const auto append = [&](const OffsetVertex& vertex) {
        result.emplace_back(vertex.at.x + zero.x, vertex.at.y + zero.y, vertex.flags);
    };
    for (std::size_t i = 0; i < piece.size(); ++i) {
        append(piece[i]);
        std::size_t last = i;
        while (piece[i].arc > 0 && last + 1 < piece.size() && piece[last + 1].arc == piece[i].arc)
            ++last;
        // Shorter groups go on vertex by vertex. Seven neighbours at 2 to 8 leave 2, 5 and 8, with
        // ArcStart on 2.
        if (last - i + 1 < fewestOnArc)
            continue;
        result.back().flags |= VertexFlag::ArcStart;
        append(piece[i + (last - i) / 2]);
        append(piece[last]);
        i = last;
    }
}

// A closed piece keeps beginning with the same vertex.
void ReversePiece(OffsetPiece& piece)
{
    // The ring A B C A loses its last A, turns into C B A, is rotated to A C B and closed again as
    // A C B A. The piece must not be empty.
    const bool isRing = piece.front().at == piece.back().at;
    if (isRing)
        piece.pop_back();
    Reverse(piece);
    if (isRing) {
        std::rotate(piece.begin(), piece.end() - 1, piece.end());
        piece.push_back(piece.front());
    }
}

QvPoints3 ParallelOfRun(qv::Vertices run, double distance, GMBufferForm form)
{
    const bool isContour = form == GMBufferForm::Contour;
    QvPoints3 result;
    if (run.size() < 2)
        return result;
    qv::OffsetLine line(run, isContour);
    // Closed runs are offset in one direction only; the pieces are turned back below, so the
    // result follows the input's direction.
    const bool isReversed = line.isClosed && line.Direction() < 0;
    if (isReversed)
        Reverse(line.vertices);
    line.Clean();
    // Cleaning may leave fewer vertices than the run had, so the size is checked again.
    if (line.vertices.size() < 2)
        return result;
    // A contour that runs counter-clockwise has the area on its left.
    for (OffsetPiece& piece : PiecesOfParallel(line, isReversed && !isContour ? -distance : distance)) {
        if (isReversed)
            ReversePiece(piece);
        if (!isContour && !result.empty())
            result.back().flags |= VertexFlag::Gap;
        // The result may already hold earlier pieces; closing and marking must touch this one
        // alone.
        const std::size_t start = result.size();
        AppendWithArcs(piece, run[0], result);
        if (!isContour)
            continue;
        if (CQvPoint2(result[start]) != CQvPoint2(result.back()))
            result.emplace_back(CQvPoint2(result[start]));
        // The closing vertex repeats the first one and must not carry a mark that would start
        // something new.
        result.back().flags = {};
        result[start].flags |= VertexFlag::OuterContour;
    }
    return result;
}

} // namespace

QvPoints3 GMDistBuffer(std::span<const CQvPoint3> contour, double distance, GMBufferForm form)
{
    if (form == GMBufferForm::Contour) {
        // Away from the area means into the hole, so a positive distance has to shrink the hole's
        // ring.
        const bool isHole = !contour.empty() && contour[0].flags.Has(VertexFlag::Hole);
        return ParallelOfRun(contour, isHole ? -distance : distance, form);
    }
    QvPoints3 result;
    for (const qv::Vertices run : qv::VisibleRuns(contour)) {
        const QvPoints3 parallel = ParallelOfRun(run, distance, form);
        if (!result.empty() && !parallel.empty())
            result.back().flags |= VertexFlag::Gap;
        result.insert(result.end(), parallel.begin(), parallel.end());
    }
    return result;
}

QvPoints3 GMDistBuffer(std::span<const CQvPoint3> points, double distance)
{
    if (points.empty())
        return {};
    if (!qv::StartsContour(points[0]))
        return GMDistBuffer(points, distance, GMBufferForm::Line);
    const std::vector<qv::Vertices> contours = qv::ContoursOf(points);
    QvPoints3 result;
    for (const qv::Vertices contour : contours) {
        QvPoints3 parallel = GMDistBuffer(contour, distance, GMBufferForm::Contour);
        // With several contours the source marks replace OuterContour, which keeps a hole a hole.
        // An empty parallel has no first vertex to mark.
        if (contours.size() > 1 && !parallel.empty())
            parallel[0].flags = contour[0].flags;
        result.insert(result.end(), parallel.begin(), parallel.end());
    }
    return result;
}

QvPoints3 GMRawDistance(std::span<const CQvPoint3> line, double distance)
{
    QvPoints3 result;
    if (line.size() < 2)
        return result;
    qv::OffsetLine offset(line, false);
    offset.Clean();
    if (offset.vertices.size() < 2)
        return result;
    // Takes the corners before any loops are cut; the sign of the distance is passed on as it is,
    // whatever way a closed line runs.
    for (const qv::Corner& corner : CornersOf(offset, distance, false).list)
        result.emplace_back(corner.at.x + line[0].x, corner.at.y + line[0].y, corner.vertex.flags);
    if (offset.isClosed)
        result.push_back(result[0]);
    return result;
}
