#include "core/exchange/importsession.h"

#include "core/attributes/attributes.h"
#include "core/database/exportmarks.h"
#include "core/database/faults.h"
#include "core/database/positioncheck.h"
#include "core/database/unknownvalues.h"
#include "core/editing/drawingchanges.h"
#include "core/editing/objectparts.h"
#include "core/editing/reconciliation.h"
#include "core/editing/removal.h"
#include "core/editing/vertexlists.h"
#include "core/exchange/commonversion.h"
#include "core/exchange/fileerrors.h"
#include "core/exchange/olderwork.h"
#include "core/exchange/unknowndata.h"
#include "core/operationhost.h"
#include "core/register/coderegister.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/polish.h"

#include <algorithm>
#include <array>
#include <map>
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

} // namespace

// The centre hides the numbers of land registers from those who may not see them.
void qv::KeepHiddenNumbers(MapObject& next, const MapObject& stored)
{
    constexpr std::string_view field = "NKW", hiddenValue = "*****";
    for (const ATTRVALSTC& value : std::vector<ATTRVALSTC>(next.Parts().attributes))
        if (value.value.View() == hiddenValue && EqualNoCase(value.field->name, field)) {
            const auto known = FindEntry(stored.Parts().attributes, field, value.occurrence);
            SetEntry(next.EditParts().attributes, *value.field, known ? known->value : PooledText(), value.occurrence);
        }
}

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
    run_.known.Reserve(objects);
    run_.target.Expect(objects);
}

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
    Lose();
}

// The plain points that were made for an object are of no use without it.
void qv::ImportSession::Lose()
{
    tookAll_ = false;
    for (const OBJHANDLE point : vertices_.made)
        run_.target.EraseNewPoint(point);
    vertices_.made.clear();
}

// --- Storing

CQvError qv::ImportSession::Store(ImportedObject&& imported, bool isLast)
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
    if (stored)
        return Meet(*stored, std::move(imported), isLast);
    const bool isUnwanted = erased_ && erased_->WasErasedHere(imported.object) && !erased_->ComesBack(imported.object);
    if (isUnwanted && imported.object.Kind() != ObjectKind::Point) {
        LeaveOut(ErasedForGood);
        return {};
    }
    if (CQvError error = Prepare(imported); error.IsError())
        return Reject(imported, error);
    const std::string_view name = imported.name;
    CQvError error = StoreNew(imported, false);
    if (const KnownObject* known = isUnwanted ? run_.known.Find(name) : nullptr)
        run_.unwantedPoints.insert(known->handle);
    return error;
}

void qv::ImportSession::EraseUnwantedPoints()
{
    for (const OBJHANDLE point : run_.unwantedPoints)
        if (const MapObject* there = run_.database.GetLiveObject(point);
            there && !run_.database.CheckEraseObject(*there, false).IsError() &&
            !run_.database.EraseObject(point).IsError()) {
            --run_.loaded;
            LeaveOut(ErasedForGood);
        }
}

