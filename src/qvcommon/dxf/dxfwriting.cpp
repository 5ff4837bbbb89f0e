/*
 * Turns each kind of drawing element into the group codes of a DXF entity, and gives the key by
 * which elements are ordered. WriteDxfEntity and DrawingOrderOf both visit the variant, so a new
 * kind of element needs an overload in EntityWriter and in OrderFinder before this compiles.
 * Within an entity, Begin comes first with the common codes, then those of its own kind follow.
 * Counts are written ahead of the items they count and have to agree with them. Flat lines and
 * fills write arcs as bulges, after HalvedCircles has split full circles.
 */
#include "qvcommon/dxf/dxfwriting.h"

#include "qvcommon/dxf/dxftexts.h"
#include "qvcommon/dxf/dxfunits.h"
#include "qvcommon/geometry/arclines.h"
#include "qvcommon/geometry/bulges.h"
#include "qvcommon/geometry/closedcontours.h"
#include "qvcommon/geometry/contours.h"
#include "qvcommon/geometry/curves.h"
#include "qvcommon/geometry/tolerances.h"
#include "qvcommon/geometry/vectors.h"
#include "qvcommon/text/polish.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace qv {

namespace {

double HeightOr0(double height)
{
    return IsSet(height) ? height : 0;
}

// Neither a bulge nor a contour can say that an arc ends where it begins: full circles become two halves.
QvPoints3 HalvedCircles(const QvPoints3& points)
{
    // An arc is a start with the flag, a point on the way and an end, which for a circle is the
    // start again. The second point is taken to lie opposite the first, so half their distance is
    // the radius. Out come start, one side, opposite, other side; the end follows as the next
    // start.
    QvPoints3 halved;
    for (std::size_t i = 0; i < points.size(); ++i) {
        const CQvPoint3& start = points[i];
        const bool isCircle = start.flags.Has(VertexFlag::ArcStart) && i + 2 < points.size() &&
                              start.x == points[i + 2].x && start.y == points[i + 2].y;
        halved.push_back(start);
        if (!isCircle)
            continue;
        const CQvPoint3& opposite = points[++i];
        const double radius = GMVectLen(start, opposite) / 2;
        halved.emplace_back(BesideChord(start, opposite, radius)).z = start.z;
        halved.emplace_back(opposite.x, opposite.y, start.z, VertexFlag::ArcStart);
        halved.emplace_back(BesideChord(start, opposite, -radius)).z = start.z;
    }
    return halved;
}

class EntityWriter
{
public:
    explicit EntityWriter(DxfOutput& out) : out_(out) {}

    void operator()(const std::monostate&) const {}

    void operator()(const CQvDxfPolylineEntity& line) const
    {
        if (line.points.size() < 2)
            return;
        if (line.form == CQvDxfPolylineEntity::Form::Curve)
            WriteSpline(line);
        else if (line.form == CQvDxfPolylineEntity::Form::Spatial)
            WriteSpatialLine(line);
        else
            WriteFlatLine(line);
    }

    void operator()(const CQvDxfTextEntity& text) const
    {
        Begin("TEXT", text);
        out_.Integer(370, 0);
        out_.Text(100, "AcDbText");
        Place(10, text.position);
        out_.Real(40, text.height);
        out_.Text(1, EncodeDxfText(text.text));
        out_.Real(50, Rad2Deg(text.rotation));
        out_.Text(7, text.styleName);
        out_.Integer(72, static_cast<int>(text.horizontal));
        // Justified texts are placed by the second point, so one that lacks it repeats the first.
        // Left and baseline is the default and needs neither this point nor code 73.
        const bool isJustified = text.horizontal != DxfHorJust::Left || text.vertical != DxfVertJust::Baseline;
        if (isJustified)
            Place(11, text.secondPoint.IsNull() ? text.position : text.secondPoint);
        out_.Text(100, "AcDbText");
        if (isJustified)
            out_.Integer(73, static_cast<int>(text.vertical));
    }

