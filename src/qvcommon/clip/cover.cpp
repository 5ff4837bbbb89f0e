/*
 * Finds the cover beside each stretch in two steps. First every component is followed from node to
 * node, starting from an assumed cover of 0, which makes its covers right relative to each other.
 * Then the components are placed from west to east: the cover just south of a component's
 * westernmost vertex, looked up in the edge tree, tells by how much the assumption was off, and
 * that difference goes to all its stretches. Stretches whose change is 0 separate nothing; they
 * join no component and keep the cover 0.
 */
#include "qvcommon/clip/cover.h"

#include "qvcommon/clip/exactside.h"

#include <algorithm>

namespace qv::clip {

namespace {

constexpr std::int32_t none = -1;

// Stretches that hang together: from one of them the cover of all is known.
struct Component
{
    CQvPoint2 west; // the westernmost vertex
    Cover outside;  // to the west of it, as long as only the component itself is looked at
    Cover around;   // what all that surrounds it adds
};

class CoverFinder
{
public:
    CoverFinder(const Arrangement& arrangement, const Rings& rings, const EdgeTree& tree, Counting counting)
        : arrangement_(arrangement), stretches_(arrangement.Stretches()), rings_(rings), tree_(tree),
          counting_(counting), covers_(stretches_.size(), 0, rings.get_allocator()),
          componentOf_(stretches_.size(), none, rings.get_allocator()), components_(rings.get_allocator()),
          isNodeDone_(arrangement.CountNodes(), false, rings.get_allocator()), reached_(rings.get_allocator()),
          stretchOf_(rings.get_allocator())
    {
    }

    std::optional<Scratch<Cover>> Find()
    {
        for (std::size_t i = 0; i < stretches_.size(); ++i)
            if (componentOf_[i] == none && stretches_[i].change != 0 && !FollowComponent(static_cast<std::int32_t>(i)))
                return std::nullopt;
        // Needs the covers of whole components, because it reads what lies beside the westernmost
        // vertex.
        for (std::size_t i = 0; i < stretches_.size(); ++i)
            if (componentOf_[i] != none)
                LookForWest(static_cast<std::int32_t>(i));
        PlaceComponents();
        for (std::size_t i = 0; i < stretches_.size(); ++i)
            if (componentOf_[i] != none)
                covers_[i] = SumOf(counting_, covers_[i], components_[componentOf_[i]].around);
        return std::move(covers_);
    }

private:
    Cover Right(std::int32_t stretch) const { return covers_[stretch]; }
    // The change of a stretch is what is gained in crossing it from right to left.
    Cover Left(std::int32_t stretch) const { return SumOf(counting_, covers_[stretch], stretches_[stretch].change); }

    // Starts with an unknown cover of 0.
    bool FollowComponent(std::int32_t stretch)
    {
        components_.emplace_back();
        // Both ends are noted, since the component may go on from either. A ring without nodes
        // notes none and forms a component alone.
        Reach({stretch, true}, 0);
        Reach({stretch, false}, 0);
        while (!reached_.empty()) {
            const StretchEnd end = reached_.back();
            reached_.pop_back();
            if (!PassNode(end))
                return false;
        }
        return true;
    }

    // Records the cover and component of a stretch, and notes `end` as the place from which to go
    // on. The component is the last one, so one must be finished before the next begins.
    void Reach(const StretchEnd& end, Cover right)
    {
        covers_[end.stretch] = right;
        componentOf_[end.stretch] = static_cast<std::int32_t>(components_.size()) - 1;
        if (arrangement_.NodeAt(end) != NoNode)
            reached_.push_back(end);
    }

