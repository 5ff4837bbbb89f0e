/*
 * Turns an arrangement of rings into the contours that enclose the result of an operation. Each
 * stretch is judged by the cover on its two sides: where only one side belongs to the result, the
 * stretch is boundary and is given the direction that keeps the result on its left. The boundary
 * stretches are then linked node by node, followed, and cut into contours that pass no node twice.
 * Unsound arrangements or covers yield nothing instead of a partial result. Sorting is a separate
 * step, for it needs only the finished contours.
 */
#include "qvcommon/clip/boundary.h"

#include "qvcommon/clip/cover.h"
#include "qvcommon/clip/exactside.h"

#include <algorithm>
#include <array>

namespace qv::clip {

namespace {

// A vertex in the middle of a line due north adds nothing to the shape, and callers count on results without it.
bool IsOnMeridian(const CQvPoint2& a, const CQvPoint2& b, const CQvPoint2& c)
{
    return a.y == b.y && b.y == c.y;
}

// A stretch as a part of the boundary: the result lies to its left.
struct BoundaryPart
{
    bool isBoundary = false;
    // Means that the left of the stretch, seen along the ring, is in the result. JoinAt, StartOf
    // and the edge methods read it, and it must outlast isBoundary, which Follow clears.
    bool isForward = false;     // runs along the ring
    bool startsAtTouch = false; // other parts of the boundary pass the start, too
    std::int32_t next = -1;     // the boundary goes on with this stretch
};

// Follows the boundary and cuts it wherever it comes back to a node, so that no contour touches itself.
class ContourBuilder
{
public:
    // Takes over the parts, with isBoundary and isForward already set; the links between them are
    // made in Build. The arrangement and the rings are only referred to, so they must outlive the
    // builder.
    ContourBuilder(const Arrangement& arrangement, const Rings& rings, Scratch<BoundaryPart> parts)
        : arrangement_(arrangement), stretches_(arrangement.Stretches()), rings_(rings), parts_(std::move(parts)),
          placeInPath_(arrangement.CountNodes(), -1, rings.get_allocator()), path_(rings.get_allocator()),
          around_(rings.get_allocator()), outline_(rings.get_allocator()), contours_(rings.get_allocator().resource())
    {
        outline_.reserve(rings.size());
        contours_.points.reserve(rings.size());
    }

    Contours Build()
    {
        // All nodes must be joined before the first contour is followed, because Follow clears
        // isBoundary and JoinAt would then miss those ends.
        for (std::size_t node = 0; node < arrangement_.CountNodes(); ++node)
            JoinAt(static_cast<std::int32_t>(node));
        for (std::size_t i = 0; i < stretches_.size(); ++i)
            if (parts_[i].isBoundary)
                Follow(static_cast<std::int32_t>(i));
        // The contours are moved out and the marks used up, so Build works once for each builder.
        return std::move(contours_);
    }

private:
    // An edge in the direction of the boundary.
    struct Edge
    {
        CQvPoint2 from;
        CQvPoint2 to;
        std::int32_t source;
        std::int32_t otherSource;
    };

    // Leads the boundary through a node so that it turns left as far as it can: parts of the result that only touch
    // there stay apart.
    void JoinAt(std::int32_t node)
    {
        around_.clear();
        for (const StretchEnd& end : arrangement_.EndsAt(node))
            if (parts_[end.stretch].isBoundary)
                around_.push_back(end);
        for (std::size_t i = 0; i < around_.size(); ++i) {
            BoundaryPart& part = parts_[around_[i].stretch];
            // True when the part leaves the node at this end: a forward part leaves at its start,
            // a backward one at its end. The next end around the node then belongs to the part
            // that comes in, with nothing but result between the two, so that one goes on with
            // this part.
            if (part.isForward == around_[i].isStart) {
                // Two ends are one boundary passing through. With four, two boundaries meet here,
                // and each must keep its vertex even if it runs straight on.
                part.startsAtTouch = around_.size() > 2;
                parts_[around_[i + 1 < around_.size() ? i + 1 : 0].stretch].next = around_[i].stretch;
            }
        }
    }

    std::int32_t StartOf(std::int32_t stretch) const
    {
        return parts_[stretch].isForward ? stretches_[stretch].startNode : stretches_[stretch].endNode;
    }

    // Walks along the links from one stretch until it gets to a stretch already used. Suppose the
    // path holds a, b, c and the next stretch starts where b does: b and c become a contour, the
    // path shrinks to a, and the walk goes on from that node. When it is back at the start of a,
    // the rest becomes a contour too and the path is empty.
    void Follow(std::int32_t stretch)
    {
        // A ring that meets no node is a single stretch without ends. It has no place in
        // placeInPath_ and no link to follow, so it is a contour by itself.
        if (StartOf(stretch) == NoNode) {
            parts_[stretch].isBoundary = false;
            AddContour({&stretch, 1});
            return;
        }
        path_.clear();
        while (parts_[stretch].isBoundary) {
            parts_[stretch].isBoundary = false;
            placeInPath_[StartOf(stretch)] = static_cast<std::int32_t>(path_.size());
            path_.push_back(stretch);
            stretch = parts_[stretch].next;
            const std::int32_t start = placeInPath_[StartOf(stretch)];
            if (start >= 0) {
                const std::span<const std::int32_t> contour = std::span(path_).subspan(start);
                // The nodes of the contour leave the path, so that a later pass through one of
                // them does not cut at a place that is gone. This must come before the path is
                // shortened, for the contour is only a view of it.
                for (const std::int32_t part : contour)
                    placeInPath_[StartOf(part)] = -1;
                AddContour(contour);
                path_.resize(start);
            }
        }
    }

