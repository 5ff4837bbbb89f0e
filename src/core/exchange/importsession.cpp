#include "core/exchange/importsession.h"

#include "core/attributes/attributes.h"
#include "core/database/decisions.h"
#include "core/database/exportmarks.h"
#include "core/database/faults.h"
#include "core/database/positioncheck.h"
#include "core/editing/objectparts.h"
#include "core/editing/reconciliation.h"
#include "core/editing/removal.h"
#include "core/exchange/commonversion.h"
#include "core/exchange/fileerrors.h"
#include "core/exchange/importoriginals.h"
#include "core/exchange/olderwork.h"
#include "core/exchange/unknowndata.h"
#include "core/operationhost.h"
#include "core/register/coderegister.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/polish.h"

#include <algorithm>
#include <array>
#include <utility>

namespace {

constexpr std::string_view ErasedForGood = "usunięte na stałe z tej roboty"_pl;

// What tells of a surveyor's work on an object.
constexpr ObjectFlags ofSurveyor = AnyChange | qv::AnyExportedChange | ObjectFlag::Entered;

bool IsVersionOf(const MapObject& received, const MapObject& stored)
{
    return std::ranges::all_of(std::array<std::string_view, 2>{SystemField::Counter, SystemField::VersionNumber},
                               [&](std::string_view field) {
                                   const std::string_view value = received.ValueOf(field);
                                   return !value.empty() && value == stored.ValueOf(field);
                               });
}

// A colleague hands on what he got from the centre, too.
bool IsOfCentre(const qv::ImportRun& run, const MapObject& received)
{
    return run.IsUpdate() || (run.policy.road == qv::ImportRoad::Colleague && !received.flags.HasAny(ofSurveyor));
}

// Anything in it that the job has not.
bool HasNews(const qv::ImportRun& run, const MapObject& received, const MapObject& stored)
{
    if (run.IsUpdate())
        return !IsVersionOf(received, stored) || run.database.IsAccepted(stored);
    const MapObject* original = run.database.GetLiveObject(stored.original);
    if (IsOfCentre(run, received)) {
        // The surveyor's own date tells nothing of the centre's versions: that of the original one does.
        const auto versions = qv::CompareVersions(received, stored);
        return (versions ? *versions : qv::CompareDates(received, original ? *original : stored)) > 0;
    }
    if (const auto dates = qv::CompareDates(received, stored); dates >= 0 || run.policy.road == qv::ImportRoad::NewJob)
        return dates > 0;
    // It may hold work that is missing here, although the job's version is younger.
    return received.flags.HasAny(ofSurveyor) ||
           (original ? qv::CompareDates(received, *original) > 0 : stored.flags.Has(ObjectFlag::Entered));
}

// The centre hides the numbers of land registers from those who may not see them.
void KeepHiddenNumbers(MapObject& next, const MapObject& stored)
{
    constexpr std::string_view field = "NKW", hiddenValue = "*****";
    for (const ATTRVALSTC& value : std::vector<ATTRVALSTC>(next.Parts().attributes))
        if (value.value.View() == hiddenValue && qv::EqualNoCase(value.field->name, field)) {
            const auto known = FindEntry(stored.Parts().attributes, field, value.occurrence);
            SetEntry(next.EditParts().attributes, *value.field, known ? known->value : qv::PooledText(),
                     value.occurrence);
        }
}

// Who edits an object loses what was drawn for its old shape; the file brings the drawing of the new one.
CQvError CommitWithDrawing(CGDatabase& database, MapObject next)
{
    const OBJHANDLE handle = next.handle;
    const auto drawing = next.Parts().ownPrimitives;
    const std::vector<SYMBPLACESTC> places = next.Parts().symbolPlacements;
    if (CQvError error = database.CommitObjectChange(std::move(next), ChangeDate::AsGiven); error.IsError())
        return error;
    MapObject stored = *database.GetLiveObject(handle);
    if (!drawing || stored.Parts().ownPrimitives)
        return {};
    stored.EditParts().ownPrimitives = drawing;
    stored.EditParts().symbolPlacements = places;
    const CGDatabase::Untracked ofSameChange(database);
    return database.CommitObjectChange(std::move(stored));
}

void TellOfOlderWork(qv::ImportRun& run, const qv::ImportedObject& older)
{
    const std::string_view identifier = older.object.ValueOf(SystemField::Identifier);
    const std::string missing =
        qv::DescribeMissingWork(run.database, older, run.former.Find(identifier), run.policy.format.hasRelations);
    if (missing.empty())
        return;
    const MapObject& stored = *run.database.FindByIdentifier(identifier);
    run.report.olderWork.push_back(
        qv::Format("%s %s: %s"_pl, stored.code->name, run.database.GetObjectName(stored), missing));
    run.log.Add(
        qv::Format("Pominięto zmiany starsze niż wersja obiektu w robocie: %s: %s."_pl, run.NameOf(stored), missing));
}

// A file with objects of this job lacks parts of what its objects have.
bool LacksParts(const qv::ImportRun& run)
{
    return !run.policy.format.hasRelations && (run.report.alreadyThere > 0 || !run.joined.empty());
}

} // namespace

