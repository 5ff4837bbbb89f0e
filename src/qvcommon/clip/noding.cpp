#include "qvcommon/clip/noding.h"

#include "qvcommon/clip/exactside.h"
#include "qvcommon/clip/grid.h"
#include "qvcommon/clip/splits.h"
#include "qvcommon/geometry/tolerances.h"

#include <limits>

namespace qv::clip {

namespace {

constexpr std::int32_t noVertex = -1;

// How far an edge may be bent, and more, in grid steps.
constexpr double margin = 3;

// For GMInters two lines are one when the cross products of their edges and ends lie below this; the noise of national
// coordinates adds to it. Of edges shorter than a millimetre nothing stays.
constexpr double oneLineProduct = OnLineProduct / (GridStep * GridStep);
constexpr double coordinateNoise = 0.125;
constexpr double shortestEdge = SamePlace / GridStep;

// Corners of one edge no farther apart, along both axes, are most likely one corner that was computed twice.
constexpr double twinDistance = 2 * SamePoint / GridStep;

constexpr double epsilon = std::numeric_limits<double>::epsilon();

// True when the line, known to run through the rectangle of whole numbers around `point`, passes through its cell: the
// square of half a grid step around it. Of its border a cell holds the southern and western side, so cells fill the
// plane without overlapping.
bool PassesCell(const CQvPoint2& from, const CQvPoint2& to, const CQvPoint2& point)
{
    const bool isNorthEast = (to.x > from.x) == (to.y > from.y);
    const double north = isNorthEast ? 0.5 : -0.5;
    const int west = Side(from, to, {point.x + north, point.y - 0.5});
    const int east = Side(from, to, {point.x - north, point.y + 0.5});
    return west * east < 0 || (west == 0 && !isNorthEast);
}

CQvPoint2 Difference(const CQvPoint2& to, const CQvPoint2& from)
{
    return {to.x - from.x, to.y - from.y};
}

// Along both axes.
double LengthOf(const CQvPoint2& vector)
{
    return std::abs(vector.x) + std::abs(vector.y);
}

// Above 0 when `b` points to the left of `a`.
double Turn(const CQvPoint2& a, const CQvPoint2& b)
{
    return a.y * b.x - a.x * b.y;
}

CQvPoint2 Scaled(const CQvPoint2& vector, double scale)
{
    return {vector.x * scale, vector.y * scale};
}

// The nearest whole number; a half is rounded up, as cells hold their southern and western side. The library's function
// takes several times as long.
double Whole(double value)
{
    const double above = value + 0.5;
    const auto whole = static_cast<double>(static_cast<std::int64_t>(above));
    return whole > above ? whole - 1 : whole;
}

// False when so little as `noise` could put the point into the next cell.
bool IsInOneCell(const CQvPoint2& point, double noise)
{
    const double inside = 0.5 - noise - 1e-6;
    return inside > 0 && std::abs(point.x - Whole(point.x)) < inside && std::abs(point.y - Whole(point.y)) < inside;
}

// +1 or -1 for a point so far to the left or right of a line that this one cannot be bent to it.
int ClearSide(double turn, double lengthOfLine)
{
    const double reach = margin * lengthOfLine;
    return (turn > reach) - (turn < -reach);
}

// Two edges from one vertex with a right angle or more between them do not even come near each other elsewhere.
bool RunApart(const CQvPoint2& a, const CQvPoint2& b)
{
    return a.x * b.x + a.y * b.y <= 0;
}

class Splitter
{
public:
    Splitter(Rings& rings, const EdgeTree& tree, bool joinsNear)
        : rings_(rings), tree_(tree), joinsNear_(joinsNear), isTouched_(rings.size(), false, rings.get_allocator()),
          splits_(rings), misses_(rings.get_allocator())
    {
    }

    Splits Find()
    {
        tree_.VisitPairs(rings_, [this](std::int32_t a, std::int32_t b) { Compare(a, b); });
        splits_.Sort(rings_.size());
        if (LeadOthersThroughCrossings())
            splits_.Sort(rings_.size());
        while (FollowBends())
            splits_.Sort(rings_.size());
        FindTwins();
        return std::move(splits_);
    }

