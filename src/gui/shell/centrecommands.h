// The commands that exchange changes with the documentation centre: what must hold before they start, and in which
// order. Whoever speaks with the centre hands its services over; until then the commands stay disabled.
#pragma once

#include "qvcommon/base/qvdatetime.h"
#include "qvcommon/base/qverror.h"

#include <functional>

namespace qv {

class Workplace;

enum class MapUpdate
{
    AtOnce,      // returns when the centre has answered: true when it has nothing new
    InBackground // true when it has begun
};

struct CentreServices
{
    std::function<bool()> isUpdating;          // in the background
    std::function<CQvError()> refreshJobState; // writes it into the job
    std::function<bool(MapUpdate)> updateMap;
    std::function<bool(const CQvDateTime& time)> exportChanges; // false: refused or failed, and told so
};

void RegisterCentreCommands(qv::Workplace& place, CentreServices services);

} // namespace qv
