// Changes many objects, each in its turn. One that refuses does not keep the others from theirs.
#pragma once

#include "core/database/gdatabase.h"
#include "qvcommon/base/progress.h"

#include <functional>

namespace qv {

using ObjectChange = std::function<CQvError(const MapObject& object)>;
using RefusalTold = std::function<bool(const CQvError& refusal)>; // false: enough, the others stay as they are

// In the given order and as one change of the job. Gives those that were changed; none when `progress` stopped it.
std::vector<OBJHANDLE> ChangeObjects(CGDatabase& database, const std::vector<OBJHANDLE>& objects,
                                     const ObjectChange& change, const RefusalTold& refused,
                                     const ProgressFunction& progress = {});

// Points before the lines and areas that stand on them, for what comes into being; the other way round for what goes.
std::vector<OBJHANDLE> FromPointsUp(std::vector<OBJHANDLE> objects);
std::vector<OBJHANDLE> DownToPoints(std::vector<OBJHANDLE> objects);

// Takes the changes of objects back; what went back together with another one does so only once.
ObjectChange RevertEach(CGDatabase& database);

// Only removed objects can be restored.
CQvError RestoreRemoved(CGDatabase& database, const MapObject& object);

} // namespace qv
