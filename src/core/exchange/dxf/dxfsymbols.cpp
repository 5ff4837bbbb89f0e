/*
 * Converts symbols of the map to blocks of a drawing and back. Both ways copy lines, solids and
 * texts list by list and translate what the two sides express differently: alignment numbers,
 * style bits, widths, colours and the closing of contours. The way back also cuts values to what a
 * job can hold and measures the finished symbol. A round trip is not exact, since white comes back
 * as the masking colour and contours come back closed.
 */
#include "core/exchange/dxf/dxfsymbols.h"

#include <algorithm>
#include <cmath>

namespace qv {

namespace {

constexpr std::uint8_t bold = 1, Italic = 2;

// Texts of symbols are aligned by one number: rows for top, middle, bottom and baseline, each from left to right.
constexpr DxfVertJust rows[] = {DxfVertJust::Top, DxfVertJust::Middle, DxfVertJust::Bottom, DxfVertJust::Baseline};
constexpr int columns = 3;
constexpr int leftOnBaseline = 10;

// Numbers run along the rows from 1 to 12: 8 is column 1 of the third row, so centred at the
// bottom. Any other number, 0 or 13 say, counts as 10, left on the baseline. The cast needs the
// first three values of DxfHorJust to be in the order of the columns.
std::pair<DxfHorJust, DxfVertJust> JustificationOf(int alignment)
{
    if (alignment < 1 || alignment > columns * static_cast<int>(std::size(rows)))
        alignment = leftOnBaseline;
    return {static_cast<DxfHorJust>((alignment - 1) % columns), rows[(alignment - 1) / columns]};
}

// Reverses JustificationOf: Middle with Bottom gives 2 * 3 + 1 + 1 = 8, which reads back as
// centred, since Middle shares that column. Other values beyond Right have no column and go to the
// left one.
std::uint8_t AlignmentOf(DxfHorJust horizontal, DxfVertJust vertical)
{
    const int column = horizontal == DxfHorJust::Middle ? 1
                       : horizontal > DxfHorJust::Right ? 0
                                                        : static_cast<int>(horizontal);
    const auto row = std::ranges::find(rows, vertical) - std::begin(rows);
    return static_cast<std::uint8_t>(row * columns + column + 1);
}

// White in a drawing is the colour of the paper here.
Colour FromDrawing(Colour colour)
{
    return colour == Colour{0xFFFFFF} ? MaskingColour : colour;
}

// Widths below that of the object are given in pixels: as thin as can be.
double PaperWidth(double width)
{
    return width < DxfWidthByLayer ? 0 : width;
}

// Must run once all lists are filled. Texts count by their position alone, and line widths not at
// all, so what is drawn can reach beyond the corners. The size is the longer side: corners (-1,0)
// and (3,2) give 4.
void Measure(def_symbol& symbol)
{
    // The corners start the wrong way round, so that the first point replaces both.
    CQvPoint2 lowest, highest{-NotSet, -NotSet};
    const auto include = [&](const CQvPoint2& point) {
        lowest = {std::min(lowest.x, point.x), std::min(lowest.y, point.y)};
        highest = {std::max(highest.x, point.x), std::max(highest.y, point.y)};
    };
    for (const def_symbolline& line : symbol.lines)
        std::ranges::for_each(line.points, include);
    for (const def_symbolsolid& solid : symbol.solids)
        for (const QvPoints2& contour : solid.contours)
            std::ranges::for_each(contour, include);
    for (const def_symboltext& text : symbol.texts)
        include(text.position);
    // Nothing was included; zeros keep the starting values out of the symbol.
    if (lowest.IsNull())
        lowest = highest = {0, 0};
    symbol.lowest = lowest;
    symbol.highest = highest;
    symbol.size = std::max(highest.x - lowest.x, highest.y - lowest.y);
}

} // namespace

CQvDxfBlock BlockFromSymbol(const def_symbol& symbol, bool withMasks)
{
    CQvDxfBlock block;
    block.name = symbol.name;
    for (const def_symbolline& line : symbol.lines)
        block.lines.push_back({line.colour, PaperWidth(line.width), "CONTINUOUS", line.points});
    for (const def_symbolsolid& solid : symbol.solids) {
        if (solid.colour == MaskingColour && !withMasks)
            continue;
        CQvDxfBlock::Solid made{solid.colour, solid.contours};
        // Blocks repeat the first point at the end, so a triangle gets a fourth point, while a
        // contour closed already stays as it is. Empty ones have no first point to ask for. The
        // symbol itself is not touched, as these are copies.
        for (QvPoints2& contour : made.contours)
            if (!contour.empty() && contour.front() != contour.back())
                contour.push_back(contour.front());
        block.solids.push_back(std::move(made));
    }
    for (const def_symboltext& text : symbol.texts) {
        const auto [horizontal, vertical] = JustificationOf(text.alignment);
        block.texts.push_back({text.text, text.font, text.font, text.colour, text.position, text.height, text.angle,
                               horizontal, vertical, (text.style & bold) != 0, (text.style & Italic) != 0});
    }
    return block;
}

def_symbol SymbolFromBlock(const CQvDxfBlock& block)
{
    constexpr std::size_t longestText = 127;
    constexpr double widest = 300;  // millimetres of paper; more is a mistake
    constexpr double highest = 327; // metres; a job with higher texts could not be saved
    def_symbol symbol;
    symbol.name = block.name;
    // The line type of the block is dropped, so its dashed lines become solid ones. Widths are cut
    // at the upper end alone; smaller ones pass unchanged.
    for (const CQvDxfBlock::Line& line : block.lines)
        symbol.lines.push_back({FromDrawing(line.colour), std::min(line.width, widest), line.points});
    for (const CQvDxfBlock::Solid& solid : block.solids)
        symbol.solids.push_back({FromDrawing(solid.colour), solid.contours});
    for (const CQvDxfBlock::Text& text : block.texts) {
        def_symboltext& made = symbol.texts.emplace_back();
        made.text = text.text.substr(0, longestText);
        made.font = text.fontFile;
        made.colour = FromDrawing(text.colour);
        made.position = text.position;
        made.height = std::min(text.height, highest);
        made.angle = text.angle;
        made.alignment = AlignmentOf(text.horizontal, text.vertical);
        // Bold and italic together give 3.
        made.style = static_cast<std::uint8_t>((text.isBold ? bold : 0) | (text.isItalic ? Italic : 0));
    }
    Measure(symbol);
    return symbol;
}

} // namespace qv
