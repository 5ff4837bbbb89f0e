#include "qvcommon/clip/buffer.h"

#include "qvcommon/clip/besideway.h"
#include "qvcommon/clip/operations.h"
#include "qvcommon/clip/polygonpoints.h"
#include "qvcommon/geometry/arclines.h"

#include <algorithm>
#include <utility>

using qv::clip::Detail;

namespace {

// Uniting pairs of about the same size keeps the work from growing with the square of the count.
PO_POLYGON UniteAll(std::vector<PO_POLYGON> pieces)
{
    if (pieces.size() == 1)
        return qv::clip::Clip(QvPoOp::Union, pieces.front(), {}, Detail::All);
    while (pieces.size() > 1) {
        std::vector<PO_POLYGON> united;
        for (std::size_t i = 0; i + 1 < pieces.size(); i += 2)
            united.push_back(qv::clip::Clip(QvPoOp::Union, pieces[i], pieces[i + 1], Detail::All));
        if (pieces.size() % 2 == 1)
            united.push_back(std::move(pieces.back()));
        pieces = std::move(united);
    }
    return pieces.empty() ? PO_POLYGON() : std::move(pieces.front());
}

QvPoints2 Disc(const CQvPoint2& centre, double radius)
{
    constexpr double SmallRadius = 0.1;
    constexpr double CoarseStep = 45 * qv::Degree;
    const QvPoints3 circle{{centre.x - radius, centre.y, VertexFlag::ArcStart},
                           {centre.x, centre.y + radius, VertexFlag::ArcStart},
                           {centre.x + radius, centre.y},
                           {centre.x - radius, centre.y}};
    return POGetPolygon(GMArcPoly2Poly(circle, radius <= SmallRadius ? CoarseStep : qv::UsualArcStep)).front().vertices;
}

QvPoints2 Reversed(QvPoints2 way)
{
    std::ranges::reverse(way);
    return way;
}

// Closed ways around everything within `radius` of the line: there along one side and back along the other.
void AddLine(PO_POLYGON& ways, std::span<const CQvPoint3> line, double radius)
{
    QvPoints2 run;
    const auto endRun = [&] {
        if (run.size() > 1) {
            for (std::size_t i = run.size() - 1; i-- > 1;)
                run.push_back(run[i]);
            ways.push_back({qv::clip::BesideWay(run, radius)});
        }
        run.clear();
    };
    for (const CQvPoint3& point : line) {
        if (point.flags.HasAny(ContourStart))
            endRun();
        if (run.empty() || run.back() != point)
            run.push_back(point);
        if (point.flags.Has(VertexFlag::Gap))
            endRun();
    }
    endRun();
}

bool IsArea(const QvPoints3& geometry)
{
    return geometry.front().flags.HasAny(ContourStart | VertexFlag::FirstEdge | VertexFlag::SecondEdge);
}

struct Geometries
{
    std::vector<PO_POLYGON> areas;
    PO_POLYGON discs;
    PO_POLYGON alongLines;
};

Geometries Sorted(std::span<const QvPoints3> geometries, double radius)
{
    Geometries sorted;
    for (const QvPoints3& geometry : geometries) {
        if (geometry.empty())
            continue;
        const QvPoints3 points = GMArcPoly2Poly(geometry, qv::UsualArcStep);
        if (IsArea(geometry))
            sorted.areas.push_back(POGetPolygon(points));
        else if (geometry.size() == 1)
            sorted.discs.push_back({Disc(points.front(), radius)});
        else
            AddLine(sorted.alongLines, points, radius);
    }
    return sorted;
}

// What is left of the areas and discs without the strips along outlines and lines.
PO_POLYGON Shrunk(Geometries geometries, double radius)
{
    PO_POLYGON ways = std::move(geometries.alongLines);
    const PO_POLYGON area = UniteAll(std::move(geometries.areas));
    for (const PO_VERTEX_LIST& contour : area) {
        ways.push_back({qv::clip::BesideWay(Reversed(contour.vertices), radius)});
        if (!geometries.discs.empty())
            ways.push_back({qv::clip::BesideWay(contour.vertices, radius)});
    }
    if (!geometries.discs.empty()) {
        const PO_POLYGON discs = qv::clip::PlacesInside(geometries.discs, qv::clip::Turning::Left, Detail::All);
        for (const PO_VERTEX_LIST& contour : qv::clip::Clip(QvPoOp::Union, area, discs, Detail::All))
            ways.push_back({Reversed(contour.vertices)});
    }
    return qv::clip::PlacesInside(ways, qv::clip::Turning::Right, Detail::OfMaps);
}

PO_POLYGON Grown(Geometries geometries, double radius)
{
    PO_POLYGON ways = std::move(geometries.alongLines);
    std::ranges::move(geometries.discs, std::back_inserter(ways));
    for (const PO_VERTEX_LIST& contour : UniteAll(std::move(geometries.areas)))
        ways.push_back({qv::clip::BesideWay(contour.vertices, radius)});
    return qv::clip::PlacesInside(ways, qv::clip::Turning::Left, Detail::OfMaps);
}

} // namespace

QvPoints3 GMBuffer(std::span<const QvPoints3> geometries, double width)
{
    if (geometries.empty() || geometries.front().empty())
        return {};
    const double radius = std::abs(width);
    Geometries sorted = Sorted(geometries, radius);
    return qv::clip::AreaOf(width < 0 ? Shrunk(std::move(sorted), radius) : Grown(std::move(sorted), radius));
}
