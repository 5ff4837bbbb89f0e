// Gives an object another code: its values, number, vertices and relations follow as far as the new code has a place
// for them.
#pragma once

#include "core/database/gdatabase.h"
#include "qvcommon/base/result.h"

#include <functional>
#include <span>
#include <string>

// The analysis that the object must pass with its new code.
using ObjectCheck = std::function<CQvError(const MapObject& object)>;

// Works on a copy; CommitObjectChange or AddObject stores it. Lines and areas may get new vertex points in the
// database; a refused change leaves none behind.
qv::Result<MapObject> ChangeObjectCode(CGDatabase& database, MapObject object, const CODESTC& newCode,
                                       const ObjectCheck& check);

// The centre hears nothing of some codes, such as notes. An object of its map that gets one is removed there, and what
// it became belongs to this job alone.
CQvError StoreWithNewCode(CGDatabase& database, OBJHANDLE stored, MapObject changed);

// "Floors (12), Use (3)": values of the objects, by their fields, for which the new code has no place. What the program
// keeps itself does not count.
std::string DescribeLostValues(const CGDatabase& database, std::span<const OBJHANDLE> objects, const CODESTC& newCode);
