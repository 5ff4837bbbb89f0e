/*
 * Turns the line definitions of a code into the polylines that one object shows. GetObjectGeometry
 * goes through the definitions in order, finds the pattern of each, and has a single LinePainter
 * draw those that apply. The painter reads the style as a set of bits, takes edges and joins from
 * the shape or has geometry functions build the rest, and collects everything in one list that
 * Draw hands over. The current offset is shared state: Add shifts a polyline by it, so it is set
 * and cleared around the lines that need it.
 */
#include "core/presentation/linestyles.h"

#include "core/attributes/attributes.h"
#include "core/attributes/objectdescformat.h"
#include "core/database/geometry.h"
#include "qvcommon/geometry/arclines.h"
#include "qvcommon/geometry/areaslope.h"
#include "qvcommon/geometry/axes.h"
#include "qvcommon/geometry/contours.h"
#include "qvcommon/geometry/crosslines.h"
#include "qvcommon/geometry/curves.h"
#include "qvcommon/geometry/distbuffer.h"
#include "qvcommon/geometry/edgeruns.h"
#include "qvcommon/geometry/symbollines.h"
#include "qvcommon/text/numbers.h"

#include <algorithm>

namespace qv {

namespace {

// What a line of a code follows; several may be joined.
enum LineStyle : std::uint32_t
{
    OnFirstEdge = 0x1,
    OnSecondEdge = 0x2,
    OnJoins = 0x4,
    OnAxis = 0x8,
    OnSinglePart = 0x10,
    WholeOutline = OnFirstEdge | OnSecondEdge | OnJoins | OnSinglePart,
    Hachures = 0x20,
    BetweenSides = 0x40,
    SmoothCurve = 0x80,
    RailwayCrossing = 0x100,
    TrackCrossing = 0x200,
    Chords = 0x400,
    ChordsFromFirst = 0x800,
    Veranda = 0x2000,
    Conduit = 0x4000,
    Hatch = 0x8000,
};

constexpr double fitArcStep = 10 * Degree;
constexpr double curveTolerance = 0.01;   // metres
constexpr double thinnestConduit = 0.75;  // metres; wider ones are drawn to scale
// Used as a bit mask on the map scale, so it holds for a scale with bit 1 or bit 2 set.
constexpr int scalesWithWideConduits = 3; // 1:250 and 1:500

// Keeps references, so database, object and shape must outlive it. It can serve one definition
// after another, as Draw begins by clearing what the last one left.
class LinePainter
{
public:
    LinePainter(const CGDatabase& database, const MapObject& object, const ObjectShape& shape)
        : database_(database), object_(object), shape_(shape), isArea_(object.Kind() == ObjectKind::Area)
    {
    }

    std::vector<QvPoints3> Draw(std::uint32_t style, double offset)
    {
        lines_.clear();
        offset_ = offset;
        // Only all four bits together mean the outline in one piece. Added by its parts it would
        // come as separate lines, each with a parallel of its own.
        if ((style & WholeOutline) == WholeOutline) {
            Add(shape_.points);
        } else {
            if (style & OnFirstEdge)
                Add(shape_.FirstEdge());
            if (style & OnSecondEdge)
                Add(shape_.SecondEdge());
            if (style & OnSinglePart && shape_.HasNoEdge())
                Add(shape_.points);
            if (style & OnJoins)
                for (QvPoints3& join : shape_.Joins())
                    Add(std::move(join));
        }
        if (style & OnAxis && shape_.HasBothEdges())
            Add(GMOutline2Axis(shape_.points, shape_.edges));
        // What follows lies where it is built. For BetweenSides the offset is a distance to pass
        // on, not a shift.
        offset_ = 0;
        if (style & BetweenSides)
            AddBetweenSides(offset);
        if (style & Hachures && (isArea_ || shape_.HasBothEdges()))
            Add(GMGetLines4AreaSlope(shape_.points));
        if (style & Hatch && isArea_)
            AddHatch();
        if (style & SmoothCurve)
            Add(GMBSpline2Polyline(shape_.points, curveTolerance));
        if (shape_.points.size() >= 5)
            AddSigns(style);
        if (style & Conduit)
            AddConduit();
        return std::move(lines_);
    }

private:
    void Add(QvPoints3 line)
    {
        if (line.size() < 2)
            return;
        if (offset_ != 0)
            line = Parallel(std::move(line), offset_);
        if (!line.empty())
            lines_.push_back(std::move(line));
    }