    // True when a crossing lies so near the border of two cells that it may have got into the wrong one. Edges bent to
    // it may cross others then.
    bool HasDoubtfulCrossing() const { return hasDoubtfulCrossing_; }
    // True also when pieces of edges may lie side by side, now that they are shorter.
    bool HasNear() const { return hasNear_ || !misses_.empty(); }
    void AddPassedPlacesTo(Scratch<CQvPoint2>& places) const
    {
        for (const NarrowMiss& miss : misses_)
            places.push_back(miss.point);
    }

private:
    // An edge that passes a point so closely that it may run into its cell once it is bent elsewhere, or that has a
    // split a hair beside another one.
    struct NarrowMiss
    {
        std::int32_t edge;
        std::int32_t vertex; // in that place; noVertex for a crossing
        CQvPoint2 point;
    };

    const CQvPoint2& From(std::int32_t edge) const { return rings_[edge].point; }
    const CQvPoint2& To(std::int32_t edge) const { return rings_[edge + 1].point; }

    std::int32_t NextEdge(std::int32_t edge) const
    {
        return rings_[edge + 1].isClosing ? rings_[edge + 1].source : edge + 1;
    }

    void Compare(std::int32_t a, std::int32_t b)
    {
        const CQvPoint2 alongA = Difference(To(a), From(a));
        const CQvPoint2 alongB = Difference(To(b), From(b));
        const bool areNeighbours = NextEdge(a) == b || NextEdge(b) == a;
        if (areNeighbours && RunApart({-alongA.x, -alongA.y}, alongB))
            return;
        const CQvPoint2 between = Difference(From(b), From(a));
        const double lengthA = LengthOf(alongA);
        const double lengthB = LengthOf(alongB);
        const double turn = Turn(alongA, alongB);
        const double startOfB = Turn(alongA, between);
        const double oneLine = oneLineProduct + coordinateNoise * (lengthA + lengthB);
        if (std::abs(turn) < oneLine && std::min(lengthA, lengthB) > shortestEdge &&
            (std::abs(startOfB) < oneLine || std::abs(Turn(between, alongB)) < oneLine)) {
            if (RunApartFromCommonEnd(a, b)) {
                MarkCommonEnds(a, b);
                return;
            }
            MakeOneLine(a, b);
        }
        const double startOfA = Turn(between, alongB);
        const int startA = ClearSide(startOfA, lengthB);
        const int endA = ClearSide(startOfA - turn, lengthB);
        const int startB = ClearSide(startOfB, lengthA);
        const int endB = ClearSide(startOfB + turn, lengthA);
        // One jump in place of two: nobody could foretell them.
        if (std::max(startA * endA, startB * endB) > 0)
            return;
        const int clearEnds = std::abs(startA) + std::abs(endA) + std::abs(startB) + std::abs(endB);
        if (clearEnds == 4)
            Cross(a, b);
        else if (!areNeighbours || clearEnds != 2)
            Touch(a, b, clearEnds);
    }

    // One goes on where the other ends, as along a boundary on which areas touch each other in corners.
    bool RunApartFromCommonEnd(std::int32_t a, std::int32_t b) const
    {
        const CQvPoint2 alongA = Difference(To(a), From(a));
        const CQvPoint2 alongB = Difference(To(b), From(b));
        return ((From(a) == From(b) || To(a) == To(b)) && RunApart(alongA, alongB)) ||
               ((From(a) == To(b) || To(a) == From(b)) && RunApart({-alongA.x, -alongA.y}, alongB));
    }

    // Edges side by side, too far apart to be led through each other's ends by rounding.
    void MakeOneLine(std::int32_t a, std::int32_t b)
    {
        for (const std::int32_t end : {0, 1}) {
            BendTo(b, a + end);
            BendTo(a, b + end);
        }
    }

    void BendTo(std::int32_t edge, std::int32_t vertex)
    {
        const CQvPoint2& point = rings_[vertex].point;
        const CQvPoint2 along = Difference(To(edge), From(edge));
        const CQvPoint2 way = Difference(point, From(edge));
        const double share = along.x * way.x + along.y * way.y;
        if (share <= 0 || share >= along.x * along.x + along.y * along.y || point == To(edge) ||
            (ExtentOf(From(edge), To(edge)).Contains(point) && PassesCell(From(edge), To(edge), point)))
            return;
        hasNear_ = true;
        if (!joinsNear_)
            return;
        LeadThrough(edge, point, 0);
        MarkNode(vertex);
    }

