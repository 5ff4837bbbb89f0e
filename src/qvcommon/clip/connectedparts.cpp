/*
 * Treats the contours as directed edges, links them anew into closed ways, and sorts these into
 * outlines and holes by their direction. WayFinder makes a passage of every contour vertex and,
 * where several passages share a place, chooses the edge that leads on. ConnectedParts then gives
 * a hole to the smallest outline around it. Results hold indexes into `points`, yet vertices with
 * different indexes meet when their x and y are equal.
 */
#include "qvcommon/clip/connectedparts.h"

#include "qvcommon/geometry/inpoly.h"
#include "qvcommon/geometry/measures.h"
#include "qvcommon/geometry/vectors.h"

#include <algorithm>
#include <numbers>
#include <tuple>

namespace qv::clip {

namespace {

// Follows the boundary so that it stays beside the same piece of the inside where contours touch.
class WayFinder
{
public:
    WayFinder(std::span<const CQvPoint3> points, const std::vector<Outline>& contours) : points_(points)
    {
        for (const Outline& contour : contours)
            for (std::size_t i = 0; i < contour.size(); ++i)
                passages_.push_back({contour[i], contour[i == 0 ? contour.size() - 1 : i - 1],
                                     contour[i + 1 < contour.size() ? i + 1 : 0]});
        for (std::size_t i = 0; i < passages_.size(); ++i)
            order_.push_back(i);
        // Onward searches this order by bisection, so both must use PlaceOf as the key. The z of a
        // point plays no part.
        std::ranges::sort(order_, {}, [this](std::size_t i) { return PlaceOf(passages_[i].vertex); });
    }

    std::vector<Outline> Find()
    {
        std::vector<Outline> ways;
        for (const Passage& first : passages_) {
            Outline way;
            // A way ends at the first passage whose edge is already used. Starting at a used one
            // gives an empty way, which is dropped.
            for (const Passage* leaving = &first; !leaving->isUsed; leaving = &Onward(*leaving)) {
                leaving->isUsed = true;
                way.push_back(leaving->vertex);
            }
            if (!way.empty())
                ways.push_back(std::move(way));
        }
        return ways;
    }

private:
    struct Passage
    {
        std::int32_t vertex;
        std::int32_t previous;
        std::int32_t next;
        mutable bool isUsed = false; // the edge that leaves the vertex
    };

    std::pair<double, double> PlaceOf(std::int32_t vertex) const { return {points_[vertex].x, points_[vertex].y}; }

    // The edge that follows the one which leaves `passage`: at its end, the first one clockwise from where it came.
    const Passage& Onward(const Passage& passage) const
    {
        const CQvPoint2& from = points_[passage.vertex];
        const CQvPoint2& to = points_[passage.next];
        const double back = GMVectAngle(to, from);
        const auto place = [this](std::size_t i) { return PlaceOf(passages_[i].vertex); };
        const Passage* best = nullptr;
        double least = 0;
        // The range is never empty: passage.next belongs to the same contour and so has a passage
        // of its own here.
        for (const std::size_t i : std::ranges::equal_range(order_, PlaceOf(passage.next), {}, place)) {
            const double turn = GMVectAngle(to, points_[passages_[i].next]) - back;
            // Brings the turn above 0 and up to a full circle, so that the edge straight back
            // comes last. With `back` at 3.0, edges at 3.5 and 2.0 give 0.5 and 5.28, and the
            // first is taken.
            const double angle = turn > 0 ? turn : turn + 2 * std::numbers::pi;
            if (!best || angle < least) {
                best = &passages_[i];
                least = angle;
            }
        }
        return *best;
    }

    std::span<const CQvPoint3> points_;
    std::vector<Passage> passages_;
    std::vector<std::size_t> order_; // of the passages, by place
};

QvPoints3 PointsOf(std::span<const CQvPoint3> points, const Outline& way)
{
    QvPoints3 contour;
    for (const std::int32_t vertex : way)
        contour.emplace_back(points[vertex].x, points[vertex].y);
    return contour;
}

bool Surrounds(const QvPoints3& outline, const QvPoints3& hole)
{
    // The first vertex that is not on the outline decides, since a hole may touch it. If all lie
    // on it, the answer is false.
    for (const CQvPoint3& point : hole) {
        const GMPosition position = GMInPoly(outline, point, 0);
        if (position == GMPosition::Inside || position == GMPosition::Outside)
            return position == GMPosition::Inside;
    }
    return false;
}

} // namespace

std::vector<ConnectedPart> ConnectedParts(std::span<const CQvPoint3> points, const std::vector<Outline>& contours)
{
    std::vector<ConnectedPart> parts;
    std::vector<QvPoints3> outlines;
    std::vector<Outline> holes;
    for (Outline& way : WayFinder(points, contours).Find()) {
        QvPoints3 contour = PointsOf(points, way);
        if (GMPolyDirection(contour) < 0) {
            holes.push_back(std::move(way));
            continue;
        }
        parts.push_back({std::move(way), {}});
        outlines.push_back(std::move(contour));
    }
    // Holes wait until all outlines are known. Of two outlines with areas 100 and 4 around a hole,
    // the one with 4 gets it; a hole without any is left out.
    for (Outline& hole : holes) {
        const QvPoints3 contour = PointsOf(points, hole);
        std::size_t best = parts.size();
        for (std::size_t i = 0; i < parts.size(); ++i)
            if ((best == parts.size() || GMPolyArea(outlines[i]) < GMPolyArea(outlines[best])) &&
                Surrounds(outlines[i], contour))
                best = i;
        if (best < parts.size())
            parts[best].holes.push_back(std::move(hole));
    }
    return parts;
}

} // namespace qv::clip
