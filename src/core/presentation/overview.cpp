#include "core/presentation/overview.h"

#include "qvcommon/geometry/arclines.h"
#include "qvcommon/geometry/contours.h"

#include <algorithm>
#include <cmath>
#include <tuple>

namespace qv {

namespace {

using Form = OverviewPart::Form;
using Layer = OverviewPart::Layer;
using Shape = OverviewPart::Shape;

// Even the farthest place that a job may hold fits in.
std::int32_t InUnits(double coordinate)
{
    return static_cast<std::int32_t>(std::lround(coordinate / OverviewPart::Unit));
}

auto LayerKey(const Layer& layer)
{
    return std::tuple(layer.order, layer.kind);
}

} // namespace

std::uint16_t OverviewPartMaker::LookFor(Form form, const ItemPen& pen, std::uint32_t lineStyle)
{
    const auto isSame = [&](const OverviewPart::Look& look) {
        return look.form == form && look.lineStyle == lineStyle && look.pen.colour == pen.colour &&
               look.pen.width == pen.width && look.pen.dashes == pen.dashes;
    };
    const auto known = std::ranges::find_if(part_.looks, isSame);
    const auto index = static_cast<std::uint16_t>(known - part_.looks.begin());
    if (known == part_.looks.end())
        part_.looks.push_back({form, pen, lineStyle});
    return index;
}

void OverviewPartMaker::AddShapes(const DrawKey& key, std::span<const CQvPoint3> line, std::uint16_t look)
{
    const Form form = part_.looks[look].form;
    const bool isArea = form == Form::Fill || form == Form::Mask;
    auto layer = std::ranges::find_if(
        part_.layers, [&key](const Layer& one) { return one.order == key.order && one.kind == key.kind; });
    if (layer == part_.layers.end())
        layer = part_.layers.insert(layer, {key.order, key.kind, {}});
    const auto begin = [&](bool isFurtherContour) {
        layer->shapes.push_back(
            {key.object, static_cast<std::uint32_t>(part_.points.size()), 0, look, isFurtherContour});
    };
    begin(false);
    for (const CQvPoint3& point : line) {
        if (StartsContour(point) && layer->shapes.back().pointCount > 0)
            begin(isArea);
        Shape& shape = layer->shapes.back();
        const OverviewPart::Place place{InUnits(point.x), InUnits(point.y)};
        for (const std::size_t axis : {0, 1}) {
            shape.lowest[axis] = std::min(shape.lowest[axis], place[axis]);
            shape.highest[axis] = std::max(shape.highest[axis], place[axis]);
        }
        ++shape.pointCount;
        part_.points.push_back(place);
        if (point.flags.Has(VertexFlag::Gap) && !isArea)
            begin(false);
    }
    if (layer->shapes.back().pointCount == 0)
        layer->shapes.pop_back();
}

void OverviewPartMaker::AddDot(const DrawKey& key, const CQvPoint2& place, Colour colour)
{
    const CQvPoint3 point(place);
    AddShapes(key, {&point, 1}, LookFor(Form::Dot, {colour, 0, {}}, 0));
}

void OverviewPartMaker::Add(const DrawKey& key, std::int32_t blankingOrder, const DisplayList& list)
{
    QvPoints3 chords;
    const auto straight = [&chords](const QvPoints3& line) -> const QvPoints3& {
        const auto isArc = [](const CQvPoint3& point) { return point.flags.Has(VertexFlag::ArcStart); };
        return std::ranges::any_of(line, isArc) ? chords = GMArcPoly2Poly(line, UsualArcStep) : line;
    };
    for (const FillItem& mask : list.blanking)
        AddShapes({blankingOrder, DrawKind::Blanking, key.object}, straight(mask.points),
                  LookFor(Form::Mask, {mask.colour, 0, {}}, 0));
    bool isSeen = false;
    for (const DisplayItem& item : list.body)
        if (const auto* stroke = std::get_if<StrokeItem>(&item)) {
            AddShapes(key, straight(stroke->points), LookFor(Form::Stroke, stroke->pen, stroke->lineStyle));
            isSeen = true;
        } else if (const auto* fill = std::get_if<FillItem>(&item)) {
            AddShapes(key, straight(fill->points), LookFor(Form::Fill, {fill->colour, 0, {}}, 0));
            isSeen = true;
        }
    if (!isSeen && !list.extent.IsEmpty())
        AddDot(key, {(list.extent.minX + list.extent.maxX) / 2, (list.extent.minY + list.extent.maxY) / 2}, {});
}

OverviewPart OverviewPartMaker::Take()
{
    std::ranges::sort(part_.layers, {}, LayerKey);
    // The pen changes seldom then.
    for (Layer& layer : part_.layers) {
        const bool hasAreas = std::ranges::any_of(layer.shapes, &Shape::isFurtherContour);
        if (!hasAreas)
            std::ranges::stable_sort(layer.shapes, {}, &Shape::look);
        layer.shapes.shrink_to_fit();
    }
    part_.points.shrink_to_fit();
    return std::move(part_);
}

} // namespace qv
