#include "qvcommon/clip/besideway.h"

#include "qvcommon/geometry/arclines.h"
#include "qvcommon/geometry/vectors.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace qv::clip {

namespace {

// How the strips beside two edges meet at the corner between them.
enum class Corner
{
    Mitred, // along the bisector, so that neither runs into the other
    Round,  // the way turns away from this side: an arc fills the gap
    Cut     // not at all: each has its full width up to the corner
};

// Each edge answers for the places that are nearer to it than to its neighbours: a strip between the bisectors of the
// corners at its ends. Where these meet before the strip has its full width, it ends in a point. The strips of a way
// bent more tightly than it is wide get short in this way, and hardly ever cross.
struct Edge
{
    CQvPoint2 start;
    CQvPoint2 direction; // of length 1
    double length;
    Corner corner = Corner::Mitred; // at the start
    double lean = 0;  // of the border at the start of the strip, towards the edge, for each metre of width
    double reach = 0; // the width that the strip attains

    CQvPoint2 Side() const { return {-direction.y, direction.x}; }
    CQvPoint2 Tip() const
    {
        const CQvPoint2 side = Side();
        return {start.x + reach * (side.x + lean * direction.x), start.y + reach * (side.y + lean * direction.y)};
    }
};

struct Turn
{
    Turn(const Edge& before, const Edge& after)
        : right(Cross(before.direction, after.direction)), ahead(Dot(before.direction, after.direction))
    {
    }

    // Nearly straight corners are as round without an arc.
    bool IsRound() const { return right <= 0 && ahead < std::cos(UsualArcStep); }
    // Bisectors of sharper corners would run far along the strips.
    bool IsSharp() const { return right > 0 && ahead < -0.8; }
    double Lean() const { return IsRound() || IsSharp() ? 0 : right / (1 + ahead); }

    double right; // sine and cosine
    double ahead;
};

class Edges
{
public:
    Edges(std::span<const CQvPoint2> way, double distance, Steps steps) : distance_(distance)
    {
        edges_.reserve(way.size());
        for (std::size_t i = 0; i < way.size(); ++i) {
            const CQvPoint2 along = Difference(way[i], way[i + 1 < way.size() ? i + 1 : 0]);
            const double length = std::sqrt(Dot(along, along));
            edges_.push_back({way[i], {along.x / length, along.y / length}, length});
        }
        for (std::size_t i = 0; i < edges_.size(); ++i) {
            const Turn turn(edges_[Before(i)], edges_[i]);
            edges_[i].corner = turn.IsRound() ? Corner::Round : turn.IsSharp() ? Corner::Cut : Corner::Mitred;
            edges_[i].lean = turn.Lean();
        }
        while (steps == Steps::Minded && (CutLoops() || CutWhatIsTooShort()))
            ;
        for (std::size_t i = 0; i < edges_.size(); ++i)
            edges_[i].reach = IsWhole(i) ? distance : edges_[i].length / Narrowing(i);
    }

    std::size_t Count() const { return edges_.size(); }
    std::size_t CountCuts() const { return cuts_; }
    const Edge& operator[](std::size_t i) const { return edges_[i]; }
    std::size_t Before(std::size_t i) const { return i == 0 ? edges_.size() - 1 : i - 1; }
    std::size_t After(std::size_t i) const { return i + 1 < edges_.size() ? i + 1 : 0; }

private:
    double Narrowing(std::size_t i) const { return edges_[i].lean + edges_[After(i)].lean; }
    bool IsWhole(std::size_t i) const { return Narrowing(i) * distance_ <= edges_[i].length; }

    void Cut(std::size_t corner)
    {
        edges_[corner].corner = Corner::Cut;
        edges_[corner].lean = 0;
        ++cuts_;
    }

    // Where short edges turn the way by more than half a circle it crosses itself, and a strip would leave places to
    // neighbours that lie behind the crossing. An outline that only closes itself has no such places.
    bool CutLoops()
    {
        std::size_t start = 0;
        while (start < edges_.size() && edges_[start].lean > 0 && !IsWhole(start))
            ++start;
        bool hasCut = false;
        double turned = 0;
        for (std::size_t i = 0; start < edges_.size() && i < edges_.size(); ++i) {
            const std::size_t corner = (start + 1 + i) % edges_.size();
            const double lean = edges_[corner].lean;
            turned = lean <= 0 ? 0 : (IsWhole(Before(corner)) ? 0 : turned) + 2 * std::atan(lean);
            if (turned > std::numbers::pi) {
                Cut(corner);
                hasCut = true;
                turned = 0;
            }
        }
        return hasCut;
    }

