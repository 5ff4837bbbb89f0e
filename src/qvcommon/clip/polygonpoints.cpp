/*
 * Converts between areas, whose contours stand one behind the other with marks in their flags, and
 * PO_POLYGON, where each contour is a list without closing vertex. POGetPointArr also goes there
 * and back for each contour, so that GMArea2ClosedContours can cut it.
 */
#include "qvcommon/clip/polygonpoints.h"

#include "qvcommon/geometry/closedcontours.h"
#include "qvcommon/geometry/contours.h"

PO_POLYGON POGetPolygon(std::span<const CQvPoint3> area)
{
    PO_POLYGON polygon;
    for (std::size_t start = 0; start < area.size();) {
        std::span<const CQvPoint3> contour = qv::ContourAt(area, start);
        start += contour.size();
        if (contour.size() < 2)
            continue;
        const bool isHole = contour.front().flags.Has(VertexFlag::Hole);
        const CQvPoint3& last = contour.back();
        // Heights count: a last vertex in the same place at another height stays a vertex of its
        // own.
        const bool isClosed = last.z == contour.front().z && last.EqualsXY(contour.front(), 0);
        if (isClosed)
            contour = contour.first(contour.size() - 1);
        polygon.push_back({{contour.begin(), contour.end()}, isHole});
    }
    return polygon;
}

QvPoints3 POGetPointArr4SingleRing(const PO_VERTEX_LIST& contour)
{
    QvPoints3 points;
    if (contour.vertices.empty())
        return points;
    points.reserve(contour.vertices.size() + 1);
    for (const CQvPoint2& vertex : contour.vertices)
        points.emplace_back(vertex);
    // Copied before the mark is set, so that the closing vertex has none.
    points.push_back(points.front());
    points.front().flags = contour.isHole ? VertexFlag::Hole : VertexFlag::OuterContour;
    return points;
}

QvPoints3 POGetPointArr(const PO_POLYGON& polygon)
{
    PO_POLYGON simple;
    for (const PO_VERTEX_LIST& contour : polygon)
        for (PO_VERTEX_LIST& part : POGetPolygon(GMArea2ClosedContours(POGetPointArr4SingleRing(contour)))) {
            // Parts of an outer contour keep their marks. Those of a hole are turned round: a part
            // marked as a hole becomes an outer one.
            part.isHole = part.isHole != contour.isHole;
            simple.push_back(std::move(part));
        }
    return qv::clip::AreaOf(simple);
}

QvPoints3 qv::clip::AreaOf(const PO_POLYGON& polygon)
{
    QvPoints3 area;
    for (const bool isHole : {false, true})
        for (const PO_VERTEX_LIST& contour : polygon)
            if (contour.isHole == isHole) {
                const QvPoints3 closed = POGetPointArr4SingleRing(contour);
                area.insert(area.end(), closed.begin(), closed.end());
            }
    return area;
}
