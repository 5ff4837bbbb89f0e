// Places the symbols that a code gives to its objects, as the user's placements for the scale change them.
#pragma once

#include "core/presentation/objectpresentation.h"
#include "qvcommon/base/progress.h"

namespace qv {

// Stands for every symbol that a code names and no set defines.
inline constexpr std::string_view ReplacementSymbol = "PUNKT";

// The picture of this name for the current scale, else one for all scales, else a block of the job's own drawing.
const def_symbol* GetSymbolDef(const CGDatabase& database, std::string_view name);

std::vector<OBJSYMBSTC> BuildCodePresentation(const CGDatabase& database, const MapObject& object);

// Placements address the symbols of a code by the lowest byte of their key.
inline char PlacementKey(const CODEPRIMITIVESTC& primitive)
{
    return static_cast<char>(primitive.key);
}

// A report of the symbols that codes name for objects of the job and no set defines; empty when there are none, and of
// those found so far when `goesOn` stops it.
std::string GetMissingSymbolsText(const CGDatabase& database, const ProgressFunction& goesOn = {});

} // namespace qv
