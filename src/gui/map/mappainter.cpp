/*
 * Paints one part of the map from back to front: the ground, the rasters, the shapes of the
 * overview, the objects, the job's own drawing and at last the labels. PaintMap runs the three
 * passes of one PicturePainter in a fixed order, and a pass that is given up stops those after it.
 * The passes share one ItemPainter, which is told by Begin whose items come next. What is too
 * small or out of sight is found in metres on the ground, so sizes in pixels are first divided by
 * the scale.
 */
#include "gui/map/mappainter.h"

#include "gui/map/itempainter.h"

#include <QPainter>

#include <algorithm>
#include <map>

namespace qv {

namespace {

// Objects smaller than this, in logical pixels, are one dot; they hide nothing either.
constexpr double smallestObject = 1;

// The first item speaks for the whole list; an empty list gives a default colour.
Colour MainColour(const DisplayList& list)
{
    if (list.body.empty())
        return {};
    return std::visit(
        [](const auto& item) {
            // Decided at compile time for each kind of item: one without a pen must have a colour
            // of its own.
            if constexpr (requires { item.pen; })
                return item.pen.colour;
            else
                return item.colour;
        },
        list.body.front());
}

// The inverse of MapToDevice. Map x grows upwards and y to the right, so the bottom of the area
// gives the lowest x. With the origin (1000, 500) and scale 2, an area of 200 x 100 pixels at (0,
// 0) covers x 950 to 1000 and y 500 to 600.
CQvRect PlaceOf(const QRectF& area, const MapToDevice& toDevice)
{
    const CQvPoint2& origin = toDevice.origin;
    return {origin.x - area.bottom() / toDevice.scale, origin.y + area.left() / toDevice.scale,
            origin.x - area.top() / toDevice.scale, origin.y + area.right() / toDevice.scale};
}

// Draws the shapes of an overview as if they were items.
class OverviewPainter
{
public:
    // `reach`: what lies outside cannot be seen.
    OverviewPainter(ItemPainter& items, const MapToDevice& toDevice, const MapStyle& style, const CQvRect& reach,
                    double smallest)
        : items_(items), toDevice_(toDevice), style_(style), reach_(reach), smallest_(smallest)
    {
    }

    // Masks of selected objects are not kept back: drawn at the end, they would cover what already
    // lies there. Layers are remembered by address, so the picture must live until DrawSelected is
    // done.
    void Draw(const OverviewPart::Layer& layer)
    {
        layer.shapes.ForEach([&](const PackedShapes::Shape& shape) {
            items_.Begin(shape.object);
            if (items_.IsSelected() && layer.form != OverviewPart::Form::Mask)
                selected_.emplace_back(&layer, shape);
            else
                Draw(layer, shape);
        });
    }
    // On top of all others.
    void DrawSelected()
    {
        for (const auto& [layer, shape] : selected_) {
            // Other objects have been begun since this shape was kept back, so its own has to be
            // named again.
            items_.Begin(shape.object);
            Draw(*layer, shape);
        }
    }

private:
    void Draw(const OverviewPart::Layer& layer, const PackedShapes::Shape& shape)
    {
        using Form = OverviewPart::Form;
        const CQvPoint2 lowest = PackedShapes::InMetres(shape.lowest), highest = PackedShapes::InMetres(shape.highest);
        if (!reach_.Overlaps({lowest.x, lowest.y, highest.x, highest.y}))
            return;
        // Both sides must be small; a long line that runs straight along an axis has one side of
        // zero and is still drawn in full.
        if (highest.x - lowest.x < smallest_ && highest.y - lowest.y < smallest_) {
            // Of several lines in one pixel the first is enough.
            if (layer.form != Form::Mask && shape.object != lastDot_) {
                items_.Dot({(lowest.x + highest.x) / 2, (lowest.y + highest.y) / 2}, layer.pen.colour);
                lastDot_ = shape.object;
            }
        } else if (layer.form == Form::Stroke) {
            // The buffer is a member so that its memory serves one shape after another.
            run_.clear();
            PackedShapes::ForEachPoint(shape, [this](const PackedShapes::Place& place, bool) {
                run_.push_back(toDevice_(PackedShapes::InMetres(place)));
            });
            items_.DrawRun(layer.pen, layer.lineStyle, run_);
        } else if (layer.form == Form::Mask) {
            if (!style_.transparentObjects)
                items_.Mask({Outline(shape), layer.pen.colour});
        } else {
            items_.Fill({Outline(shape), layer.pen.colour});
        }
    }