    void operator()(const CQvDxfBlockInsertEntity& insert) const
    {
        // A block without a name has nothing to refer to, so it becomes a point, without scale
        // factors and rotation.
        const bool isPoint = insert.name.empty();
        Begin(isPoint ? "POINT" : "INSERT", insert);
        if (!isPoint)
            LineScale(insert);
        out_.Integer(370, GetLineWidth2Dxf(insert.lineWidth));
        out_.Text(100, isPoint ? "AcDbPoint" : "AcDbBlockReference");
        if (!isPoint)
            out_.Text(2, insert.name);
        Place(10, insert.position);
        if (isPoint)
            return;
        out_.Real(41, insert.xFactor);
        out_.Real(42, insert.yFactor);
        out_.Real(43, insert.heightFactor);
        out_.Real(50, Rad2Deg(insert.rotation));
    }

    void operator()(const CQvDxfHatchEntity& hatch) const;
    void operator()(const CQvDxfAreaEntity& area) const;

private:
    void Begin(std::string_view name, const CQvDxfGraphEntity& entity) const
    {
        out_.Text(0, name);
        out_.NewHandle();
        out_.Text(100, "AcDbEntity");
        out_.Text(8, entity.layer);
        out_.Text(6, entity.lineName);
        out_.Colour(entity.colour);
    }

    void LineScale(const CQvDxfGraphEntity& entity) const
    {
        out_.Real(48, EqualNoCase(entity.lineName, "CONTINUOUS") ? 1 : entity.lineScale);
    }

    void BeginLine(std::string_view name, const CQvDxfGraphEntity& entity) const
    {
        Begin(name, entity);
        LineScale(entity);
        out_.Integer(370, GetLineWidth2Dxf(entity.lineWidth));
    }

    void Place(int first, const CQvPoint3& point) const
    {
        out_.Point(first, point.x, point.y);
        // The third coordinate has a code 20 above the first: 30 for 10, 31 for 11. A missing
        // height goes out as 0, not as the NotSet mark.
        out_.Real(first + 20, HeightOr0(point.z));
    }

    void WriteFlatLine(const CQvDxfPolylineEntity& line) const
    {
        // A bulge is the tangent of a quarter of the arc's angle: 1 for a half circle, without
        // bound for a full one, hence the halving.
        const GMBulgeLine bulged = GMPoint3Arr2PointsBulges(HalvedCircles(line.points));
        const bool isClosed = line.IsClosed();
        // The closed flag joins last and first, so the repeated vertex is left out: a square of
        // five points has four here and 1 under code 70, or 129 with a continuous pattern.
        const std::size_t count = bulged.vertices.size() - isClosed;
        BeginLine("LWPOLYLINE", line);
        out_.Text(100, "AcDbPolyline");
        out_.Integer(90, static_cast<long long>(count));
        out_.Integer(70, isClosed + 128 * line.isPatternContinuous);
        out_.Real(43, 0);
        out_.Real(38, line.level);
        for (std::size_t i = 0; i < count; ++i) {
            out_.Point(10, bulged.vertices[i].x, bulged.vertices[i].y);
            out_.Real(42, bulged.bulges[i]);
        }
    }

    void WriteSpatialLine(const CQvDxfPolylineEntity& line) const
    {
        BeginLine("POLYLINE", line);
        out_.Text(100, "AcDb3dPolyline");
        out_.Integer(66, 1);
        Place(10, {0, 0, 0});
        out_.Integer(70, 8 + line.IsClosed() + 128 * line.isPatternContinuous);
        // Each vertex is an entity of its own, with its own height, until SEQEND; the flag above
        // closes the line, so the repeated point is left out again.
        for (std::size_t i = 0; i < line.points.size() - line.IsClosed(); ++i) {
            BeginLine("VERTEX", line);
            out_.Text(100, "AcDbVertex");
            out_.Text(100, "AcDb3dPolylineVertex");
            Place(10, line.points[i]);
            out_.Integer(70, 32);
        }
        BeginLine("SEQEND", line);
    }

