// What an object has before the user types anything: the place and number of the job, and the user's defaults.
#pragma once

#include "core/attributes/attributeconfig.h"
#include "core/attributes/defaultvalues.h"

namespace qv {

MapObject PreparedNew(const CGDatabase& database, MapObject object, const CAttributeConfigInterface& config,
                      const DefaultAttrValues& defaults);
// Another one of the same code. It takes over only what the user wants kept.
MapObject NextAfter(const MapObject& stored, const CAttributeConfigInterface& config);
// The next point of a series: like the one before, but without what was measured there. None before: just a new one.
MapObject NextPoint(CGDatabase& database, const CODESTC& code, const MapObject& before);

// Where the centre files objects by job and locality, an edited one gets those of the open job.
MapObject WithOfficeData(const CGDatabase& database, MapObject object);

} // namespace qv
