// Fills an area with one symbol at equal distances.
#pragma once

#include "core/register/codes.h"

#include <span>
#include <vector>

namespace qv {

// The places of the grid, which runs through `anchor`, where the symbol lies wholly in the area.
QvPoints2 SymbolsInGrid(std::span<const CQvPoint3> area, const CQvPoint2& anchor, const FillGrid& grid,
                        const def_symbol& symbol);

} // namespace qv
