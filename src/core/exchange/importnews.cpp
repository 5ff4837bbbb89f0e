#include "core/exchange/importnews.h"

#include "core/database/exportmarks.h"
#include "core/editing/drawingchanges.h"
#include "core/editing/versioncomparison.h"
#include "core/exchange/commonversion.h"

#include <algorithm>
#include <array>

namespace {

// What tells of a surveyor's work on an object.
constexpr ObjectFlags ofSurveyor = AnyChange | qv::AnyExportedChange | ObjectFlag::Entered;

bool IsSameVersionOfCentre(const MapObject& received, const MapObject& stored)
{
    return std::ranges::all_of(std::array<std::string_view, 2>{SystemField::Counter, SystemField::VersionNumber},
                               [&](std::string_view field) {
                                   const std::string_view value = received.ValueOf(field);
                                   return !value.empty() && value == stored.ValueOf(field);
                               });
}

// The same work came before in a format without room for all of it. Or both surveyors stored the object in one second.
bool IsOnlyPartHere(const qv::ImportRun& run, const MapObject& received, const MapObject& stored)
{
    return run.policy.format.holdsAllPlaces && received.flags.HasAny(AnyChange | qv::AnyExportedChange) &&
           received.code == stored.code && received.active == stored.active &&
           (!qv::CompareAttributes(run.database, stored, received).empty() || !qv::HasSameDrawing(received, stored));
}

} // namespace

bool qv::IsOfCentre(const ImportRun& run, const MapObject& received)
{
    return run.IsUpdate() || (run.policy.road == ImportRoad::Colleague && !received.flags.HasAny(ofSurveyor));
}

bool qv::HasNews(const ImportRun& run, const MapObject& received, const MapObject& stored)
{
    if (run.IsUpdate())
        return !IsSameVersionOfCentre(received, stored);
    // The surveyor's own date tells nothing of the centre's versions: that of the original one does.
    if (IsOfCentre(run, received))
        return CompareVersions(received, stored).value_or(CompareDates(received, run.BeforeChanges(stored))) > 0;

    const auto dates = CompareDates(received, stored);
    if (dates > 0 || run.policy.road == ImportRoad::NewJob)
        return dates > 0;
    if (dates == 0)
        return IsOnlyPartHere(run, received, stored);
    // It may hold work that is missing here, although the job's version is younger.
    const MapObject* original = run.database.GetLiveObject(stored.original);
    return received.flags.HasAny(ofSurveyor) ||
           (original ? CompareDates(received, *original) > 0 : stored.flags.Has(ObjectFlag::Entered));
}
