/*
 * Packs the display lists of objects into layers for a simplified picture of the map. Add takes
 * one list, turns arcs into chords and passes strokes, areas and dots on to ShapesFor, which
 * gathers shapes of equal order, kind, form, pen and line style in one layer, each under the
 * handle of its object. Take sorts the layers and gives the part away, so it comes last.
 */
#include "core/presentation/overview.h"

#include "qvcommon/geometry/arclines.h"
#include "qvcommon/geometry/contours.h"

#include <algorithm>
#include <tuple>

namespace qv {

namespace {

using Form = OverviewPart::Form;
using Layer = OverviewPart::Layer;
using PlacesByContour = std::vector<std::vector<PackedShapes::Place>>;

// Without what is left out between them.
PlacesByContour SplitContours(std::span<const CQvPoint3> line, bool hasGaps)
{
    PlacesByContour contours(1);
    for (const CQvPoint3& point : line) {
        // After a gap the new contour is there already, and a second one would leave it empty.
        if (StartsContour(point) && !contours.back().empty())
            contours.emplace_back();
        contours.back().push_back(PackedShapes::InUnits(point));
        if (hasGaps && point.flags.Has(VertexFlag::Gap))
            contours.emplace_back();
    }
    // Left over from an empty line or from a gap at the last point.
    if (contours.back().empty())
        contours.pop_back();
    return contours;
}

} // namespace

PackedShapes& OverviewPartMaker::ShapesFor(const DrawKey& key, Form form, const ItemPen& pen, std::uint32_t lineStyle)
{
    const auto isSame = [&](const Layer& layer) {
        return layer.order == key.order && layer.kind == key.kind && layer.form == form &&
               layer.lineStyle == lineStyle && layer.pen.colour == pen.colour && layer.pen.width == pen.width &&
               layer.pen.dashes == pen.dashes;
    };
    auto layer = std::ranges::find_if(part_.layers, isSame);
    // The reference returned is for use at once, since adding another layer may move this one.
    if (layer == part_.layers.end())
        layer = part_.layers.insert(layer, {key.order, key.kind, form, pen, lineStyle, {}});
    return layer->shapes;
}

void OverviewPartMaker::AddStroke(const DrawKey& key, std::span<const CQvPoint3> line, const ItemPen& pen,
                                  std::uint32_t lineStyle)
{
    PackedShapes& shapes = ShapesFor(key, Form::Stroke, pen, lineStyle);
    // Each run becomes a shape of its own: A, B, C, D with a gap at B give A to B and C to D.
    for (const std::vector<PackedShapes::Place>& run : SplitContours(line, true))
        shapes.Add(key.object, {&run, 1});
}

void OverviewPartMaker::AddArea(const DrawKey& key, Form form, std::span<const CQvPoint3> outline, Colour colour)
{
    // Gaps are ignored, since a fill also reaches along sides that are not drawn. An empty outline
    // leaves no layer behind.
    if (const PlacesByContour contours = SplitContours(outline, false); !contours.empty())
        ShapesFor(key, form, {colour, 0, {}}, 0).Add(key.object, contours);
}

void OverviewPartMaker::AddDot(const DrawKey& key, const CQvPoint2& place, Colour colour)
{
    const std::vector point{PackedShapes::InUnits(place)};
    ShapesFor(key, Form::Dot, {colour, 0, {}}, 0).Add(key.object, {&point, 1});
}

void OverviewPartMaker::Add(const DrawKey& key, std::int32_t blankingOrder, const DisplayList& list)
{
    // Holds the latest line that had arcs, so what straight returns must be used before its next
    // call.
    QvPoints3 chords;
    const auto straight = [&chords](const QvPoints3& line) -> const QvPoints3& {
        const auto isArc = [](const CQvPoint3& point) { return point.flags.Has(VertexFlag::ArcStart); };
        return std::ranges::any_of(line, isArc) ? chords = GMArcPoly2Poly(line, UsualArcStep) : line;
    };
    for (const FillItem& mask : list.blanking)
        AddArea({blankingOrder, DrawKind::Blanking, key.object}, Form::Mask, straight(mask.points), mask.colour);
    bool isSeen = false;
    for (const DisplayItem& item : list.body)
        if (const auto* stroke = std::get_if<StrokeItem>(&item)) {
            AddStroke(key, straight(stroke->points), stroke->pen, stroke->lineStyle);
            isSeen = true;
        } else if (const auto* fill = std::get_if<FillItem>(&item)) {
            AddArea(key, Form::Fill, straight(fill->points), fill->colour);
            isSeen = true;
        }
    // Masks do not count as seen, so an object with nothing but a mask, or with items other than
    // strokes and fills, gets a dot in the middle of its extent: x from 10 to 30 and y from 40 to
    // 50 give (20, 45).
    if (!isSeen && !list.extent.IsEmpty())
        AddDot(key, {(list.extent.minX + list.extent.maxX) / 2, (list.extent.minY + list.extent.maxY) / 2}, {});
}

OverviewPart OverviewPartMaker::Take()
{
    // Stable, so layers of equal order and kind keep the order in which they were first used.
    std::ranges::stable_sort(part_.layers, {}, [](const Layer& layer) { return std::tuple(layer.order, layer.kind); });
    part_.layers.shrink_to_fit();
    for (Layer& layer : part_.layers)
        layer.shapes.ShrinkToFit();
    return std::move(part_);
}

} // namespace qv