    // Writes the outline of a closed run of stretches. Each stretch gives its start and the
    // vertices between its ends; its end is left to the stretch after it, so no node is written
    // twice.
    void AddContour(std::span<const std::int32_t> ring)
    {
        outline_.clear();
        for (std::size_t i = 0; i < ring.size(); ++i) {
            AddStart(ring[i == 0 ? ring.size() - 1 : i - 1], ring[i]);
            AddBetween(ring[i]);
        }
        // Leaving out straight vertices can leave fewer than three, which enclose nothing.
        if (outline_.size() < 3)
            return;
        const auto [west, east] = std::ranges::minmax_element(outline_, clip::IsBefore);
        const CQvPoint2& before = west == outline_.begin() ? outline_.back() : west[-1];
        const CQvPoint2& after = west + 1 == outline_.end() ? outline_.front() : west[1];
        // At an outermost vertex the turn shows the direction of the whole ring, which it need not
        // do elsewhere. As the result lies to the left, a right turn here means that the ring
        // surrounds a hole.
        const bool isHole = Side(before, *west, after) < 0;
        const auto first = static_cast<std::int32_t>(contours_.points.size());
        // Turns the list so that the easternmost vertex comes last. With five vertices and the
        // easternmost at index 2, the order becomes 3, 4, 0, 1, 2.
        contours_.points.insert(contours_.points.end(), east + 1, outline_.end());
        contours_.points.insert(contours_.points.end(), outline_.begin(), east + 1);
        const auto last = static_cast<std::int32_t>(contours_.points.size());
        contours_.all.push_back({first, last, isHole});
    }

    void AddStart(std::int32_t before, std::int32_t stretch)
    {
        const Edge edge = FirstEdge(stretch);
        // A node that only another contour brought about is dropped here, unless parts of the
        // boundary touch in it: then all of them keep the vertex.
        if (parts_[stretch].startsAtTouch || !GoesOnStraight(LastEdge(before), edge))
            outline_.push_back(edge.from);
    }

    // Adds the vertices between the ends of a stretch.
    void AddBetween(std::int32_t number)
    {
        const Stretch& stretch = stretches_[number];
        const std::size_t start = outline_.size();
        for (std::int32_t vertex = stretch.first + 1; vertex != stretch.last;) {
            const std::int32_t next = NextInRing(rings_, vertex);
            // The neighbours are taken from the ring and not from the outline, so a longer run on
            // a meridian loses all its middle vertices, not just every other one.
            if (!IsOnMeridian(rings_[vertex - 1].point, rings_[vertex].point, rings_[next].point))
                outline_.push_back(rings_[vertex].point);
            vertex = next;
        }
        // The vertices were gathered along the ring. Only those of this stretch are turned round;
        // what stands before them, its own start included, is in order already.
        if (!parts_[number].isForward)
            std::reverse(outline_.begin() + static_cast<std::ptrdiff_t>(start), outline_.end());
    }

    // The edge that leaves `vertex` along the ring.
    Edge EdgeAt(std::int32_t vertex, std::int32_t stretch) const
    {
        const CQvPoint2& from = rings_[vertex].point;
        const CQvPoint2& to = rings_[vertex + 1].point;
        const bool isForward = parts_[stretch].isForward;
        // The source is that of the vertex where the edge begins along the ring, even if the
        // boundary runs the other way and the ends are swapped.
        return {isForward ? from : to, isForward ? to : from, rings_[vertex].source, stretches_[stretch].otherSource};
    }
    Edge FirstEdge(std::int32_t stretch) const
    {
        return EdgeAt(parts_[stretch].isForward ? stretches_[stretch].first : stretches_[stretch].last - 1, stretch);
    }
    Edge LastEdge(std::int32_t stretch) const
    {
        return EdgeAt(parts_[stretch].isForward ? stretches_[stretch].last - 1 : stretches_[stretch].first, stretch);
    }

    // True when another contour put the vertex between the two into the middle of an edge.
    static bool GoesOnStraight(const Edge& before, const Edge& edge)
    {
        // Negative sources stand for none and must not match one another.
        const auto isSourceOfEdge = [&](std::int32_t source) {
            return source >= 0 && (source == edge.source || source == edge.otherSource);
        };
        // Off the meridian, lying in line is not enough: both edges must also share a source. A
        // vertex between edges of different sources stays, even if it is exactly in line.
        return IsOnMeridian(before.from, edge.from, edge.to) ||
               ((isSourceOfEdge(before.source) || isSourceOfEdge(before.otherSource)) &&
                Side(before.from, edge.from, edge.to) == 0);
    }