    // For edges that come close to each other's ends.
    void Touch(std::int32_t a, std::int32_t b, int clearEnds)
    {
        isTouched_[a] = true;
        isTouched_[b] = true;
        const int commonEnds = MarkCommonEnds(a, b);
        if (commonEnds == 2 || (commonEnds == 1 && clearEnds == 2))
            return;
        for (const std::int32_t end : {0, 1}) {
            MeetVertex(b, a + end);
            MeetVertex(a, b + end);
        }
        if (commonEnds == 0 && Side(From(a), To(a), From(b)) * Side(From(a), To(a), To(b)) < 0 &&
            Side(From(b), To(b), From(a)) * Side(From(b), To(b), To(a)) < 0)
            Cross(a, b);
    }

    // Returns how many there are.
    int MarkCommonEnds(std::int32_t a, std::int32_t b)
    {
        int count = 0;
        for (const std::int32_t endOfA : {a, a + 1})
            for (const std::int32_t endOfB : {b, b + 1})
                if (rings_[endOfA].point == rings_[endOfB].point) {
                    MarkNode(endOfA);
                    MarkNode(endOfB);
                    ++count;
                }
        return count;
    }

    void MeetVertex(std::int32_t edge, std::int32_t vertex)
    {
        if (Meet(edge, rings_[vertex].point, vertex))
            MarkNode(vertex);
    }

    void MarkNode(std::int32_t vertex)
    {
        rings_[rings_[vertex].isClosing ? rings_[vertex].source : vertex].isNode = true;
    }

    // Leads the edge through the point when it passes that closely. Returns whether the edge runs through it then.
    bool Meet(std::int32_t edge, const CQvPoint2& point, std::int32_t vertex)
    {
        const CQvPoint2& from = From(edge);
        const CQvPoint2& to = To(edge);
        if (point != from && point != to) {
            const CQvPoint2 along = Difference(to, from);
            const double turn = Turn(along, Difference(point, from));
            if (ClearSide(turn, LengthOf(along)) != 0 || !ExtentOf(from, to).Enlarged(margin).Contains(point))
                return false;
            const bool isBeside = ExtentOf(from, to).Contains(point); // neither before its start nor behind its end
            const bool passesCell = isBeside && PassesCell(from, to, point);
            // For GMInters a vertex this close to an edge touches it.
            const bool touches = isBeside && !passesCell && joinsNear_ && std::abs(turn) < LengthOf(along);
            hasNear_ |= touches;
            if (!passesCell && !touches) {
                misses_.push_back({edge, vertex, point});
                return false;
            }
        }
        LeadThrough(edge, point, 0);
        return true;
    }

    void LeadThrough(std::int32_t edge, const CQvPoint2& point, double reach)
    {
        if (point == From(edge))
            MarkNode(edge);
        else if (point == To(edge))
            MarkNode(edge + 1);
        else
            splits_.Add({edge, static_cast<float>(reach), LengthOf(Difference(point, From(edge))), point});
    }

    void Cross(std::int32_t a, std::int32_t b)
    {
        const CQvPoint2 alongA = Difference(To(a), From(a));
        const CQvPoint2 alongB = Difference(To(b), From(b));
        const CQvPoint2 between = Difference(From(b), From(a));
        const double turn = Turn(alongA, alongB);
        const double flatness = LengthOf(alongA) * LengthOf(alongB) / std::abs(turn);
        const double noise = flatness * (LengthOf(alongA) + LengthOf(between)) * 4 * epsilon;
        CQvPoint2 distance = Scaled(alongA, Turn(between, alongB) / turn);
        if (!IsInOneCell(distance, noise)) {
            distance = Scaled(alongA, PreciseCross(between, alongB) / PreciseCross(alongA, alongB));
            hasDoubtfulCrossing_ |= !IsInOneCell(distance, LengthOf(distance) * 4 * epsilon);
        }
        const CQvRect common = CommonPart(ExtentOf(From(a), To(a)), ExtentOf(From(b), To(b)));
        const CQvPoint2 crossing{std::clamp(From(a).x + Whole(distance.x), common.minX, common.maxX),
                                 std::clamp(From(a).y + Whole(distance.y), common.minY, common.maxY)};
        LeadThrough(a, crossing, (margin + 1) * flatness);
        LeadThrough(b, crossing, (margin + 1) * flatness);
    }

