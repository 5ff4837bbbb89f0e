/*
 * Cuts an area with holes along a straight line and gives the parts to the right and left of it.
 * The constructor brings the contours into one form: closed, outer ones first, areas positive for
 * outlines and negative for holes, arcs replaced by points. PartsWith then only measures the
 * parts, for a search of the line's position, and Cut builds their contours with the arcs put
 * back. Both pair the crossings of the first contour into chords, add the crossings of the other
 * contours on the chosen chord and work on that chord alone. They differ in tolerance: measuring
 * is nearly exact, while cutting joins vertices near the line.
 */
#include "qvcommon/survey/areacutter.h"

#include "qvcommon/clip/repeatedpoints.h"
#include "qvcommon/geometry/arclines.h"
#include "qvcommon/geometry/inpoly.h"
#include "qvcommon/geometry/measures.h"
#include "qvcommon/geometry/reversal.h"
#include "qvcommon/survey/cutarcs.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <optional>

namespace qv {

namespace {

// While a position is looked for, the area must change smoothly with it; only the final cut joins near vertices.
constexpr double exactly = 1e-9;

// The last vertex must repeat the first, or the closing edge is left out of the sum. The sign
// tells the direction of the contour, and the code relies on it to tell outlines from holes.
double SignedArea(std::span<const CQvPoint3> closedContour)
{
    double sum = 0;
    for (std::size_t i = 1; i < closedContour.size(); ++i)
        sum += Cross(closedContour[i - 1], closedContour[i]);
    return sum / 2;
}

// The contour must have at least one vertex. Flags from the input are cleared before arcs become
// points, so that an old OnArc flag cannot change the tolerance that IsOnLine uses.
QvPoints3 Closed(QvPoints3 contour)
{
    if (!contour.front().EqualsXY(contour.back(), 0)) {
        contour.push_back(contour.front());
        contour.back().flags = {};
    }
    for (CQvPoint3& vertex : contour) {
        vertex.z = NotSet;
        vertex.flags.Set(ContourStart | VertexFlag::OnArc, false);
    }
    return contour;
}

// The first vertex that is clearly inside or outside decides; vertices on the boundary tell nothing.
bool IsContourInside(std::span<const CQvPoint3> contour, std::span<const CQvPoint3> around)
{
    for (const CQvPoint3& vertex : contour)
        if (const GMPosition position = GMInPoly(around, vertex);
            position == GMPosition::Inside || position == GMPosition::Outside)
            return position == GMPosition::Inside;
    // A contour with all its vertices on the boundary counts as not inside.
    return false;
}

// As the areas of objects are measured: else the parts would not have the areas that were asked for.
QvPoints3 WithoutArcs(const QvPoints3& contour)
{
    return HasArcs(contour) ? GMArcPoly2Poly(contour, MeasuringArcStep) : contour;
}

// The cut goes to a vertex that lies beside it. Points that only stand for an arc are none: they lie so close together
// that it would nearly always find one.
bool IsOnLine(const CQvPoint3& vertex, double side, double tolerance)
{
    return std::abs(side) <= (vertex.flags.Has(VertexFlag::OnArc) ? exactly : tolerance);
}

bool MissesBox(const CuttingLine& line, const CQvRect& box)
{
    // The side of a point changes linearly across the box, so its extremes lie at the corners.
    // Corner values of 2, 5, 7 and 10 mean that the whole box is right of the line; values from -1
    // to 3 mean that the line may cross it.
    const auto [low, high] = std::minmax({line.Side({box.minX, box.minY}), line.Side({box.minX, box.maxY}),
                                          line.Side({box.maxX, box.minY}), line.Side({box.maxX, box.maxY})});
    return low > SamePlace || high < -SamePlace;
}

} // namespace

AreaCutter::AreaCutter(std::span<const CQvPoint3> area, QvPoints2 kept) : kept_(std::move(kept))
{
    for (const QvPoints3& envelope : GMStructure2Envelopes(area)) {
        Contour contour;
        contour.vertices = Closed(GMArc2Points2Arc3Points(envelope));
        contours_.push_back(std::move(contour));
    }
    // Box and area are measured without arcs, but the vertices keep theirs until the last loop, so
    // that a contour is reversed with its arcs intact. FindDepths needs both values and therefore
    // runs in between.
    for (Contour& contour : contours_) {
        contour.box = GMPolyBoundaryRect(WithoutArcs(contour.vertices));
        contour.area = SignedArea(WithoutArcs(contour.vertices));
    }
    FindDepths();
    // The cut works on the contour at index 0, so an outer one must stand there.
    std::ranges::stable_partition(contours_, [](const Contour& contour) { return contour.depth == 0; });
    // Remembered before any contour is reversed; Builder::Part uses it to give the parts back in
    // the direction of the input.
    isTurned_ = !contours_.empty() && contours_.front().area < 0;
    for (Contour& contour : contours_) {
        // Depth 1 is a hole, depth 2 an island in that hole, and so on. A hole measured as +20 is
        // reversed and becomes -20, while an outline of -100 becomes +100, so areas can simply be
        // added from here on.
        const bool isHole = contour.depth % 2 != 0;
        if ((contour.area < 0) != isHole) {
            contour.vertices = GMChngPolylineDirect(std::move(contour.vertices));
            contour.area = -contour.area;
        }
        contour.vertices = WithoutArcs(contour.vertices);
    }
}

void AreaCutter::FindDepths()
{
    // The depth is the number of larger contours around this one. Directions are not unified yet,
    // hence the absolute areas. The strict comparison keeps two equal contours from each counting
    // as inside the other, and the box test spares the costlier one for contours that lie apart.
    for (Contour& inner : contours_)
        for (const Contour& outer : contours_)
            if (&inner != &outer && outer.box.Overlaps(inner.box) && std::abs(outer.area) > std::abs(inner.area) &&
                IsContourInside(inner.vertices, WithoutArcs(outer.vertices)))
                ++inner.depth;
}

std::size_t AreaCutter::CountOuterContours() const
{
    // Islands within holes have depth 2 or more and are not counted.
    return static_cast<std::size_t>(std::ranges::count(contours_, 0, &Contour::depth));
}

double AreaCutter::Area() const
{
    // Holes are negative by now: an outline of 100, a hole of 20 and an island of 5 in it give 85.
    return std::accumulate(contours_.begin(), contours_.end(), 0.0,
                           [](double sum, const Contour& contour) { return sum + contour.area; });
}

// For each vertex whether it counts as right of the line, so that no crossing is found twice. Where the contour only
// touches the line, the touching vertices count as the other side: there one chord ends and the next one begins, and a
// hole with an edge along the line becomes a notch.
std::vector<bool> AreaCutter::RightVertices(std::size_t index, const std::vector<double>& sides, double tolerance) const
{
    // Only a line through the very corner of the outer contour ends there. A search that comes near it has found a line
    // that passes by.
    const double touching = index == 0 ? exactly : tolerance;
    const std::size_t count = sides.size();
    const auto isOnLine = [&](std::size_t i) {
        return IsOnLine(contours_[index].vertices[i % count], sides[i % count], tolerance);
    };
    std::vector<bool> isRight(count);
    // Start at a vertex off the line, so that a run of vertices on the line is not split at the
    // contour's beginning. It also ends the inner search below, which comes round to it at the
    // latest. If there is none, all vertices count as left and no crossing arises.
    std::size_t first = 0;
    while (first < count && isOnLine(first))
        ++first;
    if (first == count)
        return isRight;
    for (std::size_t i = first; i < first + count; ++i) {
        isRight[i % count] = sides[i % count] > 0;
        std::size_t next = i + 1;
        bool touches = true;
        for (; isOnLine(next); ++next)
            touches = touches && std::abs(sides[next % count]) <= touching;
        // The next vertex has no entry in isRight yet, so its side is read directly. Both values
        // are false where the contour really passes the line, and the vertices on it then count as
        // left.
        const bool staysRight = isRight[i % count] && sides[next % count] > 0;
        const bool staysLeft = !isRight[i % count] && sides[next % count] < 0;
        // With sides 5, 0, 3 the middle vertex touches and counts as left, which gives two
        // crossings. With 5, 0.0005, 3 on the outer contour it is merely near, even if within the
        // tolerance, and stays right, which gives none.
        for (std::size_t on = i + 1; on < next; ++on)
            isRight[on % count] = touches ? staysLeft : staysRight;
        // The loop's own increment then leads to the next vertex off the line.
        i = next - 1;
    }
    return isRight;
}

void AreaCutter::AddCrossings(std::size_t index, const CuttingLine& line, double tolerance,
                              std::vector<Crossing>& list) const
{
    const QvPoints3& vertices = contours_[index].vertices;
    std::vector<double> sides;
    sides.reserve(vertices.size());
    // The closing vertex is skipped, so there is one side for each edge, and edge i runs from
    // vertex i to i + 1.
    for (std::size_t i = 0; i + 1 < vertices.size(); ++i)
        sides.push_back(line.Side(vertices[i]));
    const std::vector<bool> isRight = RightVertices(index, sides, tolerance);
    for (std::size_t i = 0; i < sides.size(); ++i) {
        const std::size_t next = i + 1 < sides.size() ? i + 1 : 0;
        if (isRight[i] == isRight[next])
            continue;
        // The share of the edge that lies before the crossing: sides 2 and -6 give 2 / 8 = 0.25. A
        // vertex on the line is taken itself, so that no tiny edge is left beside it.
        const double share = IsOnLine(vertices[i], sides[i], tolerance)         ? 0
                             : IsOnLine(vertices[next], sides[next], tolerance) ? 1
                                                                                : sides[i] / (sides[i] - sides[next]);
        const CQvPoint2 edge = Difference(vertices[i], vertices[i + 1]);
        const CQvPoint2 point{vertices[i].x + share * edge.x, vertices[i].y + share * edge.y};
        // With a share of 1 the end vertex is copied, because start plus difference may be
        // rounded. Crossings are added in the order of the edges, and NextOnContour depends on
        // that.
        list.push_back({index, i, isRight[next], line.Along(point), share == 1 ? CQvPoint2(vertices[i + 1]) : point});
    }
}

// With the area to the right of every contour, beginnings and ends of the area take turns along the line. Where several
// contours touch in one place, only that tells their order.
AreaCutter::Crossings AreaCutter::InOrder(std::vector<Crossing> list, double tolerance)
{
    // The list stays grouped by contour, while order holds its indices sorted along the line.
    Crossings result{std::move(list), {}};
    std::vector<std::size_t>& order = result.order;
    order.resize(result.list.size());
    std::iota(order.begin(), order.end(), std::size_t{0});
    std::ranges::stable_sort(order, {}, [&](std::size_t i) { return result.list[i].along; });
    // Even places must begin the area and odd ones end it. Begin, begin, end, end at 1, 4, 4 and 7
    // becomes begin, end, begin, end by moving the third forward. That is allowed only within the
    // tolerance; otherwise the result is empty.
    for (std::size_t i = 0; i < order.size(); ++i) {
        const bool endsHere = i % 2 != 0;
        const auto fitting = std::find_if(order.begin() + static_cast<std::ptrdiff_t>(i), order.end(),
                                          [&](std::size_t other) { return result.list[other].goesRight == endsHere; });
        if (fitting == order.end() || result.list[*fitting].along - result.list[order[i]].along > tolerance)
            return {}; // the contours cross themselves or each other
        std::rotate(order.begin() + static_cast<std::ptrdiff_t>(i), fitting, fitting + 1);
    }
    if (order.size() % 2 != 0)
        return {};
    return result;
}

AreaCutter::Crossings AreaCutter::OuterCrossings(const CuttingLine& line, double tolerance) const
{
    std::vector<Crossing> list;
    AddCrossings(0, line, tolerance, list);
    return InOrder(std::move(list), tolerance);
}

AreaCutter::Crossings AreaCutter::ChordCrossings(const CuttingLine& line, const Crossing& begin, const Crossing& end,
                                                 double tolerance) const
{
    // The two ends of the chord go in by edge number, since NextOnContour takes neighbours in the
    // list for neighbours on the contour.
    std::vector<Crossing> list{begin, end};
    if (end.edge < begin.edge)
        std::swap(list[0], list[1]);
    for (std::size_t i = 1; i < contours_.size(); ++i)
        if (!MissesBox(line, contours_[i].box))
            AddCrossings(i, line, tolerance, list);
    // Drops crossings that belong to other chords of the same line. The order of the rest stays,
    // so contours remain grouped.
    std::erase_if(list, [&](const Crossing& crossing) {
        return crossing.along < begin.along - tolerance || crossing.along > end.along + tolerance;
    });
    return InOrder(std::move(list), tolerance);
}

std::size_t AreaCutter::Crossings::NextOnContour(std::size_t index) const
{
    // The last crossing of a contour is followed by its first. For contours 0, 0, 1, 1 in the
    // list, index 0 leads to 1, 1 to 0, 2 to 3 and 3 to 2.
    if (index + 1 < list.size() && list[index + 1].contour == list[index].contour)
        return index + 1;
    while (index > 0 && list[index - 1].contour == list[index].contour)
        --index;
    return index;
}

// Calls visit(vertex index) for the vertices of a contour between two crossings.
template <typename Visit>
static void VisitBetween(std::size_t edgeCount, std::size_t fromEdge, std::size_t toEdge, Visit visit)
{
    // The visited vertices are those after fromEdge's start, up to and including the start of
    // toEdge. With 4 edges, going from edge 3 to edge 1 visits vertices 0 and 1; equal edges visit
    // none.
    for (std::size_t i = fromEdge; i != toEdge;) {
        i = i + 1 < edgeCount ? i + 1 : 0;
        visit(i);
    }
}

QvPoints3 AreaCutter::OuterPiece(const Crossing& from, const Crossing& to) const
{
    // The last point repeats the first, so the chord closes the ring. From the chord's end to its
    // beginning this is the right piece, the other way round the left one. Holes are not taken
    // out.
    const QvPoints3& vertices = contours_[from.contour].vertices;
    QvPoints3 piece{CQvPoint3(from.point)};
    VisitBetween(vertices.size() - 1, from.edge, to.edge,
                 [&](std::size_t i) { piece.emplace_back(vertices[i].x, vertices[i].y); });
    piece.emplace_back(to.point);
    piece.push_back(piece.front());
    return piece;
}

// Against a point on the line, whose own edges then add nothing.
double AreaCutter::PieceArea(const Crossing& from, const Crossing& to, const CQvPoint2& origin) const
{
    // Sums triangles between the origin and the edges. The parts of the cut lie on a line through
    // the origin and would add zero, so the pieces of a ring can be summed without building it.
    const QvPoints3& vertices = contours_[from.contour].vertices;
    CQvPoint2 before = Difference(origin, from.point);
    double sum = 0;
    const auto add = [&](const CQvPoint2& point) {
        const CQvPoint2 next = Difference(origin, point);
        sum += Cross(before, next);
        before = next;
    };
    VisitBetween(vertices.size() - 1, from.edge, to.edge, [&](std::size_t i) { add(vertices[i]); });
    add(to.point);
    return sum / 2;
}

bool AreaCutter::LiesIn(const QvPoints3& piece, const Contour& contour) const
{
    return IsContourInside(contour.vertices, piece);
}

double AreaCutter::RightArea(const CuttingLine& line, const Crossings& crossings, const QvPoints3& rightPiece) const
{
    double area = 0;
    std::vector<bool> isCut(contours_.size());
    for (std::size_t i = 0; i < crossings.list.size(); ++i) {
        isCut[crossings.list[i].contour] = true;
        // A piece that starts by going right stays on the right up to the next crossing of its
        // contour. Pieces of holes run the opposite way and so subtract their part.
        if (crossings.list[i].goesRight)
            area += PieceArea(crossings.list[i], crossings.list[crossings.NextOnContour(i)], line.point);
    }
    // Contours that the chord does not cut count whole, with their sign, if they lie in the right
    // piece.
    for (std::size_t i = 0; i < contours_.size(); ++i)
        if (!isCut[i] && LiesIn(rightPiece, contours_[i]))
            area += contours_[i].area;
    return area;
}

std::vector<AreaCutter::Part> AreaCutter::PartsWith(const CQvPoint2& point, const CuttingLine& line) const
{
    std::vector<Part> parts;
    const double whole = Area();
    const Crossings outer = OuterCrossings(line, exactly);
    // Each chord is treated as a cut of its own: where the line crosses a concave outline twice,
    // there are two chords and parts for each of them. Chords of almost no length, or with
    // crossings that have no valid order, are left out.
    for (std::size_t i = 0; i + 1 < outer.order.size(); i += 2) {
        const Crossing& begin = outer.list[outer.order[i]];
        const Crossing& end = outer.list[outer.order[i + 1]];
        const Crossings crossings = ChordCrossings(line, begin, end, exactly);
        if (end.along - begin.along < SamePlace || crossings.list.empty())
            continue;
        const QvPoints3 rightPiece = OuterPiece(end, begin);
        const GMPosition position = GMInPoly(rightPiece, point);
        const double right = RightArea(line, crossings, rightPiece);
        // The middle names the chord for a later Cut. Its ends may shift a little under the other
        // tolerance, but the middle still lies between them.
        const double middle = (begin.along + end.along) / 2;
        // A point on the outline lies in one part, unless the cut ends there.
        const bool isOnCut = std::abs(line.Side(point)) <= SamePlace && line.Along(point) >= begin.along - SamePlace &&
                             line.Along(point) <= end.along + SamePlace;
        // A point on the cut itself gets both parts. The left one is what remains of the whole:
        // 100 with 35 on the right leaves 65.
        if (position != GMPosition::Outside)
            parts.push_back({right, middle, true});
        if (position == GMPosition::Outside || isOnCut)
            parts.push_back({whole - right, middle, false});
    }
    return parts;
}

// Follows the contours and, where they meet the cut, the cut up to the next contour.
class AreaCutter::Builder
{
public:
    Builder(const AreaCutter& cutter, const Crossings& crossings, const CQvPoint2& direction)
        : cutter_(cutter), crossings_(crossings), direction_(direction)
    {
        // The inverse of order: from an index in the list to its place along the line. Order 0, 2,
        // 3, 1 gives ranks 0, 3, 1, 2.
        rank_.resize(crossings.order.size());
        for (std::size_t i = 0; i < crossings.order.size(); ++i)
            rank_[crossings.order[i]] = i;
        for (const Contour& contour : cutter.contours_)
            arcs_.emplace_back(contour.vertices, cutter.kept_);
    }

