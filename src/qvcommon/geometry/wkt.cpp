/*
 * Turns vertices with flags into well-known text. A copy of the geometry is checked and adjusted
 * first, then written as a point, a line or an area. For lines and areas, arcs become short
 * straight pieces, repeated vertices go, and each remaining piece is one part, wrapped at the end
 * as a single or a multiple geometry. An empty string means throughout that there is nothing to
 * write.
 */
#include "qvcommon/geometry/wkt.h"

#include "qvcommon/geometry/arclines.h"
#include "qvcommon/geometry/closedcontours.h"
#include "qvcommon/geometry/contours.h"
#include "qvcommon/geometry/measures.h"
#include "qvcommon/text/numbers.h"

#include <algorithm>
#include <cmath>

namespace {

using Parts = std::vector<std::string>;

std::string Coordinates(const CQvPoint2& point)
{
    return qv::FormatGeneral(point.x) + ' ' + qv::FormatGeneral(point.y);
}

std::string Joined(const Parts& parts, const std::string& separator)
{
    std::string text;
    for (const std::string& part : parts)
        text += (text.empty() ? "" : separator) + part;
    return text;
}

std::string Geometry(const std::string& tag, const Parts& parts)
{
    if (parts.empty())
        return {};
    // Two lines a and b give MULTILINESTRING((a),(b)). Polygon parts bring the brackets of their
    // rings along, hence one pair more.
    return parts.size() == 1 ? tag + '(' + parts[0] + ')' : "MULTI" + tag + "((" + Joined(parts, "),(") + "))";
}

QvPoints3 WithoutRepeated(const QvPoints3& line)
{
    constexpr double samePlace = 5e-7;
    QvPoints3 kept;
    for (const CQvPoint3& point : line)
        if (kept.empty() || !point.EqualsXY(kept.back(), samePlace))
            kept.push_back(point);
    return kept;
}

std::string Vertices(const QvPoints3& line)
{
    Parts points;
    for (const CQvPoint3& point : line)
        points.push_back(Coordinates(point));
    return Joined(points, ",");
}

std::string Line(const std::vector<qv::Vertices>& runs)
{
    Parts parts;
    for (const qv::Vertices run : runs) {
        const QvPoints3 line = WithoutRepeated(GMArcPoly2Poly(run, qv::UsualArcStep));
        if (line.size() > 1)
            parts.push_back(Vertices(line));
    }
    return Geometry("LINESTRING", parts);
}

// Readers expect the boundary counter-clockwise in the order of the written coordinates, and holes the other way.
std::string Area(qv::Vertices area)
{
    Parts parts;
    const QvPoints3 closed = GMArea2ClosedContours(GMArcPoly2Poly(area, qv::UsualArcStep));
    for (const qv::Vertices contour : qv::ContoursOf(closed)) {
        QvPoints3 ring = WithoutRepeated({contour.begin(), contour.end()});
        // The closing vertex repeats the first, so three vertices enclose nothing.
        if (ring.size() <= 3)
            continue;
        const bool isHole = contour[0].flags.Has(VertexFlag::Hole);
        if (GMPolyDirection(contour) == (isHole ? -1 : 1))
            std::reverse(ring.begin(), ring.end());
        // A hole joins the polygon written last, so contours must come with the boundary ahead of
        // its holes. Boundary A, hole h and boundary B become MULTIPOLYGON(((A),(h)),((B))).
        if (isHole && !parts.empty())
            parts.back() += ",(" + Vertices(ring) + ')';
        else
            parts.push_back('(' + Vertices(ring) + ')');
    }
    return Geometry("POLYGON", parts);
}

std::string Point(const CQvPoint3& point)
{
    return qv::IsSet(point.z) ? "POINT Z(" + Coordinates(point) + ' ' + qv::FormatGeneral(point.z) + ')'
                              : "POINT(" + Coordinates(point) + ')';
}

} // namespace

std::string GMGeometry2WKT(std::span<const CQvPoint3> geometry, GMGeometryKind kind, const GMWktStyle& style)
{
    QvPoints3 points(geometry.begin(), geometry.end());
    for (CQvPoint3& point : points) {
        if (!std::isfinite(point.x) || !std::isfinite(point.y) || point.IsNull())
            return {}; // no reader would take such a number
        // Has to happen before the line is split into its visible runs at the end.
        if (style.joinPieces)
            point.flags.Set(VertexFlag::Gap, false);
        // Swapping here, ahead of any ring, makes the direction test see the coordinates as they
        // will be written.
        if (style.swapXY)
            std::swap(point.x, point.y);
    }
    if (kind == GMGeometryKind::Point)
        return points.size() == 1 ? Point(points[0]) : std::string();
    if (kind == GMGeometryKind::Area)
        return Area(points);
    // If no ring is left of the contour, it is still tried as a line.
    if (style.closedLineAsArea && points.size() > 2 && points[0].flags.Has(VertexFlag::OuterContour))
        if (std::string area = Area(points); !area.empty())
            return area;
    return Line(qv::VisibleRuns(points));
}
