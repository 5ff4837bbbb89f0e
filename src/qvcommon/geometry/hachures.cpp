/*
 * Draws the ticks of slopes and dykes. Both entry points take the marked edges from EdgesOf, give
 * nothing when one is missing or the spacing is not positive, and work on lines whose arcs are
 * resolved. Stations are spread along an edge or the axis, and ticks run from them to the opposite
 * line or to a single vertex. Long and short change over when a tick has been accepted, so each
 * result depends on the ticks before it.
 */
#include "qvcommon/geometry/hachures.h"

#include "qvcommon/geometry/angles.h"
#include "qvcommon/geometry/arclines.h"
#include "qvcommon/geometry/contours.h"
#include "qvcommon/geometry/edgeruns.h"
#include "qvcommon/geometry/inpoly.h"
#include "qvcommon/geometry/measures.h"
#include "qvcommon/geometry/stations.h"
#include "qvcommon/geometry/ticklist.h"

#include <optional>

namespace {

struct Edges
{
    std::optional<CQvEdgeLine> first;
    std::optional<CQvEdgeLine> second;
};

// When an edge is marked in several runs, the one that ends last is kept, since it overwrites the
// others.
Edges EdgesOf(std::span<const CQvPoint3> outline)
{
    Edges edges;
    for (const CQvEdgeLine& run : GMPartition2Edges(outline))
        if (run.kind != GMEdgeKind::Side)
            (run.kind == GMEdgeKind::First ? edges.first : edges.second) = run;
    return edges;
}

QvPoints3 LineOf(std::span<const CQvPoint3> outline, const CQvEdgeLine& run)
{
    return GMArcPoly2Poly(outline.subspan(run.first, run.last - run.first + 1), qv::FineArcStep);
}

// A place at which a tick stands on a line.
struct Station
{
    CQvPoint2 point;
    std::size_t segment; // the vertex at which it ends
    double azimuth;
};

// `offset` is the distance from the start of the current segment to the next station; what is left
// over carries on into the next segment. With two segments of 10 and a step of 4, stations stand
// at 4 and 8, then at 12 - 10 = 2, 6 and 10 on the second. A jump to a new contour uses up no
// distance. The step must be above 0, or the inner loop does not end.
std::vector<Station> StationsAlong(std::span<const CQvPoint3> line, double first, double step)
{
    std::vector<Station> stations;
    double offset = first;
    for (std::size_t i = 1; i < line.size(); ++i) {
        if (qv::StartsContour(line[i]))
            continue;
        const double length = GMVectLen(line[i - 1], line[i]);
        for (; offset <= length; offset += step)
            stations.push_back({qv::PointAlong(line[i - 1], line[i], offset), i, GMVectAngle(line[i - 1], line[i])});
        offset -= length;
    }
    return stations;
}

// An even number of steps, none shorter than the spacing. Too near to the end no tick stands.
std::vector<Station> SlopeStations(const QvPoints3& line, double spacing)
{
    constexpr double leastRest = 0.4;
    const double length = GMPolyLen(line);
    const int pairs = qv::StepsIn(length, 2 * spacing);
    if (pairs == 0)
        return {};
    const double step = length / (2 * pairs);
    std::vector<Station> stations = StationsAlong(line, step, step);
    // The last station falls on the end itself, but for rounding, and is dropped here. Only the
    // last segment is tested, where the straight distance is also the distance along the line.
    while (!stations.empty() && stations.back().segment + 1 == line.size() &&
           GMVectLen(stations.back().point, line.back()) < leastRest * step)
        stations.pop_back();
    return stations;
}

// The band between the edges stays open at its ends; there the other line is drawn on to the top edge.
void DrawOnTo(const CQvPoint3& topEnd, QvPoints3& line)
{
    const auto isSame = [&topEnd](const CQvPoint3& point) { return point.EqualsXY(topEnd, 0); };
    if (line.empty() || isSame(line.front()) || isSame(line.back()))
        return;
    const bool atBack = GMVectLen(topEnd, line.back()) < GMVectLen(topEnd, line.front());
    line.insert(atBack ? line.end() : line.begin(), CQvPoint3(CQvPoint2(topEnd)));
}

// Both edges must be set, as the constructor dereferences them. The vertices behind `outline` must
// outlive the object, which keeps a view of them.
class Slope
{
public:
    Slope(std::span<const CQvPoint3> outline, const Edges& edges, std::span<const CQvPoint3> middleLine,
          double minLength, bool allLong)
        : outline_(outline), bottomRun_(*edges.second), top_(LineOf(outline, *edges.first)),
          bottom_(LineOf(outline, *edges.second)), middle_(GMArcPoly2Poly(middleLine, qv::FineArcStep)),
          area_(GMArcPoly2Poly(outline, qv::FineArcStep)), topStart_(edges.first->first), minLength_(minLength),
          allLong_(allLong), isLong_(allLong)
    {
    }