    QvPoints3 Part(bool isRight, const QvPoints3& outerPiece) const
    {
        std::vector<QvPoints3> rings = Rings(isRight);
        for (std::size_t i = 0; i < cutter_.contours_.size(); ++i) {
            const bool isCut = std::ranges::count(crossings_.list, i, &Crossing::contour) > 0;
            if (!isCut && cutter_.LiesIn(outerPiece, cutter_.contours_[i]))
                rings.push_back(arcs_[i].WholeContour());
        }
        // Outlines go before holes. This and isHole below rely on the inner direction, so both
        // must come before the rings are turned back.
        std::ranges::stable_partition(rings, [](const QvPoints3& ring) { return SignedArea(ring) > 0; });
        QvPoints3 part;
        for (QvPoints3& ring : rings) {
            const bool isHole = SignedArea(ring) < 0;
            if (cutter_.isTurned_)
                ring = GMChngPolylineDirect(std::move(ring));
            // Set after the reversal, because the flag belongs on the point that comes first in
            // the finished ring.
            ring.front().flags |= isHole ? VertexFlag::Hole : VertexFlag::OuterContour;
            part.insert(part.end(), ring.begin(), ring.end());
        }
        return GMDeleteDoubleStcFrtrs(part);
    }

private:
    std::vector<QvPoints3> Rings(bool isRight) const
    {
        std::vector<QvPoints3> rings;
        std::vector<bool> isDone(crossings_.list.size());
        // Each crossing that leads to the wanted side starts exactly one piece. Those not reached
        // by an earlier ring begin a new one, so a part may fall into several rings.
        for (std::size_t start = 0; start < crossings_.list.size(); ++start) {
            if (isDone[start] || crossings_.list[start].goesRight != isRight)
                continue;
            QvPoints3 ring;
            for (std::size_t from = start; !isDone[from];) {
                isDone[from] = true;
                const std::size_t to = crossings_.NextOnContour(from);
                AddPiece(crossings_.list[from], crossings_.list[to], ring);
                const std::size_t place = rank_[to];
                // For the right part a piece ends at an even place and the cut leads on to the
                // next one; for the left part it ends at an odd place and the cut leads back. The
                // alternation made by InOrder keeps both within bounds. With a hole at places 1
                // and 2, the right ring goes 3, 0, 1, 2 and back to 3, so the hole becomes a
                // notch.
                from = crossings_.order[isRight ? place + 1 : place - 1];
            }
            ring.push_back(ring.front());
            ring.back().flags = {};
            rings.push_back(std::move(ring));
        }
        return rings;
    }

