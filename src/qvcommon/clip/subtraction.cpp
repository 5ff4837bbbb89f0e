/*
 * Subtracts one area from another by working on edges. GMSubStcFromStc first finds out how the
 * vertices of the subtracted area lie. If they are inside, its contours become holes; otherwise
 * one contour of each area goes to ContourSubtraction. There Subtract adds the pieces of the
 * subtracted ring that run inside and drops the edges it covers, and Contours, called after it,
 * links the rest into rings. A comparison of areas at the end rejects a result that does not add
 * up.
 */
#include "qvcommon/clip/subtraction.h"

#include "qvcommon/geometry/closedcontours.h"
#include "qvcommon/geometry/contours.h"
#include "qvcommon/geometry/inpoly.h"
#include "qvcommon/geometry/measures.h"
#include "qvcommon/geometry/reversal.h"
#include "qvcommon/geometry/vectors.h"
#include "qvcommon/text/texttable.h"

#include <algorithm>
#include <numbers>
#include <optional>

namespace {

using qv::Vertices;

constexpr int textNoCommonPart = 3157;
constexpr int textDifferentContours = 3158;

Vertices WithoutClosingPoint(Vertices contour)
{
    const bool isClosed = contour.size() > 1 && contour.front().EqualsXY(contour.back(), 0);
    return contour.first(contour.size() - (isClosed ? 1 : 0));
}

// `isUsed` tells Contours to pass over the edge: it was dropped as covered or is already part of a
// ring.
struct Edge
{
    CQvPoint3 from; // with the marks of this edge
    CQvPoint3 to;
    bool isUsed = false;
};

// Finds edges by the place where they start.
class EdgeStarts
{
public:
    // Keeps a view of the edges: their vector must not grow and no `from` may change while this is
    // in use. `isUsed` may.
    explicit EdgeStarts(std::span<const Edge> edges) : edges_(edges)
    {
        for (std::size_t i = 0; i < edges.size(); ++i)
            order_.push_back(i);
        std::ranges::sort(order_, {}, [&](std::size_t i) { return edges[i].from.x; });
    }

    std::vector<std::size_t> At(const CQvPoint2& point, double tolerance) const
    {
        std::vector<std::size_t> found;
        const auto x = [&](std::size_t i) { return edges_[i].from.x; };
        for (auto i = std::ranges::lower_bound(order_, point.x - tolerance, {}, x);
             i != order_.end() && x(*i) <= point.x + tolerance; ++i)
            if (edges_[*i].from.EqualsXY(point, tolerance))
                found.push_back(*i);
        return found;
    }

private:
    std::span<const Edge> edges_;
    std::vector<std::size_t> order_;
};

// The boundary of a difference is that of the area and the reversed one of what is subtracted, without the pieces that
// both have in common.
class ContourSubtraction
{
public:
    // `side`: +1 when the area lies to the left of the contour, -1 to the right.
    ContourSubtraction(const qv::AreaLocator& area, Vertices contour, int side) : area_(area), side_(side)
    {
        const Vertices ring = WithoutClosingPoint(contour);
        for (std::size_t i = 0; i < ring.size(); ++i)
            edges_.push_back({ring[i], ring[i + 1 < ring.size() ? i + 1 : 0]});
    }

