/*
 * Turns one symbol of a code into the list of places where it is drawn along or across an object.
 * Objects of directional codes that have primary vertices get symbols on lines across the band of
 * the slope; the others get them along lines picked from their shape by the style of the
 * primitive. Those lines go one after another through a single placer, which cuts them into
 * segments and arcs, spreads symbols over each stretch and collects the inserts. The placer gets
 * an outline just for rows along an axis, and without it neither stretches symbols nor drops those
 * outside.
 */
#include "core/presentation/symbolrows.h"

#include "core/register/presentation.h"
#include "qvcommon/geometry/arclines.h"
#include "qvcommon/geometry/arcs.h"
#include "qvcommon/geometry/axes.h"
#include "qvcommon/geometry/crosslines.h"
#include "qvcommon/geometry/edgeruns.h"
#include "qvcommon/geometry/inpoly.h"
#include "qvcommon/geometry/measures.h"
#include "qvcommon/geometry/vectors.h"

#include <algorithm>
#include <cmath>

namespace qv {

namespace {

// Which lines of the object a row follows.
enum RowStyle : std::uint32_t
{
    AlongFirstEdge = 0x1,
    AlongSecondEdge = 0x2,
    AlongJoins = 0x4,
    AlongAxis = 0x8,
    AlongSinglePart = 0x10,
};

// How symbols are stretched to the width between two edges.
enum Scaling
{
    NoScaling = 0,
    ScaleAcross = 1,
    ScaleBoth = 2,
    ScaleBothToo = 3,
};

// Both values stretch a symbol alike in both directions. They differ in PlaceAcrossBand, where
// ScaleBoth also ties the spacing to the mean width of the band and ScaleBothToo by itself does
// not.
bool ScalesBoth(int scaling)
{
    return scaling == ScaleBoth || scaling == ScaleBothToo;
}

CQvPoint2 SizeOf(const def_symbol& symbol)
{
    return Difference(symbol.lowest, symbol.highest);
}

// Places symbols on segments and arcs at equal distances, with equal rests at both ends.
class RowPlacer
{
public:
    RowPlacer(const OBJSYMBSTC& symbol, int areaDirection, QvPoints3 outline)
        : spacing_(symbol.primitive->spacing), scaling_(symbol.primitive->scaling), size_(SizeOf(*symbol.symbol)),
          isTurned_(areaDirection == 1), outline_(std::move(outline)), locator_(outline_)
    {
    }

    void Follow(std::span<const CQvPoint3> line)
    {
        for (std::size_t i = 0; i + 1 < line.size(); ++i) {
            const VertexFlags flags = line[i].flags;
            // An arc needs three points. When the second one starts an arc too, the third only
            // gives the curvature: the arc ends at the second, and the next stretch begins there.
            const bool isArc = flags.Has(VertexFlag::ArcStart) && i + 2 < line.size();
            const bool endsAtNext = isArc && line[i + 1].flags.Has(VertexFlag::ArcStart);
            if (!flags.Has(VertexFlag::Gap) && !line[i + 1].flags.HasAny(ContourStart)) {
                const auto arc = isArc ? GMArc3Point2CenRadAng(line[i], line[i + 1], line[i + 2],
                                                               endsAtNext ? GMArcEnd::Second : GMArcEnd::Third)
                                       : std::nullopt;
                if (arc)
                    FollowArc(*arc, GMArcDirection(line[i], line[i + 1], line[i + 2]));
                else
                    FollowSegment(line[i], line[i + 1]);
            }
            // The middle point of a full arc starts no stretch of its own, so the next one begins
            // at the third point. This holds for an arc left out because of a gap as well.
            if (isArc && !endsAtNext)
                ++i;
        }
    }

