// What an object has before the user types anything: the place and number of the job, and the user's defaults.
#pragma once

#include "core/attributes/attributeconfig.h"
#include "core/attributes/defaultvalues.h"
#include "core/editing/objectedit.h"

namespace qv {

MapObject PreparedNew(const CGDatabase& database, MapObject object, const CAttributeConfigInterface& config,
                      const DefaultAttrValues& defaults);
// Another one of the same code. It takes over only what the user wants kept.
MapObject NextAfter(const MapObject& stored, const CAttributeConfigInterface& config);
// The next point of a series: like the one before, but without what was measured there. None before: just a new one.
MapObject NextPoint(CGDatabase& database, const CODESTC& code, const MapObject& before);

// Computed points that are completed one after another, each in its record.
class PointSeries
{
public:
    MapObject Next(CGDatabase& database, const CODESTC& code) const;
    // At the end of the record, whether the point was stored or not.
    void GoOnFrom(const ObjectEdit& record);

private:
    MapObject before_;
    // Only what was typed goes on, for one point or the ones before it; a precinct goes with its unit.
    bool hasTypedPrecinct_ = false, hasTypedSheet_ = false;
};

// Where the centre files objects by job and locality, an edited one gets those of the open job.
MapObject WithOfficeData(const CGDatabase& database, MapObject object);

} // namespace qv