    // False when the subtracted contour crosses this one between vertices.
    bool Subtract(Vertices contour)
    {
        QvPoints3 ring(contour.begin(), contour.end());
        // Now what remains beside the subtracted ring lies on the same side as the area along the
        // contour, so pieces of both can be linked.
        if (GMPolyDirection(ring) == side_)
            ring = GMChngPolylineDirect(std::move(ring));
        ring.resize(WithoutClosingPoint(ring).size());

        const EdgeStarts vertices(edges_);
        const auto vertexAt = [&](const CQvPoint3& point) {
            const std::vector<std::size_t> found = vertices.At(point, qv::SamePlace);
            return found.empty() ? std::nullopt : std::optional(found.front());
        };
        const auto shared =
            std::ranges::find_if(ring, [&](const CQvPoint3& point) { return vertexAt(point).has_value(); });
        if (shared == ring.end())
            return false;
        // From a shared vertex on, each piece runs to the next shared one. Ring A B C D sharing B
        // and D becomes B C D A B, with the pieces B C D and D A B. With one shared vertex the
        // whole ring is one piece.
        std::rotate(ring.begin(), shared, ring.end());
        ring.push_back(ring.front());

        std::vector<Edge> added;
        std::size_t first = 0;
        std::size_t from = *vertexAt(ring.front());
        for (std::size_t last = 1; last < ring.size(); ++last) {
            const std::optional<std::size_t> to = vertexAt(ring[last]);
            if (!to)
                continue;
            const Vertices piece(ring.data() + first, last - first + 1);
            const std::optional<bool> isInside = IsInside(piece);
            if (!isInside)
                return false;
            if (*isInside)
                AddPiece(added, piece, edges_[from].from, edges_[*to].from);
            first = last;
            from = *to;
        }
        // `vertices` is a view of `edges_`, so new edges wait in `added` until the lookups are
        // over. DropCovered thus weighs just the edges of the contour.
        DropCovered(ring);
        edges_.insert(edges_.end(), added.begin(), added.end());
        return true;
    }

    // Closed and marked, outer ones first.
    std::vector<QvPoints3> Contours()
    {
        // An edge is followed until no unused one goes on. Afterwards they are all used, so a
        // second call would find none.
        std::vector<QvPoints3> contours;
        const EdgeStarts starts(edges_);
        for (std::size_t i = 0; i < edges_.size(); ++i) {
            QvPoints3 way;
            for (std::optional<std::size_t> edge = i; edge && !edges_[*edge].isUsed;
                 edge = Next(starts, edges_[*edge])) {
                edges_[*edge].isUsed = true;
                way.push_back(edges_[*edge].from);
            }
            for (QvPoints3& ring : qv::CutIntoRings(way, qv::WayThroughStart::GoesOn))
                contours.push_back(Marked(std::move(ring)));
        }
        std::ranges::stable_partition(
            contours, [](const QvPoints3& contour) { return contour.front().flags.Has(VertexFlag::OuterContour); });
        return contours;
    }

private:
    // A piece runs from one vertex of the contour to another and meets none between. Nothing when it crosses an edge.
    std::optional<bool> IsInside(Vertices piece) const
    {
        const auto isInside = [&](const CQvPoint2& point) { return area_.Locate(point) == GMPosition::Inside; };
        // A single edge has no vertex between its ends, so its middle decides.
        if (piece.size() == 2)
            return isInside(qv::Middle(piece[0], piece[1]));
        const Vertices between = piece.subspan(1, piece.size() - 2);
        const auto inside = static_cast<std::size_t>(std::ranges::count_if(between, isInside));
        // With 3 vertices between, 3 inside means inside and 0 means not; 1 or 2 mean that the
        // piece crosses an edge on its way.
        if (inside != 0 && inside != between.size())
            return std::nullopt;
        return inside != 0;
    }

    // Shared vertices are taken from the contour, to the last digit.
    static void AddPiece(std::vector<Edge>& edges, Vertices piece, CQvPoint3 from, const CQvPoint3& to)
    {
        // The flags belong to the edge that leaves a vertex, here the piece's. The place must be
        // the contour's own, because Next looks for the following edge with tolerance 0. P0 P1 P2
        // gives the edges from-P1 and P1-to.
        from.flags = piece.front().flags;
        for (std::size_t i = 1; i < piece.size(); ++i) {
            edges.push_back({from, i + 1 < piece.size() ? piece[i] : to});
            from = piece[i];
        }
    }

