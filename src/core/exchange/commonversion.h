// What two surveyors of a job, or two copies of it, both began with before each went on with an object by himself.
// Marks, dates and version numbers of a file, and what its format can say, count here and nowhere else.
#pragma once

#include "core/database/gdatabase.h"
#include "core/exchange/importpolicy.h"

#include <compare>
#include <optional>

namespace qv {

struct CommonVersion
{
    std::optional<MapObject> object; // none: nobody can tell
    bool isOurs = false;             // the job has done nothing to it since
    bool hasGivenUp = false;         // they still have what the surveyor gave up
};

// `original`: what the file says that their version was made from, if it does.
CommonVersion FindCommonVersion(const CGDatabase& database, const MapObject& ours, const MapObject& theirs,
                                const MapObject* original, const ExchangeFormat& format);

// Which one is the newer version of the centre; nothing where one of them has no number.
std::optional<std::strong_ordering> CompareVersions(const MapObject& theirs, const MapObject& ours);
// Which one was changed later.
std::strong_ordering CompareDates(const MapObject& theirs, const MapObject& ours);
// The centre has made another version of it since the other one got his.
bool IsOfOlderMap(const MapObject& theirs, const MapObject& ours, const ExchangeFormat& format);
// Since it was entered.
bool IsUntouched(const MapObject& object);

} // namespace qv
