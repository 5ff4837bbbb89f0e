// Copies of symbol pictures that live as long as the display lists that show them. The register replaces its
// pictures with every change of scale, while worker threads may still draw lists with the old ones.
#pragma once

#include "core/register/symbol.h"

#include <memory>
#include <unordered_map>

namespace qv {

// Belongs to one thread until the lists that share it are finished.
class SymbolCopies
{
public:
    const def_symbol* Keep(const def_symbol* symbol)
    {
        return symbol ? &copies_.try_emplace(symbol, *symbol).first->second : nullptr;
    }

private:
    std::unordered_map<const def_symbol*, def_symbol> copies_;
};

} // namespace qv
