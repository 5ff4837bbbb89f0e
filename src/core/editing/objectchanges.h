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

// Everything that goes back when the changes of these objects are taken back, in table order. What was handed in comes
// back, too, as a change for the next package.
std::vector<OBJHANDLE> CollectToRevert(const CGDatabase& database, std::span<const OBJHANDLE> objects);
// Takes the changes of objects back; what went back together with another one does so only once.
ObjectChange RevertEach(CGDatabase& database);

// What was changed of an object of the centre counts no more: its next update brings the centre's version in its place,
// unless the centre has accepted this one.
CQvError GiveUpChanges(CGDatabase& database, const MapObject& object);

// Only removed objects can be restored.
CQvError RestoreRemoved(CGDatabase& database, const MapObject& object);

} // namespace qv