    // Goes once around the node. False when the covers do not fit together.
    bool PassNode(const StretchEnd& from)
    {
        const std::int32_t node = arrangement_.NodeAt(from);
        // One round reaches and checks all ends at the node, so a second arrival has nothing to
        // add.
        if (isNodeDone_[node])
            return true;
        isNodeDone_[node] = true;
        const std::span<const StretchEnd> ends = arrangement_.EndsAt(node);
        const auto first = std::ranges::find_if(
            ends, [&](const StretchEnd& end) { return end.stretch == from.stretch && end.isStart == from.isStart; });
        // The round runs counterclockwise: it meets a stretch that leaves the node from its right,
        // and one that arrives from its left.
        Cover cover = from.isStart ? Right(from.stretch) : Left(from.stretch);
        const Cover start = cover;
        bool isSound = true;
        const auto pass = [&](const StretchEnd& end) {
            const Cover change = stretches_[end.stretch].change;
            if (change == 0)
                return;
            // With plain addition and a change of 1, a cover of 0 becomes 1 behind a leaving
            // stretch, and 0 again behind an arriving one.
            const Cover next = end.isStart ? SumOf(counting_, cover, change) : Without(counting_, cover, change);
            const Cover right = end.isStart ? cover : next;
            // Only the far end is noted, as this node is being dealt with already.
            if (componentOf_[end.stretch] == none)
                Reach(end.Other(), right);
            // A stretch that was reached earlier by another way must have got the same cover
            // there.
            isSound &= covers_[end.stretch] == right;
            cover = next;
        };
        // The ends are taken from `first` on and then from the beginning, because the cover is
        // known only beside the stretch that led here. Back there, it must be what it was at the
        // start.
        std::for_each(first, ends.end(), pass);
        std::for_each(ends.begin(), first, pass);
        return isSound && cover == start;
    }

    void LookForWest(std::int32_t stretch)
    {
        const Stretch& here = stretches_[stretch];
        Component& component = components_[componentOf_[stretch]];
        std::int32_t west = none;
        const auto look = [&](std::int32_t vertex) {
            // Called for one stretch after another, this moves `west` only to a vertex that comes
            // strictly earlier. So `outside` is set anew with each such move, and the last one
            // stands.
            if (IsBefore(rings_[vertex].point, component.west)) {
                component.west = rings_[vertex].point;
                west = vertex;
            }
        };
        for (std::int32_t vertex = here.first + 1; vertex != here.last; vertex = NextInRing(rings_, vertex))
            look(vertex);
        look(here.last);
        if (here.startNode != NoNode)
            look(here.first);
        if (west == none)
            return;
        // At a node several stretches may meet, so the bend of this one alone does not tell what
        // lies to the west. Elsewhere it does: a way that turns left at its westernmost vertex has
        // the west on its right.
        if (here.startNode != NoNode && (west == here.first || west == here.last))
            component.outside = SouthernmostAt(west == here.first ? here.startNode : here.endNode);
        else
            component.outside =
                Side(rings_[west - 1].point, rings_[west].point, rings_[NextInRing(rings_, west)].point) > 0
                    ? Right(stretch)
                    : Left(stretch);
    }

    // The cover south of all stretches in a node from which they run east.
    Cover SouthernmostAt(std::int32_t node) const
    {
        // The ends begin in the south, so the first that counts has the wanted cover on the side
        // where the round comes from.
        for (const StretchEnd& end : arrangement_.EndsAt(node))
            if (stretches_[end.stretch].change != 0)
                return end.isStart ? Right(end.stretch) : Left(end.stretch);
        return 0;
    }

    // From west to east, since whatever lies south of a component's westernmost vertex begins farther west.
    void PlaceComponents()
    {
        Scratch<Component*> order(rings_.get_allocator());
        for (Component& component : components_)
            order.push_back(&component);
        std::ranges::sort(order, [](const Component* a, const Component* b) { return IsBefore(a->west, b->west); });
        // The edges are looked up only by CoverAt, which a single component does not need.
        if (order.size() > 1)
            FindStretchesOfEdges();
        // The first component has nothing to its west and so lies in cover 0. If another has -1
        // outside by its own reckoning and CoverAt finds 1 there, plain addition gives 2 for
        // `around`.
        for (Component* component : order)
            component->around =
                Without(counting_, component == order[0] ? 0 : CoverAt(component->west), component->outside);
    }