qv::ImportSession::ImportSession(CGDatabase& database, ImportPolicy policy, OperationHost& host, ReadingLog& log)
    : run_{database, std::move(policy), host, log}
{
    // What a colleague changed is a change here, too.
    if (run_.policy.TakesAsItIs() && run_.policy.road != ImportRoad::Colleague)
        untracked_.emplace(run_.database);
    if (run_.IsOfOthers())
        erased_.emplace(run_.database, run_.host, run_.log);
}

void qv::ImportSession::Expect(std::size_t objects)
{
    run_.names.Reserve(objects);
    run_.target.Expect(objects);
}

// --- The road

CQvError qv::ImportSession::Store(ImportedObject&& imported)
{
    vertices_.made.clear();
    run_.target.Gather();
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
    isPartInJob_ = true;
    const bool isNews = HasNews(run_, imported.object, stored);
    if (!isNews || (run_.IsOfOthers() && IsDecided(run_.database.GetJob(), imported.object))) {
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
        formerPoints_.push_back(std::move(imported));
        return {};
    }
    return TakeNews(stored, imported, arrival);
}

void qv::ImportSession::KeepOurs(const MapObject& stored, ImportedObject&& imported, Arrival& arrival)
{
    if (run_.names.Find(imported.name))
        return; // it came with this file
    ++run_.report.alreadyThere;
    const bool isOlder =
        CompareDates(imported.object, stored) < 0 || IsOfOlderMap(imported.object, stored, run_.policy.format);
    arrival.object = stored.handle;
    arrival.taken = isOlder ? Taken::OursIsNewer : Taken::Ours;
    if (arrival.tiedBy != TiedBy::Nobody)
        return;
    const ExchangeFormat& format = run_.policy.format;
    if (format.hasRelationsTwice && run_.IsOfOthers() && CompareDates(imported.object, stored) == 0 &&
        imported.object.flags.Has(ObjectFlag::RelationChanged)) {
        arrival.tiedBy = TiedBy::SameVersion;
        arrival.mayHaveOldTies = true;
    }
    // Whoever ties another object to this one leaves its date as it is, and only one of the two may tell.
    else if (format.hasRelations && !format.hasRelationsTwice && run_.policy.road == ImportRoad::Plain &&
             (!imported.relations.empty() || !stored.Parts().relations.empty()))
        arrival.tiedBy = isOlder ? TiedBy::OlderColleague : TiedBy::Colleague;
    if (arrival.tiedBy != TiedBy::Nobody)
        arrival.ties = std::move(imported.relations);
}

