// The rasters of the open job, as its windows change them.
#pragma once

#include "core/database/gdatabase.h"

#include <functional>

namespace qv {

inline const std::vector<RASTERSTC>& RastersOf(const CGDatabase& database)
{
    return database.GetJob().rasters;
}

// One step for the job: the map follows and the job has unsaved changes.
void ChangeRasters(CGDatabase& database, const std::function<void(std::vector<RASTERSTC>&)>& change);

QvPoints3 OutlineOf(const CQvRect& extent);

} // namespace qv
