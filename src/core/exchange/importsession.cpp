#include "core/exchange/importsession.h"

#include "core/attributes/attributes.h"
#include "core/database/decisions.h"
#include "core/database/exportmarks.h"
#include "core/database/faults.h"
#include "core/database/positioncheck.h"
#include "core/editing/objectparts.h"
#include "core/editing/reconciliation.h"
#include "core/exchange/commonversion.h"
#include "core/exchange/fileerrors.h"
#include "core/exchange/importnews.h"
#include "core/exchange/missingfields.h"
#include "core/exchange/unknowndata.h"
#include "core/operationhost.h"
#include "core/register/coderegister.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/polish.h"

#include <algorithm>
#include <array>
#include <utility>

qv::ImportSession::ImportSession(CGDatabase& database, ImportPolicy policy, OperationHost& host, ReadingLog& log)
    : run_{database, std::move(policy), host, log}
{
    if (!run_.policy.BringsChanges())
        untracked_.emplace(run_.database);
}

void qv::ImportSession::Expect(std::size_t objects)
{
    run_.names.Reserve(objects);
    run_.target.Expect(objects);
}

// --- The road

CQvError qv::ImportSession::Store(ImportedObject&& imported)
{
    vertices_.newPoints.clear(); // those of the object before stay
    run_.target.Gather();        // the one before may have needed the job itself
    if (imported.isUnwanted)
        return {};
    for (const CQvError& warning : imported.warnings)
        run_.log.Add(warning, imported.line);
    if (imported.error.IsError())
        return Reject(imported, imported.error);
    if (imported.object.flags.Has(ObjectFlag::Original)) {
        run_.former.Add(std::move(imported));
        return {};
    }
    const MapObject* stored = FindStored(imported.object);
    if (stored && run_.target.IsWaiting(stored->handle)) {
        // A second version within one file is rare enough to be compared in the job itself.
        if (CQvError error = TakeWaiting(); error.IsError())
            return error;
        stored = FindStored(imported.object);
    }
    Arrival arrival{.name = imported.name};
    CQvError error = stored ? Meet(*stored, std::move(imported), arrival) : AddNew(imported, arrival);
    run_.Note(std::move(arrival));
    return error;
}

CQvError qv::ImportSession::Meet(const MapObject& stored, ImportedObject&& imported, Arrival& arrival)
{
    areAllWaiting_ = false;
    // What the surveyor has compared with his own before is no news any more.
    const bool isNews = HasNews(run_, imported.object, stored) &&
                        !(run_.IsOfOthers() && IsDecided(run_.database.GetJob(), imported.object));
    if (!isNews) {
        if (run_.IsOfOthers() && imported.object.flags.Has(ObjectFlag::Accepted) && HasOwnWork(stored))
            run_.Tell("Ośrodek przyjął zmiany innego wykonawcy w obiekcie zmienionym w tej robocie, przyniesie je "
                      "aktualizacja"_pl,
                      stored);
        KeepOurs(stored, std::move(imported), arrival);
        return {};
    }
    // Whatever it may stand on from now on must be in the job, too.
    if (CQvError error = TakeWaiting(); error.IsError())
        return error;
    if (run_.IsUpdate() && stored.Kind() == ObjectKind::Point && imported.object.Kind() != ObjectKind::Point) {
        noLongerPoints_.push_back(std::move(imported));
        return {};
    }
    return TakeNews(stored, imported, arrival);
}

// The object stays as it is. Its ties may not: they change without the date of the object.
void qv::ImportSession::KeepOurs(const MapObject& stored, ImportedObject&& imported, Arrival& arrival)
{
    NoteOurs(stored, imported, arrival);
    if (arrival.taken == Taken::Nothing)
        return;
    const ExchangeFormat& format = run_.policy.format;
    if (format.hasMarks) {
        if (run_.IsOfOthers() && CompareDates(imported.object, stored) == 0 &&
            imported.object.flags.Has(ObjectFlag::RelationChanged))
            arrival.tiedBy = TiedBy::SameVersion;
    }
    // Whoever ties another object to this one leaves its date as it is, and only one of the two may tell.
    else if (format.hasRelations && run_.policy.road == ImportRoad::Plain &&
             (!imported.relations.empty() || !stored.Parts().relations.empty()))
        arrival.tiedBy = arrival.taken == Taken::OursIsNewer ? TiedBy::OlderColleague : TiedBy::Colleague;
    if (arrival.tiedBy != TiedBy::Nobody)
        arrival.ties = std::move(imported.relations);
}