    void FindStretchesOfEdges()
    {
        stretchOf_.assign(rings_.size(), none);
        for (std::size_t i = 0; i < stretches_.size(); ++i)
            if (componentOf_[i] != none) {
                std::int32_t vertex = stretches_[i].first;
                do {
                    // The tree has no edge that begins at a closing vertex, so such an edge is
                    // entered under the vertex's source.
                    stretchOf_[rings_[vertex].isClosing ? rings_[vertex].source : vertex] =
                        static_cast<std::int32_t>(i);
                    vertex = NextInRing(rings_, vertex);
                } while (vertex != stretches_[i].last);
            }
    }

    // What the next edge to the south has to its north.
    Cover CoverAt(const CQvPoint2& point) const
    {
        std::int32_t nearest = none;
        double nearestNorth = -NotSet;
        // Reads `nearestNorth` anew at each call: once an edge is found, boxes that end south of
        // it are passed over.
        const auto isWanted = [&](const CQvRect& extent) {
            return extent.minY <= point.y && extent.maxY >= point.y && extent.minX <= point.x &&
                   extent.maxX >= nearestNorth;
        };
        tree_.VisitIn(rings_, isWanted, [&](std::int32_t edge) {
            const auto [west, east] = WestAndEast(edge);
            // Skips edges that change nothing, do not reach across the point's meridian, run north
            // of the point, or lie south of the nearest so far.
            if (stretchOf_[edge] == none || !IsBefore(west, point) || !IsBefore(point, east) ||
                Side(west, east, point) < 0 || (nearest != none && !IsNorthOf(edge, nearest)))
                return;
            nearest = edge;
            constexpr double rounding = 1;
            // Where the edge crosses the point's meridian, less one grid step, so that a rounded
            // quotient cannot shut out an edge that is nearer. IsNorthOf makes the actual choice.
            nearestNorth = west.x + (east.x - west.x) * (point.y - west.y) / (east.y - west.y) - rounding;
        });
        if (nearest == none)
            return 0;
        const std::int32_t stretch = stretchOf_[nearest];
        const bool runsEast = IsBefore(rings_[nearest].point, rings_[nearest + 1].point);
        // North is on the left of an edge that runs east. The `around` of its component is already
        // set, since that component begins farther west than `point`.
        return SumOf(counting_, runsEast ? Left(stretch) : Right(stretch), components_[componentOf_[stretch]].around);
    }

    std::pair<CQvPoint2, CQvPoint2> WestAndEast(std::int32_t edge) const
    {
        const CQvPoint2& from = rings_[edge].point;
        const CQvPoint2& to = rings_[edge + 1].point;
        return IsBefore(from, to) ? std::pair(from, to) : std::pair(to, from);
    }

    // For edges that one meridian crosses.
    bool IsNorthOf(std::int32_t edge, std::int32_t other) const
    {
        const auto [west, east] = WestAndEast(edge);
        const auto [otherWest, otherEast] = WestAndEast(other);
        // Edges that do not cross keep their order, so one test is enough: the western end that
        // lies farther east is compared with the other edge. With a common western end, the
        // eastern end decides.
        if (west == otherWest)
            return Side(west, otherEast, east) > 0;
        return IsBefore(otherWest, west) ? Side(otherWest, otherEast, west) > 0 : Side(west, east, otherWest) < 0;
    }

    const Arrangement& arrangement_;
    std::span<const Stretch> stretches_;
    const Rings& rings_;
    const EdgeTree& tree_;
    Counting counting_;
    Scratch<Cover> covers_;
    Scratch<std::int32_t> componentOf_;
    Scratch<Component> components_;
    Scratch<bool> isNodeDone_;
    Scratch<StretchEnd> reached_;
    Scratch<std::int32_t> stretchOf_; // by edge
};

} // namespace

std::optional<Scratch<Cover>> CoversToTheRight(const Arrangement& arrangement, const Rings& rings, const EdgeTree& tree,
                                               Counting counting)
{
    return CoverFinder(arrangement, rings, tree, counting).Find();
}

} // namespace qv::clip
