/*
 * Turns the vertices of objects into polylines and derives measures, label places and neighbours
 * from them. VerticesToPolyline looks up the position of each vertex and passes the points to
 * BuildArcPolyline, which resolves marked edges first and splits arcs last. Areas, lengths, labels
 * and the nearest segment start from such a polyline and differ in vertex list, arc step and edge
 * mode. FindConnectedObjects needs no shape: it compares the point numbers of the topology.
 * Nothing is kept between calls.
 */
#include "core/database/geometry.h"

#include "qvcommon/geometry/arclines.h"
#include "qvcommon/geometry/axes.h"
#include "qvcommon/geometry/contours.h"
#include "qvcommon/geometry/edgeruns.h"
#include "qvcommon/geometry/labelpoints.h"
#include "qvcommon/geometry/lines.h"
#include "qvcommon/geometry/measures.h"
#include "qvcommon/geometry/tolerances.h"
#include "qvcommon/geometry/vectors.h"

#include <algorithm>

namespace {

// At 5 degrees a quarter circle becomes at least 18 chords, twice as many as with the 10 degrees
// of GetObjectPolyline.
constexpr double labelArcStep = 5 * qv::Degree;

// One marked vertex is enough to treat a line as an outline; FindEdges fills in the edge that has
// no marks.
bool HasEdges(std::span<const CQvPoint3> points)
{
    return std::ranges::any_of(points, [](const CQvPoint3& point) { return point.flags.HasAny(AnyEdge); });
}

// The whole of an arc is invisible when its start says so, not only its first chord.
QvPoints3 SplitArcs(QvPoints3 points, double arcStep)
{
    // An arc takes three points: start, a point on it and end. The start's gap mark is copied to
    // the middle point, which begins the second chord. Writing `i + 2 < size` rather than `size -
    // 2` keeps the unsigned arithmetic from wrapping with fewer than three points.
    for (std::size_t i = 0; i + 2 < points.size(); ++i)
        if (points[i].flags.Has(VertexFlag::ArcStart) && !points[i + 1].flags.Has(VertexFlag::ArcStart))
            points[i + 1].flags.Set(VertexFlag::Gap, points[i].flags.Has(VertexFlag::Gap));
    QvPoints3 result = GMArcPoly2Poly(points, arcStep);
    // Must run in ascending order: each point on the arc takes the mark of the one before it, so
    // the mark of the start travels along the whole arc.
    for (std::size_t i = 1; i < result.size(); ++i)
        if (result[i].flags.Has(VertexFlag::OnArc))
            result[i].flags.Set(VertexFlag::Gap, result[i - 1].flags.Has(VertexFlag::Gap));
    return result;
}

// Where only one edge is marked, the other one is the rest of the outline.
GMMarkedEdges FindEdges(std::span<const CQvPoint3> outline)
{
    GMMarkedEdges edges;
    // A negative start means that no vertex of that edge has been met yet. The first hit sets the
    // start, and later hits move the end.
    for (std::ptrdiff_t i = 0; i < std::ssize(outline); ++i) {
        const VertexFlags flags = outline[static_cast<std::size_t>(i)].flags;
        if (flags.Has(VertexFlag::FirstEdge)) {
            edges.first1 = edges.first1 < 0 ? i : edges.first1;
            edges.last1 = i;
        }
        if (flags.Has(VertexFlag::SecondEdge)) {
            edges.first2 = edges.first2 < 0 ? i : edges.first2;
            edges.last2 = i;
        }
    }
    // The derived edge shares a vertex with the marked one. In an outline of six points with only
    // the second edge marked at 3 to 5, the first becomes 0 to 3; with only the first marked at 0
    // to 2, the second becomes 2 to 5.
    if (edges.first1 < 0) {
        edges.first1 = 0;
        edges.last1 = edges.first2;
    } else if (edges.first2 < 0) {
        edges.first2 = edges.last1;
        edges.last2 = std::ssize(outline) - 1;
    }
    return edges;
}

// The line half-way between the two marked edges.
QvPoints3 AxisOf(std::span<const CQvPoint3> outline)
{
    const GMMarkedEdges edges = FindEdges(outline);
    QvPoints3 plain(outline.begin(), outline.end());
    // The edges are passed on as indices, so their marks can go. The copy must keep the number and
    // order of points, or the indices would no longer fit.
    for (CQvPoint3& point : plain)
        point.flags = point.flags & (VertexFlag::Gap | VertexFlag::ArcStart);
    return GMOutline2Axis(plain, edges);
}

// An outline of two edges is closed, but its closing side is not drawn.
QvPoints3 ClosedOutline(std::span<const CQvPoint3> vertices)
{
    QvPoints3 outline(vertices.begin(), vertices.end());
    outline.front().flags |= VertexFlag::OuterContour;
    const CQvPoint3& first = vertices.front();
    // The comparison is exact. An outline that already ends on its first point gets no further
    // point.
    if (first.x != vertices.back().x || first.y != vertices.back().y) {
        outline.push_back(first);
        // The copy loses the contour start mark; otherwise it would open a contour of its own. It
        // counts as part of the second edge.
        outline.back().flags =
            first.flags.Without(ContourStart | VertexFlag::FirstEdge) | VertexFlag::SecondEdge | VertexFlag::Gap;
    }
    return outline;
}

} // namespace

