#include "qvcommon/clip/besideway.h"

#include "qvcommon/geometry/arclines.h"
#include "qvcommon/geometry/vectors.h"

#include <algorithm>
#include <cmath>

namespace qv::clip {

namespace {

// Each edge answers for the places that are nearer to it than to its neighbours: a strip between the bisectors of the
// corners at its ends. Where these meet before the strip has its full width, it ends in a point. The strips of a way
// bent more tightly than it is wide get short in this way, and hardly ever cross.
struct Edge
{
    CQvPoint2 start;
    CQvPoint2 direction; // of length 1
    double length;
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

    // Corners on the other side need no arc, and nearly straight ones are as round without it.
    bool IsRound() const { return right <= 0 && ahead < std::cos(UsualArcStep); }
    double Lean() const
    {
        constexpr double hairpin = 1e-12;
        return IsRound() ? 0 : right / std::max(1 + ahead, hairpin);
    }

    double right; // sine and cosine
    double ahead;
};

std::vector<Edge> EdgesOf(std::span<const CQvPoint2> way, double distance)
{
    std::vector<Edge> edges;
    edges.reserve(way.size());
    for (std::size_t i = 0; i < way.size(); ++i) {
        const CQvPoint2 along = Difference(way[i], way[i + 1 < way.size() ? i + 1 : 0]);
        const double length = std::sqrt(Dot(along, along));
        edges.push_back({way[i], {along.x / length, along.y / length}, length});
    }
    for (std::size_t i = 0; i < edges.size(); ++i)
        edges[i].lean = Turn(edges[i == 0 ? edges.size() - 1 : i - 1], edges[i]).Lean();
    for (std::size_t i = 0; i < edges.size(); ++i) {
        const double narrowing = edges[i].lean + edges[i + 1 < edges.size() ? i + 1 : 0].lean;
        edges[i].reach = narrowing * distance > edges[i].length ? edges[i].length / narrowing : distance;
    }
    return edges;
}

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
        if (turn.IsRound()) {
            Add(after.start, sideBefore);
            AddArc(after.start, sideBefore, std::atan2(std::abs(turn.right), turn.ahead));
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

QvPoints2 BesideWay(std::span<const CQvPoint2> way, double distance)
{
    const std::vector<Edge> edges = EdgesOf(way, distance);
    Follower follower(distance);
    follower.result.reserve(2 * way.size());
    for (std::size_t i = 0; i < edges.size(); ++i)
        follower.PassCorner(edges[i == 0 ? edges.size() - 1 : i - 1], edges[i]);
    return std::move(follower.result);
}

} // namespace qv::clip