    static QvPoints3 Outline(const PackedShapes::Shape& shape)
    {
        QvPoints3 points;
        PackedShapes::ForEachPoint(shape, [&points](const PackedShapes::Place& place, bool startsContour) {
            // Must be asked before the point is added, since the list is never empty afterwards.
            // With contours that start at points 0, 5 and 9, the points 5 and 9 are marked as
            // holes.
            const bool isHole = startsContour && !points.empty();
            points.emplace_back(PackedShapes::InMetres(place));
            if (isHole)
                points.back().flags = VertexFlag::Hole;
        });
        return points;
    }

    ItemPainter& items_;
    const MapToDevice& toDevice_;
    const MapStyle& style_;
    // A copy, because the caller passes a temporary.
    const CQvRect reach_;
    const double smallest_; // metres
    std::vector<std::pair<const OverviewPart::Layer*, PackedShapes::Shape>> selected_;
    // Just the latest dot is remembered: shapes of the objects A, A, B, A in a row give three
    // dots.
    OBJHANDLE lastDot_;
    std::vector<QPointF> run_;
};

class PicturePainter
{
public:
    PicturePainter(QPainter& painter, const MapToDevice& toDevice, const QRectF& area, const MapPicture& picture,
                   const MapStyle& style, const PaintProgress& progress)
        : items_(painter, toDevice, area, style), toDevice_(toDevice), picture_(picture), style_(style),
          progress_(progress), scale_(toDevice.scale), shown_(PlaceOf(area, toDevice)),
          smallest_(style.onPaper ? 0 : smallestObject * style.pixelRatio / toDevice.scale)
    {
    }

    bool DrawOverview()
    {
        // Sorted by order, then by kind, over all parts together. Drawn part by part instead, a
        // low layer of one part could cover a high layer of its neighbour.
        std::map<std::pair<std::int32_t, DrawKind>, std::vector<const OverviewPart::Layer*>> layers;
        double widestPen = 0;
        for (const auto& part : picture_.overview)
            for (const OverviewPart::Layer& layer : part->layers) {
                if (IsLeftOut(layer.kind))
                    continue;
                layers[{layer.order, layer.kind}].push_back(&layer);
                widestPen = std::max(widestPen, layer.pen.width);
            }
        // The reach needs the widest pen of all layers, so they are collected first. With a pixel
        // ratio of 2 and 4 device pixels per metre, shapes below 1 x 2 / 4 = 0.5 m become dots, on
        // paper too.
        OverviewPainter overview(items_, toDevice_, style_, WithReach(shown_, style_, scale_, widestPen),
                                 smallestObject * style_.pixelRatio / scale_);
        for (const auto& [key, ofAllParts] : layers)
            for (const OverviewPart::Layer* layer : ofAllParts) {
                // The overview is not counted in the progress, so the part stays 0; the question
                // just gives the caller a chance to stop.
                if (progress_ && !progress_(0))
                    return false;
                overview.Draw(*layer);
            }
        overview.DrawSelected();
        return true;
    }

    bool DrawObjects()
    {
        std::vector<const DrawnObject*> selected;
        for (const DrawnObject& object : picture_.objects) {
            // Asked before anything is skipped, so that left out objects count as well and this
            // pass ends at one half.
            if (!GoesOn())
                return false;
            if (IsLeftOut(object.key.kind))
                continue;
            items_.Begin(object.key.object);
            // Comes before the test for tiny objects, as a tiny blanking must not leave a dot.
            if (object.key.kind == DrawKind::Blanking)
                Blank(*object.list);
            else if (IsTiny(object.list->extent))
                DrawTiny(*object.list);
            else if (items_.IsSelected())
                selected.push_back(&object);
            else
                DrawBody(*object.list);
        }
        // On top, since neighbours share their lines.
        for (const DrawnObject* object : selected) {
            items_.Begin(object->key.object);
            DrawBody(*object->list);
        }
        for (const auto& list : picture_.drawing)
            DrawElement(*list);
        return true;
    }