QvPoints3 BuildArcPolyline(std::span<const CQvPoint3> vertices, ObjectKind kind, double arcStep, EdgeMode mode)
{
    // The steps below read the first and last point, so an empty list has to leave here.
    if (vertices.empty())
        return {};
    QvPoints3 points(vertices.begin(), vertices.end());
    // Edge marks matter for lines only. This comes before the arcs are split, because the marks
    // refer to the original vertices.
    if (kind == ObjectKind::Line && HasEdges(vertices))
        points = mode == EdgeMode::Axis ? AxisOf(vertices) : ClosedOutline(vertices);
    // An arc that begins at the last but one vertex of an area ends at its first one.
    const bool wraps =
        kind == ObjectKind::Area && points.size() > 2 && points[points.size() - 2].flags.Has(VertexFlag::ArcStart);
    if (!wraps)
        return SplitArcs(std::move(points), arcStep);
    // The first vertex is repeated without its flags to give the arc its end. After the split it
    // is taken off again, so the area does not gain a vertex.
    points.emplace_back(points.front().x, points.front().y);
    QvPoints3 result = SplitArcs(std::move(points), arcStep);
    result.pop_back();
    return result;
}

QvPoints3 VerticesToPolyline(const qv::JobBasis& job, std::span<const VERTSTC> vertices, ObjectKind kind,
                             double arcStep, EdgeMode mode)
{
    QvPoints3 points;
    points.reserve(vertices.size());
    for (const VERTSTC& vertex : vertices) {
        const MapObject* point = job.PointOf(vertex);
        // A vertex whose point is not found still takes its place in the list, with a default
        // position, so that points and flags stay in step with the vertices.
        points.emplace_back(point ? point->position : CQvPoint2());
        points.back().flags = vertex.flags;
    }
    return BuildArcPolyline(points, kind, arcStep, mode);
}

QvPoints3 GetObjectPolyline(const CGDatabase& database, const MapObject& object, EdgeMode mode)
{
    if (object.Kind() == ObjectKind::Point)
        return object.position.IsNull() ? QvPoints3() : QvPoints3{CQvPoint3(object.position)};
    return VerticesToPolyline(database, object.Parts().visible, object.Kind(), 10 * qv::Degree, mode);
}

std::vector<QvPoints2> GetObjectOutline(const CGDatabase& database, const MapObject& object, double arcStep)
{
    if (object.Kind() == ObjectKind::Point)
        return object.position.IsNull() ? std::vector<QvPoints2>() : std::vector<QvPoints2>{{object.position}};
    std::vector<QvPoints2> outline;
    for (const PartList<VERTSTC> list : {object.Parts().visible, object.Parts().primary}) {
        const QvPoints3 points = VerticesToPolyline(database, list, object.Kind(), arcStep);
        // A line gives one polyline per vertex list, and an empty list adds nothing. An area is
        // cut into its contours instead.
        if (object.Kind() == ObjectKind::Line) {
            if (!points.empty())
                outline.emplace_back(points.begin(), points.end());
            continue;
        }
        for (const qv::Vertices contour : qv::ContoursOf(points))
            outline.emplace_back(contour.begin(), contour.end());
    }
    return outline;
}

