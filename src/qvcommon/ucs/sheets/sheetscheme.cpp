/*
 * Turns a point into the name of its sheet and such a name back into a sheet, driven by the data
 * of a Scheme and a Grid. Both directions work in two steps: the block is cut into cells, whose
 * names come from the scheme, and the pattern of a Form then cuts the cell further. BlockCell
 * supplies the geometry to both, so a name and its reading agree about the edges. Going from point
 * to name, the coordinates are first settled and moved off the sheet lines.
 */
#include "qvcommon/ucs/sheets/sheetscheme.h"

#include "qvcommon/text/gmround.h"

#include <algorithm>
#include <cmath>

namespace qv::sheets {

namespace {

// Cutting goes towards zero on both sides of the origin: 12.7 becomes 12 and -12.7 becomes -12.
// The second argument of GMRound is a power of ten, so -4 keeps four decimals.
double Settled(double coordinate, Precision precision)
{
    switch (precision) {
    case Precision::CutToMetre:
        // Computed coordinates may miss a whole metre by their last digit.
        return std::trunc(coordinate + std::copysign(1e-10, coordinate));
    case Precision::RoundToMetre:
        return GMRound(coordinate, 0);
    case Precision::RoundToTenthMillimetre:
        return GMRound(coordinate, -4);
    case Precision::Full:
        break;
    }
    return coordinate;
}

// Beside every sheet line, so that all levels of a name agree about it.
CQvPoint2 PlaceOf(const Scheme& scheme, const CQvPoint2& point)
{
    // With a first line at 1000 and cells of 100, a point at 900 lies on a line. Moved north it
    // gives (1000 - 900.00000001) / 100, just under 1 and so row 0; moved south it gives row 1.
    constexpr double besideLine = 1e-8;
    return {Settled(point.x, scheme.precision) + scheme.northOfLine * besideLine,
            Settled(point.y, scheme.precision) + scheme.eastOfLine * besideLine};
}

// Rows go down from the upper left corner of the block, so the row is subtracted from the north
// and the column added to the west. An index outside the block is computed as well; callers check
// it.
Cell BlockCell(const Block& block, const Grid& grid, const Index& index)
{
    const double height = block.cell * grid.section, width = block.cell * grid.sectionWidth;
    return {grid.origin.x + block.firstNorth + block.top * grid.section - index.row * height,
            grid.origin.y + block.left * grid.sectionWidth + index.column * width, height, width};
}

// Takes doubles so that SheetName can test a far-off place before it converts to int, where the
// value might not fit.
bool IsInBlock(const BlockSize& size, double row, double column)
{
    return row >= 0 && row < size.rows && column >= 0 && column < size.columns;
}

struct SplitName
{
    FoundCell cell;
    std::string_view subSheet;
};

std::optional<SplitName> Split(const Scheme& scheme, std::string_view name)
{
    // A name made up of digits alone has no other character to find, hence the limit to its
    // length; the cell is then read from an empty text.
    const std::size_t front = scheme.sheetFirst ? std::min(name.find_first_not_of("0123456789"), name.size()) : 0;
    const std::string_view fromCell = name.substr(front);
    const auto cell =
        std::visit([&](const auto& names) { return names.Read(scheme.block.size, fromCell); }, scheme.names);
    if (!cell)
        return std::nullopt;
    const std::string_view rest = fromCell.substr(cell->length);
    if (!scheme.sheetFirst)
        return SplitName{*cell, rest};
    // Here the name of the cell is the last thing in the text, so a remainder means another form.
    return rest.empty() ? std::optional(SplitName{*cell, name.substr(0, front)}) : std::nullopt;
}

} // namespace

SheetRows RowsOfSheets(const Scheme& scheme, const Grid& grid, const Form& form)
{
    const int parts = PartsAlongSide(form.subSheet);
    SheetRows rows{BlockCell(scheme.block, grid, {}),
                   {scheme.block.size.rows * parts, scheme.block.size.columns * parts}};
    // The first sheet shares its upper left corner with the first cell, so just its size changes.
    rows.first.height /= parts;
    rows.first.width /= parts;
    return rows;
}

std::optional<std::string> SheetName(const Scheme& scheme, const Grid& grid, const Form& form, const CQvPoint2& point)
{
    const BlockSize& size = scheme.block.size;
    const CQvPoint2 place = PlaceOf(scheme, point);
    const Cell first = BlockCell(scheme.block, grid, {});
    const double row = std::floor((first.north - place.x) / first.height);
    const double column = std::floor((place.y - first.west) / first.width);
    if (!IsInBlock(size, row, column))
        return std::nullopt;

    const Index index{static_cast<int>(row), static_cast<int>(column)};
    const auto cellName = std::visit([&](const auto& names) { return names.Name(size, index); }, scheme.names);
    const auto sheetName = SubSheetName(form.subSheet, BlockCell(scheme.block, grid, index), place);
    if (!cellName || !sheetName)
        return std::nullopt;
    return grid.prefix + (scheme.sheetFirst ? *sheetName + *cellName : *cellName + *sheetName);
}

std::optional<NamedSheet> ReadSheetName(const Scheme& scheme, const Grid& grid, std::string_view name)
{
    if (!name.starts_with(grid.prefix))
        return std::nullopt;
    const auto split = Split(scheme, name.substr(grid.prefix.size()));
    if (!split)
        return std::nullopt;
    const Index& index = split->cell.index;
    const bool cellExists = split->cell.exists && IsInBlock(scheme.block.size, index.row, index.column);
    const Cell cell = BlockCell(scheme.block, grid, index);
    for (const Form& form : scheme.forms)
        if (const auto sheet = ReadSubSheet(form.subSheet, cell, split->subSheet)) {
            const bool exists = cellExists && sheet->exists;
            // Without checksNumbers, a well-formed name with impossible numbers is returned with
            // exists set to false, and its cell must then not be taken for a real sheet.
            if (!exists && scheme.checksNumbers)
                return std::nullopt;
            return NamedSheet{sheet->cell, form.scale, exists};
        }
    return std::nullopt;
}

} // namespace qv::sheets