    bool DrawLabels()
    {
        // All masks are drawn before the first label; otherwise the mask of one object could hide
        // the label of another.
        if (!style_.transparentLabels)
            ForEachLabelled([this](const DrawnObject& object) {
                if (!object.list->labelMasks.empty() && HasReadableLabel(*object.list))
                    for (const FillItem& mask : object.list->labelMasks)
                        items_.Mask(mask);
            });
        // ForEachLabelled cannot be left early. After the first no, the remaining visits do
        // nothing, and the progress is not asked again.
        bool goesOn = true;
        ForEachLabelled([&](const DrawnObject& object) {
            if (goesOn = goesOn && GoesOn(); goesOn)
                DrawLabelsOf(object);
        });
        // The job's drawing belongs to no object, so the last labelled one must not stay the
        // current one.
        items_.Begin({});
        for (const auto& list : picture_.drawing)
            std::ranges::for_each(list->labels, [this](const DisplayItem& item) { items_.Draw(item); });
        return goesOn;
    }

private:
    // Without colours a demolished building would look like any other.
    bool IsLeftOut(DrawKind kind) const { return style_.blackAndWhite && IsFormer(kind); }
    // Every object is drawn and then labelled.
    bool GoesOn() { return !progress_ || progress_(double(drawn_++) / double(2 * picture_.objects.size())); }
    bool IsTiny(const CQvRect& extent) const
    {
        return extent.maxX - extent.minX < smallest_ && extent.maxY - extent.minY < smallest_;
    }
    // One readable text is enough; labels without any text count as unreadable.
    bool HasReadableLabel(const DisplayList& list) const
    {
        return std::ranges::any_of(list.labels, [this](const DisplayItem& item) {
            const auto* text = std::get_if<TextItem>(&item);
            return text && items_.IsReadable(*text);
        });
    }
    // The bars of a label that nobody can read would say nothing.
    void DrawLabelsOf(const DrawnObject& object)
    {
        items_.Begin(object.key.object);
        // Each text decides about the strokes after it, up to the next text. In the order readable
        // text, bar, unreadable text, bar, the first bar is drawn and the second is not. Strokes
        // before the first text are drawn.
        bool isReadable = true;
        for (const DisplayItem& item : object.list->labels) {
            if (const auto* text = std::get_if<TextItem>(&item))
                isReadable = items_.IsReadable(*text);
            if (isReadable || !std::holds_alternative<StrokeItem>(item))
                items_.Draw(item);
        }
    }
    // An empty body draws nothing, not even a dot.
    void DrawTiny(const DisplayList& list)
    {
        // A sign has no extent on the ground, but a size on paper.
        if (!list.body.empty() && std::holds_alternative<FigureItem>(list.body.front()))
            items_.Draw(list.body.front());
        else if (!list.body.empty())
            items_.Dot({(list.extent.minX + list.extent.maxX) / 2, (list.extent.minY + list.extent.maxY) / 2},
                       MainColour(list));
    }
    void Blank(const DisplayList& list)
    {
        if (!style_.transparentObjects && !IsTiny(list.extent))
            for (const FillItem& fill : list.blanking)
                items_.Mask(fill);
    }
    void DrawElement(const DisplayList& list)
    {
        items_.Begin({});
        if (IsTiny(list.extent))
            DrawTiny(list);
        else
            DrawBody(list);
    }
    void DrawBody(const DisplayList& list)
    {
        VisitBody(list, [this](const DisplayItem& item) { items_.Draw(item); });
    }
    // Leaves out most of what cannot be seen.
    template <typename Visit>
    void VisitBody(const DisplayList& list, Visit visit) const
    {
        // Lists without an index are drawn whole.
        if (!list.index) {
            std::ranges::for_each(list.body, visit);
            return;
        }
        const CQvRect reach = WithReach(shown_, style_, scale_, list.index->widestPen);
        // Part i of the index stands for the items from i x perPart on, and the last part may be
        // shorter. With 10 items to a part and 25 in the body, part 2 holds the items 20 to 24.
        // Items keep their order, and so what lies on top.
        constexpr std::size_t perPart = BodyIndex::ItemsPerPart;
        for (std::size_t i = 0; i < list.index->parts.size(); ++i)
            if (list.index->parts[i].Overlaps(reach))
                for (std::size_t k = i * perPart; k < std::min((i + 1) * perPart, list.body.size()); ++k)
                    visit(list.body[k]);
    }
    // Labels of areas lie below those of lines, and those of points on top.
    template <typename Visit>
    void ForEachLabelled(Visit visit)
    {
        // One walk over all objects for each kind sets the stacking; within a kind the order of
        // the picture holds.
        for (const ObjectKind kind : {ObjectKind::Area, ObjectKind::Line, ObjectKind::Point})
            for (const DrawnObject& object : picture_.objects)
                if (object.key.object.Kind() == kind && object.key.kind != DrawKind::Blanking &&
                    !IsLeftOut(object.key.kind) && !IsTiny(object.list->extent))
                    visit(object);
    }