CQvError qv::ImportSession::TakeNews(const MapObject& stored, ImportedObject& imported, Arrival& arrival)
{
    if (CQvError error = Prepare(imported); error.IsError())
        return Reject(imported, error);
    arrival.object = stored.handle;
    if (run_.policy.road == ImportRoad::NewJob)
        return StoreOver(stored, imported, arrival);
    const MapObject* original = run_.database.GetLiveObject(stored.original);
    KeepHiddenNumbers(imported.object, original ? *original : stored);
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

CQvError qv::ImportSession::AddNew(ImportedObject& imported, Arrival& arrival)
{
    const bool isUnwanted = erased_ && erased_->WasErasedHere(imported.object) && !erased_->ComesBack(imported.object);
    if (isUnwanted && imported.object.Kind() != ObjectKind::Point) {
        LeaveOut(ErasedForGood);
        return {};
    }
    if (CQvError error = Prepare(imported); error.IsError())
        return Reject(imported, error);
    CQvError error = StoreNew(imported, arrival);
    if (isUnwanted && arrival.object)
        run_.unwantedPoints.insert(arrival.object);
    return error;
}

CQvError qv::ImportSession::Prepare(ImportedObject& imported)
{
    CQvError error = vertices_.Resolve(imported);
    if (!error.IsError() && !run_.policy.TakesAsItIs() && !NormalizesLater())
        imported.object = Normalized(PositionsInJob(), std::move(imported.object));
    return error;
}

// Duplicates are known by their vertices, so these must not wait.
bool qv::ImportSession::NormalizesLater() const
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

CQvError qv::ImportSession::StoreNew(ImportedObject& imported, Arrival& arrival)
{
    if (const CQvError refused = run_.CheckRight(imported.object, CodeRight::Insert); refused.IsError())
        return Reject(imported, refused);
    const auto skip = [&, code = imported.object.code](const char* log, const char* reason) {
        run_.log.Add(
            CQvError(Format("%s: %s%s%s."_pl, log, code->name, imported.name.empty() ? "" : " ", imported.name)),
            imported.line);
        LeaveOut(reason);
        return CQvError();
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
    else if (fault.IsError())
        return skip("Pominięto obiekt o błędnych współrzędnych"_pl,
                    "położone poza układem współrzędnych lub obszarem działania ODGiK"_pl);
    const OBJHANDLE handle = run_.target.AddObject(std::move(imported.object), mode).handle;
    if (!handle)
        return skip("Pominięto obiekt powielony"_pl, "takie same są już w robocie"_pl);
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
    isPartInJob_ = true;
    const auto normalize = [this](MapObject& object) { object = Normalized(PositionsInJob(), std::move(object)); };
    const bool isLeft = !run_.policy.TakesAsItIs() && NormalizesLater();
    return run_.target.TakeWaiting(isLeft ? WaitingObjects::Preparation(normalize) : nullptr, run_.host);
}

// --- In the place of an object that the job has already

CQvError qv::ImportSession::StoreOver(const MapObject& stored, ImportedObject& imported, Arrival& arrival)
{
    MapObject& next = imported.object;
    if (CQvError refused = run_.CheckRight(stored, next.active ? CodeRight::Edit : CodeRight::Remove);
        refused.IsError())
        return refused.SetErrFileAndLine();
    const NamedObject* before = run_.names.Find(imported.name); // it has come with this file already
    const bool isCounted = before && !before->IsAsBefore();
    next = CopyObjectParts(run_.database, std::move(next), stored, ObjectPart::AllRelations);
    next.flags = stored.flags;
    if (run_.IsOfOthers()) // these tell what the centre has sent to this job
        for (const std::string_view field : {SystemField::Counter, SystemField::VersionNumber})
            static_cast<void>(SetAttrValue(run_.database, next, field, stored.ValueOf(field)));
    if (next.Kind() != stored.Kind())
        return ReplaceOtherKind(stored, imported, arrival);

    const OBJHANDLE handle = next.handle = stored.handle;
    if (CQvError error = CommitWithDrawing(run_.database, std::move(next)); error.IsError())
        return error.SetErrFileAndLine();
    run_.report.loaded += !isCounted;
    if (handle.Kind() == ObjectKind::Point)
        twins_.Note(*run_.database.GetObjectByHandle(handle));
    run_.joined.push_back(handle);
    arrival.taken = Taken::Theirs;
    arrival.isReplaced = true;
    if (run_.policy.format.hasRelations) {
        arrival.tiedBy = run_.policy.road == ImportRoad::NewJob ? TiedBy::File : TiedBy::Colleague;
        arrival.ties = std::move(imported.relations);
    }
    return {};
}

CQvError qv::ImportSession::ReplaceOtherKind(const MapObject& stored, ImportedObject& imported, Arrival& arrival)
{
    if (CQvError refused = run_.database.CheckEraseObject(stored, false); refused.IsError())
        return refused.SetErrFileAndLine();
    if (CQvError refused = run_.CheckRight(imported.object, CodeRight::Insert); refused.IsError())
        return refused.SetErrFileAndLine();
    const std::vector<OBJHANDLE> points = vertices_.made;
    arrival.isReplaced = true;
    CQvError error;
    {
        // The stored object goes only when the new one is taken.
        CGDatabase::Transaction replacement(run_.database);
        error = run_.database.EraseObject(stored.handle);
        if (!error.IsError())
            error = StoreNew(imported, arrival);
        if (!error.IsError() && arrival.taken == Taken::New) {
            replacement.Commit();
            return {};
        }
    }
    // The points of the refused object came back with the stored one.
    vertices_.made = points;
    if (error.IsError())
        LeaveOut(error.GetMessage());
    return error;
}

// --- What cannot come

CQvError qv::ImportSession::Reject(const ImportedObject& imported, const CQvError& error)
{
    if (run_.IsUpdate())
        return error;
    std::string reason = error.GetMessage();
    if (error.GetCode() == ErrorUnknownCode)
        reason += NameCodeSet(run_.database.GetRegister());
    const std::string name = run_.IsOfOthers() && imported.object.code ? run_.NameOf(imported.object) : std::string();
    run_.log.Add(CQvError(reason + (name.empty() ? " Obiekt odrzucono." : " Obiekt odrzucono: " + name + "."), {},
                          error.GetCode()),
                 imported.line);
    LeaveOut(reason);
    return {};
}

void qv::ImportSession::LeaveOut(std::string_view reason)
{
    refusals_.Add(reason);
    run_.isComplete = false;
    vertices_.EraseMade();
}

// --- When all are there

qv::Result<qv::ImportOutcome> qv::ImportSession::Finish(std::size_t found)
{
    run_.host.BeginStep("Odtwarzanie powiązań obiektów..."_pl);
    // Only relations of new objects with each other can wait with them.
    if (run_.IsUpdate() || isPartInJob_)
        if (CQvError error = TakeWaiting(); error.IsError())
            return error;
    for (ImportedObject& imported : formerPoints_) {
        Arrival arrival{.name = imported.name};
        if (CQvError error = TakeNews(*FindStored(imported.object), imported, arrival); error.IsError())
            return error.SetErrFileAndLine();
        run_.Note(std::move(arrival));
    }
    // The centre cannot tie anything to what it did not take.
    const std::vector<OBJHANDLE> untakenNew =
        run_.IsUpdate() ? run_.database.KeepUntakenNew() : std::vector<OBJHANDLE>();
    run_.accepted.insert(untakenNew.begin(), untakenNew.end());
    if (CQvError error = TieRelations(); error.IsError())
        return error.SetErrFileAndLine();
    for (const OBJHANDLE point : RestoreNeededPoints(run_.database, run_.joined)) {
        run_.Tell("Przywrócono punkt usunięty w tej robocie, bo stoi na nim obiekt od innego wykonawcy"_pl,
                  *run_.database.GetLiveObject(point));
        run_.joined.push_back(point);
    }
    const CGDatabase::Untracked marked(run_.database);
    EraseUnwantedPoints();
    TellOfOthersWork();
    if (CQvError error = StoreOriginals(run_, vertices_, ties_); error.IsError())
        return error;
    if (run_.policy.TakesAsItIs() && !run_.IsUpdate())
        run_.database.FindKnownRelations();
    for (const OBJHANDLE object : run_.joined)
        MarkWhatOthersChanged(run_.database, object);
    run_.database.LinkMovedVertices(run_.joined);
    run_.target.Commit();
    return SumUp(found, untakenNew);
}

CQvError qv::ImportSession::TieRelations()
{
    std::vector<OBJHANDLE> partners; // that the file did not change itself
    if (CQvError error = ties_.Tie(partners); error.IsError())
        return error;
    run_.ForgetTies();
    if (CQvError error = TakeWaiting(); error.IsError() || untracked_)
        return error;
    for (const OBJHANDLE partner : partners)
        run_.database.SetObjectFlags(partner, {}, ObjectFlag::RelationChanged);
    if (!partners.empty())
        run_.database.FindKnownRelations();
    return {};
}

void qv::ImportSession::EraseUnwantedPoints()
{
    for (const OBJHANDLE point : run_.unwantedPoints)
        if (const MapObject* there = run_.database.GetLiveObject(point);
            there && !run_.database.CheckEraseObject(*there, false).IsError() &&
            !run_.database.EraseObject(point).IsError()) {
            --run_.report.loaded;
            LeaveOut(ErasedForGood);
        }
}

void qv::ImportSession::TellOfOthersWork()
{
    if (erased_)
        erased_->TellOfErasedThere(run_.policy.erasedInSource);
    for (const Arrival& arrival : run_.arrivals)
        if (arrival.older)
            TellOfOlderWork(run_, *arrival.older);
    // Another surveyor had it from here. His own decision counts in his job, and this one's surveyor may want to follow
    // it.
    for (const OBJHANDLE object : FindWhatOthersGaveUp(run_.database, run_.policy.givenUpInSource))
        run_.Tell("Inny wykonawca wycofał lub odrzucił to, co ma ta robota, pozostawiono to"_pl,
                  *run_.database.GetLiveObject(object));
    if (LacksParts(run_))
        for (const OBJHANDLE object : withoutRelations_)
            if (const MapObject* there = run_.database.GetLiveObject(object); there && !there->IsVertexPoint())
                run_.Tell("Plik nie zawiera powiązań ani dalszych wartości obiektu od innego wykonawcy"_pl, *there);
}

qv::ImportOutcome qv::ImportSession::SumUp(std::size_t found, const std::vector<OBJHANDLE>& untakenNew)
{
    ReadingReport& report = run_.report;
    if (LacksParts(run_))
        report.notCarried = "Pliki wsadowe nie zawierają powiązań obiektów, dalszych wartości pól powtarzalnych ani "
                            "wiadomości o obiektach usuniętych na stałe. Robota zachowała własne."_pl;
    report.found = found;
    report.refusals = refusals_.List();
    for (const auto& [system, count] : droppedPositions_)
        report.leftOut.push_back(Format("Pominięto współrzędne pomocnicze (%i): ODGiK tej roboty nie używa układu „%s” "
                                        "albo leżą one poza nim."_pl,
                                        count, system));
    if (erased_)
        report.stillHere = erased_->StillHere();
    report.toCheck = run_.named.size();
    ImportOutcome outcome{.isComplete = run_.isComplete};
    for (const Arrival& arrival : run_.arrivals) {
        if (!arrival.isOfCentre)
            continue;
        outcome.received.push_back(arrival.object);
        if (arrival.taken == Taken::New || arrival.taken == Taken::Theirs)
            report.changed.push_back(arrival.object);
        else if (arrival.taken == Taken::ChosenAgain)
            outcome.chosenAgain.push_back(arrival.object);
        else if (arrival.taken == Taken::OursAgain)
            outcome.untaken.push_back(arrival.object);
    }
    outcome.untaken.insert(outcome.untaken.end(), untakenNew.begin(), untakenNew.end());
    outcome.report = std::move(report);
    return outcome;
}