// --- Measures

namespace {

// The centre of the bounding rectangle, not the centre of gravity. It serves as the one place at
// which the correction for the whole shape is taken.
CQvPoint2 CentreOf(std::span<const CQvPoint3> points)
{
    const CQvRect extent = GMPolyBoundaryRect(points);
    return {(extent.minX + extent.maxX) / 2, (extent.minY + extent.maxY) / 2};
}

Measure AreaOf(const qv::JobBasis& job, const QvPoints3& points)
{
    const double area = GMPolyArea(points);
    return {area, job.ucs.IsCorrection() ? job.ucs.AreaCorrection(CentreOf(points), area) : 0};
}

Measure LengthOf(const qv::JobBasis& job, const QvPoints3& points)
{
    const double length = GMPolyLen(points);
    return {length, job.ucs.IsCorrection() ? job.ucs.LenCorrection(CentreOf(points), length) : 0};
}

} // namespace

Measure GetObjectArea(const qv::JobBasis& job, const MapObject& area)
{
    const std::span<const VERTSTC> vertices = area.MeasuredVertices();
    // Three vertices or fewer give a zero measure. A triangle with its first vertex repeated at
    // the end has four and is measured.
    if (area.Kind() != ObjectKind::Area || vertices.size() < 4)
        return {};
    return AreaOf(job, VerticesToPolyline(job, vertices, ObjectKind::Area, qv::MeasuringArcStep));
}

Measure GetOutlineArea(const qv::JobBasis& job, const MapObject& line)
{
    // The edge mode is left at Outline, so a line with marked edges is closed before its area is
    // taken. It reads the visible vertices, unlike GetObjectArea.
    return AreaOf(job, VerticesToPolyline(job, line.Parts().visible, ObjectKind::Line, qv::MeasuringArcStep));
}

Measure GetObjectLength(const qv::JobBasis& job, const MapObject& object)
{
    const std::span<const VERTSTC> vertices = object.MeasuredVertices();
    if ((object.Kind() != ObjectKind::Line && object.Kind() != ObjectKind::Area) || vertices.size() < 2)
        return {};
    // Axis makes a line with two edges count along its middle, not once around its outline. For an
    // area the mode has no effect.
    return LengthOf(job, VerticesToPolyline(job, vertices, object.Kind(), qv::MeasuringArcStep, EdgeMode::Axis));
}

double GetGroundDistance(const qv::JobBasis& job, const CQvPoint2& from, const CQvPoint2& to)
{
    // The flat distance is converted at the middle of the two places, one value for the whole
    // stretch.
    return job.ucs.GroundLength(qv::Middle(from, to), GMVectLen(from, to));
}

LabelPoint GetLabelPoint(const CGDatabase& database, const MapObject& object)
{
    // Relies on the order of ObjectKind: kinds before Line are placed at their own position and
    // get no angle.
    if (object.Kind() < ObjectKind::Line)
        return {object.position};
    const QvPoints3 points = VerticesToPolyline(database, object.TopologyVertices(), object.Kind(), labelArcStep);
    // An area gets no angle either. If no inner point is found, the position is a default one.
    if (object.Kind() == ObjectKind::Area)
        return {GMInsPntPoly(points).value_or(CQvPoint2())};
    const std::optional<GMLabelPoint> place = GMInsPntLine(points);
    return place ? LabelPoint{place->point, place->azimuth} : LabelPoint();
}

// --- Neighbours

