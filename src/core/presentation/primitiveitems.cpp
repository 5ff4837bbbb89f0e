/*
 * Turns the elements of a drawn presentation into display items, appended to the caller's list:
 * strokes for polylines, figures for points, and symbol and text items for blocks and texts. Each
 * Add stands alone and leaves out an element on a hidden layer. Arrow sizes given in millimetres
 * become ground sizes through groundPerMillimetre_.
 */
#include "core/presentation/primitiveitems.h"

#include "core/presentation/labellayout.h"
#include "qvcommon/geometry/contours.h"
#include "qvcommon/geometry/curves.h"
#include "qvcommon/geometry/vectors.h"

namespace qv {

namespace {

constexpr double smoothTolerance = 0.01; // metres
constexpr double arrowSize = 2;          // millimetres
constexpr double arrowAngle = Pi / 6;

bool IsHidden(const CPrimElement& element)
{
    // An element without a layer is shown.
    return element.layer && !element.layer->visible;
}

} // namespace

void PrimitiveItems::Add(const CPrimPolyline& line, std::vector<DisplayItem>& items) const
{
    if (IsHidden(line) || line.points.empty())
        return;
    StrokeItem item;
    item.points =
        line.kind == CPrimPolyline::Kind::Smooth ? GMBSpline2Polyline(line.points, smoothTolerance) : line.points;
    item.pen = {ColourOf(line), line.width, line.pattern ? line.pattern->dashes : std::vector<double>()};
    // Taken before the pen moves away with the item. Arrows get no dashes, which could break up
    // their short arms.
    const ItemPen solid{item.pen.colour, item.pen.width, {}};
    items.emplace_back(std::move(item));
    for (std::size_t i = 1; line.kind == CPrimPolyline::Kind::Directional && i < line.points.size(); ++i) {
        const CQvPoint2& from = line.points[i - 1];
        const CQvPoint2& to = line.points[i];
        // The first point of a contour is not joined to the point before it, and equal points have
        // no direction.
        if (StartsContour(line.points[i]) || from == to)
            continue;
        // The arrow has its tip in the middle of the segment and its arms towards the start. From
        // (0, 0) to (10, 0), with 1 metre of ground per millimetre, the tip is (5, 0) and the arms
        // of 2 metres end near (3.27, 1) and (3.27, -1).
        const CQvPoint2 tip = Middle(from, to);
        const double back = GMVectAngle(to, from);
        const double size = arrowSize * groundPerMillimetre_;
        items.emplace_back(StrokeItem{{CQvPoint3(GMPolar(tip, back - arrowAngle, size)), CQvPoint3(tip),
                                       CQvPoint3(GMPolar(tip, back + arrowAngle, size))},
                                      solid});
    }
}

void PrimitiveItems::Add(const CPrimPoint& point, std::vector<DisplayItem>& items) const
{
    constexpr int square = 2;
    if (!IsHidden(point))
        items.emplace_back(FigureItem{point.style == square ? Figure::LargeSquare : Figure::TinyCross, point.position,
                                      ColourOf(point)});
}

void PrimitiveItems::Add(const CPrimBlock& block, std::vector<DisplayItem>& items) const
{
    if (IsHidden(block) || !block.block)
        return;
    items.emplace_back(SymbolItem{symbols_.Keep(block.block), block.position, block.angle, block.scaleX, block.scaleY,
                                  ColourOf(block), 0, only_.has_value()});
}

void PrimitiveItems::Add(const CPrimText& text, std::vector<DisplayItem>& items) const
{
    if (IsHidden(text) || text.text.empty())
        return;
    TextItem item;
    item.text = text.text;
    item.position = text.position;
    item.height = text.height;
    item.angle = ItemAngle(text.angle);
    // Any other value, alignments::Bottom included, becomes the baseline.
    item.vertical = text.verticalAlignment == alignments::Middle ? TextItem::Vertical::Middle
                    : text.verticalAlignment == alignments::Top  ? TextItem::Vertical::Top
                                                                 : TextItem::Vertical::Baseline;
    item.horizontal = HorizontalOf(text.horizontalAlignment);
    item.colour = ColourOf(text);
    items.emplace_back(std::move(item));
}

} // namespace qv
