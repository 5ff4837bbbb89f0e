/*
 * Measures contours and lines by summing over their vertices, and finds how much of a segment lies
 * in an area. Area and direction share TwiceSignedArea, one using its size and the other its sign.
 * Lengths inside an area come from StretchesInArea, which cuts the segment at the boundary and
 * tests the pieces. The last two functions deal with triangles in space.
 */
#include "qvcommon/geometry/measures.h"

#include "qvcommon/geometry/contours.h"
#include "qvcommon/geometry/inpoly.h"
#include "qvcommon/geometry/intersection.h"
#include "qvcommon/geometry/lines.h"
#include "qvcommon/geometry/tolerances.h"
#include "qvcommon/geometry/vectors.h"

namespace {

// Negative for a clockwise contour. Measured from its first point, so that nothing cancels in national coordinates.
double TwiceSignedArea(qv::Vertices contour)
{
    if (contour.size() < 3)
        return 0;
    const CQvPoint2 zero = contour.front();
    double sum = 0;
    for (std::size_t i = 1; i + 1 < contour.size(); ++i)
        sum += (contour[i].y - zero.y) * (contour[i + 1].x - contour[i - 1].x);
    // The first vertex adds nothing, its y being the reference, and the last one has the first as
    // its successor. The square (0, 0), (0, 1), (1, 1), (1, 0) sums to 1 + 1 + 0 = 2, so it runs
    // counter-clockwise.
    return sum + (contour.back().y - zero.y) * (zero.x - contour[contour.size() - 2].x);
}

qv::Vertices Contour(qv::Vertices area, std::ptrdiff_t start, std::ptrdiff_t count)
{
    // A start outside the area gives an empty contour, and so an area and a direction of 0.
    if (start < 0 || static_cast<std::size_t>(start) >= area.size())
        return {};
    const auto from = static_cast<std::size_t>(start);
    if (count < 0 || static_cast<std::size_t>(count) > area.size() - from)
        return qv::ContourAt(area, from);
    return area.subspan(from, static_cast<std::size_t>(count));
}

} // namespace

double GMPolyArea(std::span<const CQvPoint3> area, std::ptrdiff_t start, std::ptrdiff_t count)
{
    if (start >= 0)
        return std::abs(TwiceSignedArea(Contour(area, start, count))) / 2;
    double sum = 0;
    for (std::size_t at = 0; at < area.size();) {
        const qv::Vertices contour = qv::ContourAt(area, at);
        const double size = std::abs(TwiceSignedArea(contour)) / 2;
        // The flag decides the sign, not the direction in which the contour runs: an outline of
        // 100 with a hole of 4 gives 96.
        sum += contour.front().flags.Has(VertexFlag::Hole) ? -size : size;
        at += contour.size();
    }
    return sum;
}

int GMPolyDirection(std::span<const CQvPoint3> area, std::ptrdiff_t start, std::ptrdiff_t count)
{
    const double sum = TwiceSignedArea(Contour(area, start, count));
    return sum > 0 ? 1 : sum < 0 ? -1 : 0;
}

double GMPolyLen(std::span<const CQvPoint3> line)
{
    double length = 0;
    for (std::size_t i = 1; i < line.size(); ++i)
        if (!qv::StartsContour(line[i]))
            length += GMVectLen(line[i - 1], line[i]);
    return length;
}

double GMPolyIntLen(std::span<const CQvPoint3> area, std::span<const CQvPoint3> line)
{
    double length = 0;
    if (area.size() >= 3)
        for (std::size_t i = 1; i < line.size(); ++i)
            length += GMPolyIntLen1Seg(area, line[i - 1], line[i]);
    return length;
}

