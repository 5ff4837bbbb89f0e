// Symbols of the map as blocks of a drawing, and back.
#pragma once

#include "core/register/symbol.h"
#include "qvcommon/dxf/dxfdefinitions.h"

namespace qv {

// Without masks the map below a symbol shines through.
CQvDxfBlock BlockFromSymbol(const def_symbol& symbol, bool withMasks);
def_symbol SymbolFromBlock(const CQvDxfBlock& block);

} // namespace qv
