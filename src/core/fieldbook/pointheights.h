// The heights of a measured point on the map. A manhole has two: that of its cover, which is also the point's own one,
// and that of its bottom.
#pragma once

#include "core/database/gdatabase.h"
#include "core/fieldbook/observation.h"

namespace qv {

bool MayHaveBottom(const CGDatabase& database, const CODESTC& code);

// Where the surveyor wants it. False when the code has no field for it.
bool SetMeasuredHeight(const CGDatabase& database, MapObject& point, const REGISTERDATA_STC& record);

// The others know the same point from a further sighting. An error when they contradict it, with the way out of it.
CQvError CompareHeights(const CGDatabase& database, const MapObject& point, const MapObject& sighted);
// False when the point lacks none of their heights.
bool AddMissingHeights(const CGDatabase& database, MapObject& point, const MapObject& sighted);

} // namespace qv
