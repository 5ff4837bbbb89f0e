#include "core/exchange/commonversion.h"

#include "core/database/decisions.h"
#include "core/database/exportmarks.h"
#include "qvcommon/text/numbers.h"

namespace {

constexpr ObjectFlags ofTies = ObjectFlag::RelationChanged | ObjectFlag::RelationChangedExported;
constexpr ObjectFlags ofOwnParts = ObjectFlag::Changed | ObjectFlag::ChangedExported | ObjectFlag::Graphic |
                                   ObjectFlag::GraphicExported | ObjectFlag::Entered;

// All that he did was to tie it to others, or to enter it.
bool HasDoneNothing(const MapObject& theirs, const MapObject& ours, const qv::ExchangeFormat& format)
{
    if (!format.hasMarks)
        return false;
    const bool isNewOnlyThere = theirs.flags.Has(ObjectFlag::Entered) && !ours.flags.Has(ObjectFlag::Entered);
    return (theirs.flags.HasAny(ofTies) && !theirs.flags.HasAny(ofOwnParts)) ||
           (isNewOnlyThere && qv::IsUntouched(theirs));
}

// As far as the two versions, and what each was made from, tell.
qv::CommonVersion FindByMarks(const CGDatabase& database, const MapObject& ours, const MapObject& theirs,
                              const MapObject* theirOriginal, const qv::ExchangeFormat& format)
{
    if (HasDoneNothing(theirs, ours, format))
        return {theirs};
    // Our own version or original is newer than what he began with: the centre has sent it since, or accepted it, which
    // changes no number until an update. So his original counts.
    const auto theirMap = qv::CompareVersions(theirs, ours).value_or(std::strong_ordering::less);
    const bool isChangedHere = ours.original || ours.flags.Has(ObjectFlag::Accepted);
    if (theirOriginal && (theirMap < 0 || (theirMap == 0 && isChangedHere)))
        return {*theirOriginal};
    if (qv::IsOfOlderMap(theirs, ours, format))
        return {};
    if (const MapObject* ourOriginal = database.GetLiveObject(ours.original))
        return {*ourOriginal};
    // Of a new object no version is kept from before the first change.
    if (ours.flags.Has(ObjectFlag::Entered) && (!qv::IsUntouched(ours) || qv::CompareDates(theirs, ours) < 0))
        return {};
    return {ours, true};
}

} // namespace

qv::CommonVersion qv::FindCommonVersion(const CGDatabase& database, const MapObject& ours, const MapObject& theirs,
                                        const MapObject* theirOriginal, const ExchangeFormat& format)
{
    CommonVersion common = FindByMarks(database, ours, theirs, theirOriginal, format);
    // What the surveyor gave up here is no news of theirs.
    common.holdsGivenUp = common.object && CountGivenUpAsCommon(database, *common.object, ours, theirs);
    common.isUnchangedHere &= !common.holdsGivenUp;
    return common;
}

std::optional<std::strong_ordering> qv::CompareVersions(const MapObject& theirs, const MapObject& ours)
{
    for (const std::string_view field : {SystemField::VersionNumber, SystemField::Counter}) {
        const auto one = ParseInteger(theirs.ValueOf(field)), other = ParseInteger(ours.ValueOf(field));
        if (!one || !other)
            return {};
        if (*one != *other)
            return *one <=> *other;
    }
    return std::strong_ordering::equal;
}

std::strong_ordering qv::CompareDates(const MapObject& theirs, const MapObject& ours)
{
    constexpr std::string_view field = SystemField::ModificationDate;
    return theirs.ValueOf(field) <=> ours.ValueOf(field);
}

bool qv::IsOfOlderMap(const MapObject& theirs, const MapObject& ours, const ExchangeFormat& format)
{
    if (const auto versions = CompareVersions(theirs, ours))
        return *versions < 0;
    return format.hasMarks && !ours.flags.Has(ObjectFlag::Entered) &&
           theirs.ValueOf(SystemField::VersionNumber).empty() && !ours.ValueOf(SystemField::VersionNumber).empty();
}

bool qv::IsUntouched(const MapObject& object)
{
    return object.ValueOf(SystemField::CreationDate) == object.ValueOf(SystemField::ModificationDate);
}
