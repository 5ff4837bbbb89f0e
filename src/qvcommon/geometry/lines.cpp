/*
 * Handles lines in two forms: as coefficients, which GMPoints2Line makes and GMLinesCross2Point
 * intersects, and as pairs of end points for distances, projections and hit tests. The test
 * against a polyline rests on GMCheckPntInLineSect, which in turn uses GMPntFromLineDistance.
 * GMFindEdges stands apart and reads just the flags of the vertices.
 */
#include "qvcommon/geometry/lines.h"

#include "qvcommon/geometry/edgeruns.h"
#include "qvcommon/geometry/tolerances.h"
#include "qvcommon/geometry/vectors.h"

GMLine GMPoints2Line(const CQvPoint2& p1, const CQvPoint2& p2)
{
    // Two equal points give zero for all three coefficients, and GMLinesCross2Point finds no
    // crossing for such a line.
    return {p1.y - p2.y, p2.x - p1.x, p1.x * p2.y - p1.y * p2.x};
}

GMLine GMLinePoint2PerpLine(double a, double b, const CQvPoint2& point)
{
    return GMPoints2Line(point, {point.x + a, point.y + b});
}

std::optional<CQvPoint2> GMLinesCross2Point(const GMLine& first, const GMLine& second)
{
    constexpr double nearlyParallel = 0.001;
    // Lines along an axis are solved by substitution, which also keeps the product below from
    // being 0.
    if (first.a == 0) {
        if (first.b == 0 || second.a == 0)
            return {};
        const double y = -first.k / first.b;
        return CQvPoint2{(-second.k - second.b * y) / second.a, y};
    }
    if (second.b == 0) {
        if (first.b == 0 || second.a == 0)
            return {};
        const double x = -second.k / second.a;
        return CQvPoint2{x, (-first.k - first.a * x) / first.b};
    }
    const double product = first.a * second.b;
    const double h = product - first.b * second.a;
    // Dividing by the product makes the limit independent of the scale of the coefficients. For x
    // - y = 0 and x + y - 4 = 0 the product is 1 and h is 2, which gives (2, 2).
    if (std::abs(h / product) < nearlyParallel)
        return {};
    return CQvPoint2{(first.b * second.k - first.k * second.b) / h, (first.k * second.a - first.a * second.k) / h};
}

double GMPntFromLineDistance(const CQvPoint2& point, const CQvPoint2& p1, const CQvPoint2& p2)
{
    const double length = GMVectLen(p1, p2);
    if (length == 0)
        return GMVectLen(point, p1);
    return std::abs(qv::Cross(qv::Difference(point, p1), qv::Difference(point, p2))) / length;
}

bool GMCheckPntInLineSect(const CQvPoint2& p1, const CQvPoint2& p2, const CQvPoint2& point, double tolerance)
{
    const double reach = tolerance + qv::CoordinateNoise(point);
    const double length = GMVectLen(p1, p2);
    // Being near the line is not enough: the distances to both ends keep out points beyond the
    // segment.
    return GMVectLen(point, p1) - length <= reach && GMVectLen(point, p2) - length <= reach &&
           GMPntFromLineDistance(point, p1, p2) <= reach;
}

GMInLine GMPntInLine(const CQvPoint2& point, std::span<const CQvPoint3> line, double tolerance)
{
    const double reach = tolerance + qv::CoordinateNoise(point);
    // Vertices go first, because a point at a vertex passes the segment test too.
    for (const CQvPoint3& vertex : line)
        if (vertex.EqualsXY(point, reach))
            return GMInLine::AtVertex;
    for (std::size_t i = 1; i < line.size(); ++i)
        if (GMCheckPntInLineSect(line[i - 1], line[i], point, tolerance))
            return GMInLine::OnSegment;
    return GMInLine::Off;
}

GMProjection GMPointProjectionOnSegment(const CQvPoint2& p1, const CQvPoint2& p2, const CQvPoint2& point,
                                        bool allowOutside)
{
    const CQvPoint2 direction = qv::Difference(p1, p2);
    const double squaredLength = qv::Dot(direction, direction);
    if (squaredLength == 0)
        return {GMFoot::OnSegment, p1};
    const double share = qv::Dot(direction, qv::Difference(p1, point)) / squaredLength;
    const CQvPoint2 foot{p1.x + share * direction.x, p1.y + share * direction.y};
    CQvRect box;
    box.Include(p1);
    box.Include(p2);
    // The foot is on the line already, so a box around both ends can tell whether it is within the
    // segment. From (0, 0) to (10, 0), the point (12, 3) has the share 1.2 and the foot (12, 0),
    // which is outside.
    if (box.Enlarged(qv::SamePoint).Contains(foot))
        return {GMFoot::OnSegment, foot};
    if (allowOutside)
        return {GMFoot::OnExtension, foot};
    return {GMFoot::EndPoint, GMVectLen(point, p1) < GMVectLen(point, p2) ? p1 : p2};
}

GMMarkedEdges GMFindEdges(std::span<const CQvPoint3> outline)
{
    constexpr VertexFlags marks = ContourStart | AnyEdge;
    GMMarkedEdges edges;
    if (outline.empty() || !outline.front().flags.HasAny(marks))
        return edges;
    // The last index moves with every call, the first is set once: marks at 2, 3 and 4 give 2 and
    // 4.
    const auto note = [](std::ptrdiff_t& first, std::ptrdiff_t& last, std::size_t index) {
        last = static_cast<std::ptrdiff_t>(index);
        if (first < 0)
            first = last;
    };
    for (std::size_t i = 0; i < outline.size(); ++i) {
        if (outline[i].flags.Has(VertexFlag::FirstEdge))
            note(edges.first1, edges.last1, i);
        if (outline[i].flags.Has(VertexFlag::SecondEdge))
            note(edges.first2, edges.last2, i);
    }
    return edges;
}
