#include "qvcommon/ucs/sheets/sheetscheme.h"

#include "qvcommon/geometry/gmround.h"

#include <cmath>

namespace qv::sheets {

namespace {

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
    constexpr double besideLine = 1e-8;
    return {Settled(point.x, scheme.precision) + scheme.northOfLine * besideLine,
            Settled(point.y, scheme.precision) + scheme.eastOfLine * besideLine};
}

Cell BlockCell(const Block& block, const Grid& grid, const Index& index)
{
    const double height = block.cell * grid.section, width = block.cell * grid.sectionWidth;
    return {grid.origin.x + block.firstNorth + block.top * grid.section - index.row * height,
            grid.origin.y + block.left * grid.sectionWidth + index.column * width, height, width};
}

bool IsInBlock(const BlockSize& size, double row, double column)
{
    return row >= 0 && row < size.rows && column >= 0 && column < size.columns;
}

std::optional<FoundCell> ReadCell(const Scheme& scheme, std::string_view text)
{
    return std::visit([&](const auto& names) { return names.Read(scheme.block.size, text); }, scheme.names);
}

} // namespace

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
    return grid.zone + (scheme.sheetFirst ? *sheetName + *cellName : *cellName + *sheetName);
}

std::optional<NamedSheet> ReadSheetName(const Scheme& scheme, const Grid& grid, std::string_view name)
{
    if (!name.starts_with(grid.zone))
        return std::nullopt;
    name.remove_prefix(grid.zone.size());
    std::string_view subSheet;
    if (scheme.sheetFirst) {
        subSheet = name.substr(0, name.find_first_not_of("0123456789"));
        name.remove_prefix(subSheet.size());
    }
    const auto found = ReadCell(scheme, name);
    if (!found)
        return std::nullopt;
    const std::string_view rest = name.substr(found->length);
    if (!scheme.sheetFirst)
        subSheet = rest;
    else if (!rest.empty())
        return std::nullopt;

    const Cell cell = BlockCell(scheme.block, grid, found->index);
    for (const Form& form : scheme.forms)
        if (const auto sheet = ReadSubSheet(form.subSheet, cell, subSheet)) {
            const bool exists =
                sheet->exists && found->exists && IsInBlock(scheme.block.size, found->index.row, found->index.column);
            return exists || !scheme.checksNumbers ? std::optional(NamedSheet{sheet->cell, form.scale, exists})
                                                   : std::nullopt;
        }
    return std::nullopt;
}

} // namespace qv::sheets