void qv::ImportSession::NoteOurs(const MapObject& stored, const ImportedObject& imported, Arrival& arrival)
{
    if (run_.names.Find(imported.name))
        return; // it has come with this file already, and that is what counts
    ++run_.report.alreadyThere;
    const bool isOlder =
        CompareDates(imported.object, stored) < 0 || IsOfOlderMap(imported.object, stored, run_.policy.format);
    arrival.object = stored.handle;
    arrival.taken = isOlder ? Taken::OursIsNewer : Taken::Ours;
}

// The centre hides the numbers of land registers from those who may not see them.
static void KeepHiddenNumbers(MapObject& next, const MapObject& stored)
{
    constexpr std::string_view field = "NKW", hiddenValue = "*****";
    for (const ATTRVALSTC& value : std::vector<ATTRVALSTC>(next.Parts().attributes))
        if (value.value.View() == hiddenValue && qv::EqualNoCase(value.field->name, field)) {
            const auto known = FindEntry(stored.Parts().attributes, field, value.occurrence);
            SetEntry(next.EditParts().attributes, *value.field, known ? known->value : qv::PooledText(),
                     value.occurrence);
        }
}

CQvError qv::ImportSession::TakeNews(const MapObject& stored, ImportedObject& imported, Arrival& arrival)
{
    if (CQvError error = FindVertices(imported); error.IsError())
        return Reject(imported, error);
    arrival.object = stored.handle;
    if (run_.policy.road == ImportRoad::NewJob) // the file holds it twice
        return StoreOver(stored, imported, arrival);
    KeepMissingFields(imported, run_.BeforeChanges(stored));
    KeepHiddenNumbers(imported.object, run_.BeforeChanges(stored));
    return IsOfCentre(run_, imported.object) ? MeetCentre(stored, imported, arrival)
                                             : MeetColleague(stored, imported, arrival);
}

// --- New objects

const MapObject* qv::ImportSession::FindStored(const MapObject& object)
{
    const std::string_view identifier = object.ValueOf(SystemField::Identifier);
    if (!identifier.empty())
        return run_.target.FindByIdentifier(identifier);
    const bool mayHaveTwin =
        run_.policy.addMode.refuseDuplicates && object.Kind() == ObjectKind::Point && !object.position.IsNull();
    return mayHaveTwin ? twins_.Find(object) : nullptr;
}

// What the centre never had is new.
bool qv::ImportSession::IsDeletedByCentre(const MapObject& object)
{
    if (!run_.policy.isOfOlderMap || object.flags.Has(ObjectFlag::Entered) ||
        object.ValueOf(SystemField::VersionNumber).empty())
        return false;
    if (object.flags.HasAny(AnyChange | AnyExportedChange))
        run_.log.Add(Format("Pominięto obiekt zmieniony przez innego wykonawcę, bo ośrodek go skasował: %s."_pl,
                            run_.NameOf(object)));
    return true;
}

CQvError qv::ImportSession::AddNew(ImportedObject& imported, Arrival& arrival)
{
    const bool isDeleted = IsDeletedByCentre(imported.object);
    if (isDeleted && imported.object.Kind() != ObjectKind::Point) {
        LeaveOutDeleted();
        return {};
    }
    if (CQvError error = FindVertices(imported); error.IsError())
        return Reject(imported, error);
    CQvError error = StoreNew(imported, arrival);
    if (isDeleted && arrival.object) // lines that come later may stand on it
        run_.deletedPoints.insert(arrival.object);
    return error;
}

