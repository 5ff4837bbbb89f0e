/*
 * Converts arcs between two forms: vertices marked ArcStart, followed by a point on the arc, and
 * lists with one bulge for each vertex. Towards bulges, three points are measured and the middle
 * vertex is dropped. Back again, the middle is built from bulge and chord, unless the next vertex
 * can serve as it.
 */
#include "qvcommon/geometry/bulges.h"

#include "qvcommon/geometry/angles.h"
#include "qvcommon/geometry/vectors.h"

namespace {

constexpr double straight = 1e-10; // below it a single bulge is no arc
constexpr double straightInList = 1e-6;

// Equal bulges may be one arc with a point on it, or two arcs of the same form, as along a scalloped edge.
bool IsOneArc(const CQvPoint2& p1, const CQvPoint2& p2, const CQvPoint2& p3, double bulge1, double bulge2)
{
    constexpr double sameBulge = 1e-4; // vertices are rounded to millimetres
    return bulge1 == bulge2 && std::abs(GMArc3Point2Bulge(p1, p2, p3, GMArcEnd::Second) - bulge1) < sameBulge;
}

} // namespace

double GMArc3Point2Bulge(const CQvPoint2& p1, const CQvPoint2& p2, const CQvPoint2& p3, GMArcEnd end)
{
    const std::optional<GMArc> arc = GMArc3Point2CenRadAng(p1, p2, p3, end);
    if (!arc)
        return 0;
    // A half circle gives tan(pi / 4) = 1. The sweep is taken one way round, so the sign has to
    // come from the direction of the three points.
    const double bulge = std::tan(qv::Sweep(arc->startAz, arc->endAz, 1) / 4);
    return GMArcDirection(p1, p2, p3) > 0 ? -bulge : bulge;
}

std::optional<CQvPoint2> GMBulge2ArcMidPoint(double bulge, const CQvPoint2& from, const CQvPoint2& to)
{
    const bool isFullCircle = qv::FullCircle - 4 * std::atan(std::abs(bulge)) < straight;
    if (std::abs(bulge) < straight || isFullCircle || from == to)
        return {};
    // The bulge is the height of the arc divided by half its chord: on a chord of 10, bulge 1
    // gives a height of 5, the radius of a half circle.
    return qv::BesideChord(from, to, bulge * GMVectLen(from, to) / 2);
}

GMBulgeLine GMPoint3Arr2PointsBulges(std::span<const CQvPoint3> line)
{
    GMBulgeLine result;
    for (std::size_t i = 0; i < line.size(); ++i) {
        double bulge = 0;
        bool hasMiddle = false;
        if (line[i].flags.Has(VertexFlag::ArcStart) && i + 2 < line.size()) {
            // An ArcStart on the next vertex means that another arc begins there. This one then
            // ends at it, and the third point only helps to fix the circle.
            hasMiddle = !line[i + 1].flags.Has(VertexFlag::ArcStart);
            bulge =
                GMArc3Point2Bulge(line[i], line[i + 1], line[i + 2], hasMiddle ? GMArcEnd::Third : GMArcEnd::Second);
        }
        result.vertices.push_back(line[i]);
        result.bulges.push_back(bulge);
        // A middle vertex whose arc came out straight stays in the list as an ordinary vertex.
        if (bulge != 0 && hasMiddle)
            ++i;
    }
    return result;
}

QvPoints3 GMPointsBulges2Point3Arr(std::span<const CQvPoint3> vertices, std::span<const double> bulges)
{
    if (vertices.size() != bulges.size() || vertices.size() < 3)
        return {vertices.begin(), vertices.end()};
    QvPoints3 result;
    for (std::size_t i = 0; i + 1 < vertices.size(); ++i) {
        result.push_back(vertices[i]);
        result.back().flags.Set(VertexFlag::ArcStart, false);
        if (std::abs(bulges[i]) <= straightInList)
            continue;
        if (i + 2 < vertices.size() &&
            IsOneArc(vertices[i], vertices[i + 1], vertices[i + 2], bulges[i], bulges[i + 1])) {
            result.back().flags |= VertexFlag::ArcStart;
            // The extra step uses up the vertex between the two halves, so its own bulge does not
            // become a second arc.
            result.push_back(vertices[++i]);
            result.back().flags.Set(VertexFlag::ArcStart, false);
        } else if (const auto middle = GMBulge2ArcMidPoint(bulges[i], vertices[i], vertices[i + 1])) {
            result.back().flags |= VertexFlag::ArcStart;
            result.push_back(CQvPoint3(*middle));
        }
    }
    result.push_back(vertices.back());
    return result;
}

QvPoints3 GMPointsBulges2Point3Arr(std::span<const CQvPoint2> vertices, std::span<const double> bulges)
{
    QvPoints3 points;
    for (const CQvPoint2& vertex : vertices)
        points.emplace_back(vertex);
    return GMPointsBulges2Point3Arr(points, bulges);
}