    ItemPainter items_;
    const MapToDevice& toDevice_;
    const MapPicture& picture_;
    const MapStyle& style_;
    // May be empty, and may be bound to the default argument of PaintMap, which lives until that
    // call ends.
    const PaintProgress& progress_;
    const double scale_;
    const CQvRect shown_;
    // Runs on from the objects to the labels: with 100 objects the first pass reports 0/200 to
    // 99/200, and the labels start at 100/200.
    std::size_t drawn_ = 0;
    // Zero on paper, so that objects there are not reduced to dots.
    const double smallest_; // metres
};

} // namespace

bool PaintMap(QPainter& painter, const MapToDevice& toDevice, const QRectF& area, const MapPicture& picture,
              const MapStyle& style, const PaintProgress& progress)
{
    const Colour ground = style.background;
    painter.fillRect(area, QColor(ground.Red(), ground.Green(), ground.Blue()));
    for (const auto& raster : picture.rasters)
        raster->Draw(painter, toDevice, area, style);
    PicturePainter objects(painter, toDevice, area, picture, style, progress);
    return objects.DrawOverview() && objects.DrawObjects() && objects.DrawLabels();
}

// A label of 3 m at 0.5 device pixels per metre gives 3 x 2 x 0.5 = 3 pixels, which is compared
// with the smallest readable text in device pixels.
bool IsOverview(const MapStyle& style, double scale, double tallestLabel)
{
    constexpr double symbolSize = 2; // in heights of a label
    return tallestLabel * symbolSize * scale <= ItemPainter::SmallestText * style.pixelRatio;
}

void PaintItems(QPainter& painter, const MapToDevice& toDevice, const QRectF& area, std::span<const DisplayItem> items,
                const MapStyle& style)
{
    ItemPainter itemPainter(painter, toDevice, area, style);
    for (const DisplayItem& item : items)
        itemPainter.Draw(item);
}

// Adds the reach of a thin line and the larger of sign and pen. With 0.5 m to the millimetre,
// scale 2, pixel ratio 1 and thin lines, the part grows by 1 / 2 + 0.6 x 0.5 = 0.8 m.
CQvRect WithReach(const CQvRect& part, const MapStyle& style, double scale, double widestPen)
{
    constexpr double thinReach = 1;   // logical pixels, of thin lines
    constexpr double signReach = 0.6; // millimetres
    // When all lines are drawn thin, the width of the pen has no effect on what is seen.
    const double pen = style.lineWidths || style.onPaper ? widestPen : 0;
    const double onPaper = std::max(signReach, pen * ItemPainter::CornerReach) * style.metresPerMillimetre;
    return part.Enlarged(thinReach * style.pixelRatio / scale + onPaper);
}

} // namespace qv
