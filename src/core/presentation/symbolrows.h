// Rows of symbols along the lines of an object: fence and boundary signs, arrows of flow, ticks across slopes.
#pragma once

#include "core/presentation/objectpresentation.h"
#include "core/presentation/objectshape.h"

namespace qv {

// More of them in one row are a fault of the data.
inline constexpr std::size_t LongestSymbolRow = 10000;

struct SymbolInsert
{
    CQvPoint2 position;
    double angle = 0;
    double scaleX = 1;
    double scaleY = 1;
};

// Nothing for symbols that stand alone.
std::vector<SymbolInsert> PlaceSymbolRow(const CGDatabase& database, const MapObject& object, const ObjectShape& shape,
                                         const OBJSYMBSTC& symbol);

} // namespace qv