    std::vector<SymbolInsert> Take() { return std::move(inserts_); }

private:
    // Calls place(distance) for every symbol on a stretch.
    template <typename Place>
    void Divide(double length, double least, Place place) const
    {
        if (spacing_ <= 0)
            return;
        // With length 10 and spacing 3 there are 3 symbols and a rest of 1; they stand at 2, 5 and
        // 8, so both ends keep a distance of 2. A stretch shorter than the spacing gets one symbol
        // in its middle, if it is longer than `least`.
        const double count = std::floor(length / spacing_);
        if (count == 0 && length > least)
            place(length / 2);
        // The limit is applied before the loop runs, since a tiny spacing could otherwise ask for
        // millions of steps on one stretch.
        for (double k = 0; k < std::min<double>(count, LongestSymbolRow); ++k)
            place(k * spacing_ + (length - count * spacing_ + spacing_) / 2);
    }

    void FollowSegment(const CQvPoint2& from, const CQvPoint2& to)
    {
        const double direction = GMVectAngle(from, to);
        Divide(GMVectLen(from, to), std::min(spacing_, 2 * size_.x), [&](double distance) {
            Place(GMPolar(from, direction, distance), direction, direction + Pi / 2, false);
        });
    }

    void FollowArc(const GMArc& arc, int direction)
    {
        // Azimuths start anew after a full circle, so an arc from 270 to 90 degrees gives -180 +
        // 360 = 180. Equal azimuths count as a whole circle.
        const double sweep = arc.endAz - arc.startAz + (arc.startAz >= arc.endAz ? FullCircle : 0);
        Divide(sweep * arc.radius, NotSet, [&](double distance) {
            const double azimuth = arc.startAz + distance / arc.radius;
            Place(GMPolar(arc.centre, azimuth, arc.radius), azimuth + direction * Pi / 2, azimuth, true);
        });
    }

    // `angle` turns the symbol, while `across` is the direction in which the width between the
    // edges is measured: square to a segment, along the radius of an arc.
    void Place(CQvPoint2 position, double angle, double across, bool onArc)
    {
        if (scaling_ != NoScaling && !outline_.empty()) {
            const GMWidth width = GMDistanceBeetwenEdge(outline_, position, across, true, false);
            if (width.width > 0) {
                scaleY_ = size_.y > 0 ? width.width / size_.y : width.width;
                if (ScalesBoth(scaling_))
                    scaleX_ = scaleY_;
                // The symbol moves to the middle between the two edges, as the axis need not run
                // exactly there. If no width is found, a symbol of a segment is dropped and one of
                // an arc stays where it is.
                position = Middle(width.onEdge1, width.onEdge2);
            } else if (!onArc) {
                return;
            }
        }
        // Tested after the move to the middle, because the final position is the one that has to
        // lie inside.
        if (!outline_.empty() && locator_.Locate(position) != GMPosition::Inside)
            return;
        if (inserts_.size() < LongestSymbolRow)
            inserts_.push_back({position, GMNormalizeAngle(angle + (isTurned_ ? Pi : 0)), scaleX_, scaleY_});
    }