    // The curve itself for all programs, and the points that it runs through for those that edit it.
    void WriteSpline(const CQvDxfPolylineEntity& line) const
    {
        constexpr int degree = 3;
        const QvPoints2 fits(line.points.begin(), line.points.end());
        const QvPoints2 controls = CBezierSpline::GetBSplineKnots(fits);
        // The controls are a chain of cubic pieces that share their ends, 3 * segments + 1 points.
        // Code 72 announces the knots: for 2 segments and 7 controls they are 0 0 0 0 1 1 1 2 2 2
        // 2, eleven, which is controls plus degree plus 1 as a spline requires.
        const std::size_t segments = (controls.size() - 1) / degree;
        BeginLine("SPLINE", line);
        out_.Text(100, "AcDbSpline");
        Normal();
        out_.Integer(70, 8 + 3 * line.IsClosed());
        out_.Integer(71, degree);
        out_.Integer(72, static_cast<long long>(degree * (segments + 1) + 2));
        out_.Integer(73, static_cast<long long>(controls.size()));
        out_.Integer(74, static_cast<long long>(fits.size()));
        for (const int code : {42, 43, 44})
            out_.Real(code, 1e-10);
        // The first and the last knot stand once more than the loop writes them, so that the curve
        // begins and ends in its outer controls.
        out_.Real(40, 0);
        for (std::size_t knot = 0; knot <= segments; ++knot)
            for (int i = 0; i < degree; ++i)
                out_.Real(40, static_cast<double>(knot));
        out_.Real(40, static_cast<double>(segments));
        for (const CQvPoint2& point : controls)
            Place(10, {point.x, point.y, 0});
        for (const CQvPoint3& point : line.points)
            Place(11, point);
    }

    void Normal() const
    {
        out_.Real(210, 0);
        out_.Real(220, 0);
        out_.Real(230, 1);
    }

    void WriteContour(std::span<const CQvPoint3> contour, bool hasArcs) const;
    void WritePattern(const CQvDxfHatchEntity& hatch) const;

