/*
 * Turns display items into drawing elements and appends them to the caller's list in the order in
 * which they come. Add picks the AddOne for the kind of item, which takes layer, visibility and
 * level from the place and the rest from the item, or appends nothing when there is nothing to
 * draw. Dashed strokes also pass through DxfLineTypes, which gives each distinct pattern one name
 * and keeps its definition for Find. The list, the line types and the font are held by reference
 * and must outlive the converter.
 */
#include "core/exchange/dxf/dxfitems.h"

#include "qvcommon/geometry/angles.h"
#include "qvcommon/geometry/arclines.h"
#include "qvcommon/geometry/contours.h"
#include "qvcommon/text/format.h"

#include <algorithm>

namespace qv {

namespace {

constexpr std::string_view solid = "CONTINUOUS";
constexpr double hundredths = 100;

template <typename Entity>
Entity Begin(const DxfItemConverter::Place& place, Colour colour)
{
    Entity entity;
    entity.layer = place.layer;
    entity.colour = colour;
    entity.isInvisible = place.isHidden;
    return entity;
}

CQvPoint3 At(const CQvPoint2& position, double level)
{
    return {position.x, position.y, level};
}

// Repeated points would be dots in the drawing. Those of arcs have their meaning.
QvPoints3 WithoutRepetitions(Vertices run)
{
    QvPoints3 points(run.begin(), run.end());
    // Neighbours alone are compared, and without their z, so an outline keeps a closing point that
    // equals its first. (0,0), (0,0), (5,0) becomes two points; a run that stays on one spot
    // shrinks to one, which the caller then drops.
    if (!HasArcs(run))
        points.erase(
            std::ranges::unique(points, [](const CQvPoint3& a, const CQvPoint3& b) { return a.x == b.x && a.y == b.y; })
                .begin(),
            points.end());
    for (CQvPoint3& point : points)
        point.z = 0;
    return points;
}

} // namespace

// --- Line types

const std::string& DxfLineTypes::NameOf(const std::vector<double>& dashes, const CODESTC* code)
{
    // Patterns are the same when all their numbers are exactly equal. The first call settles the
    // name, and later ones get it whatever code they bring. The reference stays good while other
    // patterns are added, since a std::map does not move its entries.
    const auto [place, isNew] = names_.try_emplace(dashes);
    if (!isNew)
        return place->second;
    std::string& name = place->second;
    if (code)
        for (const CODELINESTC& line : code->presentation.lines)
            if (line.pattern && line.pattern->dashes == dashes)
                name = DxfName(line.pattern->name);
    // Two patterns can come to the same name through the register. The later one then takes the
    // first free number, as does a pattern for which no name was found; otherwise its strokes
    // would be drawn with the dashes of the other.
    for (int i = 1; name.empty() || types_.Find(name); ++i)
        name = Format("WZOR_%i", i);
    // Gaps are negative here. The parts 2, 1, 3 are written out twice, as 2, -1, 3, -2, 1, -3,
    // while an even number of parts is written once.
    CQvDxfLineType type{name, {}, {}};
    // With an odd number of parts dashes and gaps change places each time.
    for (std::size_t i = 0; i < dashes.size() * (1 + dashes.size() % 2); ++i)
        type.pattern.emplace_back().dash = dashes[i % dashes.size()] * (i % 2 ? -1 : 1);
    types_.Add(std::move(type));
    return name;
}

// --- Items

void DxfItemConverter::Add(const DisplayItem& item, const Place& place, const CODESTC* code)
{
    // Every kind of item in the variant needs an AddOne that accepts it, or this does not compile.
    std::visit([&](const auto& one) { AddOne(one, place, code); }, item);
}

void DxfItemConverter::Add(const FillItem& fill, const Place& place)
{
    constexpr std::size_t smallest = 3;
    // Fewer than three points enclose no area.
    if (fill.points.size() < smallest)
        return;
    auto hatch = Begin<CQvDxfHatchEntity>(place, fill.colour);
    hatch.outline = fill.points;
    hatch.level = place.level;
    entities_.emplace_back(std::move(hatch));
}

void DxfItemConverter::AddOne(const StrokeItem& stroke, const Place& place, const CODESTC* code)
{
    if (!stroke.onPaper)
        return;
    auto line = Begin<CQvDxfPolylineEntity>(place, stroke.pen.colour);
    line.lineName = stroke.pen.dashes.empty() ? std::string(solid) : lineTypes_.NameOf(stroke.pen.dashes, code);
    // A width of zero or less stands for the thinnest line, which needs real millimetres here.
    line.lineWidth = stroke.pen.width > 0 ? stroke.pen.width : place.thinLine;
    line.level = place.level;
    line.isPatternContinuous = true;
    for (const Vertices& contour : ContoursOf(stroke.points))
        for (const Vertices& run : VisibleRuns(contour)) {
            // One element is filled anew for each run and copied into the list, so a stroke in
            // several runs gives several elements with the same pen.
            line.points = WithoutRepetitions(run);
            if (line.points.size() > 1)
                entities_.emplace_back(line);
        }
}

void DxfItemConverter::AddOne(const SymbolItem& symbol, const Place& place, const CODESTC*)
{
    if (!symbol.symbol)
        return;
    auto insert = Begin<CQvDxfBlockInsertEntity>(place, symbol.colour);
    insert.name = DxfName(symbol.symbol->name);
    // The order counts as hundredths of a level: level 5 with order 3 gives 5.03. Orders below 100
    // thus stay under the next whole level.
    insert.position = At(symbol.position, place.level + symbol.order / hundredths);
    insert.rotation = symbol.angle;
    insert.xFactor = symbol.scaleX;
    insert.yFactor = symbol.scaleY;
    insert.lineWidth = std::max(symbol.lineWidth, 0.0);
    insert.lineName = solid;
    entities_.emplace_back(std::move(insert));
}

void DxfItemConverter::AddOne(const FigureItem& figure, const Place& place, const CODESTC*)
{
    if (!figure.onPaper)
        return;
    auto point = Begin<CQvDxfBlockInsertEntity>(place, figure.colour);
    point.position = At(figure.position, place.level);
    point.lineName = solid;
    entities_.emplace_back(std::move(point));
}

void DxfItemConverter::AddOne(const TextItem& item, const Place& place, const CODESTC*)
{
    if (item.text.empty())
        return;
    auto text = Begin<CQvDxfTextEntity>(place, item.colour);
    text.text = item.text;
    text.styleName = font_;
    text.position = At(item.position, place.level);
    text.height = item.height;
    text.rotation = item.angle + Pi / 2;
    text.horizontal = item.horizontal == TextItem::Horizontal::Centre  ? DxfHorJust::Centre
                      : item.horizontal == TextItem::Horizontal::Right ? DxfHorJust::Right
                                                                       : DxfHorJust::Left;
    text.vertical = item.vertical == TextItem::Vertical::Top      ? DxfVertJust::Top
                    : item.vertical == TextItem::Vertical::Middle ? DxfVertJust::Middle
                    : item.vertical == TextItem::Vertical::Bottom ? DxfVertJust::Bottom
                                                                  : DxfVertJust::Baseline;
    text.lineName = solid;
    entities_.emplace_back(std::move(text));
}

} // namespace qv