    void AddPiece(const Crossing& from, const Crossing& to, QvPoints3& ring) const
    {
        const CutArcs& arcs = arcs_[from.contour];
        CutArcs::Piece piece;
        // The contours hold points instead of arcs, so a crossing found on such an edge lies on a
        // short chord and is moved to the arc itself.
        const auto placeOf = [&](const Crossing& one) {
            return CQvPoint3(arcs.PlaceOnArc(one.edge, one.point, direction_));
        };
        piece.Add(placeOf(from), arcs.ArcOfEdge(from.edge));
        const QvPoints3& vertices = cutter_.contours_[from.contour].vertices;
        VisitBetween(vertices.size() - 1, from.edge, to.edge,
                     [&](std::size_t i) { piece.Add(vertices[i], arcs.ArcOfEdge(i)); });
        // No edge of the contour follows the last point; the cut goes on from there, and it is
        // straight.
        piece.Add(placeOf(to), CutArcs::NoArc);
        const QvPoints3 points = arcs.WithArcs(piece);
        ring.insert(ring.end(), points.begin(), points.end());
    }

    // Both references are kept, so the cutter and the crossings must outlive the builder.
    const AreaCutter& cutter_;
    const Crossings& crossings_;
    CQvPoint2 direction_; // of the cut
    std::vector<std::size_t> rank_;
    // One for each contour, with the same index as in contours_.
    std::vector<CutArcs> arcs_;
};

std::pair<QvPoints3, QvPoints3> AreaCutter::Cut(const CuttingLine& line, double chordAt) const
{
    const Crossings outer = OuterCrossings(line, SamePlace);
    for (std::size_t i = 0; i + 1 < outer.order.size(); i += 2) {
        const Crossing& begin = outer.list[outer.order[i]];
        const Crossing& end = outer.list[outer.order[i + 1]];
        // chordAt is a position along the line, such as the middle that PartsWith gives. If no
        // chord contains it, both results are empty.
        if (chordAt < begin.along || chordAt > end.along)
            continue;
        const Crossings crossings = ChordCrossings(line, begin, end, SamePlace);
        const Builder builder(*this, crossings, line.direction);
        // The right part comes first, then the left one.
        return {builder.Part(true, OuterPiece(end, begin)), builder.Part(false, OuterPiece(begin, end))};
    }
    return {};
}

} // namespace qv