    // What of the boundary lies in the subtracted area goes with it. `ring` runs the other way than the contour,
    // closed.
    void DropCovered(const QvPoints3& ring)
    {
        std::vector<Edge> subtracted;
        QvPoints3 outline;
        for (std::size_t i = 1; i < ring.size(); ++i) {
            subtracted.push_back({ring[i - 1], ring[i]});
            outline.emplace_back(ring[i].x, ring[i].y); // without marks
        }
        const EdgeStarts starts(subtracted);
        const auto runs = [&](const CQvPoint3& from, const CQvPoint3& to) {
            return std::ranges::any_of(starts.At(from, qv::SamePlace),
                                       [&](std::size_t i) { return subtracted[i].to.EqualsXY(to, qv::SamePlace); });
        };
        const qv::AreaLocator area(outline, 0);
        // An edge that the ring runs backwards has the subtracted area on the same side as the
        // area and goes. One that it runs forwards has it on the other side and stays. For the
        // rest the middle decides, which on a common edge would lie on the boundary itself.
        for (Edge& edge : edges_)
            // On a common edge both may lie on one side, or one beside the other.
            edge.isUsed =
                runs(edge.to, edge.from) ||
                (!runs(edge.from, edge.to) && area.Locate(qv::Middle(edge.from, edge.to)) == GMPosition::Inside);
    }

    // Where several edges go on, the one that turns most to the side of the area.
    std::optional<std::size_t> Next(const EdgeStarts& starts, const Edge& edge) const
    {
        std::optional<std::size_t> best;
        double least = qv::NotSet;
        for (const std::size_t i : starts.At(edge.to, 0)) {
            const double turn = side_ * (GMVectAngle(edge.to, edges_[i].to) - GMVectAngle(edge.to, edge.from));
            // Angles count from the way back and are lifted above 0: -π/2 becomes 3π/2. Straight
            // back, 0, becomes 2π and so comes after the other ways.
            const double angle = turn > 0 ? turn : turn + 2 * std::numbers::pi;
            if (!edges_[i].isUsed && angle < least) {
                least = angle;
                best = i;
            }
        }
        return best;
    }

    QvPoints3 Marked(QvPoints3 ring) const
    {
        // The start of an old contour may now lie anywhere in the ring, so old marks go before the
        // front gets the new one.
        for (CQvPoint3& point : ring)
            point.flags.Set(ContourStart, false);
        ring.back().flags.Set(VertexFlag::Gap | VertexFlag::ArcStart, false);
        // `side_` is also the direction of a ring that has the area within it.
        ring.front().flags.Set(GMPolyDirection(ring) == side_ ? VertexFlag::OuterContour : VertexFlag::Hole);
        return ring;
    }

    const qv::AreaLocator& area_;
    int side_;
    std::vector<Edge> edges_;
};

void Append(QvPoints3& to, Vertices contour)
{
    to.insert(to.end(), contour.begin(), contour.end());
}

// What surrounded a part of the subtracted area surrounds a hole now, and the other way round.
void AppendInverted(QvPoints3& to, Vertices contour)
{
    // `contour` needs at least one vertex and must not be a view of `to`, which may move as it
    // grows. The vertices keep their order; just the mark changes.
    Append(to, contour);
    VertexFlags& flags = to[to.size() - contour.size()].flags;
    const bool wasHole = flags.Has(VertexFlag::Hole);
    flags.Set(ContourStart, false);
    flags.Set(wasHole ? VertexFlag::OuterContour : VertexFlag::Hole);
}

// The counts tell how vertices of the subtracted area lie to the other one. A closing vertex
// counts again, so they are fit just for comparing with 0.
struct SharedVertices
{
    QvPoints3 points;
    std::size_t contour = 0; // of the subtracted area, the one that holds the first of them
    std::size_t inside = 0;
    std::size_t onEdge = 0;
    std::size_t outside = 0;
};

SharedVertices FindShared(const qv::AreaLocator& area, std::span<const Vertices> subtracted)
{
    SharedVertices shared;
    for (std::size_t contour = 0; contour < subtracted.size(); ++contour)
        for (const CQvPoint3& point : subtracted[contour]) {
            const GMPosition position = area.Locate(point);
            shared.inside += position == GMPosition::Inside;
            shared.onEdge += position == GMPosition::OnEdge;
            shared.outside += position == GMPosition::Outside;
            if (position != GMPosition::AtVertex)
                continue;
            if (shared.points.empty())
                shared.contour = contour;
            shared.points.push_back(point);
        }
    return shared;
}

bool HoldsAll(Vertices contour, const QvPoints3& points)
{
    // True when there are no points, which is why the caller asks for that first.
    return std::ranges::all_of(points, [&](const CQvPoint3& point) {
        return std::ranges::any_of(contour,
                                   [&](const CQvPoint3& vertex) { return vertex.EqualsXY(point, qv::SamePlace); });
    });
}

// A region may come marked as what it was elsewhere, a hole perhaps; here its first contour surrounds the others.
QvPoints3 AsRegion(Vertices points)
{
    QvPoints3 region(points.begin(), points.end());
    if (!region.empty()) {
        region.front().flags.Set(ContourStart, false);
        region.front().flags.Set(VertexFlag::OuterContour);
    }
    return region;
}

} // namespace

