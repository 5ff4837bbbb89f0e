/*
 * Tells where points, lines and areas lie in relation to an area. GMInPoly passes the edges to a
 * PointProbe, which keeps the verdict. GMLineInPoly adds a search for touched edges, GMAreaInPoly
 * compares the common area with that of A, and GMGeometryInArea picks one of the three by kind and
 * number of vertices.
 */
#include "qvcommon/geometry/inpoly.h"

#include "qvcommon/geometry/contours.h"
#include "qvcommon/geometry/intersection.h"
#include "qvcommon/geometry/measures.h"
#include "qvcommon/geometry/pointprobe.h"

namespace {

constexpr double noArea = 1e-10;
constexpr double smallArea = 0.01;

CQvRect BoxOf(const CQvPoint2& p1, const CQvPoint2& p2)
{
    CQvRect box;
    box.Include(p1);
    box.Include(p2);
    return box;
}

bool TouchesAnEdge(const CQvPoint2& p1, const CQvPoint2& p2, qv::Vertices area)
{
    const CQvRect box = BoxOf(p1, p2).Enlarged(qv::SamePlace);
    // The callback returns true while nothing is touched, so a walk cut short means a hit. The
    // box, enlarged by SamePlace, spares most of the exact tests without losing edges that barely
    // touch.
    return !qv::VisitEdges(area, [&](const CQvPoint2& from, const CQvPoint2& to) {
        return !box.Overlaps(BoxOf(from, to)) ||
               GMInters(p1, p2, from, to, GMLineMode::Segments).meeting == GMMeeting::None;
    });
}

GMPosition Inside(bool inside)
{
    return inside ? GMPosition::Inside : GMPosition::Outside;
}

// An area of one point, as objects without a measured outline have.
GMPosition GeometryAtPoint(qv::Vertices geometry, const CQvPoint3& point, GMGeometryKind kind)
{
    // The roles are exchanged here: the geometry serves as the area and the point is looked for in
    // it.
    if (kind != GMGeometryKind::Point && geometry.size() > 1)
        return GMInPoly(geometry, point);
    return Inside(geometry.front().x == point.x && geometry.front().y == point.y);
}

} // namespace

GMPosition GMInPoly(std::span<const CQvPoint3> area, const CQvPoint2& point, double tolerance, std::ptrdiff_t start)
{
    qv::PointProbe probe(point, tolerance);
    qv::VisitEdges(start < 0 ? area : qv::ContourAt(area, static_cast<std::size_t>(start)),
                   [&probe](const CQvPoint2& from, const CQvPoint2& to) { return probe.Pass(from, to); });
    return probe.Position();
}

bool GMAreaInPoly(std::span<const CQvPoint3> areaA, std::span<const CQvPoint3> areaB, bool whole)
{
    if (areaA.size() <= 3 || areaB.size() <= 3)
        return false;
    const double common = GMPolyIntArea(areaA, areaB);
    if (!whole && common > smallArea)
        return true;
    const double size = GMPolyArea(areaA);
    if (whole && size > smallArea)
        return std::abs(size - common) < smallArea;
    // Absolute limits say nothing about an area this small.
    const double share = common / size;
    // With a size of 0.004 and 0.003 in common the share is 0.75: enough for an overlap, too
    // little for the whole. A size of 0 makes the share meaningless, but the first condition then
    // fails.
    const double slack = whole ? 0.05 : 0.5;
    return size > noArea && size <= smallArea && common > noArea && std::abs(share - 1) < slack;
}

bool GMLineInPoly(std::span<const CQvPoint3> line, std::span<const CQvPoint3> area)
{
    if (line.empty() || area.empty())
        return false;
    // One probe is enough: a line that touches no edge lies wholly on one side of the boundary.
    const CQvPoint2 probe = line.size() == 1 ? CQvPoint2(line[0]) : qv::Middle(line[0], line[1]);
    if (GMInPoly(area, probe) == GMPosition::Inside)
        return true;
    for (std::size_t i = 1; i < line.size(); ++i)
        if (TouchesAnEdge(line[i - 1], line[i], area))
            return true;
    return false;
}

GMPosition GMGeometryInArea(std::span<const CQvPoint3> geometry, std::span<const CQvPoint3> area, GMGeometryKind kind)
{
    if (geometry.empty() || area.empty() || area.size() == 2 || area.size() == 3)
        return GMPosition::Outside;
    if (area.size() == 1)
        return GeometryAtPoint(geometry, area.front(), kind);
    if (kind == GMGeometryKind::Point || geometry.size() == 1)
        return GMInPoly(area, geometry.front());
    if (kind == GMGeometryKind::Line || geometry.size() == 2)
        return Inside(GMLineInPoly(geometry, area));
    return Inside(GMAreaInPoly(geometry, area, false));
}
