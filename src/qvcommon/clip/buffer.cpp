/*
 * Makes buffer zones by counting how often rings run around a place. The geometries are first
 * sorted into areas, discs for single points, and strips along lines, which go straight into the
 * rings of the zones. Growing adds the discs and the outlines of the united areas and keeps what
 * is surrounded to the left. Shrinking adds the outlines reversed, so that strips cancel the area
 * they cover, and keeps what is still surrounded to the right.
 */
#include "qvcommon/clip/buffer.h"

#include "qvcommon/clip/polygonpoints.h"
#include "qvcommon/clip/zonerings.h"
#include "qvcommon/geometry/arclines.h"
#include "qvcommon/geometry/edgeruns.h"

#include <algorithm>
#include <utility>

using qv::clip::Detail;

namespace {

// Uniting pairs of about the same size keeps the work from growing with the square of the count.
PO_POLYGON UniteAll(std::vector<PO_POLYGON> pieces)
{
    // A single piece has no partner in the loop below, so it is united with nothing to go through
    // the same operation.
    if (pieces.size() == 1)
        return qv::clip::Clip(QvPoOp::Union, pieces.front(), {}, Detail::OfMaps);
    while (pieces.size() > 1) {
        std::vector<PO_POLYGON> united;
        for (std::size_t i = 0; i + 1 < pieces.size(); i += 2)
            united.push_back(qv::clip::Clip(QvPoOp::Union, pieces[i], pieces[i + 1], Detail::OfMaps));
        // The odd piece waits for the next round: five pieces become three, then two, then one.
        if (pieces.size() % 2 == 1)
            united.push_back(std::move(pieces.back()));
        pieces = std::move(united);
    }
    return pieces.empty() ? PO_POLYGON() : std::move(pieces.front());
}

QvPoints2 Disc(const CQvPoint2& centre, double radius)
{
    constexpr double smallRadius = 0.1;
    constexpr double coarseStep = 45 * qv::Degree;
    const QvPoints3 circle{{centre.x - radius, centre.y, VertexFlag::ArcStart},
                           {centre.x, centre.y + radius, VertexFlag::ArcStart},
                           {centre.x + radius, centre.y},
                           {centre.x - radius, centre.y}};
    // A step of 45 degrees makes eight steps of a full turn, enough for a tiny disc.
    return POGetPolygon(GMArcPoly2Poly(circle, radius <= smallRadius ? coarseStep : qv::UsualArcStep)).front().vertices;
}

QvPoints2 Reversed(QvPoints2 way)
{
    std::ranges::reverse(way);
    return way;
}

// There along one side and back along the other.
void AddLine(qv::clip::ZoneRings& zones, std::span<const CQvPoint3> line)
{
    QvPoints2 run;
    const auto endRun = [&] {
        if (run.size() > 1) {
            // Adds the inner vertices backwards: a, b, c becomes a, b, c, b, and closing the way
            // leads back to a. Two points need nothing added.
            for (std::size_t i = run.size() - 1; i-- > 1;)
                run.push_back(run[i]);
            zones.AddBeside(run);
        }
        run.clear();
    };
    for (const CQvPoint3& point : line) {
        // A contour mark belongs to the point that opens a new run, so the old run ends before it.
        // A gap lies behind its point, which therefore still joins the run.
        if (point.flags.HasAny(ContourStart))
            endRun();
        if (run.empty() || run.back() != point)
            run.push_back(point);
        if (point.flags.Has(VertexFlag::Gap))
            endRun();
    }
    endRun();
}

// The geometry must not be empty; Sorted skips such ones before.
bool IsArea(const QvPoints3& geometry)
{
    return geometry.front().flags.HasAny(ContourStart | AnyEdge);
}

struct Geometries
{
    std::vector<PO_POLYGON> areas;
    // One contour for each point; they may overlap until they are united.
    PO_POLYGON discs;
    qv::clip::ZoneRings zones; // along lines
};

Geometries Sorted(std::span<const QvPoints3> geometries, double radius)
{
    Geometries sorted{.zones = qv::clip::ZoneRings(radius)};
    for (const QvPoints3& geometry : geometries) {
        if (geometry.empty())
            continue;
        const QvPoints3 points = GMArcPoly2Poly(geometry, qv::UsualArcStep);
        // Kind and size are judged by the geometry as given, not by the points that replace its
        // arcs.
        if (IsArea(geometry))
            sorted.areas.push_back(POGetPolygon(points));
        else if (geometry.size() == 1)
            sorted.discs.push_back({Disc(points.front(), radius)});
        else
            AddLine(sorted.zones, points);
    }
    return sorted;
}

// What is left of the areas and discs without the strips along outlines and lines.
PO_POLYGON Shrunk(Geometries geometries)
{
    qv::clip::ZoneRings& zones = geometries.zones;
    const PO_POLYGON area = UniteAll(std::move(geometries.areas));
    for (const PO_VERTEX_LIST& contour : area) {
        // Reversed, the outline counts -1 inside the area, and its strip lies on the inner side
        // and adds at least 1. What the strip covers gets to 0 or more and drops out; the rest
        // stays at -1.
        zones.AddBeside(Reversed(contour.vertices));
        // With discs, this outline offsets the -1 of the reversed one, and the union below counts
        // -1 for areas and discs together. Deep inside an area that makes -1 + 1 - 1 = -1, which
        // stays. A disc within the strip outside an outline gets 1 - 1 = 0 and goes.
        if (!geometries.discs.empty())
            zones.AddBeside(contour.vertices);
    }
    if (!geometries.discs.empty()) {
        const PO_POLYGON discs = qv::clip::PlacesInside(geometries.discs, qv::clip::Turning::Left, Detail::All);
        for (const PO_VERTEX_LIST& contour : qv::clip::Clip(QvPoOp::Union, area, discs, Detail::All))
            zones.Add({Reversed(contour.vertices)});
    }
    return zones.Find(qv::clip::Turning::Right);
}

PO_POLYGON Grown(Geometries geometries)
{
    qv::clip::ZoneRings& zones = geometries.zones;
    for (PO_VERTEX_LIST& disc : geometries.discs)
        zones.Add(std::move(disc));
    for (const PO_VERTEX_LIST& contour : UniteAll(std::move(geometries.areas)))
        zones.AddBeside(contour.vertices);
    // Overlapping zones only raise the count, so one search unites them all.
    return zones.Find(qv::clip::Turning::Left);
}

} // namespace

QvPoints3 GMBuffer(std::span<const QvPoints3> geometries, double width)
{
    if (geometries.empty() || geometries.front().empty())
        return {};
    const double radius = std::abs(width);
    Geometries sorted = Sorted(geometries, radius);
    // The sign only chooses between the two; a width of zero counts as growing.
    return qv::clip::AreaOf(width < 0 ? Shrunk(std::move(sorted)) : Grown(std::move(sorted)));
}
