// The identifier by which a parcel is known in the whole country: "146501_8.0001.48/2".
#pragma once

#include "core/database/gdatabase.h"

#include <string>
#include <string_view>

bool IsParcelIdentifier(const FIELDDEFSTC& field);
// Null for codes without one.
const FIELDDEFSTC* FindParcelIdentifierField(const CODESTC& code);
// Registers may leave the field unmarked: then it is the one in which the parcel has an identifier, whatever its number
// is by now.
const FIELDDEFSTC* FindParcelIdentifierField(const MapObject& parcel);
// From the unit, the precinct, the sheet and the number in the object's values. Empty while they make none.
std::string MakeParcelIdentifier(const MapObject& parcel);
