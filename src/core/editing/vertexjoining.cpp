// Joining the geometries of two objects that share an end, an edge, or nearly so.
#include "core/database/gdatabase.h"
#include "core/editing/vertexlists.h"
#include "qvcommon/geometry/edgeruns.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <unordered_map>

namespace qv {

namespace {

// Four entries are the least. The triangle 1 2 3 1 is closed; 1 2 1 runs out and back and counts
// as an open line.
bool IsClosed(const StoredVertices& list)
{
    return list.size() > 3 && list.front().point == list.back().point;
}

// --- Closed outlines

// A closed list without its repeated end, walked in a circle.
class Ring
{
public:
    // Cuts off the last entry without a look at it, so callers make sure first that the list is
    // closed.
    explicit Ring(const StoredVertices& closed) : vertices_(closed.begin(), closed.end() - 1)
    {
        // A point that the outline passes twice keeps its first place; PlaceOf and Direction know
        // of no other.
        for (std::size_t i = 0; i < vertices_.size(); ++i)
            places_.emplace(vertices_[i].point, i);
    }

    std::size_t Size() const { return vertices_.size(); }
    // Wraps, so an index may run past the end. The vertex before i is At(i + Size() - 1), since i
    // - 1 would fall below zero at the first one.
    const VERTSTC& At(std::size_t i) const { return vertices_[i % Size()]; }
    bool Holds(std::uint32_t point) const { return places_.contains(point); }
    // Throws for a point that the ring does not hold. Direction asks Holds first, and JoinRings
    // looks up an end of a shared side.
    std::size_t PlaceOf(std::uint32_t point) const { return places_.at(point); }
    bool HoldsAll(const Ring& other) const
    {
        return std::ranges::all_of(other.vertices_, [this](const VERTSTC& vertex) { return Holds(vertex.point); });
    }
    // +1 when the ring runs from a to b, -1 from b to a, 0 when they are no neighbours.
    int Direction(std::uint32_t a, std::uint32_t b) const
    {
        if (!Holds(a) || !Holds(b))
            return 0;
        const std::size_t at = PlaceOf(a);
        // In the ring 1 2 3 4, from 4 to 1 gives 1 and from 1 to 4 gives -1, because the walk goes
        // on over the end.
        return At(at + 1).point == b ? 1 : At(at + Size() - 1).point == b ? -1 : 0;
    }

private:
    StoredVertices vertices_;
    std::unordered_map<std::uint32_t, std::size_t> places_;
};

// Compares the points alone; start, direction and marks may differ.
bool HaveSamePoints(const Ring& a, const Ring& b)
{
    return a.HoldsAll(b) && b.HoldsAll(a);
}

// Leaves out the run of sides that both rings have. With A = 1 2 3 4 1 and B = 2 5 6 3 2 the
// shared side is 2-3, so `from` is 1 and `to` is 2. A gives 3 4 1, B gives 2 5 6, and the first
// point closes the ring: 3 4 1 2 5 6 3.
std::optional<StoredVertices> JoinRings(const StoredVertices& listA, const StoredVertices& listB)
{
    const Ring a(listA), b(listB);
    if (HaveSamePoints(a, b))
        return listA;
    const auto isShared = [&](std::size_t i) { return b.Direction(a.At(i).point, a.At(i + 1).point) != 0; };
    std::size_t from = 0;
    // Looks for a shared side whose predecessor is not shared, so that a run that goes on over the
    // end of the list is taken from its true start. Rings that touch in a point alone have no such
    // side and do not join.
    while (from < a.Size() && !(isShared(from) && !isShared(from + a.Size() - 1)))
        ++from;
    if (from == a.Size())
        return {};
    std::size_t to = from + 1;
    // Ends after one round at the latest, because the side before `from` is not shared. `to` may
    // lie beyond Size(); At wraps it.
    while (isShared(to))
        ++to;

    // Along A from the end of the shared run round to its start, then along B back to its end. An arc that ran on into
    // the shared run ends there.
    StoredVertices joined;
    // An arc takes its start and the two vertices after it. If 1 2 3 was an arc of A and the side
    // 2-3 goes, a mark left on 1 would bend the outline through the first vertex of B instead.
    const auto endArc = [&joined] {
        if (!joined.empty())
            joined.back().flags = joined.back().flags.Without(VertexFlag::ArcStart);
    };
    for (std::size_t i = to; i < from + a.Size(); ++i)
        joined.push_back(a.At(i));
    endArc();
    const bool sameDirection = b.Direction(a.At(from).point, a.At(from + 1).point) > 0;
    // B has to leave the start of the run on its far side. If it walked the shared side as A does,
    // it would go straight along the run that is to vanish, so it is turned.
    const StoredVertices way = sameDirection ? Reversed(listB) : listB;
    const Ring back(way);
    for (std::size_t i = back.PlaceOf(a.At(from).point); back.At(i).point != a.At(to).point; ++i)
        joined.push_back(back.At(i));
    endArc();
    joined.push_back({joined.front().point, {}});
    return joined;
}

// --- Open lines

CQvPoint2 PositionOf(const CGDatabase& database, const VERTSTC& vertex)
{
    const MapObject* point = database.GetVertexPoint(vertex);
    return point ? point->position : CQvPoint2();
}

// `b` behind `a`, both turned so that the ends that meet lie in the middle.
StoredVertices Attached(const StoredVertices& a, const StoredVertices& b, bool atFrontOfA, bool atFrontOfB,
                        bool bridgesGap)
{
    // `a` keeps its direction and only `b` is turned. 1 2 3 and 1 4 meet at both fronts: `b`
    // becomes 4 1 and goes first, which gives 4 1 2 3.
    StoredVertices first = atFrontOfA ? (atFrontOfB ? Reversed(b) : b) : a;
    StoredVertices second = atFrontOfA ? a : (atFrontOfB ? b : Reversed(b));
    // The mark stands for the side after its vertex, so it goes on the last one of the first part,
    // and both ends stay. Without a gap the two ends are one point, and the copy with the marks of
    // the second part is kept.
    if (bridgesGap)
        first.back().flags |= VertexFlag::Gap;
    else
        first.pop_back();
    first.insert(first.end(), second.begin(), second.end());
    return first;
}

// Also takes a closed list if the other one is open. Neither list may be empty.
std::optional<JoinedVertices> JoinLines(const CGDatabase& database, const StoredVertices& a, const StoredVertices& b,
                                        std::optional<double> maximumGap)
{
    struct Ends
    {
        bool frontOfA, frontOfB;
    };
    // The order is a preference: end of A to front of B comes first, as nothing has to be turned
    // or put in front there. min_element keeps to it among equal distances.
    constexpr std::array<Ends, 4> all = {{{false, true}, {true, false}, {true, true}, {false, false}}};
    const auto end = [](const StoredVertices& list, bool front) { return front ? list.front() : list.back(); };
    // Compares points, not positions. Two points at the same place do not match here, but can
    // still be joined below over a gap of 0.
    for (const Ends& ends : all)
        if (end(a, ends.frontOfA).point == end(b, ends.frontOfB).point)
            return JoinedVertices{Attached(a, b, ends.frontOfA, ends.frontOfB, false), 0};
    if (!maximumGap)
        return {};
    const auto distance = [&](const Ends& ends) {
        const CQvPoint2 from = PositionOf(database, end(a, ends.frontOfA));
        const CQvPoint2 to = PositionOf(database, end(b, ends.frontOfB));
        return std::hypot(from.x - to.x, from.y - to.y);
    };
    const Ends nearest = *std::ranges::min_element(all, {}, distance);
    const double gap = distance(nearest);
    // A gap of exactly the maximum is still bridged.
    if (gap > *maximumGap)
        return {};
    return JoinedVertices{Attached(a, b, nearest.frontOfA, nearest.frontOfB, true), gap};
}

// --- Areas and outlines with two edges

struct Contour
{
    StoredVertices vertices; // without the mark of its start, since a joined one may start elsewhere
    VertexFlags start;
    bool IsHole() const { return start.Has(VertexFlag::Hole); }
};

std::vector<Contour> ContoursOf(const StoredVertices& list)
{
    std::vector<Contour> contours;
    for (const VERTSTC& vertex : list) {
        // The first vertex opens a contour even without a mark; the start is then empty.
        if (contours.empty() || vertex.flags.HasAny(ContourStart))
            contours.push_back({{}, vertex.flags & ContourStart});
        contours.back().vertices.push_back({vertex.point, vertex.flags.Without(ContourStart)});
    }
    // One or two vertices enclose nothing and do not come into the merged list.
    std::erase_if(contours, [](const Contour& contour) { return contour.vertices.size() < 3; });
    return contours;
}

// An island that is as large as the hole leaves neither.
bool Fills(const Contour& a, const Contour& b)
{
    // Both must be closed before a Ring is made of them, so the order of these conditions matters.
    return a.IsHole() != b.IsHole() && IsClosed(a.vertices) && IsClosed(b.vertices) &&
           HaveSamePoints(Ring(a.vertices), Ring(b.vertices));
}

std::optional<JoinedVertices> MergeContours(const CGDatabase& database, const StoredVertices& a,
                                            const StoredVertices& b)
{
    std::vector<Contour> contours = ContoursOf(a);
    bool isJoined = false;
    for (Contour next : ContoursOf(b)) {
        // A joined contour may touch a further one now, so it looks for partners until there is none.
        for (std::size_t i = 0; i < contours.size();) {
            // No maximum gap is passed on, so contours join only where they share points.
            const auto joined = JoinVertexLists(database, contours[i].vertices, next.vertices);
            if (!joined) {
                ++i;
                continue;
            }
            isJoined = true;
            // Has to be found out before `next` is overwritten and the partner erased.
            const bool isFilled = Fills(contours[i], next);
            // A hole stays a hole, whichever side it came from. A filled one leaves an empty
            // contour, which JoinVertexLists refuses to join with anything and which adds no
            // vertices to the result.
            next = isFilled ? Contour()
                            : Contour{joined->vertices,
                                      contours[i].IsHole() || next.start.IsEmpty() ? contours[i].start : next.start};
            contours.erase(contours.begin() + static_cast<std::ptrdiff_t>(i));
            // Starts over, since contours that did not fit before may fit the larger one. Each
            // join takes one contour away, so this comes to an end.
            i = 0;
        }
        contours.push_back(std::move(next));
    }
    // Areas that merely lie apart are not put into one list. Once a single pair has joined, the
    // other contours are kept beside it.
    if (!isJoined)
        return {};
    JoinedVertices result;
    for (Contour& contour : contours) {
        if (!contour.vertices.empty())
            contour.vertices.front().flags |= contour.start;
        result.vertices.insert(result.vertices.end(), contour.vertices.begin(), contour.vertices.end());
    }
    return result;
}

struct JoinedEdges
{
    JoinedVertices first, second;
    double SmallerGap() const { return std::min(first.gap, second.gap); }
};

// Both edges must find their counterpart; one alone would leave the outline torn.
std::optional<JoinedEdges> JoinEdges(const CGDatabase& database, const Edges& a, const Edges& b,
                                     std::optional<double> maximumGap)
{
    const auto first = JoinVertexLists(database, a.first, b.first, maximumGap);
    const auto second = JoinVertexLists(database, a.second, b.second, maximumGap);
    return first && second ? std::optional(JoinedEdges{*first, *second}) : std::nullopt;
}

StoredVertices WithEdgesSwapped(StoredVertices list)
{
    // Vertices of both edges or of neither stay as they are.
    for (VERTSTC& vertex : list)
        if (const VertexFlags edge = vertex.flags & AnyEdge; !edge.Has(AnyEdge) && !edge.IsEmpty())
            vertex.flags = vertex.flags.Without(AnyEdge) |
                           (edge.Has(VertexFlag::FirstEdge) ? VertexFlag::SecondEdge : VertexFlag::FirstEdge);
    return list;
}

std::optional<JoinedVertices> MergeOutlines(const CGDatabase& database, const Edges& a, const StoredVertices& b,
                                            std::optional<double> maximumGap)
{
    // The first edge of one outline may continue the second of the other, so both pairings are
    // tried. Gaps of 0 and 3 straight against 2 and 4 crossed make it straight, because the
    // smaller gap of each pairing decides.
    const auto straight = JoinEdges(database, a, SplitEdges(b), maximumGap);
    const auto crossed = JoinEdges(database, a, SplitEdges(WithEdgesSwapped(b)), maximumGap);
    const bool isStraight = straight && (!crossed || crossed->SmallerGap() > straight->SmallerGap());
    if (!straight && !crossed)
        return {};
    const JoinedEdges& edges = isStraight ? *straight : *crossed;
    JoinedVertices result = edges.first;
    StoredVertices second = edges.second.vertices;
    // SplitEdges put a vertex of both edges into both lists. Where they meet it becomes one vertex
    // again, with the marks of both.
    if (result.vertices.back().point == second.front().point) {
        second.front().flags |= result.vertices.back().flags;
        result.vertices.pop_back();
    }
    result.vertices.insert(result.vertices.end(), second.begin(), second.end());
    // The pairing was chosen by the smaller gap, but the caller is told the wider one.
    result.gap = std::max(edges.first.gap, edges.second.gap);
    return result;
}

} // namespace

std::optional<JoinedVertices> JoinVertexLists(const CGDatabase& database, const StoredVertices& a,
                                              const StoredVertices& b, std::optional<double> maximumGap)
{
    if (a.empty() || b.empty())
        return {};
    // One open list is enough to treat both as lines. Two closed ones need a common side, and the
    // maximum gap has no say.
    if (!IsClosed(a) || !IsClosed(b))
        return JoinLines(database, a, b, maximumGap);
    std::optional<StoredVertices> joined = JoinRings(a, b);
    return joined ? std::optional(JoinedVertices{std::move(*joined), 0}) : std::nullopt;
}

std::optional<JoinedVertices> MergeVertexLists(const CGDatabase& database, const StoredVertices& a,
                                               const StoredVertices& b, bool byContours,
                                               std::optional<double> maximumGap)
{
    // The maximum gap is not used for contours.
    if (byContours)
        return MergeContours(database, a, b);
    const Edges edgesA = SplitEdges(a), edgesB = SplitEdges(b);
    // If either list lacks one of the edges there is nothing to pair, and both are joined as plain
    // lists.
    const bool areOutlines =
        !edgesA.first.empty() && !edgesA.second.empty() && !edgesB.first.empty() && !edgesB.second.empty();
    return areOutlines ? MergeOutlines(database, edgesA, b, maximumGap) : JoinVertexLists(database, a, b, maximumGap);
}

} // namespace qv