std::vector<qv::Stretch> qv::StretchesInArea(Vertices area, const CQvPoint2& p1, const CQvPoint2& p2)
{
    // Cuts are kept as distances from p1: sorted by coordinates, rounding could exchange two of them on a line that
    // runs along an axis.
    std::vector<double> cuts{0, GMVectLen(p1, p2)};
    VisitEdges(area, [&](const CQvPoint2& from, const CQvPoint2& to) {
        const GMIntersection cut = GMInters(from, to, p1, p2, GMLineMode::Segments);
        // An edge on one line with the segment has no single point to cut at. Until the sort,
        // cuts[1] is the full length, and capping by it keeps rounding from putting a cut past p2.
        if (cut.meeting != GMMeeting::None && cut.meeting != GMMeeting::OneLine)
            cuts.push_back(std::min(GMVectLen(p1, cut.point), cuts[1]));
        return true;
    });
    // Read before the sort, after which cuts[1] may be another cut.
    const double whole = cuts[1];
    std::sort(cuts.begin(), cuts.end());
    std::vector<Stretch> stretches;
    for (std::size_t i = 1; i < cuts.size(); ++i) {
        const double share = (cuts[i] + cuts[i - 1]) / 2 / whole;
        const CQvPoint2 middle{p1.x + share * (p2.x - p1.x), p1.y + share * (p2.y - p1.y)};
        // With cuts 0, 3, 7 and 10 the middles lie at 1.5, 5 and 8.5. When p1 equals p2 the share
        // is not a number, but then no piece has a length and GMInPoly is not asked.
        if (cuts[i] > cuts[i - 1] && GMInPoly(area, middle, SamePlace) != GMPosition::Outside)
            stretches.push_back({cuts[i - 1], cuts[i]});
    }
    return stretches;
}

double GMPolyIntLen1Seg(std::span<const CQvPoint3> area, const CQvPoint2& p1, const CQvPoint2& p2)
{
    double length = 0;
    for (const qv::Stretch& stretch : qv::StretchesInArea(area, p1, p2))
        length += stretch.to - stretch.from;
    return length;
}

CQvRect GMPolyBoundaryRect(std::span<const CQvPoint3> points)
{
    CQvRect rect;
    for (const CQvPoint3& point : points)
        rect.Include(point);
    return rect;
}

double GMGetPntsHOnFace(std::span<const CQvPoint3, 3> triangle, const CQvPoint2& point)
{
    constexpr double noTriangle = 1e-9;
    const CQvPoint3& p0 = triangle[0];
    const CQvPoint3& p1 = triangle[1];
    const CQvPoint3& p2 = triangle[2];
    const CQvPoint2 u = qv::Difference(p0, p1);
    const CQvPoint2 v = qv::Difference(p0, p2);
    const double product = qv::Cross(u, v);
    // Twice the area in plan has to exceed what rounding of the coordinates can produce, or the
    // division would magnify the error.
    if (std::abs(product) > noTriangle + qv::CoordinateNoise(p0) * (qv::Span(u) + qv::Span(v))) {
        const CQvPoint2 arm = qv::Difference(p0, point);
        // For the heights 10, 20 and 30 at (0, 0), (10, 0) and (0, 10), the point (5, 5) gets 10 +
        // (50 * 10 + 50 * 20) / 100 = 25.
        return p0.z + (qv::Cross(arm, v) * (p1.z - p0.z) + qv::Cross(u, arm) * (p2.z - p0.z)) / product;
    }
    const auto heightAlong = [&](const CQvPoint3& from, const CQvPoint3& to) {
        return from.z + (to.z - from.z) * GMVectLen(point, from) / GMVectLen(from, to);
    };
    const auto liesOn = [&](const CQvPoint3& from, const CQvPoint3& to) {
        // The length check keeps heightAlong from dividing by 0.
        return GMVectLen(from, to) > 0 && GMCheckPntInLineSect(from, to, point, qv::SamePlace);
    };
    if (liesOn(p0, p1))
        return heightAlong(p0, p1);
    if (liesOn(p0, p2))
        return heightAlong(p0, p2);
    return liesOn(p2, p1) ? heightAlong(p2, p1) : p0.z;
}

double GMTriangleInSpaceArea(std::span<const CQvPoint3, 3> triangle)
{
    const CQvPoint2 u = qv::Difference(triangle[0], triangle[1]);
    const CQvPoint2 v = qv::Difference(triangle[0], triangle[2]);
    const double uz = triangle[1].z - triangle[0].z;
    const double vz = triangle[2].z - triangle[0].z;
    // Half the length of the cross product in space, so an upright triangle counts too, though its
    // area in plan is 0.
    return std::hypot(u.y * vz - uz * v.y, uz * v.x - u.x * vz, qv::Cross(u, v)) / 2;
}
