// Labels that repeat along a line belong to its segments by number. When vertices come or go, the numbers change.
#pragma once

#include "core/database/gdatabase.h"

#include <vector>

namespace qv {

// The label placements of an object whose vertices were edited: each label stays with its segment, of a divided one
// with the piece where it stands, and new segments get labels from the code.
std::vector<DESCPLACESTC> FollowSegments(const CGDatabase& database, const MapObject& before, const MapObject& after);

} // namespace qv
