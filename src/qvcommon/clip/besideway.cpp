#include "qvcommon/clip/besideway.h"

#include "qvcommon/geometry/arclines.h"
#include "qvcommon/geometry/vectors.h"

#include <cmath>

namespace qv::clip {

namespace {

struct Edge
{
    CQvPoint2 direction; // of length 1
    double length;
};

Edge EdgeBetween(const CQvPoint2& from, const CQvPoint2& to)
{
    const CQvPoint2 way = Difference(from, to);
    const double length = std::sqrt(Dot(way, way));
    return {{way.x / length, way.y / length}, length};
}

class Follower
{
public:
    explicit Follower(double distance) : distance_(distance) {}

    void PassCorner(const CQvPoint2& corner, const Edge& before, const Edge& after)
    {
        const double rightTurn = Cross(before.direction, after.direction);
        const double ahead = Dot(before.direction, after.direction);
        const CQvPoint2 sideBefore = Side(before);
        const CQvPoint2 sideAfter = Side(after);
        // Both edges cover the place that this corner cuts off, if they are long enough.
        const double needed = distance_ * rightTurn;
        const bool isInnerCorner = rightTurn > 0 && ahead >= 0 && before.length >= needed && after.length >= needed;
        const bool isNearlyStraight = rightTurn <= 0 && ahead >= std::cos(UsualArcStep);
        if (isInnerCorner || isNearlyStraight) {
            const double reach = 1 / (1 + ahead);
            Add(corner, {(sideBefore.x + sideAfter.x) * reach, (sideBefore.y + sideAfter.y) * reach});
            return;
        }
        Add(corner, sideBefore);
        if (rightTurn > 0)
            Add(corner, {0, 0});
        else
            AddArc(corner, sideBefore, std::atan2(std::abs(rightTurn), ahead));
        Add(corner, sideAfter);
    }

    QvPoints2 result;

private:
    static CQvPoint2 Side(const Edge& edge) { return {-edge.direction.y, edge.direction.x}; }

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
    Follower follower(distance);
    follower.result.reserve(2 * way.size());
    Edge before = EdgeBetween(way.back(), way.front());
    for (std::size_t i = 0; i < way.size(); ++i) {
        const Edge after = EdgeBetween(way[i], way[i + 1 < way.size() ? i + 1 : 0]);
        follower.PassCorner(way[i], before, after);
        before = after;
    }
    return std::move(follower.result);
}

} // namespace qv::clip