    const Arrangement& arrangement_;
    std::span<const Stretch> stretches_;
    const Rings& rings_;
    Scratch<BoundaryPart> parts_;
    Scratch<std::int32_t> placeInPath_; // of every node; -1 for those off the path
    Scratch<std::int32_t> path_;
    Scratch<StretchEnd> around_;
    Scratch<CQvPoint2> outline_;
    Contours contours_;
};

// Where the sweep of the eye from west to east meets a contour.
struct Start
{
    CQvPoint2 west; // the westernmost vertex
    CQvPoint2 next; // where the southern edge there goes to
    Contour contour;

    bool IsBefore(const Start& other) const
    {
        // Contours may touch in their westernmost vertex. Then the one whose southern edge lies
        // farther south comes first, so an area still comes before a hole that touches it there
        // from within.
        return west == other.west ? Side(west, next, other.next) > 0 : clip::IsBefore(west, other.west);
    }
};

Start StartOf(const Contour& contour, const Scratch<CQvPoint2>& points)
{
    const std::span vertices(points.data() + contour.first, points.data() + contour.last);
    const auto west = std::ranges::min_element(vertices, IsBefore);
    const CQvPoint2& before = west == vertices.begin() ? vertices.back() : west[-1];
    const CQvPoint2& after = west + 1 == vertices.end() ? vertices.front() : west[1];
    // With the result on the left, an area leaves its westernmost vertex along the southern edge,
    // while a hole arrives along it.
    return {*west, contour.isHole ? before : after, contour};
}

// Shared by both ways of counting; isInResult tells for a cover whether such places belong to the
// result.
template <typename IsInResult>
std::optional<Contours> BoundaryOf(Counting counting, const Rings& rings, const EdgeTree& tree, IsInResult isInResult)
{
    const Arrangement arrangement(rings, counting);
    if (!arrangement.IsSound())
        return std::nullopt;
    const std::optional<Scratch<Cover>> covers = CoversToTheRight(arrangement, rings, tree, counting);
    if (!covers)
        return std::nullopt;
    const std::span<const Stretch> stretches = arrangement.Stretches();
    Scratch<BoundaryPart> parts(stretches.size(), rings.get_allocator());
    for (std::size_t i = 0; i < parts.size(); ++i) {
        const Cover right = (*covers)[i];
        // The cover on the left is the one on the right plus the change across the stretch. If the
        // right has cover 1 and the left 3, an intersection has its boundary here and runs
        // forward, whereas a union has both sides inside and no boundary.
        parts[i].isForward = isInResult(SumOf(counting, right, stretches[i].change));
        parts[i].isBoundary = stretches[i].change != 0 && parts[i].isForward != isInResult(right);
    }
    return ContourBuilder(arrangement, rings, std::move(parts)).Build();
}

// The index is a cover made of SubjectBit and ClipBit: 0 is outside both, 1 in the subject only, 2
// in the clip polygon only, 3 in both.
std::array<bool, 4> CoversInResult(QvPoOp operation)
{
    switch (operation) {
    case QvPoOp::Difference:
        return {false, true, false, false};
    case QvPoOp::Intersection:
        return {false, false, false, true};
    case QvPoOp::Xor:
        return {false, true, true, false};
    case QvPoOp::Union:
        return {false, true, true, true};
    }
    return {};
}

} // namespace

std::optional<Contours> BoundaryOf(QvPoOp operation, const Rings& rings, const EdgeTree& tree)
{
    const std::array<bool, 4> isInResult = CoversInResult(operation);
    return BoundaryOf(Counting::Polygons, rings, tree, [&](Cover cover) { return isInResult[cover]; });
}

std::optional<Contours> BoundaryOf(Turning wanted, const Rings& rings, const EdgeTree& tree)
{
    const int sign = wanted == Turning::Left ? 1 : -1;
    // The cover is a net count of turns, positive to the left. A cover of -1 is wanted for the
    // right only, and 0 for neither.
    return BoundaryOf(Counting::Turns, rings, tree, [=](Cover cover) { return cover * sign > 0; });
}

// Reorders only the list of contours; the points stay where they are, so first and last remain
// valid. A hole comes before the area around it, since its westernmost vertex lies farther east,
// or its southern edge farther north where both touch.
void SortFromEast(Contours& contours)
{
    Scratch<Start> starts(contours.all.get_allocator());
    starts.reserve(contours.all.size());
    for (const Contour& contour : contours.all)
        starts.push_back(StartOf(contour, contours.points));
    std::ranges::sort(starts, [](const Start& a, const Start& b) { return b.IsBefore(a); });
    for (std::size_t i = 0; i < starts.size(); ++i)
        contours.all[i] = starts[i].contour;
}

} // namespace qv::clip