    // A strip leaves what lies beyond the bisector to its neighbours. These end where the way turns to the other side:
    // behind a short step nobody would answer for it.
    bool CutWhatIsTooShort()
    {
        bool hasCut = false;
        for (std::size_t i = 0; i < edges_.size(); ++i)
            if (edges_[i].lean <= 0) {
                hasCut |= CutBehind(i, true);
                hasCut |= CutBehind(i, false);
            }
        return hasCut;
    }

    // Along the way, or back, from a corner where strips end, as far as places can be left to the one that ends there.
    bool CutBehind(std::size_t end, bool isForward)
    {
        constexpr double tolerance = 1.001;
        bool hasCut = false;
        double passed = 0;
        CQvPoint2 last = Beside(end, isForward ? end : Before(end));
        for (std::size_t corner = end; passed < 4 * distance_;) {
            const std::size_t edge = isForward ? corner : Before(corner);
            corner = isForward ? After(corner) : edge;
            if (edges_[corner].lean <= 0)
                break;
            passed += edges_[edge].length;
            const CQvPoint2 mitre = Mitre(corner);
            const double width = Dot(Difference(last, mitre), edges_[edge].direction) * (isForward ? 1 : -1);
            last = mitre;
            const CQvPoint2 away = Difference(edges_[end].start, mitre);
            if (width >= 0 || Dot(away, away) <= tolerance * tolerance * distance_ * distance_)
                continue;
            Cut(corner);
            hasCut = true;
            end = corner;
            passed = 0;
            last = Beside(end, isForward ? end : Before(end));
        }
        return hasCut;
    }

    CQvPoint2 Beside(std::size_t corner, std::size_t edge) const
    {
        const CQvPoint2 side = edges_[edge].Side();
        return {edges_[corner].start.x + distance_ * side.x, edges_[corner].start.y + distance_ * side.y};
    }
    CQvPoint2 Mitre(std::size_t corner) const
    {
        const Edge& edge = edges_[corner];
        const CQvPoint2 beside = Beside(corner, corner);
        return {beside.x + distance_ * edge.lean * edge.direction.x,
                beside.y + distance_ * edge.lean * edge.direction.y};
    }

    std::vector<Edge> edges_;
    double distance_;
    std::size_t cuts_ = 0;
};

class Follower
{
public:
    explicit Follower(double distance) : distance_(distance) {}

    void PassCorner(const Edge& before, const Edge& after)
    {
        const Turn turn(before, after);
        const CQvPoint2 sideBefore = before.Side();
        const CQvPoint2 sideAfter = after.Side();
        if (before.reach < distance_)
            result.push_back(before.Tip());
        if (after.corner != Corner::Mitred) {
            Add(after.start, sideBefore);
            if (after.corner == Corner::Round)
                AddArc(after.start, sideBefore, std::atan2(std::abs(turn.right), turn.ahead));
            else
                result.push_back(after.start);
            Add(after.start, sideAfter);
        } else if (before.reach == distance_ || after.reach == distance_) {
            const double scale = 1 / (1 + turn.ahead);
            Add(after.start, {(sideBefore.x + sideAfter.x) * scale, (sideBefore.y + sideAfter.y) * scale});
        }
    }

    QvPoints2 result;

private:
    void Add(const CQvPoint2& corner, const CQvPoint2& side)
    {
        result.emplace_back(corner.x + distance_ * side.x, corner.y + distance_ * side.y);
    }

    // The vertices between both ends.
    void AddArc(const CQvPoint2& centre, CQvPoint2 side, double angle)
    {
        constexpr double rounding = 1e-9;
        const double chords = std::ceil(angle / UsualArcStep - rounding);
        const double cosine = std::cos(angle / chords);
        const double sine = std::sin(angle / chords);
        for (int i = 1; i < chords; ++i) {
            side = {cosine * side.x + sine * side.y, cosine * side.y - sine * side.x};
            Add(centre, side);
        }
    }

    double distance_;
};

} // namespace

WayBeside BesideWay(std::span<const CQvPoint2> way, double distance, Steps steps)
{
    const Edges edges(way, distance, steps);
    Follower follower(distance);
    follower.result.reserve(2 * way.size());
    for (std::size_t i = 0; i < edges.Count(); ++i)
        follower.PassCorner(edges[edges.Before(i)], edges[i]);
    return {std::move(follower.result), edges.CountCuts()};
}

} // namespace qv::clip