    void Add(const GMStrokes& strokes)
    {
        for (const GMStroke& stroke : strokes)
            lines_.push_back({CQvPoint3(stroke.from), CQvPoint3(stroke.to)});
    }

    // To the right of a line, outside an area.
    QvPoints3 Parallel(QvPoints3 line, double distance) const
    {
        if (!isArea_)
            return GMDistBuffer(line, distance, GMBufferForm::Line);
        const bool isRing = static_cast<const CQvPoint2&>(line.front()) == line.back() || StartsContour(line.front());
        // An open stretch of an outline does not tell by itself on which side the area lies, so
        // the direction of the shape decides the sign: when that is negative, a distance of 2
        // becomes -2.
        if (!isRing)
            return GMDistBuffer(line, shape_.direction < 0 ? -distance : distance, GMBufferForm::Line);
        if (!StartsContour(line.front()))
            line.front().flags |= VertexFlag::OuterContour;
        return GMDistBuffer(line, distance);
    }

    QvPoints3 AsArea(double arcStep) const { return BuildArcPolyline(shape_.points, ObjectKind::Area, arcStep); }

    void AddBetweenSides(double distance)
    {
        const QvPoints3 outline = AsArea(fitArcStep);
        const auto isMarked = [&](std::size_t i) {
            return i < outline.size() && outline[i].flags.Has(VertexFlag::FirstEdge);
        };
        // Each run of marked points gives one line, from its first to its last; a lone marked
        // point gives none. With points 2 to 4 marked, `first` is 2 and `last` is 4, and the
        // search goes on at 5.
        for (std::size_t first = 0; first < outline.size(); ++first) {
            if (!isMarked(first))
                continue;
            std::size_t last = first;
            while (isMarked(last + 1))
                ++last;
            if (last > first)
                Add(GMDistEdgeFitToSides(distance, outline, first, last));
            first = last;
        }
    }

    // Only a code with nothing but the spacing of its hatch has one.
    void AddHatch()
    {
        const std::vector<CODEPRIMITIVESTC>& primitives = object_.code->presentation.primitives;
        if (primitives.size() != 1 || primitives[0].spacing <= 0)
            return;
        const PartsView parts = object_.Parts();
        const QvPoints3 area = GMArcPoly2Poly(VertexPoints(database_, parts.primary), FineArcStep);
        const QvPoints3 top = GMArcPoly2Poly(VertexPoints(database_, parts.visible), FineArcStep);
        for (const CQvVector& line : GMLines4OneAreaPoliline(area, top, primitives[0].spacing))
            lines_.push_back({line.from, line.to});
    }

    void AddSigns(std::uint32_t style)
    {
        if (style & Chords)
            AddChords();
        if (style & ChordsFromFirst)
            AddChordsFromFirst();
        if (style & RailwayCrossing)
            Add(GMGetLines4CrossingOverRailway(AsArea(UsualArcStep)));
        if (style & TrackCrossing)
            Add(GMGetLines4CrossingTracks(AsArea(UsualArcStep)));
        if (style & Veranda)
            Add(GMGetLines4Veranda(AsArea(UsualArcStep)));
    }

