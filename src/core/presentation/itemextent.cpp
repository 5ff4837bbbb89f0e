/*
 * Computes the rectangles that display items cover, the widest pen among them, and an index of
 * rectangles over groups of items. A visitor picks the overload of Covered for the kind of item,
 * and lists and index are built up from these single extents. Widths of pens are left out of the
 * rectangles, so a caller has to add them from the widest pen.
 */
#include "core/presentation/itemextent.h"

#include "core/presentation/labellayout.h"
#include "core/presentation/objectshape.h"
#include "qvcommon/geometry/vectors.h"

#include <algorithm>
#include <cmath>

namespace qv {

namespace {

// Letters with tails, in heights of the text.
constexpr double belowBaseline = 0.3;

// The measure is unused here, but the visitor calls every overload with the same arguments.
CQvRect Covered(const StrokeItem& item, const TextMeasure&)
{
    return ExtentOfPoints(item.points);
}

CQvRect Covered(const FillItem& item, const TextMeasure&)
{
    return ExtentOfPoints(item.points);
}

// Only the position counts; the size of the figure is not part of the result.
CQvRect Covered(const FigureItem& item, const TextMeasure&)
{
    CQvRect extent;
    extent.Include(item.position);
    return extent;
}

CQvRect Covered(const SymbolItem& item, const TextMeasure&)
{
    CQvRect extent;
    extent.Include(item.position);
    if (!item.symbol)
        return extent;
    const double cosine = std::cos(item.angle);
    const double sine = std::sin(item.angle);
    // A turned rectangle has its extremes at its corners, so all four are scaled, turned and
    // included. The corner (2, 1) at scale 1 and a quarter turn lands at (-1, 2) from the
    // position.
    for (const double x : {item.symbol->lowest.x, item.symbol->highest.x})
        for (const double y : {item.symbol->lowest.y, item.symbol->highest.y}) {
            const double a = x * item.scaleX;
            const double b = y * item.scaleY;
            extent.Include(CQvPoint2{item.position.x + a * cosine - b * sine, item.position.y + a * sine + b * cosine});
        }
    return extent;
}

// Measures from the foot of the tails up to the top of the letters. A text of height 2 aligned at
// its top has its foot 2.6 below the position, and the box of 1.3 heights reaches back up to it.
CQvRect Covered(const TextItem& item, const TextMeasure& measure)
{
    // Undoes ItemAngle, because TextBox and GMPolar take azimuths.
    const double azimuth = item.angle + Pi / 2;
    const double drop = item.vertical == TextItem::Vertical::Top      ? 1
                        : item.vertical == TextItem::Vertical::Middle ? 0.5
                                                                      : 0;
    const CQvPoint2 foot = GMPolar(item.position, azimuth + Pi / 2, item.height * (drop + belowBaseline));
    return ExtentOfPoints(TextBox(foot, azimuth, item.horizontal, measure.Width(item.text, item.height),
                                  item.height * (1 + belowBaseline), 1));
}

} // namespace

CQvRect ExtentOfItem(const DisplayItem& item, const TextMeasure& measure)
{
    return std::visit([&](const auto& one) { return Covered(one, measure); }, item);
}

CQvRect ExtentOfList(const DisplayList& list, const TextMeasure& measure)
{
    CQvRect extent;
    for (const std::vector<DisplayItem>* items : {&list.body, &list.labels})
        for (const DisplayItem& item : *items)
            extent.Include(ExtentOfItem(item, measure));
    // Hidden ground and masks count too, though they are kept apart from the items.
    for (const std::vector<FillItem>* fills : {&list.blanking, &list.labelMasks})
        for (const FillItem& fill : *fills)
            extent.Include(ExtentOfPoints(fill.points));
    return extent;
}

double WidestPenOf(std::span<const DisplayItem> items)
{
    double widest = 0;
    for (const DisplayItem& item : items)
        if (const auto* stroke = std::get_if<StrokeItem>(&item)) {
            // Fills, figures and texts add no width, and neither does a symbol item without a
            // symbol.
            widest = std::max(widest, stroke->pen.width);
        } else if (const auto* symbol = std::get_if<SymbolItem>(&item); symbol && symbol->symbol) {
            widest = std::max(widest, symbol->lineWidth);
            for (const def_symbolline& line : symbol->symbol->lines)
                widest = std::max(widest, line.width);
        }
    return widest;
}

// Item i belongs to part i / ItemsPerPart, so the parts hold only if the order of the body stays
// as it was. The last part may cover fewer items. Bodies of up to two full parts get no index, and
// callers must expect null.
std::shared_ptr<const BodyIndex> MakeBodyIndex(std::span<const DisplayItem> body, const TextMeasure& measure)
{
    if (body.size() <= 2 * BodyIndex::ItemsPerPart)
        return nullptr;
    BodyIndex index;
    for (std::size_t i = 0; i < body.size(); ++i) {
        if (i % BodyIndex::ItemsPerPart == 0)
            index.parts.emplace_back();
        index.parts.back().Include(ExtentOfItem(body[i], measure));
    }
    index.widestPen = WidestPenOf(body);
    return std::make_shared<const BodyIndex>(std::move(index));
}

} // namespace qv