qv::Result<QvPoints3> GMSubStcFromStc(std::span<const CQvPoint3> from, std::span<const CQvPoint3> region)
{
    // The contours below are views of these copies, which must stay unchanged.
    const QvPoints3 area = AsRegion(from);
    const QvPoints3 subtracted = AsRegion(region);
    const auto fail = [](int text) { return CQvError(qv::CommonText(text)).SetErrFileAndLine(); };
    constexpr double smallestCommonArea = 0.01;
    const std::vector<Vertices> contours = qv::ContoursOf(area);
    const std::vector<Vertices> subtractedContours = qv::ContoursOf(subtracted);
    const qv::AreaLocator locator(area);
    const SharedVertices shared = FindShared(locator, subtractedContours);
    // A vertex within an edge would require splitting that edge, which ContourSubtraction does not
    // do. The common area is computed just when no vertex lies inside.
    if (shared.onEdge > 0 || (shared.inside == 0 && GMPolyIntArea(area, subtracted) <= smallestCommonArea))
        return fail(textNoCommonPart);

    QvPoints3 result;
    // `onEdge` is 0 by now, so the vertices that were counted all lie inside.
    if (shared.points.empty() && shared.outside == 0) {
        Append(result, area);
        for (const Vertices contour : subtractedContours)
            AppendInverted(result, contour);
        return result;
    }
    // A sole contour is taken even without shared vertices; Subtract fails if it finds none. Of
    // several, one must hold all shared vertices, because the edges of just one are worked on.
    const auto worked = contours.size() == 1 ? contours.begin() : std::ranges::find_if(contours, [&](Vertices contour) {
        return !shared.points.empty() && HoldsAll(contour, shared.points);
    });
    if (worked == contours.end())
        return fail(textDifferentContours);

    // Beside a hole the area lies on the outer side: direction 1 gives side 1 for an outer contour
    // and -1 for a hole.
    const bool isHole = contours.size() > 1 && worked->front().flags.Has(VertexFlag::Hole);
    ContourSubtraction difference(locator, *worked, GMPolyDirection(*worked) * (isHole ? -1 : 1));
    if (!difference.Subtract(subtractedContours[shared.contour]))
        return fail(textNoCommonPart);
    for (auto contour = contours.begin(); contour != contours.end(); ++contour) {
        if (contour != worked)
            Append(result, *contour);
        else
            for (const QvPoints3& made : difference.Contours())
                Append(result, made);
    }
    // A hole of the subtracted area takes nothing away, so what it surrounds stays as a part with
    // its own outer contour.
    for (std::size_t i = 0; i < subtractedContours.size(); ++i)
        if (i != shared.contour)
            AppendInverted(result, subtractedContours[i]);
    // Where edges cross between vertices, or a hole reaches out, too, something else is left.
    const double rest = GMPolyArea(area) - GMPolyIntArea(area, subtracted);
    // With an area of 100 and 30 in common the result must measure 70. The slack grows with the
    // subtracted boundary, as vertices within SamePlace of each other were taken as one.
    if (std::abs(GMPolyArea(result) - rest) > smallestCommonArea + qv::SamePlace * GMPolyLen(subtracted))
        return fail(textDifferentContours);
    return result;
}