    GMStrokes Ticks(double spacing)
    {
        // A top edge of one vertex has no direction to stand square to, so the ticks start on the
        // bottom edge and run towards that vertex.
        if (top_.size() < 2 && bottom_.size() != 1) {
            for (const Station& station : SlopeStations(bottom_, spacing))
                Place({station.point, isLong_ ? CQvPoint2(top_[0]) : qv::Middle(station.point, top_[0])}, bottom_);
            return ticks_.Take();
        }
        // A bottom edge of one vertex must stay so, because EndOf tells by its size that the ticks
        // run to that vertex.
        if (bottom_.size() > 1)
            for (const CQvPoint3& end : {top_.front(), top_.back()}) {
                DrawOnTo(end, bottom_);
                DrawOnTo(end, middle_);
            }
        for (const Station& station : SlopeStations(top_, spacing)) {
            const CQvPoint2 end = EndOf(station);
            if (!end.IsNull() && GMInPoly(area_, qv::Middle(station.point, end)) == GMPosition::Inside)
                Place({station.point, end}, top_);
        }
        return ticks_.Take();
    }

private:
    // The tick is lengthened first, so that both tests see its final form. A refused tick leaves
    // isLong_ as it is, and the next one tries the same length.
    void Place(const GMStroke& given, const QvPoints3& base)
    {
        const GMStroke tick = qv::Lengthened(given, minLength_);
        if (!qv::MeetsLine(tick, base) && ticks_.Add(tick))
            isLong_ = allLong_ || !isLong_;
    }

    CQvPoint2 EndOf(const Station& station) const
    {
        if (bottom_.size() == 1)
            return isLong_ ? CQvPoint2(bottom_[0]) : qv::Middle(station.point, bottom_[0]);
        const CQvPoint2 ahead = GMPolar(station.point, station.azimuth + qv::Pi / 2, 1);
        const CQvPoint2 cut = qv::NearestCut(isLong_ ? bottom_ : middle_, station.point, ahead);
        if (!cut.IsNull() || !isLong_)
            return cut;
        // Where the bottom edge does not reach that far, its nearest vertex serves.
        std::size_t edge = topStart_;
        // Leads from the resolved line back to an index in the outline; vertices marked OnArc do
        // not count. With topStart_ 3, segment 4 and top_[1] and top_[2] on an arc, top_[3] not,
        // the edge begins at vertex 4.
        for (std::size_t i = 1; i < station.segment; ++i)
            edge += !top_[i].flags.Has(VertexFlag::OnArc);
        return GMFindPointEdge(outline_, station.point, edge, bottomRun_.first, bottomRun_.last).value_or(CQvPoint3());
    }

    std::span<const CQvPoint3> outline_;
    CQvEdgeLine bottomRun_;
    QvPoints3 top_;
    QvPoints3 bottom_;
    QvPoints3 middle_;
    QvPoints3 area_;
    std::size_t topStart_;
    double minLength_;
    bool allLong_;
    bool isLong_;
    qv::TickList ticks_;
};

} // namespace

GMStrokes GMGetLines4Slope(std::span<const CQvPoint3> outline, std::span<const CQvPoint3> middleLine, double spacing,
                           double minLength, bool allLong)
{
    const Edges edges = EdgesOf(outline);
    if (!(spacing > 0) || !edges.first || !edges.second || (!allLong && middleLine.size() < 2))
        return {};
    return Slope(outline, edges, middleLine, minLength, allLong).Ticks(spacing);
}

GMStrokes GMGetLines4Dyke(std::span<const CQvPoint3> outline, std::span<const CQvPoint3> axis, double spacing,
                          double minLength, double crestHalfWidth)
{
    const Edges edges = EdgesOf(outline);
    if (!(spacing > 0) || !edges.first || !edges.second || axis.size() < 2)
        return {};
    const QvPoints3 crest = GMArcPoly2Poly(axis, qv::FineArcStep);
    const double length = GMPolyLen(crest);
    const int pairs = qv::StepsIn(length, 2 * spacing);
    if (pairs == 0)
        return {};
    const QvPoints3 feet[]{LineOf(outline, *edges.first), LineOf(outline, *edges.second)};
    qv::TickList ticks;
    bool isLong = true;
    // The spacing is kept exact and the rest is shared by both ends: a length of 50 with spacing 4
    // and 6 pairs leaves 2, so stations stand at 1, 5 and so on to 49.
    for (const Station& station : StationsAlong(crest, (length - 2 * pairs * spacing) / 2, spacing)) {
        bool isPlaced = false;
        for (const QvPoints3& foot : feet) {
            const CQvPoint2 ahead = GMPolar(station.point, station.azimuth + qv::Pi / 2, 1);
            const CQvPoint2 end = qv::NearestCut(foot, station.point, ahead);
            if (end.IsNull() || GMVectLen(station.point, end) <= crestHalfWidth)
                continue;
            // With a crest half-width of 2 and the foot at 10, a long tick runs from 2 to 10 and a
            // short one from 2 to 6.
            const CQvPoint2 start = qv::PointAlong(station.point, end, crestHalfWidth);
            const GMStroke tick = qv::Lengthened({start, isLong ? end : qv::Middle(start, end)}, minLength);
            isPlaced |= !qv::MeetsLine(tick, crest) && ticks.Add(tick);
        }
        // Changes over when at least one foot got its tick; both sides of a station share one kind
        // of length.
        isLong = isLong != isPlaced;
    }
    return ticks.Take();
}
