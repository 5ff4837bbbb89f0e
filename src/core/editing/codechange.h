// Gives an object another code: its values, number, vertices and relations follow as far as the new code has a place
// for them.
#pragma once

#include "core/database/gdatabase.h"
#include "qvcommon/base/result.h"

#include <functional>

// The analysis that the object must pass with its new code.
using ObjectCheck = std::function<CQvError(const MapObject& object)>;

// Works on a copy; CommitObjectChange or AddObject stores it. Lines and areas may get new vertex points in the
// database; a refused change leaves none behind.
qv::Result<MapObject> ChangeObjectCode(CGDatabase& database, MapObject object, const CODESTC& newCode,
                                       const ObjectCheck& check);
