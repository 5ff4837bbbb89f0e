// Ties the objects of a file together after reading: references in the file's numbers become those of the database.
#pragma once

#include "core/database/mapobject.h"

#include <vector>

namespace qv {

// Leaves out records without a code and lines or areas that lack a point, and references to what is not there.
// False when an object had to be left out.
bool RenumberObjects(std::vector<MapObject>& objects);

} // namespace qv