    void AddChords()
    {
        const QvPoints3 outline = AsArea(UsualArcStep);
        // Joins a corner with the next but one. For a square with its first point repeated, points
        // 0 to 4, that gives 0-2 and 1-3, the two diagonals. Where point i + 2 begins another
        // contour a chord would cross over to it, so the extra step goes on at that contour's
        // first point.
        for (std::size_t i = 0; i + 3 < outline.size(); ++i) {
            if (i > 0 && StartsContour(outline[i + 2]))
                ++i;
            else
                lines_.push_back({CQvPoint3(CQvPoint2(outline[i])), CQvPoint3(CQvPoint2(outline[i + 2]))});
        }
    }

    void AddChordsFromFirst()
    {
        const QvPoints3 outline = AsArea(UsualArcStep);
        // A line is added when the last point of a contour is reached. For a square of points 0 to
        // 4 that is at 4, and the line runs from corner 0 to the opposite corner 2.
        for (std::size_t i = 1; i < outline.size(); ++i)
            if (i + 1 == outline.size() || StartsContour(outline[i + 1]))
                lines_.push_back({CQvPoint3(CQvPoint2(outline[0])), CQvPoint3(CQvPoint2(outline[i / 2]))});
    }

    double ConduitWidth() const
    {
        const auto read = [this](std::string_view field) {
            return ParseReal(ObjGetAttrValue(object_, field).value_or("")).value_or(0);
        };
        // SSN counts when it is above the limit; otherwise a positive WPO replaces it. SSN 0.5
        // with WPO 1.2 gives 1.2, and SSN 0.5 alone gives 0.5, which is drawn as a single line. A
        // missing or unreadable value counts as 0.
        const double width = read("SSN");
        if (width > thinnestConduit)
            return width;
        const double other = read("WPO");
        return other > 0 ? other : width;
    }

    void AddConduit()
    {
        const QvPoints3& line = shape_.points;
        const bool hasEdges = !line.empty() && line.front().flags.HasAny(AnyEdge);
        // Marked edges make the width 0, so the conduit is then one line whatever its attributes
        // say.
        const double width = hasEdges ? 0 : ConduitWidth();
        if (width <= thinnestConduit || (database_.GetJob().mapScale & scalesWithWideConduits) == 0) {
            Add(line);
            return;
        }
        for (const double side : {width / 2, -width / 2}) {
            offset_ = side;
            Add(line);
        }
        offset_ = 0;
    }

    const CGDatabase& database_;
    const MapObject& object_;
    const ObjectShape& shape_;
    bool isArea_;
    double offset_ = 0;
    std::vector<QvPoints3> lines_;
};

// Nothing when the code draws no line on this object.
std::optional<const LINEPATTERNDEFSTC*> PatternOf(const CGDatabase& database, const MapObject& object,
                                                  const CODELINESTC& definition)
{
    // There are three results: a pattern, null for a solid line, and nothing when the format
    // yields an empty name, so that the values of an object can leave the line out.
    if (definition.patternFormat.IsEmpty())
        return definition.pattern;
    const std::string name = FormatObject(database, object, definition.patternFormat).value;
    return name.empty() ? std::nullopt : std::optional(database.GetRegister().GetLinePatternDef(name));
}

} // namespace

// The object must have a code. Lines come in the order of the definitions, and one definition may
// give several or none.
std::vector<ObjectLine> GetObjectGeometry(const CGDatabase& database, const MapObject& object, const ObjectShape& shape,
                                          Colour objectColour)
{
    std::vector<ObjectLine> lines;
    LinePainter painter(database, object, shape);
    for (const CODELINESTC& definition : object.code->presentation.lines) {
        const std::optional<const LINEPATTERNDEFSTC*> pattern = PatternOf(database, object, definition);
        if (!pattern)
            continue;
        const Colour colour = definition.colour == InheritedColour ? objectColour : definition.colour;
        for (QvPoints3& points : painter.Draw(definition.style, definition.offset))
            lines.push_back({std::move(points), *pattern, colour, definition.width, definition.style});
    }
    return lines;
}

} // namespace qv