    DxfOutput& out_;
};

// --- Fills

void EntityWriter::operator()(const CQvDxfHatchEntity& hatch) const
{
    const QvPoints3 outline = GMArea2ClosedContours(HalvedCircles(hatch.outline));
    std::vector<Vertices> contours = ContoursOf(outline);
    // Contours are sorted out before anything is written: an entity once begun would have to be
    // finished, and code 91 counts what is left.
    std::erase_if(contours, [](const Vertices& contour) { return contour.size() < 3; });
    if (contours.empty())
        return;
    const bool isSolid = hatch.IsSolid();
    Begin("HATCH", hatch);
    if (!isSolid)
        LineScale(hatch);
    out_.Integer(370, GetLineWidth2Dxf(hatch.lineWidth));
    out_.Text(100, "AcDbHatch");
    Place(10, {0, 0, hatch.level});
    Normal();
    out_.Text(2, ToUpper(hatch.pattern.name));
    out_.Integer(70, isSolid);
    out_.Integer(71, 0);
    out_.Integer(91, static_cast<long long>(contours.size()));
    // Arcs are looked for in the whole outline, so one arc gives every contour a bulge at each
    // vertex.
    for (const Vertices& contour : contours)
        WriteContour(contour, HasArcs(outline));
    out_.Integer(75, 0);
    out_.Integer(76, 1);
    if (!isSolid)
        WritePattern(hatch);
    out_.Integer(98, 1);
    out_.Point(10, 0, 0);
}

void EntityWriter::WriteContour(std::span<const CQvPoint3> contour, bool hasArcs) const
{
    const GMBulgeLine bulged = GMPoint3Arr2PointsBulges(contour);
    const CQvPoint3 first(bulged.vertices.front());
    std::size_t count = bulged.vertices.size();
    // Closing points are dropped, as code 73 closes the contour; SamePlace allows for ends that
    // differ a little. It stops at two, since a full circle is just its two halves, from start and
    // from opposite.
    while (count > 2 && first.EqualsXY(bulged.vertices[count - 1], SamePlace))
        --count;
    constexpr int polyline = 2;
    out_.Integer(92, polyline);
    out_.Integer(72, hasArcs);
    out_.Integer(73, 1);
    out_.Integer(93, static_cast<long long>(count));
    for (std::size_t i = 0; i < count; ++i) {
        out_.Point(10, bulged.vertices[i].x, bulged.vertices[i].y);
        if (hasArcs)
            out_.Real(42, bulged.bulges[i]);
    }
    out_.Integer(97, 0);
}

void EntityWriter::WritePattern(const CQvDxfHatchEntity& hatch) const
{
    // Hatch angles turn the other way than those of the file, hence the sign; the base point
    // changes from north and east to right and up.
    const double angle = GMNormalizeAngle(-hatch.angle);
    CQvDxfHatchType drawn = hatch.pattern;
    drawn.CalculateHatchDef(hatch.patternScale, angle, {hatch.basePoint.y, hatch.basePoint.x});
    out_.Real(52, angle / Degree);
    out_.Real(41, hatch.patternScale);
    out_.Integer(77, 0);
    out_.Integer(78, static_cast<long long>(drawn.lines.size()));
    for (const CQvDxfHatchType::Line& line : drawn.lines) {
        out_.Real(53, line.angle / Degree);
        out_.Real(43, line.basePoint.x);
        out_.Real(44, line.basePoint.y);
        out_.Real(45, line.offset.x);
        out_.Real(46, line.offset.y);
        out_.Integer(79, static_cast<long long>(line.dashes.size()));
        for (const double dash : line.dashes)
            out_.Real(49, dash);
    }
}

void EntityWriter::operator()(const CQvDxfAreaEntity& area) const
{
    if (area.points.size() < 3 || area.faces.empty())
        return;
    BeginLine("POLYLINE", area);
    out_.Text(100, "AcDbPolyFaceMesh");
    out_.Integer(66, 1);
    Place(10, {0, 0, 0});
    out_.Integer(70, 64);
    out_.Integer(71, static_cast<long long>(area.points.size()));
    out_.Integer(72, static_cast<long long>(area.faces.size()));
    // All points come before the faces, which name them by their place in this order.
    for (const CQvPoint3& point : area.points) {
        BeginLine("VERTEX", area);
        out_.Text(100, "AcDbVertex");
        out_.Text(100, "AcDbPolyFaceMeshVertex");
        Place(10, point);
        out_.Integer(70, 192);
    }
    for (const CQvDxfAreaEntity::Face& face : area.faces) {
        BeginLine("VERTEX", area);
        out_.Text(100, "AcDbFaceRecord");
        Place(10, {0, 0, 0});
        out_.Integer(70, 128);
        // The fourth corner may be absent or repeat the third; either way it is a triangle.
        const int corners = face[3] == CQvDxfAreaEntity::NoCorner || face[3] == face[2] ? 3 : 4;
        // Faces count points from 0, the file from 1, as the sign marks hidden edges and 0 has
        // none: corners 0, 1, 2 give 1, 2, 3 or, hidden, -1, -2, -3.
        for (int i = 0; i < corners; ++i)
            out_.Integer(71 + i, area.hasVisibleEdges ? face[static_cast<std::size_t>(i)] + 1
                                                      : -face[static_cast<std::size_t>(i)] - 1);
    }
    BeginLine("SEQEND", area);
}

// --- Order

struct OrderFinder
{
    static DxfDrawingOrder At(double level, std::uint8_t kind)
    {
        using Limits = std::numeric_limits<std::int16_t>;
        // Steps of a hundredth: a level of 12.34 gives 1234, one of 400 stops at 32767. The clamp
        // comes before the cast, which has no defined result beyond the range.
        const double steps = std::round(HeightOr0(level) * 100);
        return {static_cast<std::int16_t>(std::clamp<double>(steps, Limits::min(), Limits::max())), kind};
    }

    DxfDrawingOrder operator()(const std::monostate&) const { return {}; }
    DxfDrawingOrder operator()(const CQvDxfAreaEntity& area) const { return At(area.level, 1); }
    DxfDrawingOrder operator()(const CQvDxfPolylineEntity& line) const { return At(line.level, 2); }
    DxfDrawingOrder operator()(const CQvDxfBlockInsertEntity& insert) const
    {
        // A nameless insert, written as a point, ranks with the fills, above named blocks of the
        // same level.
        return At(insert.position.z, insert.name.empty() ? 4 : 3);
    }
    DxfDrawingOrder operator()(const CQvDxfHatchEntity& hatch) const { return At(hatch.level, 4); }
    DxfDrawingOrder operator()(const CQvDxfTextEntity& text) const { return At(text.position.z, 5); }
};

} // namespace

void WriteDxfEntity(DxfOutput& out, const CQvDxfEntity& entity)
{
    std::visit(EntityWriter(out), entity);
}

DxfDrawingOrder DrawingOrderOf(const CQvDxfEntity& entity)
{
    return std::visit(OrderFinder(), entity);
}

} // namespace qv
