// Where the labels and symbols of an object stood when it was handed in. Once the centre has accepted that, whatever
// stands elsewhere was moved later, here or there.
//
// The job keeps a line for each of them: the identifier of its object, then its own data. An object without lines had
// none.
#pragma once

#include "core/database/mapobject.h"

#include <set>
#include <string>

class CGDatabase;
struct JobData;

namespace qv {

// The job needs no change for it.
bool IsDrawingNoted(const JobData& job, const MapObject& object);
void NoteDrawingHandedIn(JobData& job, const MapObject& object);

// The object with the labels and symbols that it had then.
MapObject WithDrawingHandedIn(const CGDatabase& database, MapObject object);
// Of those objects that the centre may still answer.
std::set<std::string> CollectDrawingsHandedIn(const CGDatabase& database);

} // namespace qv