    double spacing_;
    int scaling_;
    CQvPoint2 size_;
    bool isTurned_;
    // Has to stay declared before locator_, which is built from it; members are initialised in the
    // order of their declaration.
    QvPoints3 outline_;
    AreaLocator locator_;
    double scaleX_ = 1, scaleY_ = 1;
    std::vector<SymbolInsert> inserts_;
};

// Across the band between the outline of a slope and its top edge.
std::vector<SymbolInsert> PlaceAcrossBand(const CGDatabase& database, const MapObject& object, const OBJSYMBSTC& symbol)
{
    const CODEPRIMITIVESTC& primitive = *symbol.primitive;
    const bool alternates = primitive.placement.Has(SymbolPlacement::Band);
    const CQvPoint2 size = SizeOf(*symbol.symbol);
    const QvPoints3 band = GMArcPoly2Poly(VertexPoints(database, object.Parts().primary), FineArcStep);
    const QvPoints3 base = GMArcPoly2Poly(VertexPoints(database, object.Parts().visible), FineArcStep);
    double spacing = primitive.spacing;
    if (alternates || primitive.scaling == ScaleBoth) {
        constexpr double leastWidth = 0.01;
        const double length = GMPolyLen(base);
        const double meanWidth = length > 0 ? GMPolyArea(band) / length : 0;
        const double ground = GroundPerMillimetre(database.GetJob().mapScale);
        spacing = meanWidth > leastWidth && ground > 0 ? primitive.spacing / ground * meanWidth / (alternates ? 2 : 1)
                                                       : primitive.spacing * size.y;
    }
    std::vector<SymbolInsert> inserts;
    if (spacing <= 0)
        return inserts;
    // With Band placement, stretched symbols and symbols of natural size take turns, beginning
    // with a stretched one.
    bool isNatural = false;
    for (const CQvVector& line :
         GMLines4OneAreaPoliline(band, base, spacing, {size.x, ScalesBoth(primitive.scaling)})) {
        SymbolInsert insert{Middle(line.from, line.to),
                            symbol.upright ? -Pi / 2 : GMVectAngle(line.to, line.from) - Pi / 2};
        const double length = GMVectLen(line.from, line.to);
        if ((primitive.scaling != NoScaling || alternates) && !isNatural && size.y > 0) {
            insert.scaleY = length / size.y;
            if (ScalesBoth(primitive.scaling) || alternates)
                insert.scaleX = insert.scaleY;
        }
        isNatural = alternates && !isNatural;
        // A line without length gives a stretched symbol the scale 0, and such an insert is left
        // out.
        if (insert.scaleY > 0 && inserts.size() < LongestSymbolRow)
            inserts.push_back(insert);
    }
    return inserts;
}

struct RowLines
{
    std::vector<QvPoints3> lines;
    bool isAxis = false; // between the two edges
};

// The first rule that fits holds.
RowLines LinesOfRow(const ObjectShape& shape, const CODEPRIMITIVESTC& primitive)
{
    const std::uint32_t style = primitive.lineStyle;
    const bool wantsEdges = (style & (AlongFirstEdge | AlongSecondEdge)) != 0;
    if (style & AlongSinglePart && shape.HasNoEdge() && shape.points.size() > 1)
        return {{shape.points}};
    // An object with both edges, style 0x3 and scaling gets one row on the axis, since a symbol
    // stretched from edge to edge serves both. Without scaling the same style gives the first
    // edge, and the second one only if the first has fewer than two points.
    if (shape.HasBothEdges() && (style & AlongAxis || (wantsEdges && primitive.scaling != NoScaling)))
        return {{GMOutline2Axis(shape.points, shape.edges)}, true};
    if (style & AlongFirstEdge && shape.FirstEdge().size() > 1)
        return {{shape.FirstEdge()}};
    if (style & AlongSecondEdge && shape.SecondEdge().size() > 1)
        return {{shape.SecondEdge()}};
    if (style & AlongJoins)
        return {shape.Joins()};
    return {};
}

} // namespace

std::vector<SymbolInsert> PlaceSymbolRow(const CGDatabase& database, const MapObject& object, const ObjectShape& shape,
                                         const OBJSYMBSTC& symbol)
{
    if (!symbol.symbol || !symbol.primitive->placement.HasAny(SymbolPlacement::AlongLine | SymbolPlacement::Band))
        return {};
    if (object.code->flags.Has(CodeFlag::Directional) && !object.Parts().primary.empty())
        return PlaceAcrossBand(database, object, symbol);
    const RowLines row = LinesOfRow(shape, *symbol.primitive);
    RowPlacer placer(symbol, shape.direction, row.isAxis ? GMArcPoly2Poly(shape.points, FineArcStep) : QvPoints3());
    for (const QvPoints3& line : row.lines)
        placer.Follow(line);
    return placer.Take();
}

} // namespace qv
