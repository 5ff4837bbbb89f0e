// Ties the objects of a file together after reading: references in the file's numbers become those of the database.
#pragma once

#include "core/database/mapobject.h"

#include <vector>

namespace qv {

// Drops records without a code, and references to what is not there. Gives the objects that had to be left out: lines
// and areas that lack a point, and those whose number belongs to another kind.
std::vector<MapObject> RenumberObjects(std::vector<MapObject>& objects);

} // namespace qv
