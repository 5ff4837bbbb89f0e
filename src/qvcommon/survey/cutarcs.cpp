#include "qvcommon/survey/cutarcs.h"

#include "qvcommon/geometry/arcs.h"
#include "qvcommon/geometry/tolerances.h"
#include "qvcommon/geometry/vectors.h"

#include <algorithm>
#include <cmath>

namespace qv {

namespace {

constexpr VertexFlags arcMarks = VertexFlag::ArcStart | VertexFlag::OnArc;

CQvPoint3 WithoutArcMarks(CQvPoint3 point)
{
    point.flags.Set(arcMarks, false);
    return point;
}

} // namespace

CutArcs::CutArcs(const QvPoints3& contour, std::span<const CQvPoint2> kept)
    : contour_(contour), arcOfEdge_(contour.size(), NoArc)
{
    const auto nextGiven = [&](std::size_t i) {
        do
            ++i;
        while (i < contour.size() && contour[i].flags.Has(VertexFlag::OnArc));
        return i;
    };
    for (std::size_t start = 0; start < contour.size();) {
        const std::size_t middle = nextGiven(start);
        const std::size_t end = middle < contour.size() ? nextGiven(middle) : middle;
        if (!contour[start].flags.Has(VertexFlag::ArcStart) || end >= contour.size()) {
            start = middle;
            continue;
        }
        std::fill(arcOfEdge_.begin() + static_cast<std::ptrdiff_t>(start),
                  arcOfEdge_.begin() + static_cast<std::ptrdiff_t>(end), static_cast<int>(arcs_.size()));
        const auto isMiddle = [&](const CQvPoint2& point) { return contour[middle].EqualsXY(point, SamePlace); };
        arcs_.push_back({contour[start], contour[middle], contour[end], std::ranges::any_of(kept, isMiddle)});
        start = end;
    }
}

CQvPoint2 CutArcs::PlaceOnArc(std::size_t edge, const CQvPoint2& point, const CQvPoint2& direction) const
{
    const CQvPoint3 &from = contour_[edge], &to = contour_[edge + 1];
    if (arcOfEdge_[edge] == NoArc || from.EqualsXY(point, 0) || to.EqualsXY(point, 0))
        return point;
    const Arc& arc = arcs_[static_cast<std::size_t>(arcOfEdge_[edge])];
    const auto circle = CircleThrough(arc.start, arc.middle, arc.end);
    if (!circle)
        return point;
    const CQvPoint2 fromCentre = Difference(circle->centre, point);
    const double half = Dot(fromCentre, direction);
    const double inside = circle->radius * circle->radius - Dot(fromCentre, fromCentre);
    const double root = std::sqrt(std::max(0.0, half * half + inside));
    if (root == 0)
        return point;
    const double way = inside / (half < 0 ? half - root : half + root); // to the nearer one of two places
    return {point.x + way * direction.x, point.y + way * direction.y};
}

void CutArcs::Piece::Add(const CQvPoint3& point, int arc)
{
    if (!points.empty() && points.back().EqualsXY(point, 0)) {
        points.back().flags |= point.flags;
        arcs.back() = arc;
        return;
    }
    points.push_back(point);
    arcs.push_back(arc);
}

// The middle that the arc was given when it lies well inside this part of it, else the one halfway, else one on the
// circle. Of a part with two of its points close together, the millimetres that files drop would change the radius;
// only a point that has to stay is worth it.
CQvPoint3 CutArcs::MiddleOf(const Piece& piece, std::size_t first, std::size_t last) const
{
    constexpr double nearest = 0.125; // of the chord, to either end
    const Arc& arc = arcs_[static_cast<std::size_t>(piece.arcs[first])];
    const CQvPoint2 &from = piece.points[first], &to = piece.points[last];
    const bool stays = arc.isMiddleKept || (from == arc.start && to == arc.end);
    const double least = nearest * GMVectLen(from, to);
    for (std::size_t i = first + 1; i < last; ++i)
        if (piece.points[i].EqualsXY(arc.middle, 0) &&
            (stays || std::min(GMVectLen(from, arc.middle), GMVectLen(arc.middle, to)) > least))
            return piece.points[i];
    if (last - first > 1)
        return piece.points[first + (last - first) / 2];
    const CQvPoint2 chordMiddle = Middle(piece.points[first], piece.points[last]);
    const auto circle = CircleThrough(arc.start, arc.middle, arc.end);
    return CQvPoint3(circle ? GMPolar(circle->centre, GMVectAngle(circle->centre, chordMiddle), circle->radius)
                            : chordMiddle);
}

// No chord of this length leaves the arc by more than what surveying can tell.
bool CutArcs::IsFlat(const Arc& arc, const CQvPoint2& from, const CQvPoint2& to)
{
    constexpr double flat = 0.002;
    const auto circle = CircleThrough(arc.start, arc.middle, arc.end);
    const double chord = GMVectLen(from, to);
    return !circle || chord * chord < 8 * circle->radius * flat;
}

// Behind the start, which stands in the result. A middle that stays although the cut is next to it ends the arc: what
// is left is a chord.
void CutArcs::AddArc(const Piece& piece, std::size_t first, std::size_t last, QvPoints3& result) const
{
    const Arc& arc = arcs_[static_cast<std::size_t>(piece.arcs[first])];
    for (std::size_t i = first + 1; arc.isMiddleKept && i < last; ++i) {
        if (!piece.points[i].EqualsXY(arc.middle, 0))
            continue;
        const CQvPoint3 middle = WithoutArcMarks(piece.points[i]);
        if (IsFlat(arc, piece.points[first], middle)) {
            result.push_back(middle);
            return AddArc(piece, i, last, result);
        }
        if (IsFlat(arc, middle, piece.points[last])) {
            AddArc(piece, first, i, result);
            result.push_back(middle);
            return;
        }
    }
    result.back().flags.Set(VertexFlag::ArcStart);
    result.push_back(WithoutArcMarks(MiddleOf(piece, first, last)));
}

QvPoints3 CutArcs::WithArcs(const Piece& piece) const
{
    QvPoints3 result;
    for (std::size_t first = 0; first < piece.points.size();) {
        result.push_back(WithoutArcMarks(piece.points[first]));
        const int arc = piece.arcs[first];
        std::size_t last = first + 1;
        if (arc != NoArc) {
            while (last + 1 < piece.points.size() && piece.arcs[last] == arc)
                ++last;
            // What is left between the start of an arc and a cut in its first chord is that chord.
            const bool isStub =
                last - first == 1 && piece.points[first].EqualsXY(arcs_[static_cast<std::size_t>(arc)].start, 0);
            if (!isStub)
                AddArc(piece, first, last, result);
        }
        first = last;
    }
    return result;
}

QvPoints3 CutArcs::WholeContour() const
{
    Piece piece;
    for (std::size_t i = 0; i < contour_.size(); ++i)
        piece.Add(contour_[i], arcOfEdge_[i]);
    return WithArcs(piece);
}

} // namespace qv
