// What the user changes of the labels and symbols of an object in the current map scale. The changes are kept with
// the object as placements. Labels and symbols are named by what the object's presentation holds.
//
// Everything here is refused for objects that the user may not edit.
#pragma once

#include "core/presentation/objectpresentation.h"

#include <optional>

// --- Symbols. All symbols of one key change together.

// Hides it.
CQvError UpdateSymbolPlacement(CGDatabase& database, OBJHANDLE object, const OBJSYMBSTC& symbol);
// Without an angle it is turned by the rules of the code again.
CQvError SetSymbolAngle(CGDatabase& database, OBJHANDLE object, const OBJSYMBSTC& symbol, std::optional<double> angle);
CQvError ResetSymbolPlacements(CGDatabase& database, OBJHANDLE object);

// --- Labels

// Gives the place of the copy among the labels of the object.
qv::Result<std::size_t> CopyObjectDesc(CGDatabase& database, OBJHANDLE object, const OBJDESCSTC& label,
                                       const CQvPoint2& position);
CQvError SetDescPosition(CGDatabase& database, OBJHANDLE object, const OBJDESCSTC& label, const CQvPoint2& position);
CQvError SetDescSecondPoint(CGDatabase& database, OBJHANDLE object, const OBJDESCSTC& label, const CQvPoint2& leader);
CQvError SetDescAngle(CGDatabase& database, OBJHANDLE object, const OBJDESCSTC& label, std::optional<double> angle);
// A copy goes away; the only one of its kind is hidden.
CQvError DeleteObjectDesc(CGDatabase& database, OBJHANDLE object, const OBJDESCSTC& label);
CQvError ResetDescPlacements(CGDatabase& database, OBJHANDLE object);