const MapObject* qv::ImportSession::FindStored(const MapObject& object)
{
    const std::string_view identifier = object.ValueOf(SystemField::Identifier);
    return identifier.empty() ? FindTwin(object) : run_.target.FindByIdentifier(identifier);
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

const MapObject* qv::ImportSession::FindTwin(const MapObject& point)
{
    const bool mayHaveOne =
        run_.policy.addMode.refuseDuplicates && point.Kind() == ObjectKind::Point && !point.position.IsNull();
    return mayHaveOne ? twins_.Find(point) : nullptr;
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

CQvError qv::ImportSession::StoreNew(ImportedObject& imported, bool isReplacement)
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
    ++run_.loaded;
    if (run_.IsUpdate()) {
        changed_.push_back(handle);
        received_.push_back(handle);
    }
    if (run_.policy.addMode.refuseDuplicates && handle.Kind() == ObjectKind::Point)
        twins_.Note(*run_.target.GetLiveObject(handle));
    run_.known.Set(imported.name, {.handle = handle, .isNew = true});
    if (!run_.policy.format.hasRelations)
        withoutRelations_.push_back(handle);
    if ((isReplacement && run_.policy.format.hasRelations) || !imported.relations.empty())
        ties_.Add(
            {handle, run_.IsUpdate() ? TiedBy::Centre : TiedBy::File, isReplacement, std::move(imported.relations)});
    return {};
}

void qv::ImportSession::KeepWhatFormatLacks(MapObject& next, const MapObject& stored) const
{
    if (!run_.policy.format.holdsAllPlaces)
        next = WithMissingPlaces(std::move(next), stored);
    if (run_.policy.format.holdsRepetitions)
        return;
    next = WithUnknownValuesOf(std::move(next), stored);
    const auto findField = [&](const FIELDDEFSTC* field) {
        return field ? run_.database.GetRegister().GetCodeFieldDef(field->name, next.code) : nullptr;
    };
    for (const ATTRVALSTC& value : stored.Parts().attributes)
        if (const FIELDDEFSTC* field = value.occurrence > 0 ? findField(value.field) : nullptr)
            SetEntry(next.EditParts().attributes, *field, value.value, value.occurrence, value.description);
    for (NILREASONSTC reason : stored.Parts().nilReasons) // goes again where the file has a value
        if ((reason.field = findField(reason.field)))
            next.EditParts().nilReasons.push_back(reason);
}

CQvError qv::ImportSession::StoreOver(const MapObject& stored, ImportedObject& imported)
{
    MapObject& next = imported.object;
    if (CQvError refused = run_.CheckRight(stored, next.active ? CodeRight::Edit : CodeRight::Remove);
        refused.IsError())
        return refused.SetErrFileAndLine();
    const KnownObject* known = run_.known.Find(imported.name);
    const bool isCounted = known && !known->isUnchanged;
    next = CopyObjectParts(run_.database, std::move(next), stored, ObjectPart::AllRelations);
    const bool mayHaveOldTies = ChangesOf(next).Has(ObjectFlag::RelationChanged);
    next.flags = stored.flags;
    if (run_.IsOfOthers()) // these tell what the centre has sent to this job
        for (const std::string_view field : {SystemField::Counter, SystemField::VersionNumber})
            static_cast<void>(SetAttrValue(run_.database, next, field, stored.ValueOf(field)));
    if (next.Kind() != stored.Kind())
        return ReplaceOtherKind(stored, imported);

    const OBJHANDLE handle = next.handle = stored.handle;
    if (CQvError error = CommitWithDrawing(std::move(next)); error.IsError())
        return error.SetErrFileAndLine();
    run_.loaded += !isCounted;
    if (handle.Kind() == ObjectKind::Point)
        twins_.Note(*run_.database.GetObjectByHandle(handle));
    run_.known.Set(imported.name, {handle});
    run_.joined.push_back(handle);
    if (run_.policy.format.hasRelations)
        ties_.Add({handle, run_.policy.road == ImportRoad::NewJob ? TiedBy::File : TiedBy::Colleague, true,
                   std::move(imported.relations), mayHaveOldTies, imported.name});
    return {};
}

// Who edits an object loses what was drawn for its old shape; the file brings the drawing of the new one.
CQvError qv::ImportSession::CommitWithDrawing(MapObject next)
{
    const OBJHANDLE handle = next.handle;
    const auto drawing = next.Parts().ownPrimitives;
    const std::vector<SYMBPLACESTC> places = next.Parts().symbolPlacements;
    if (CQvError error = run_.database.CommitObjectChange(std::move(next), ChangeDate::AsGiven); error.IsError())
        return error;
    MapObject stored = *run_.database.GetLiveObject(handle);
    if (!drawing || stored.Parts().ownPrimitives)
        return {};
    stored.EditParts().ownPrimitives = drawing;
    stored.EditParts().symbolPlacements = places;
    const CGDatabase::Untracked ofSameChange(run_.database);
    return run_.database.CommitObjectChange(std::move(stored));
}

CQvError qv::ImportSession::ReplaceOtherKind(const MapObject& stored, ImportedObject& imported)
{
    if (CQvError refused = run_.database.CheckEraseObject(stored, false); refused.IsError())
        return refused.SetErrFileAndLine();
    if (CQvError refused = run_.CheckRight(imported.object, CodeRight::Insert); refused.IsError())
        return refused.SetErrFileAndLine();
    const std::vector<OBJHANDLE> points = vertices_.made;
    CQvError error;
    {
        // The stored object goes only when the new one is taken.
        CGDatabase::Transaction replacement(run_.database);
        const std::size_t loadedBefore = run_.loaded;
        error = run_.database.EraseObject(stored.handle);
        if (!error.IsError())
            error = StoreNew(imported, true);
        if (!error.IsError() && run_.loaded != loadedBefore) {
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

CQvError qv::ImportSession::TakeWaiting()
{
    isPartInJob_ = true;
    const auto normalize = [this](MapObject& object) { object = Normalized(PositionsInJob(), std::move(object)); };
    const bool isLeft = !run_.policy.TakesAsItIs() && NormalizesLater();
    return run_.target.TakeWaiting(isLeft ? WaitingObjects::Preparation(normalize) : nullptr, run_.host);
}

// --- Objects that the job has already

CQvError qv::ImportSession::Meet(const MapObject& stored, ImportedObject&& imported, bool isLast)
{
    isPartInJob_ = true;
    if (IsKnown(imported.object, stored) || (run_.IsOfOthers() && IsDecided(run_.database.GetJob(), imported.object))) {
        if (run_.IsOfOthers() && imported.object.flags.Has(ObjectFlag::Accepted) && HasOwnWork(stored))
            run_.Tell("Ośrodek przyjął zmiany innego wykonawcy w obiekcie zmienionym w tej robocie, przyniesie je "
                      "aktualizacja"_pl,
                      stored);
        KeepStored(stored, std::move(imported));
        return {};
    }
    // Whatever it may stand on from now on must be in the job, too.
    if (CQvError error = TakeWaiting(); error.IsError())
        return error;
    if (run_.IsUpdate() && !isLast && stored.Kind() == ObjectKind::Point &&
        imported.object.Kind() != ObjectKind::Point) {
        imported.warnings.clear(); // are told already
        formerPoints_.push_back(std::move(imported));
        return {};
    }
    if (CQvError error = Prepare(imported); error.IsError())
        return Reject(imported, error);
    if (run_.policy.road == ImportRoad::NewJob)
        return StoreOver(stored, imported);
    return RoadOf(imported.object) == ImportRoad::Centre ? MeetCentre(stored, imported)
                                                         : MeetColleague(stored, imported);
}

// A colleague hands on what he got from the centre, too.
qv::ImportRoad qv::ImportSession::RoadOf(const MapObject& object) const
{
    const bool isOfCentre = run_.policy.road == ImportRoad::Colleague && !object.flags.HasAny(ofSurveyor);
    return isOfCentre ? ImportRoad::Centre : run_.policy.road;
}

bool qv::ImportSession::IsKnown(const MapObject& received, const MapObject& stored) const
{
    if (run_.IsUpdate())
        return IsVersionOf(received, stored) && !run_.database.IsAccepted(stored);
    const MapObject* original = run_.database.GetLiveObject(stored.original);
    if (RoadOf(received) == ImportRoad::Centre) {
        // The surveyor's own date tells nothing of the centre's versions: that of the original one does.
        const auto versions = CompareVersions(received, stored);
        return (versions ? *versions : CompareDates(received, original ? *original : stored)) <= 0;
    }
    if (const auto dates = CompareDates(received, stored); dates >= 0 || run_.policy.road == ImportRoad::NewJob)
        return dates <= 0;
    // It may hold work that is missing here, although the job's version is younger.
    return !received.flags.HasAny(ofSurveyor) &&
           (original ? CompareDates(received, *original) <= 0 : !stored.flags.Has(ObjectFlag::Entered));
}

void qv::ImportSession::KeepStored(const MapObject& stored, ImportedObject&& imported)
{
    const bool isOlder =
        CompareDates(imported.object, stored) < 0 || IsOfOlderMap(imported.object, stored, run_.policy.format);
    if (!run_.known.Add(imported.name, {.handle = stored.handle, .isUnchanged = true, .isNewer = isOlder}))
        return; // it came with this file
    ++alreadyThere_;
    if (run_.policy.format.hasRelationsTwice && run_.IsOfOthers() && CompareDates(imported.object, stored) == 0 &&
        imported.object.flags.Has(ObjectFlag::RelationChanged))
        return ties_.Add(
            {stored.handle, TiedBy::SameVersion, false, std::move(imported.relations), true, imported.name});
    // Whoever ties another object to this one leaves its date as it is, and only one of the two may tell.
    const bool mayBeTied = run_.policy.format.hasRelations && !run_.policy.format.hasRelationsTwice &&
                           run_.policy.road == ImportRoad::Plain &&
                           (!imported.relations.empty() || !stored.Parts().relations.empty());
    if (mayBeTied)
        ties_.Add({stored.handle, isOlder ? TiedBy::OlderColleague : TiedBy::Colleague, false,
                   std::move(imported.relations)});
}

// --- The end

CQvError qv::ImportSession::TieRelations()
{
    std::vector<OBJHANDLE> partners; // that the file did not change itself
    if (CQvError error = ties_.Tie(partners); error.IsError())
        return error;
    if (run_.former.IsEmpty()) // the indexes of the job need the memory
        run_.known = {};
    if (CQvError error = TakeWaiting(); error.IsError() || untracked_)
        return error;
    for (const OBJHANDLE partner : partners)
        run_.database.SetObjectFlags(partner, {}, ObjectFlag::RelationChanged);
    if (!partners.empty())
        run_.database.FindKnownRelations();
    return {};
}

void qv::ImportSession::TellOlderWork()
{
    if (older_.empty())
        return;
    std::map<std::string_view, const ImportedObject*> before;
    for (const ImportedObject& original : run_.former.versions)
        before.emplace(original.object.ValueOf(SystemField::Identifier), &original);
    for (const ImportedObject& older : older_) {
        const std::string_view identifier = older.object.ValueOf(SystemField::Identifier);
        const auto first = before.find(identifier);
        const std::string missing = DescribeMissingWork(
            run_.database, older, first == before.end() ? nullptr : first->second, run_.policy.format.hasRelations);
        if (missing.empty())
            continue;
        const MapObject& stored = *run_.database.FindByIdentifier(identifier);
        olderWork_.push_back(Format("%s %s: %s"_pl, stored.code->name, run_.database.GetObjectName(stored), missing));
        run_.log.Add(
            Format("Pominięto zmiany starsze niż wersja obiektu w robocie: %s: %s."_pl, run_.NameOf(stored), missing));
    }
}

// Another surveyor had it from here. His own decision counts in his job, and this one's surveyor may want to follow it.
void qv::ImportSession::TellOfWorkGivenUpThere()
{
    for (const OBJHANDLE object : FindWhatOthersGaveUp(run_.database, run_.policy.givenUpInSource))
        run_.Tell("Inny wykonawca wycofał lub odrzucił to, co ma ta robota, pozostawiono to"_pl,
                  *run_.database.GetLiveObject(object));
}

void qv::ImportSession::TellOfMissingParts()
{
    if (LacksParts())
        for (const OBJHANDLE object : withoutRelations_)
            if (const MapObject* there = run_.database.GetLiveObject(object); there && !there->IsVertexPoint())
                run_.Tell("Plik nie zawiera powiązań ani dalszych wartości obiektu od innego wykonawcy"_pl, *there);
}

// The live object is there nevertheless.
void qv::ImportSession::LoseOriginal(const ImportedObject& original, const CQvError& error)
{
    run_.log.Add(CQvError(error.GetMessage() + " Wersję pierwotną odrzucono."_pl, {}, error.GetCode()), original.line);
    ++lostOriginals_;
    Lose();
}

CQvError qv::ImportSession::StoreOriginals()
{
    const auto isWanted = [this](const ImportedObject& original) {
        const std::string_view identifier = original.object.ValueOf(SystemField::Identifier);
        if (run_.database.FindByIdentifier(identifier, true) || !run_.database.FindByIdentifier(identifier))
            return false;
        // What an older version was made from says nothing of the newer one that the job kept, nor does it of one that
        // the centre has accepted since.
        const KnownObject* live = run_.known.Find(identifier);
        return !live || !live->isUnchanged ||
               (!live->isNewer &&
                run_.database.GetLiveObject(live->handle)->flags.HasAny(AnyChange | AnyExportedChange));
    };
    const auto store = [&](ImportedObject& original) {
        if (!isWanted(original))
            return;
        ties_.AddRelations(original.object, original.relations);
        if (const OBJHANDLE handle = run_.database.AddOriginalVersion(std::move(original.object)))
            run_.known.Set(original.name, {handle});
    };
    // Lines find their points by name. Neighbours stand on one plain point where a common vertex was: the first one
    // that is stored makes that the former place of the moved vertex, where the others would not find it any more.
    std::vector<ImportedObject*> lines;
    // Some files hold the original version of a point twice, and lines stand on either. Where the second one lies
    // elsewhere, they get a plain point of its place.
    std::unordered_set<std::string_view> elsewhere;
    const auto standOn = [&](const ImportedObject& second) {
        const MapObject* first = run_.database.FindByIdentifier(second.object.ValueOf(SystemField::Identifier), true);
        if (first && first->position == second.object.position)
            run_.known.Set(second.name, {first->handle});
        else if (first)
            elsewhere.insert(second.name);
    };
    for (std::size_t i = 0; i < run_.former.versions.size(); ++i) {
        if (!run_.GoesOn(i, run_.former.versions.size()))
            return StoppedByUser();
        ImportedObject& original = run_.former.versions[i];
        if (!isWanted(original)) {
            standOn(original);
            continue;
        }
        for (std::vector<ImportedVertex>* list : {&original.visible, &original.primary})
            for (ImportedVertex& vertex : *list)
                if (elsewhere.contains(vertex.point))
                    vertex.point = {};
        if (const CQvError error = vertices_.Resolve(original); error.IsError())
            LoseOriginal(original, error);
        else if (original.object.Kind() < ObjectKind::Line)
            store(original);
        else
            lines.push_back(&original);
    }
    for (std::size_t i = 0; i < lines.size(); ++i) {
        if (!run_.GoesOn(i, lines.size()))
            return StoppedByUser();
        const std::string identifier(lines[i]->object.ValueOf(SystemField::Identifier));
        store(*lines[i]);
        if (const MapObject* live = run_.database.FindByIdentifier(identifier))
            withOriginals_.push_back(live->handle);
    }
    run_.database.LinkMovedVertices(withOriginals_);
    return {};
}

qv::ReadingReport qv::ImportSession::Report(std::size_t found) const
{
    std::vector<std::string> dropped;
    for (const auto& [system, count] : droppedPositions_)
        dropped.push_back(Format("Pominięto współrzędne pomocnicze (%i): ODGiK tej roboty nie używa układu „%s” albo "
                                 "leżą one poza nim."_pl,
                                 count, system));
    return {.found = found,
            .loaded = run_.loaded,
            .alreadyThere = alreadyThere_,
            .refusals = refusals_.List(),
            .lostOriginals = lostOriginals_,
            .leftOut = std::move(dropped),
            .olderWork = olderWork_,
            .stillHere = erased_ ? erased_->StillHere() : std::vector<std::string>(),
            .toCheck = run_.named.size(),
            .notCarried = LacksParts() ? "Pliki wsadowe nie zawierają powiązań obiektów, dalszych wartości pól "
                                         "powtarzalnych ani wiadomości o obiektach usuniętych na stałe. "
                                         "Robota zachowała własne."_pl
                                       : ""};
}

// The centre cannot tie anything to what it did not take.
void qv::ImportSession::FindUntakenNew()
{
    const std::vector<OBJHANDLE> added = run_.database.KeepUntakenNew();
    untaken_.insert(untaken_.end(), added.begin(), added.end());
    run_.accepted.insert(added.begin(), added.end());
}

CQvError qv::ImportSession::Finish()
{
    for (ImportedObject& object : formerPoints_)
        if (CQvError error = Store(std::move(object), true); error.IsError())
            return error.SetErrFileAndLine();
    run_.host.BeginStep("Odtwarzanie powiązań obiektów..."_pl);
    // Only relations of new objects with each other can wait with them.
    if (run_.IsUpdate() || isPartInJob_)
        if (CQvError error = TakeWaiting(); error.IsError())
            return error;
    if (run_.IsUpdate())
        FindUntakenNew();
    if (CQvError error = TieRelations(); error.IsError())
        return error.SetErrFileAndLine();
    for (const OBJHANDLE point : RestoreNeededPoints(run_.database, run_.joined)) {
        run_.Tell("Przywrócono punkt usunięty w tej robocie, bo stoi na nim obiekt od innego wykonawcy"_pl,
                  *run_.database.GetLiveObject(point));
        run_.joined.push_back(point);
    }
    const CGDatabase::Untracked marked(run_.database);
    EraseUnwantedPoints();
    if (erased_)
        erased_->TellOfErasedThere(run_.policy.erasedInSource);
    TellOlderWork();
    TellOfWorkGivenUpThere();
    TellOfMissingParts();
    if (CQvError error = StoreOriginals(); error.IsError())
        return error;
    if (run_.policy.TakesAsItIs() && !run_.IsUpdate())
        run_.database.FindKnownRelations();
    for (const OBJHANDLE object : run_.joined)
        MarkWhatOthersChanged(run_.database, object);
    run_.database.LinkMovedVertices(run_.joined);
    run_.target.Commit();
    return {};
}
