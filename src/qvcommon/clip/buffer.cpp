#include "qvcommon/clip/buffer.h"

#include "qvcommon/clip/polygonpoints.h"
#include "qvcommon/geometry/arclines.h"
#include "qvcommon/geometry/vectors.h"

#include <utility>

namespace {

// Uniting pairs of about the same size keeps the work from growing with the square of the count.
PO_POLYGON UniteAll(std::vector<PO_POLYGON> pieces)
{
    while (pieces.size() > 1) {
        std::vector<PO_POLYGON> united;
        for (std::size_t i = 0; i + 1 < pieces.size(); i += 2)
            united.push_back(POPolygonClip(QvPoOp::Union, pieces[i], pieces[i + 1]));
        if (pieces.size() % 2 == 1)
            united.push_back(std::move(pieces.back()));
        pieces = std::move(united);
    }
    return pieces.empty() ? PO_POLYGON() : std::move(pieces.front());
}

PO_POLYGON Disc(const CQvPoint2& centre, double radius)
{
    constexpr double SmallRadius = 0.1;
    constexpr double CoarseStep = 45 * qv::Degree;
    const QvPoints3 circle{{centre.x - radius, centre.y, VertexFlag::ArcStart},
                           {centre.x, centre.y - radius, VertexFlag::ArcStart},
                           {centre.x + radius, centre.y},
                           {centre.x - radius, centre.y}};
    return POGetPolygon(GMArcPoly2Poly(circle, radius <= SmallRadius ? CoarseStep : qv::UsualArcStep));
}

// All places within `radius` of the segment.
PO_POLYGON Strip(const CQvPoint2& from, const CQvPoint2& to, double radius)
{
    const double length = GMVectLen(from, to);
    const double alongX = radius * (to.x - from.x) / length;
    const double alongY = radius * (to.y - from.y) / length;
    const QvPoints3 outline{{to.x - alongY, to.y + alongX, VertexFlag::ArcStart},
                            {to.x + alongX, to.y + alongY},
                            {to.x + alongY, to.y - alongX},
                            {from.x + alongY, from.y - alongX, VertexFlag::ArcStart},
                            {from.x - alongX, from.y - alongY},
                            {from.x - alongY, from.y + alongX},
                            {to.x - alongY, to.y + alongX}};
    return POGetPolygon(GMArcPoly2Poly(outline, qv::UsualArcStep));
}

void AddStrips(std::vector<PO_POLYGON>& strips, std::span<const CQvPoint3> line, double radius)
{
    for (std::size_t i = 1; i < line.size(); ++i)
        if (!line[i].flags.HasAny(ContourStart) && !line[i - 1].flags.Has(VertexFlag::Gap) &&
            !line[i].EqualsXY(line[i - 1], 0))
            strips.push_back(Strip(line[i - 1], line[i], radius));
}

bool IsArea(const QvPoints3& geometry)
{
    return geometry.front().flags.HasAny(ContourStart | VertexFlag::FirstEdge | VertexFlag::SecondEdge);
}

} // namespace

QvPoints3 GMBuffer(std::span<const QvPoints3> geometries, double width)
{
    if (geometries.empty() || geometries.front().empty())
        return {};
    const double radius = std::abs(width);
    std::vector<PO_POLYGON> areas;
    std::vector<PO_POLYGON> discs;
    std::vector<PO_POLYGON> strips;
    for (const QvPoints3& geometry : geometries) {
        if (geometry.empty())
            continue;
        const QvPoints3 points = GMArcPoly2Poly(geometry, qv::UsualArcStep);
        if (IsArea(geometry))
            areas.push_back(POGetPolygon(points));
        else if (geometry.size() == 1)
            discs.push_back(Disc(points.front(), radius));
        else
            AddStrips(strips, points, radius);
    }
    const PO_POLYGON area = UniteAll(std::move(areas));
    AddStrips(strips, POGetPointArr(area), radius);
    discs.push_back(area);
    const PO_POLYGON whole = UniteAll(std::move(discs));
    const PO_POLYGON alongLines = UniteAll(std::move(strips));
    return POGetPointArr(POPolygonClip(width < 0 ? QvPoOp::Difference : QvPoOp::Union, whole, alongLines));
}
