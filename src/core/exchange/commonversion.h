// What two surveyors of a job, or two copies of it, both began with before each went on with an object by himself. Only
// marks, dates and version numbers tell of that, and what each version was made from, as far as a format can say it.
#pragma once

#include "core/database/gdatabase.h"
#include "core/exchange/importpolicy.h"

#include <compare>
#include <optional>

namespace qv {

struct CommonVersion
{
    std::optional<MapObject> object; // none: nobody can tell
    bool isUnchangedHere = false;    // it is the job's present version
    // Theirs still has what the surveyor gave up here. That counts as common, too, so it does not come.
    bool holdsGivenUp = false;
};

// `theirOriginal`: what the file says that their version was made from, if it does.
CommonVersion FindCommonVersion(const CGDatabase& database, const MapObject& ours, const MapObject& theirs,
                                const MapObject* theirOriginal, const ExchangeFormat& format);

// Which one is the newer version of the centre; nothing where one of them has no number.
std::optional<std::strong_ordering> CompareVersions(const MapObject& theirs, const MapObject& ours);
// Which one was changed later.
std::strong_ordering CompareDates(const MapObject& theirs, const MapObject& ours);
// The centre has made another version of it since the other one got his.
bool IsOfOlderMap(const MapObject& theirs, const MapObject& ours, const ExchangeFormat& format);
// Since it was entered.
bool IsUntouched(const MapObject& object);

} // namespace qv
