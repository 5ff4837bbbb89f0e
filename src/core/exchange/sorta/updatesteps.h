// What an update from the centre does besides bringing objects: it takes away those that the centre no longer has, and
// fits addresses to the names that places and streets have now.
#pragma once

#include "core/database/gdatabase.h"
#include "core/exchange/readinglog.h"
#include "qvcommon/base/result.h"

#include <string>
#include <string_view>
#include <vector>

namespace qv {

// Lines and areas keep their shape when a point below them goes. Identifiers that the job does not have are passed
// over. Gives the number of erased objects; the log names those with changes of the surveyor, which are lost.
Result<std::size_t> EraseDeletedObjects(CGDatabase& database, const std::vector<std::string_view>& identifiers,
                                        ReadingLog& log);

// When everything of an update is stored: marks what still differs from the centre's newest versions. A removed point
// comes back when something stands on it. Gives these points.
std::vector<OBJHANDLE> SettleUpdate(CGDatabase& database, std::vector<OBJHANDLE> received);

// The centre may still accept what the surveyor handed in and has given up since, so it must hear of that, as when he
// takes a change back.
void MarkAsChangedAgain(CGDatabase& database, OBJHANDLE object);

// A place or street that the job's addresses do not name is dropped from an object, one that is written otherwise gets
// the present spelling. Gives the objects that lost a value.
Result<std::vector<OBJHANDLE>> FitToAddresses(CGDatabase& database);

} // namespace qv