CQvError qv::ImportSession::StoreNew(ImportedObject& imported, Arrival& arrival)
{
    if (const CQvError refused = run_.CheckRight(imported.object, CodeRight::Insert); refused.IsError()) {
        LeaveOut(imported, refused);
        return {};
    }
    const auto note = [&, code = imported.object.code](const char* what) {
        run_.log.Add(
            CQvError(Format("%s: %s%s%s."_pl, what, code->name, imported.name.empty() ? "" : " ", imported.name)),
            imported.line);
    };
    // The centre answers him who handed it in. Here it is new, and belongs to the stage that is being corrected.
    if (run_.IsOfOthers())
        imported.object.flags = MarksAfter(
            run_.database.GetJob().correctsStage ? StageEvent::PutIn : StageEvent::TakenOut, imported.object.flags);
    AddMode mode = run_.policy.addMode;
    const CQvError fault =
        std::exchange(mode.checkPosition, false) ? CheckObjectCoordinates(run_.database, imported.object) : CQvError();
    if (fault.GetCode() == faults::WrongSecondPosition)
        DropSecondPosition(imported.object);
    else if (fault.IsError()) {
        note("Pominięto obiekt o błędnych współrzędnych"_pl);
        LeaveOut("położone poza układem współrzędnych lub obszarem działania ODGiK"_pl);
        return {};
    }
    const OBJHANDLE handle = run_.target.AddObject(std::move(imported.object), mode).handle;
    if (!handle) {
        note("Pominięto obiekt powielony"_pl);
        ++run_.report.alreadyThere;
        vertices_.EraseNewPoints();
        return {};
    }
    ++run_.report.loaded;
    arrival.object = handle;
    arrival.taken = Taken::New;
    arrival.isOfCentre = run_.IsUpdate();
    if (run_.policy.addMode.refuseDuplicates && handle.Kind() == ObjectKind::Point)
        twins_.Note(*run_.target.GetLiveObject(handle));
    if (!run_.policy.format.hasRelations)
        withoutRelations_.push_back(handle);
    if ((arrival.isReplaced && run_.policy.format.hasRelations) || !imported.relations.empty()) {
        arrival.tiedBy = run_.IsUpdate() ? TiedBy::Centre : TiedBy::File;
        arrival.ties = std::move(imported.relations);
    }
    return {};
}

// The point itself lies well.
void qv::ImportSession::DropSecondPosition(MapObject& point)
{
    ++droppedPositions_[std::string(point.ValueOf(SystemField::OtherSystem))];
    std::erase_if(point.EditParts().attributes, [](const ATTRVALSTC& value) {
        return std::ranges::any_of(
            std::array{SystemField::OtherSystem, SystemField::OtherX, SystemField::OtherY, SystemField::OtherHeight},
            [&](std::string_view field) { return EqualNoCase(value.field->name, field); });
    });
}

CQvError qv::ImportSession::TakeWaiting()
{
    areAllWaiting_ = false;
    const auto normalize = [this](MapObject& object) { object = Normalized(PositionsInJob(), std::move(object)); };
    const bool isStillDue = !run_.policy.TakesAsItIs() && NormalizesWaiting();
    return run_.target.TakeWaiting(isStillDue ? WaitingObjects::Preparation(normalize) : nullptr, run_.host);
}

// --- Shapes

CQvError qv::ImportSession::FindVertices(ImportedObject& imported)
{
    CQvError error = vertices_.Resolve(imported);
    if (!error.IsError() && !run_.policy.TakesAsItIs() && !NormalizesWaiting())
        imported.object = Normalized(PositionsInJob(), std::move(imported.object));
    return error;
}

// On all cores, when the job takes them. Duplicates are known by their vertices, so these must not wait.
bool qv::ImportSession::NormalizesWaiting() const
{
    return run_.target.IsGathering() && !run_.policy.addMode.refuseDuplicates;
}

qv::VertexPositions qv::ImportSession::PositionsInJob() const
{
    return [this](const VERTSTC& vertex) {
        const MapObject* point = run_.target.GetLiveObject(OBJHANDLE(ObjectKind::Point, vertex.point));
        return point ? point->position : CQvPoint2();
    };
}

// --- What cannot come

CQvError qv::ImportSession::Reject(const ImportedObject& imported, const CQvError& error)
{
    if (run_.IsUpdate() || (run_.policy.endsAtFaults && !imported.mayBeLeftOut))
        return error;
    LeaveOut(imported, error);
    return {};
}

void qv::ImportSession::LeaveOut(const ImportedObject& imported, const CQvError& error)
{
    std::string reason = error.GetMessage();
    if (error.GetCode() == ErrorUnknownCode)
        reason += NameCodeSet(run_.database.GetRegister());
    const std::string name = run_.IsOfOthers() && imported.object.code ? run_.NameOf(imported.object) : std::string();
    run_.log.Add(CQvError(reason + (name.empty() ? " Obiekt odrzucono." : " Obiekt odrzucono: " + name + "."), {},
                          error.GetCode()),
                 imported.line);
    LeaveOut(reason);
}

void qv::ImportSession::LeaveOut(std::string_view reason)
{
    refusals_.Add(reason);
    run_.isComplete = false;
    vertices_.EraseNewPoints();
}

void qv::ImportSession::LeaveOutDeleted()
{
    LeaveOut("nie ma ich w nowszej mapie z ośrodka"_pl);
}
