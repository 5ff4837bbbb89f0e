// Where an object of a colleague's file, or of anybody else's data, meets the one that the job has: what he changed is
// put together with what the surveyor changed. See commonversion.h for what both began with, and reconciliation.h for
// what "together" means.
#include "core/attributes/attributes.h"
#include "core/database/exportmarks.h"
#include "core/editing/drawingchanges.h"
#include "core/editing/reconciliation.h"
#include "core/exchange/commonversion.h"
#include "core/exchange/importsession.h"
#include "core/operationhost.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"

CQvError qv::ImportSession::MeetColleague(const MapObject& stored, ImportedObject& imported)
{
    const MapObject current = stored;
    const MapObject* original = run_.database.GetLiveObject(current.original);
    KeepHiddenNumbers(imported.object, original ? *original : current);
    KeepWhatFormatLacks(imported.object, current);
    if (!run_.policy.format.hasRelations) // he has changed it, maybe just what the file does not hold
        withoutRelations_.push_back(current.handle);

    // The former version is only looked at. Points that were made for it alone go again below.
    const std::vector<OBJHANDLE> madeForObject = vertices_.made;
    const std::optional<ImportedObject> former = FormerVersion(imported.object);
    const std::vector<OBJHANDLE> madeForFormer = std::exchange(vertices_.made, madeForObject);
    imported.isOnOtherPoints |= former && former->isOnOtherPoints;

    const CommonVersion common = FindCommonVersion(run_.database, current, imported.object,
                                                   former ? &former->object : nullptr, run_.policy.format);
    if (common.hasGivenUp)
        run_.Tell("Nie przyjęto od innego wykonawcy tego, co wycofano lub odrzucono w tej robocie"_pl, current);
    const bool isOlder = CompareDates(imported.object, current) < 0;
    const bool isFirstVersion = !common.object && IsUntouched(imported.object); // the surveyor went on from there
    if (isOlder && !isFirstVersion)
        older_.push_back(imported);
    const bool isOnlyChangedThere =
        common.isOurs && !isOlder && !imported.isOnOtherPoints && !HasGivenUpShape(run_.database.GetJob(), current);
    CQvError error;
    if (isOlder && !common.object)
        KeepStored(current, std::move(imported));
    else if (isOnlyChangedThere)
        error = StoreOver(current, imported);
    else
        error = JoinWithColleague(current, common.object ? &*common.object : nullptr, imported);
    for (const OBJHANDLE point : madeForFormer)
        run_.database.EraseUnusedVertexPoint(point);
    return error;
}

// What the file says that the object was made from.
std::optional<qv::ImportedObject> qv::ImportSession::FormerVersion(const MapObject& received)
{
    const ImportedObject* before = run_.former.Find(received.ValueOf(SystemField::Identifier));
    if (!before)
        return {};
    ImportedObject former = *before;
    if (vertices_.Resolve(former).IsError())
        return {};
    return former;
}

// Some formats have no marks: then it may be anything.
ObjectFlags qv::ImportSession::ChangesOf(const MapObject& received) const
{
    return run_.policy.format.hasRelationsTwice ? received.flags & AnyChange : AnyChange;
}

// `before` is what both began with.
CQvError qv::ImportSession::JoinWithColleague(const MapObject& current, const MapObject* before,
                                              ImportedObject& imported)
{
    const bool isOlder = CompareDates(imported.object, current) < 0;
    const ObjectFlags changed = ChangesOf(imported.object);
    bool isStored = false, isAsked = false;
    const MapObject received = imported.object;
    const CQvError error = JoinWork(
        run_.database, current.handle, {received, before, isOlder},
        [&](VersionMerge& merge) {
            isAsked = true;
            return run_.host.ChooseVersions(merge);
        },
        [&](MapObject joined) {
            isStored = true;
            TellOfJoinedWork(current, before, joined, isAsked, imported.isOnOtherPoints);
            if (isAsked)
                NoteDecision(received, before, joined);
            joined.flags = isOlder ? ObjectFlags() : changed;
            imported.object = std::move(joined);
            return StoreOver(*run_.database.GetLiveObject(current.handle), imported);
        });
    if (error.IsError() || isStored)
        return error;
    // The job has all of it already, or the surveyor has chosen his own.
    if (isAsked) {
        NoteDecision(received, before, current);
        KeepAsDecided(current);
    } else if (changed.Has(ObjectFlag::Changed)) {
        TellOfWorkTakenBack(current, received);
    }
    if (run_.policy.format.hasRelations)
        ties_.Add({current.handle, TiedBy::Colleague, false, imported.relations,
                   changed.Has(ObjectFlag::RelationChanged), imported.name});
    KeepStored(current, std::move(imported));
    return {};
}

