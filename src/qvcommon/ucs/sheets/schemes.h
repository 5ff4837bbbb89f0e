// The sheet schemes of all kinds of coordinate systems.
#pragma once

#include "qvcommon/ucs/sheets/sheetscheme.h"
#include "qvcommon/ucs/ucsdefinition.h"

namespace qv::sheets {

// Most kinds have one; more where scales are cut from different blocks. None for a kind of another family.
std::span<const Scheme> StateSchemes(MapEmblemType kind);
std::span<const Scheme> CitySchemes(MapEmblemType kind);
std::span<const Scheme> WorldSchemes(MapEmblemType kind);

inline std::span<const Scheme> SchemesOf(MapEmblemType kind)
{
    for (const auto schemes : {StateSchemes(kind), CitySchemes(kind), WorldSchemes(kind)})
        if (!schemes.empty())
            return schemes;
    return {};
}

// The serial numbers of the base cadastral sheets, which only the zones of 1965 have.
std::span<const Scheme> CadastralSchemes(MapEmblemType kind);

} // namespace qv::sheets