std::optional<NearestSegment> FindNearestSegment(const CGDatabase& database, const MapObject& object,
                                                 const CQvPoint2& place, double maximumDistance)
{
    const PartList<VERTSTC> vertices = object.Parts().visible;
    const QvPoints3 points = VerticesToPolyline(database, vertices, object.Kind(), qv::FineArcStep);
    std::size_t nearest = 0;
    double distance = qv::NotSet;
    // EndPoint as the starting value makes an object without any usable segment end in the empty
    // return below.
    GMFoot foot = GMFoot::EndPoint;
    for (std::size_t i = 1; i < points.size(); ++i) {
        // A gap mark on the first point hides the segment that follows it, and the step from one
        // contour to the next is no segment at all.
        if (points[i - 1].flags.Has(VertexFlag::Gap) || qv::StartsContour(points[i]))
            continue;
        const GMProjection projection = GMPointProjectionOnSegment(points[i - 1], points[i], place, false);
        const double found = std::hypot(place.x - projection.point.x, place.y - projection.point.y);
        if (found < distance) {
            distance = found;
            nearest = i;
            foot = projection.foot;
        }
    }
    // No answer when the closest spot is reported as an end point, even if a segment farther away
    // has its foot between its ends.
    if (distance > maximumDistance || foot == GMFoot::EndPoint)
        return {};

    const auto vertexAt = [&](const CQvPoint2& point) {
        // Positions are compared exactly, which works because real vertices keep their coordinates
        // in the polyline. Where two vertices stand in one place, the first in the list is taken.
        const auto found = std::ranges::find_if(vertices, [&](const VERTSTC& vertex) {
            const MapObject* candidate = database.GetVertexPoint(vertex);
            return candidate && candidate->position == point;
        });
        return found == vertices.end() ? OBJHANDLE() : OBJHANDLE(ObjectKind::Point, found->point);
    };
    // Points on arcs were computed, so the search goes on to the real vertices around them.
    NearestSegment segment;
    // With `nearest` at 4 this tries points 3, 2, 1, 0, and the loop below tries 4, 5 and so on.
    // The decrement inside the condition stops at 0 without wrapping.
    for (std::size_t i = nearest; i-- > 0 && !segment.from;)
        segment.from = vertexAt(points[i]);
    for (std::size_t i = nearest; i < points.size() && !segment.to; ++i)
        segment.to = vertexAt(points[i]);
    return segment.from && segment.to ? std::optional(segment) : std::nullopt;
}

bool ArePointsAtSamePosition(const CGDatabase& database, const VERTSTC& a, const VERTSTC& b)
{
    const MapObject* first = database.GetVertexPoint(a);
    const MapObject* second = database.GetVertexPoint(b);
    // The tolerance applies to x and y separately, so the distance itself may be slightly larger
    // than SamePoint.
    return first && second && std::abs(first->position.x - second->position.x) < qv::SamePoint &&
           std::abs(first->position.y - second->position.y) < qv::SamePoint;
}

std::vector<OBJHANDLE> FindConnectedObjects(const CGDatabase& database, const MapObject& object)
{
    if (object.Kind() == ObjectKind::Point)
        return database.WithRemoved().FindObjectsOnPoint(object.handle);
    std::vector<std::uint32_t> points;
    for (const VERTSTC& vertex : object.TopologyVertices())
        points.push_back(vertex.point);
    // A closed contour names its first point twice. Without this step an object touching only
    // there would be counted as sharing two points.
    std::ranges::sort(points);
    points.erase(std::ranges::unique(points).begin(), points.end());

    std::vector<OBJHANDLE> touching;
    for (const std::uint32_t point : points) {
        const auto users = database.WithRemoved().FindObjectsOnPoint(OBJHANDLE(ObjectKind::Point, point));
        touching.insert(touching.end(), users.begin(), users.end());
    }
    // Sorting puts equal handles side by side; the length of a run is then the number of shared
    // points.
    std::ranges::sort(touching);
    std::vector<OBJHANDLE> connected;
    for (std::size_t i = 0, next = 0; i < touching.size(); i = next) {
        next = static_cast<std::size_t>(std::ranges::upper_bound(touching, touching[i]) - touching.begin());
        // For an area, a line met at points 3 and 7 forms a run of two and is connected, while a
        // line met only at 3 is not. Another area needs just one. The object meets itself at its
        // own points and is left out by its handle.
        const std::size_t fewest = touching[i].Kind() == object.Kind() ? 1 : 2;
        if (next - i >= fewest && touching[i] != object.handle)
            connected.push_back(touching[i]);
    }
    return connected;
}