    // A third edge that passes the cell of a crossing also comes close to the two that cross there, and was compared
    // with them. Only where an edge has such company need others be looked for. Returns whether any was found.
    bool LeadOthersThroughCrossings()
    {
        const std::span<const Split> splits = splits_.All();
        const std::size_t found = splits_.CountFound();
        double farthest = 0;
        for (std::size_t i = 0; i < splits.size(); ++i) {
            const Split& split = splits[i];
            const bool isFirst = i == 0 || splits[i - 1].edge != split.edge;
            if (isTouched_[split.edge] || (!isFirst && split.distance - split.reach <= farthest))
                LeadOthersThrough(split.point);
            farthest = std::max(isFirst ? 0 : farthest, split.distance + split.reach);
        }
        double nearest = 0;
        for (std::size_t i = splits.size(); i-- > 0;) {
            const Split& split = splits[i];
            const bool isLast = i + 1 == splits.size() || splits[i + 1].edge != split.edge;
            if (!isLast && split.distance + split.reach >= nearest)
                LeadOthersThrough(split.point);
            nearest = isLast ? split.distance - split.reach : std::min(nearest, split.distance - split.reach);
        }
        return splits_.CountFound() > found;
    }

    bool HasSplit(std::int32_t edge, const CQvPoint2& point) const
    {
        const double distance = LengthOf(Difference(point, From(edge)));
        const auto near = std::ranges::equal_range(splits_.OfEdge(edge), distance, {}, &Split::distance);
        return std::ranges::find(near, point, &Split::point) != near.end();
    }

    void LeadOthersThrough(const CQvPoint2& crossing)
    {
        tree_.VisitAt(rings_, crossing, [&](std::int32_t edge) {
            if (!HasSplit(edge, crossing))
                Meet(edge, crossing, noVertex);
        });
    }

    // Leads bent edges through the cells that they run into now. Returns whether that bent them further. No edge is led
    // through one place twice: without this rule two neighbouring places could call for each other for ever.
    bool FollowBends()
    {
        bool isAnyBent = false;
        for (const auto& [edge, vertex, point] : misses_) {
            const std::span<const Split> bends = splits_.OfEdge(edge);
            if (bends.empty())
                continue;
            const double distance = LengthOf(Difference(point, From(edge)));
            const auto after = std::ranges::lower_bound(bends, distance, {}, &Split::distance);
            const CQvPoint2 from = after == bends.begin() ? From(edge) : after[-1].point;
            const CQvPoint2 to = after == bends.end() ? To(edge) : after->point;
            if (!HasSplit(edge, point) && ExtentOf(from, to).Contains(point) && PassesCell(from, to, point)) {
                splits_.Add({edge, 0, distance, point});
                isAnyBent = true;
                if (vertex != noVertex)
                    MarkNode(vertex);
            }
        }
        return isAnyBent;
    }

    // The neighbours on an edge that are most likely one corner.
    void FindTwins()
    {
        const std::span<const Split> splits = splits_.All();
        for (std::size_t i = 0; i < splits.size(); ++i) {
            const Split& split = splits[i];
            const bool isFirst = i == 0 || splits[i - 1].edge != split.edge;
            const double before = split.distance - (isFirst ? 0 : splits[i - 1].distance);
            const double rest = LengthOf(Difference(To(split.edge), From(split.edge))) - split.distance;
            if (std::min(before, rest) <= twinDistance)
                misses_.push_back({split.edge, noVertex, split.point});
        }
    }

    Rings& rings_;
    const EdgeTree& tree_;
    bool joinsNear_;
    Scratch<bool> isTouched_; // edges that come close to the ends of others
    Splits splits_;
    Scratch<NarrowMiss> misses_;
    bool hasDoubtfulCrossing_ = false;
    bool hasNear_ = false;
};

} // namespace

SplitEdges SplitAtCrossings(Rings& rings, Splitting splitting)
{
    constexpr int mostJoins = 5;
    Scratch<CQvPoint2> passed(rings.get_allocator());
    bool areNear = false;
    for (int pass = 0;; ++pass) {
        const bool joinsNear = splitting == Splitting::JoinNear && pass < mostJoins;
        EdgeTree tree(rings, oneLineProduct / shortestEdge);
        Splitter splitter(rings, tree, joinsNear);
        const Splits splits = splitter.Find();
        splitter.AddPassedPlacesTo(passed);
        areNear = !joinsNear && (areNear || splitter.HasNear());
        if (!splits.AreEmpty()) {
            splits.ApplyTo(rings);
            tree.FollowSplits(splits.CountsBefore());
        }
        // Edges that were joined are bent by more than rounding, and may cross others now.
        const bool mayBeLeft = splitting != Splitting::Usual || splitter.HasDoubtfulCrossing();
        if (splits.AreEmpty() || !mayBeLeft)
            return {std::move(tree), std::move(passed), areNear};
    }
}

} // namespace qv::clip