void qv::ImportSession::TellOfJoinedWork(const MapObject& current, const MapObject* before, const MapObject& joined,
                                         bool isAsked, bool isOnOtherPoints)
{
    const bool hasOwnWork = current.original || (current.flags.Has(ObjectFlag::Entered) && !IsUntouched(current));
    if (current.active && !joined.active && current.original)
        run_.Tell("Inny wykonawca usunął obiekt zmieniony w tej robocie"_pl, current);
    else if (!isAsked && hasOwnWork)
        run_.Tell("Połączono zmiany z tej roboty ze zmianami innego wykonawcy"_pl, current);
    if (!HasSameDrawing(WithOwnDrawing(joined, joined, before ? *before : MapObject(), current), joined))
        run_.Tell("Przyjęto nowsze położenie opisów lub symboli od innego wykonawcy"_pl, current);
    if (isAsked)
        TellOfReplacedValues(current, joined);
    if (HaveEqualGeometry(joined, current))
        return;
    if (HasGivenUpShape(run_.database.GetJob(), current))
        run_.Tell("Przyjęto od innego wykonawcy nowszą geometrię obiektu, którego geometrię wycofano w tej robocie"_pl,
                  current);
    if (isOnOtherPoints)
        run_.Tell("Przyjęto od innego wykonawcy geometrię sprzed zmiany jej punktów, oparto ją na obecnych"_pl,
                  current);
}

// The same file must neither ask again nor bring what he has declined, and the next one brings only what is new in it.
void qv::ImportSession::NoteDecision(const MapObject& received, const MapObject* before, const MapObject& now)
{
    JobData job = run_.database.GetJob();
    DecideOn(job, received);
    run_.database.SetJob(std::move(job));
    NoteGivenUp(DescribeParts(run_.database, received), before ? DescribeParts(run_.database, *before) : ObjectTexts(),
                now);
}

void qv::ImportSession::NoteGivenUp(const ObjectTexts& given, const ObjectTexts& before, const MapObject& now)
{
    JobData job = run_.database.GetJob();
    GiveUp(job, now.ValueOf(SystemField::Identifier), given, before, DescribeParts(run_.database, now));
    run_.database.SetJob(std::move(job));
}

// His own version is the newer one from now on, and whatever he decides on while he corrects a rejected stage belongs
// to that.
void qv::ImportSession::KeepAsDecided(const MapObject& object)
{
    if (!HasOwnWork(object))
        return;
    // As it is already: that marks and dates it.
    static_cast<void>(object.active ? run_.database.RestoreObject(object.handle)
                                    : run_.database.RemoveObject(object.handle));
}

void qv::ImportSession::TellOfReplacedValues(const MapObject& current, const MapObject& joined)
{
    std::string values;
    for (const AttributeDifference& difference : CompareAttributes(run_.database, current, joined))
        if (difference.current.hasValue)
            values += (values.empty() ? "" : ", ") + difference.label + " „"_pl + difference.current.text + "”"_pl;
    if (!values.empty())
        run_.Tell(Format("Zastąpiono wartości z tej roboty (%s)"_pl, values), current);
}

// The other one has changed the object and lacks what the surveyor changed: he may have gone back on that.
void qv::ImportSession::TellOfWorkTakenBack(const MapObject& current, const MapObject& received)
{
    const MapObject* original = run_.database.GetLiveObject(current.original);
    if (!original || HasSameData(run_.database, current, received))
        return;
    // An older version has much that the surveyor has changed since.
    if (CompareDates(received, current) < 0 && !HasSameData(run_.database, *original, received))
        return;
    run_.Tell("Inny wykonawca nie ma zmian danych wprowadzonych w tej robocie, pozostawiono je"_pl, current);
}
