/*
 * Carries out what must follow once objects from a file are in the job: erasing what the centre
 * deleted, marking what still differs, and fitting place and street names to the job's addresses.
 * An update uses these steps in that order, while a plain import needs only the marks. Erasing and
 * fitting run untracked, as changes that come from the centre. An error may leave a step half
 * done, so the caller must have a transaction open to undo it.
 */
#include "core/exchange/sorta/updatesteps.h"

#include "core/attributes/attributes.h"
#include "core/database/exportmarks.h"
#include "core/editing/reconciliation.h"
#include "core/editing/removal.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/polish.h"

#include <algorithm>

namespace {

constexpr std::string_view placeField = "MJS.n", streetField = "ULI.n";

const CCityStreetsDictionary* FindPlace(const JobData& job, std::string_view name)
{
    const auto place = std::ranges::find_if(
        job.addresses, [name](const CCityStreetsDictionary& one) { return qv::EqualNoCase(one.city, name); });
    return place == job.addresses.end() ? nullptr : &*place;
}

// Gives whether a value was lost.
bool Fit(const CGDatabase& database, MapObject& object)
{
    // Copies, because the attributes that these values are read from are changed below.
    const std::string place(object.ValueOf(placeField)), street(object.ValueOf(streetField));
    const CCityStreetsDictionary* known = FindPlace(database.GetJob(), place);
    // Streets are known only by their place, so an unknown place takes the street with it. That
    // counts as a loss even if there was no street.
    if (!known) {
        RemoveAttrValue(object, placeField);
        RemoveAttrValue(object, streetField);
        return true;
    }
    // Only the spelling is brought into line: lublin becomes Lublin if the list has it so, and
    // nothing counts as lost.
    if (known->city != place)
        static_cast<void>(SetAttrValue(database, object, placeField, known->city));
    if (street.empty())
        return false;
    const auto same =
        std::ranges::find_if(known->streets, [&](const std::string& one) { return qv::EqualNoCase(one, street); });
    if (same == known->streets.end())
        RemoveAttrValue(object, streetField);
    else if (*same != street)
        static_cast<void>(SetAttrValue(database, object, streetField, *same));
    return same == known->streets.end();
}

// The centre has sent a newer version since the object was handed in. Whether it accepted that before or does so later,
// what still differs must not count as accepted.
void MarkWhatWasOvertaken(CGDatabase& database, OBJHANDLE handle)
{
    const MapObject* object = database.GetLiveObject(handle);
    if (!object || !qv::IsUnanswered(object->flags))
        return;
    // Each mark of an exported change brings back the mark of the change itself. The exported
    // marks stay, as nothing is given to be cleared.
    ObjectFlags again;
    for (const auto& [change, exported] : qv::ExportMarks)
        if (object->flags.Has(exported))
            again |= change;
    database.SetObjectFlags(handle, {}, again);
}

} // namespace

qv::Result<std::size_t> qv::EraseDeletedObjects(CGDatabase& database, const std::vector<std::string_view>& identifiers,
                                                ReadingLog& log)
{
    const CGDatabase::Untracked fromCentre(database);
    std::vector<OBJHANDLE> objects;
    // Identifiers that the job does not know are passed over without a message.
    for (const std::string_view identifier : identifiers)
        if (const MapObject* object = database.FindByIdentifier(identifier))
            objects.push_back(object->handle);
    // Points last: what stands on them may go, too.
    std::ranges::stable_partition(objects, [](OBJHANDLE one) { return one.Kind() != ObjectKind::Point; });
    std::size_t erased = 0;
    for (const OBJHANDLE object : objects) {
        const MapObject* live = database.GetLiveObject(object);
        // An object may have gone together with one erased earlier in this loop. It is then not
        // counted.
        if (!live)
            continue;
        // This decides only whether the surveyor is told of the loss. The object is erased in
        // either case.
        const bool isAcceptedWork = live->active && live->flags.Has(ObjectFlag::Accepted);
        if (isAcceptedWork || live->flags.HasAny(AnyChange | AnyExportedChange))
            log.Add(Format("Ośrodek skasował obiekt zmieniony w tej robocie: %s %s (%s)."_pl, live->code->name,
                           database.GetObjectName(*live), live->ValueOf(SystemField::Identifier)));
        if (object.Kind() == ObjectKind::Point)
            database.ReleasePoint(object);
        if (CQvError error = database.EraseObject(object); error.IsError())
            return error.SetErrFileAndLine();
        ++erased;
    }
    return erased;
}

std::vector<OBJHANDLE> qv::SettleUpdate(CGDatabase& database, std::vector<OBJHANDLE> received)
{
    // Comes first, so that the restored points go through the same marking as the received
    // objects. Only they are returned, for the caller to report as changed.
    const std::vector<OBJHANDLE> needed = RestoreNeededPoints(database, received);
    received.insert(received.end(), needed.begin(), needed.end());
    for (const OBJHANDLE object : received) {
        MarkWhatDiffers(database, object);
        MarkWhatWasOvertaken(database, object);
    }
    database.LinkMovedVertices(received);
    return needed;
}

void qv::MarkAsChangedAgain(CGDatabase& database, OBJHANDLE handle)
{
    const MapObject* object = database.GetLiveObject(handle);
    if (!object)
        return;
    // As it is already: that marks it, and keeps the centre's version to go back to.
    static_cast<void>(object->active ? database.RestoreObject(handle) : database.RemoveObject(handle));
    database.SetObjectFlags(handle, {}, ObjectFlag::ChangedExported);
}

qv::Result<std::vector<OBJHANDLE>> qv::FitToAddresses(CGDatabase& database)
{
    const CGDatabase::Untracked fromCentre(database);
    // Changes are collected and committed after the loop, so that the database is not altered
    // while it is being gone through.
    std::vector<MapObject> fitted;
    std::vector<OBJHANDLE> poorer;
    database.WithRemoved().ForEachObject(OBJSEL::All, [&](const MapObject& object) {
        // An object without a place is left alone, even if it has a street.
        if (object.IsVertexPoint() || object.ValueOf(placeField).empty())
            return;
        MapObject copy = object;
        const bool lost = Fit(database, copy);
        // The two lists differ: a name that is only spelled anew changes the object but makes it
        // no poorer, so it is saved without being reported.
        if (lost)
            poorer.push_back(object.handle);
        if (copy.ValueOf(placeField) != object.ValueOf(placeField) ||
            copy.ValueOf(streetField) != object.ValueOf(streetField))
            fitted.push_back(std::move(copy));
    });
    for (MapObject& object : fitted)
        if (CQvError error = database.CommitObjectChange(std::move(object)); error.IsError())
            return error.SetErrFileAndLine();
    return poorer;
}
