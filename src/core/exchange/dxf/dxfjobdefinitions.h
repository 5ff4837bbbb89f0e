// Blocks and line types of a drawing as symbols and dash patterns of the job.
#pragma once

#include "core/database/gdatabase.h"
#include "qvcommon/dxf/dxfdefinitions.h"

#include <string>
#include <string_view>
#include <unordered_map>

namespace qv {

class DxfJobDefinitions
{
public:
    explicit DxfJobDefinitions(CGDatabase& database) : database_(database) {}

    // Symbols of the register go before the block of the drawing, which may be missing. Null when nobody knows it, or
    // when it is too large for the job file.
    const def_symbol* SymbolOf(std::string_view name, const CQvDxfBlock* block);
    // Stands for blocks that nobody knows; null when the register has none.
    const def_symbol* UnknownSymbol();
    const LINEPATTERNDEFSTC* PatternOf(const CQvDxfLineType& type, double scale);

private:
    const def_symbol* FindSymbol(std::string_view name, const CQvDxfBlock* block);
    const def_symbol* OwnSymbol(const def_symbol* symbol);

    CGDatabase& database_;
    std::unordered_map<std::string, const def_symbol*> symbols_;
    std::unordered_map<std::string, const LINEPATTERNDEFSTC*> patterns_;
};

} // namespace qv
