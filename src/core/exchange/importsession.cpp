#include "core/exchange/importsession.h"

#include "core/attributes/attributes.h"
#include "core/database/exportmarks.h"
#include "core/database/positioncheck.h"
#include "core/database/unknownvalues.h"
#include "core/editing/drawingchanges.h"
#include "core/editing/objectparts.h"
#include "core/editing/reconciliation.h"
#include "core/editing/removal.h"
#include "core/editing/vertexlists.h"
#include "core/exchange/fileerrors.h"
#include "core/exchange/olderwork.h"
#include "core/exchange/unknowndata.h"
#include "core/operationhost.h"
#include "core/register/coderegister.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/polish.h"

#include <algorithm>
#include <map>
#include <utility>

namespace {

constexpr std::string_view ErasedForGood = "usunięte na stałe z tej roboty"_pl;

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
    : database_(database), policy_(std::move(policy)), host_(host), log_(log),
      target_(database, !policy_.TakesAsItIs()), twins_(target_)
{
    // What a colleague changed is a change here, too.
    if (policy_.TakesAsItIs() && policy_.road != ImportRoad::Colleague)
        untracked_.emplace(database_);
    if (IsOfOthers())
        erased_.emplace(database_, host_, log_);
}

void qv::ImportSession::Expect(std::size_t objects)
{
    known_.Reserve(objects);
    target_.Expect(objects);
}

CQvError qv::ImportSession::CheckRight(const MapObject& object, CodeRight right) const
{
    if (!policy_.checksRights || database_.GetObjectRights(object).Has(right))
        return {};
    // A removed object may well be brought in; only the rights of its code count here.
    MapObject active = object;
    active.active = true;
    return database_.CheckObjectRights(active, right);
}

// As a surveyor knows it.
std::string qv::ImportSession::NameOf(const MapObject& object) const
{
    return Format("%s %s (%s)", object.code->name, database_.GetObjectName(object),
                  object.ValueOf(SystemField::Identifier));
}

CQvError qv::ImportSession::Reject(const ImportedObject& imported, const CQvError& error)
{
    if (IsUpdate())
        return error;
    std::string reason = error.GetMessage();
    if (error.GetCode() == ErrorUnknownCode)
        reason += NameCodeSet(database_.GetRegister());
    const std::string name = IsOfOthers() && imported.object.code ? NameOf(imported.object) : std::string();
    log_.Add(CQvError(reason + (name.empty() ? " Obiekt odrzucono." : " Obiekt odrzucono: " + name + "."), {},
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
    for (const OBJHANDLE point : madePoints_)
        target_.EraseNewPoint(point);
    madePoints_.clear();
}

// --- Storing

CQvError qv::ImportSession::Store(ImportedObject&& imported, bool isLast)
{
    madePoints_.clear();
    target_.Gather();
    if (imported.isUnwanted)
        return {};
    for (const CQvError& warning : imported.warnings)
        log_.Add(warning, imported.line);
    if (imported.error.IsError())
        return Reject(imported, imported.error);
    if (imported.object.flags.Has(ObjectFlag::Original)) {
        formerVersions_.emplace(imported.object.ValueOf(SystemField::Identifier), originals_.size());
        for (std::size_t i = 0; IsOfOthers() && i < imported.relations.size(); ++i)
            formerTies_.emplace(imported.relations[i].other, std::pair(originals_.size(), i));
        originals_.push_back(std::move(imported));
        return {};
    }
    const MapObject* stored = FindStored(imported.object);
    if (stored && target_.IsWaiting(stored->handle)) {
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
    if (const KnownObject* known = isUnwanted ? known_.Find(name) : nullptr)
        unwantedPoints_.push_back(known->handle);
    return error;
}

void qv::ImportSession::EraseUnwantedPoints()
{
    for (const OBJHANDLE point : unwantedPoints_)
        if (const MapObject* there = database_.GetLiveObject(point);
            there && !database_.CheckEraseObject(*there, false).IsError() && !database_.EraseObject(point).IsError()) {
            --loaded_;
            LeaveOut(ErasedForGood);
        }
}

const MapObject* qv::ImportSession::FindStored(const MapObject& object)
{
    const std::string_view identifier = object.ValueOf(SystemField::Identifier);
    return identifier.empty() ? FindTwin(object) : target_.FindByIdentifier(identifier);
}

CQvError qv::ImportSession::Prepare(ImportedObject& imported)
{
    CQvError error = ResolveVertices(imported);
    if (!error.IsError() && !policy_.TakesAsItIs() && !NormalizesLater())
        imported.object = Normalized(PositionsInJob(), std::move(imported.object));
    return error;
}

// Duplicates are known by their vertices, so these must not wait.
bool qv::ImportSession::NormalizesLater() const
{
    return target_.IsGathering() && !policy_.addMode.refuseDuplicates;
}

qv::VertexPositions qv::ImportSession::PositionsInJob() const
{
    return [this](const VERTSTC& vertex) {
        const MapObject* point = target_.GetLiveObject(OBJHANDLE(ObjectKind::Point, vertex.point));
        return point ? point->position : CQvPoint2();
    };
}

const MapObject* qv::ImportSession::FindTwin(const MapObject& point)
{
    const bool mayHaveOne =
        policy_.addMode.refuseDuplicates && point.Kind() == ObjectKind::Point && !point.position.IsNull();
    return mayHaveOne ? twins_.Find(point) : nullptr;
}

CQvError qv::ImportSession::StoreNew(ImportedObject& imported, bool isReplacement)
{
    if (const CQvError refused = CheckRight(imported.object, CodeRight::Insert); refused.IsError())
        return Reject(imported, refused);
    const auto skip = [&, code = imported.object.code](const char* log, const char* reason) {
        log_.Add(CQvError(Format("%s: %s%s%s."_pl, log, code->name, imported.name.empty() ? "" : " ", imported.name)),
                 imported.line);
        LeaveOut(reason);
        return CQvError();
    };
    if (IsOfOthers() && database_.GetJob().correctsStage) // it belongs to that, like his own new ones
        imported.object.flags = MarksAfter(StageEvent::PutIn, imported.object.flags);
    AddMode mode = policy_.addMode;
    if (std::exchange(mode.checkPosition, false) && CheckObjectCoordinates(database_, imported.object).IsError())
        return skip("Pominięto obiekt o błędnych współrzędnych"_pl,
                    "położone poza układem współrzędnych lub obszarem działania ODGiK"_pl);
    const OBJHANDLE handle = target_.AddObject(std::move(imported.object), mode).handle;
    if (!handle)
        return skip("Pominięto obiekt powielony"_pl, "takie same są już w robocie"_pl);
    ++loaded_;
    if (IsUpdate()) {
        changed_.push_back(handle);
        received_.push_back(handle);
    }
    if (policy_.addMode.refuseDuplicates && handle.Kind() == ObjectKind::Point)
        twins_.Note(*target_.GetLiveObject(handle));
    known_.Set(imported.name, {.handle = handle, .isNew = true});
    if (!policy_.format.hasRelations)
        withoutRelations_.push_back(handle);
    if ((isReplacement && policy_.format.hasRelations) || !imported.relations.empty())
        openRelations_.push_back(
            {handle, IsUpdate() ? TiedBy::Centre : TiedBy::File, isReplacement, std::move(imported.relations)});
    return {};
}

void qv::ImportSession::KeepWhatFormatLacks(MapObject& next, const MapObject& stored) const
{
    if (!policy_.format.holdsAllPlaces)
        next = WithMissingPlaces(std::move(next), stored);
    if (policy_.format.holdsRepetitions)
        return;
    next = WithUnknownValuesOf(std::move(next), stored);
    const auto findField = [&](const FIELDDEFSTC* field) {
        return field ? database_.GetRegister().GetCodeFieldDef(field->name, next.code) : nullptr;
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
    if (CQvError refused = CheckRight(stored, next.active ? CodeRight::Edit : CodeRight::Remove); refused.IsError())
        return refused.SetErrFileAndLine();
    const KnownObject* known = known_.Find(imported.name);
    const bool isCounted = known && !known->isUnchanged;
    next = CopyObjectParts(database_, std::move(next), stored, ObjectPart::AllRelations);
    const bool mayHaveOldTies = ChangesOf(next).Has(ObjectFlag::RelationChanged);
    next.flags = stored.flags;
    if (IsOfOthers()) // these tell what the centre has sent to this job
        for (const std::string_view field : {SystemField::Counter, SystemField::VersionNumber})
            static_cast<void>(SetAttrValue(database_, next, field, stored.ValueOf(field)));
    if (next.Kind() != stored.Kind())
        return ReplaceOtherKind(stored, imported);

    const OBJHANDLE handle = next.handle = stored.handle;
    if (CQvError error = CommitWithDrawing(std::move(next)); error.IsError())
        return error.SetErrFileAndLine();
    loaded_ += !isCounted;
    if (handle.Kind() == ObjectKind::Point)
        twins_.Note(*database_.GetObjectByHandle(handle));
    known_.Set(imported.name, {handle});
    joined_.push_back(handle);
    if (policy_.format.hasRelations)
        openRelations_.push_back({handle, policy_.road == ImportRoad::NewJob ? TiedBy::File : TiedBy::Colleague, true,
                                  std::move(imported.relations), mayHaveOldTies, imported.name});
    return {};
}

// Who edits an object loses what was drawn for its old shape; the file brings the drawing of the new one.
CQvError qv::ImportSession::CommitWithDrawing(MapObject next)
{
    const OBJHANDLE handle = next.handle;
    const auto drawing = next.Parts().ownPrimitives;
    const std::vector<SYMBPLACESTC> places = next.Parts().symbolPlacements;
    if (CQvError error = database_.CommitObjectChange(std::move(next), ChangeDate::AsGiven); error.IsError())
        return error;
    MapObject stored = *database_.GetLiveObject(handle);
    if (!drawing || stored.Parts().ownPrimitives)
        return {};
    stored.EditParts().ownPrimitives = drawing;
    stored.EditParts().symbolPlacements = places;
    const CGDatabase::Untracked ofSameChange(database_);
    return database_.CommitObjectChange(std::move(stored));
}

CQvError qv::ImportSession::ReplaceOtherKind(const MapObject& stored, ImportedObject& imported)
{
    if (CQvError refused = database_.CheckEraseObject(stored, false); refused.IsError())
        return refused.SetErrFileAndLine();
    if (CQvError refused = CheckRight(imported.object, CodeRight::Insert); refused.IsError())
        return refused.SetErrFileAndLine();
    const std::vector<OBJHANDLE> points = madePoints_;
    CQvError error;
    {
        // The stored object goes only when the new one is taken.
        CGDatabase::Transaction replacement(database_);
        const std::size_t loadedBefore = loaded_;
        error = database_.EraseObject(stored.handle);
        if (!error.IsError())
            error = StoreNew(imported, true);
        if (!error.IsError() && loaded_ != loadedBefore) {
            replacement.Commit();
            return {};
        }
    }
    // The points of the refused object came back with the stored one.
    madePoints_ = points;
    if (error.IsError())
        LeaveOut(error.GetMessage());
    return error;
}

// --- Relations

bool qv::ImportSession::LeadsToSource(const OBJRELSTC& relation) const
{
    const MapObject* other = database_.GetLiveObject(relation.other);
    const std::string_view identifier = other ? other->ValueOf(SystemField::Identifier) : std::string_view();
    return !identifier.empty() && (known_.Find(identifier) || policy_.objectsOfSource.contains(identifier));
}

std::optional<OBJRELSTC> qv::ImportSession::FindRelation(const MapObject& object, const ImportedRelation& wanted) const
{
    const CGCodeRegister& codes = database_.GetRegister();
    const RELATIONSTC* relation = codes.GetRelation(wanted.name);
    const KnownObject* known = known_.Find(wanted.other);
    const MapObject* other = known        ? target_.GetLiveObject(known->handle)
                             : IsUpdate() ? target_.FindByIdentifier(wanted.other) // came earlier
                                          : nullptr;
    if (other && other->flags.Has(ObjectFlag::Original)) // goes by the same name
        other = database_.GetLiveVersion(*other);
    if (!relation || !other)
        return std::nullopt;
    const auto isAllowed = [&](bool otherIsFirst) {
        return otherIsFirst ? codes.IsRelationAllowed(*other->code, *object.code, *relation)
                            : codes.IsRelationAllowed(*object.code, *other->code, *relation);
    };
    const bool otherIsFirst = wanted.otherIsFirst.value_or(!isAllowed(false));
    return isAllowed(otherIsFirst) ? std::optional(OBJRELSTC{relation, other->handle, otherIsFirst}) : std::nullopt;
}

std::vector<OBJHANDLE> qv::ImportSession::AddRelations(MapObject& object,
                                                       const std::vector<ImportedRelation>& relations) const
{
    std::vector<OBJHANDLE> untouched;
    std::vector<OBJRELSTC> entries = object.Parts().relations;
    const auto keyOf = [](const OBJRELSTC& entry) { return std::pair(entry.relation, entry.other); };
    // Counted from 1. Objects that were tied before have left their entries here in an order of their own.
    std::map<std::pair<const RELATIONSTC*, OBJHANDLE>, std::size_t> placesInFile;
    for (const OBJRELSTC& entry : entries)
        placesInFile[keyOf(entry)] = 0;
    for (std::size_t i = 0; i < relations.size(); ++i) {
        const ImportedRelation& wanted = relations[i];
        if (wanted.nilReason != NILREASON::None) {
            static_cast<void>(SetNilReason(database_, object, wanted.name, wanted.nilReason));
            continue;
        }
        const std::optional<OBJRELSTC> entry = FindRelation(object, wanted);
        if (!entry)
            continue;
        const auto [place, isNew] = placesInFile.try_emplace(keyOf(*entry), 0);
        if (place->second == 0)
            place->second = i + 1;
        if (!isNew)
            continue;
        entries.push_back(*entry);
        if (const KnownObject* known = known_.Find(wanted.other); known && known->isUnchanged)
            untouched.push_back(entry->other);
    }
    std::ranges::stable_sort(entries, {}, [&](const OBJRELSTC& entry) { return placesInFile[keyOf(entry)]; });
    if (entries != object.Parts().relations)
        object.EditParts().relations = std::move(entries);
    return untouched;
}

bool qv::ImportSession::GoesOn(std::size_t done, std::size_t all)
{
    constexpr std::size_t objectsBetweenReports = 1000;
    return done % objectsBetweenReports != 0 ||
           host_.Progress(100.0 * static_cast<double>(done) / static_cast<double>(all));
}

CQvError qv::ImportSession::TakeWaiting()
{
    isPartInJob_ = true;
    const auto normalize = [this](MapObject& object) { object = Normalized(PositionsInJob(), std::move(object)); };
    const bool isLeft = !policy_.TakesAsItIs() && NormalizesLater();
    return target_.TakeWaiting(isLeft ? WaitingObjects::Preparation(normalize) : nullptr, host_);
}

CQvError qv::ImportSession::TieAsInFile(const OpenRelations& open, std::vector<OBJHANDLE>& untouched)
{
    // The objects of the file carry their marks already; an original version made now would hold half of them.
    const CGDatabase::Untracked marked(database_);
    return target_.ChangeRelations(open.owner, [&](MapObject& object) {
        std::vector<OBJRELSTC> before;
        if (open.isReplaced) {
            before = object.Parts().relations;
            std::erase_if(object.EditParts().relations,
                          [this](const OBJRELSTC& relation) { return LeadsToSource(relation); });
        }
        const std::vector<OBJHANDLE> partners = AddRelations(object, open.relations);
        if (object.Parts().relations != before) // else they only came back
            untouched.insert(untouched.end(), partners.begin(), partners.end());
    });
}

CQvError qv::ImportSession::TieRelations()
{
    std::vector<OBJHANDLE> partners; // that the file did not change itself
    for (std::size_t i = 0; i < openRelations_.size(); ++i) {
        if (!GoesOn(i, openRelations_.size()))
            return StoppedByUser();
        const OpenRelations& open = openRelations_[i];
        const MapObject* stored = target_.GetLiveObject(open.owner);
        if (!stored)
            continue;
        CQvError error = open.by == TiedBy::File ? TieAsInFile(open, partners) : ReconcileRelations(open, *stored);
        if (error.IsError())
            return error.SetErrFileAndLine();
    }
    // The indexes of the job need the memory.
    openRelations_ = std::vector<OpenRelations>();
    if (originals_.empty())
        known_ = {};
    if (CQvError error = TakeWaiting(); error.IsError() || untracked_)
        return error;
    for (const OBJHANDLE partner : partners)
        database_.SetObjectFlags(partner, {}, ObjectFlag::RelationChanged);
    if (!partners.empty())
        database_.FindKnownRelations();
    return {};
}

void qv::ImportSession::TellOlderWork()
{
    if (older_.empty())
        return;
    std::map<std::string_view, const ImportedObject*> before;
    for (const ImportedObject& original : originals_)
        before.emplace(original.object.ValueOf(SystemField::Identifier), &original);
    for (const ImportedObject& older : older_) {
        const std::string_view identifier = older.object.ValueOf(SystemField::Identifier);
        const auto first = before.find(identifier);
        const std::string missing = DescribeMissingWork(
            database_, older, first == before.end() ? nullptr : first->second, policy_.format.hasRelations);
        if (missing.empty())
            continue;
        const MapObject& stored = *database_.FindByIdentifier(identifier);
        olderWork_.push_back(Format("%s %s: %s"_pl, stored.code->name, database_.GetObjectName(stored), missing));
        log_.Add(Format("Pominięto zmiany starsze niż wersja obiektu w robocie: %s %s (%s): %s."_pl, stored.code->name,
                        database_.GetObjectName(stored), identifier, missing));
    }
}

// Another surveyor had it from here. His own decision counts in his job, and this one's surveyor may want to follow it.
void qv::ImportSession::TellOfWorkGivenUpThere()
{
    for (const OBJHANDLE object : FindWhatOthersGaveUp(database_, policy_.givenUpInSource))
        Tell("Inny wykonawca wycofał lub odrzucił to, co ma ta robota, pozostawiono to"_pl,
             *database_.GetLiveObject(object));
}

void qv::ImportSession::TellOfMissingParts()
{
    if (LacksParts())
        for (const OBJHANDLE object : withoutRelations_)
            if (const MapObject* there = database_.GetLiveObject(object); there && !there->IsVertexPoint())
                Tell("Plik nie zawiera powiązań ani dalszych wartości obiektu od innego wykonawcy"_pl, *there);
}

// The live object is there nevertheless.
void qv::ImportSession::LoseOriginal(const ImportedObject& original, const CQvError& error)
{
    log_.Add(CQvError(error.GetMessage() + " Wersję pierwotną odrzucono."_pl, {}, error.GetCode()), original.line);
    ++lostOriginals_;
    Lose();
}

CQvError qv::ImportSession::StoreOriginals()
{
    const auto isWanted = [this](const ImportedObject& original) {
        const std::string_view identifier = original.object.ValueOf(SystemField::Identifier);
        if (database_.FindByIdentifier(identifier, true) || !database_.FindByIdentifier(identifier))
            return false;
        // What an older version was made from says nothing of the newer one that the job kept, nor does it of one that
        // the centre has accepted since.
        const KnownObject* live = known_.Find(identifier);
        return !live || !live->isUnchanged ||
               (!live->isNewer && database_.GetLiveObject(live->handle)->flags.HasAny(AnyChange | AnyExportedChange));
    };
    const auto store = [&](ImportedObject& original) {
        if (!isWanted(original))
            return;
        AddRelations(original.object, original.relations);
        if (const OBJHANDLE handle = database_.AddOriginalVersion(std::move(original.object)))
            known_.Set(original.name, {handle});
    };
    // Lines find their points by name. Neighbours stand on one plain point where a common vertex was: the first one
    // that is stored makes that the former place of the moved vertex, where the others would not find it any more.
    std::vector<ImportedObject*> lines;
    // Some files hold the original version of a point twice, and lines stand on either. Where the second one lies
    // elsewhere, they get a plain point of its place.
    std::unordered_set<std::string_view> elsewhere;
    const auto standOn = [&](const ImportedObject& second) {
        const MapObject* first = database_.FindByIdentifier(second.object.ValueOf(SystemField::Identifier), true);
        if (first && first->position == second.object.position)
            known_.Set(second.name, {first->handle});
        else if (first)
            elsewhere.insert(second.name);
    };
    for (std::size_t i = 0; i < originals_.size(); ++i) {
        if (!GoesOn(i, originals_.size()))
            return StoppedByUser();
        ImportedObject& original = originals_[i];
        if (!isWanted(original)) {
            standOn(original);
            continue;
        }
        for (std::vector<ImportedVertex>* list : {&original.visible, &original.primary})
            for (ImportedVertex& vertex : *list)
                if (elsewhere.contains(vertex.point))
                    vertex.point = {};
        if (const CQvError error = ResolveVertices(original); error.IsError())
            LoseOriginal(original, error);
        else if (original.object.Kind() < ObjectKind::Line)
            store(original);
        else
            lines.push_back(&original);
    }
    for (std::size_t i = 0; i < lines.size(); ++i) {
        if (!GoesOn(i, lines.size()))
            return StoppedByUser();
        const std::string identifier(lines[i]->object.ValueOf(SystemField::Identifier));
        store(*lines[i]);
        if (const MapObject* live = database_.FindByIdentifier(identifier))
            withOriginals_.push_back(live->handle);
    }
    database_.LinkMovedVertices(withOriginals_);
    return {};
}

qv::ReadingReport qv::ImportSession::Report(std::size_t found) const
{
    return {.found = found,
            .loaded = loaded_,
            .alreadyThere = alreadyThere_,
            .refusals = refusals_.List(),
            .lostOriginals = lostOriginals_,
            .olderWork = olderWork_,
            .stillHere = erased_ ? erased_->StillHere() : std::vector<std::string>(),
            .toCheck = named_.size(),
            .notCarried = LacksParts() ? "Pliki wsadowe nie zawierają powiązań obiektów, dalszych wartości pól "
                                         "powtarzalnych ani wiadomości o obiektach usuniętych na stałe. "
                                         "Robota zachowała własne."_pl
                                       : ""};
}

CQvError qv::ImportSession::Finish()
{
    for (ImportedObject& object : formerPoints_)
        if (CQvError error = Store(std::move(object), true); error.IsError())
            return error.SetErrFileAndLine();
    host_.BeginStep("Odtwarzanie powiązań obiektów..."_pl);
    // Only relations of new objects with each other can wait with them.
    if (IsUpdate() || isPartInJob_)
        if (CQvError error = TakeWaiting(); error.IsError())
            return error;
    if (CQvError error = TieRelations(); error.IsError())
        return error.SetErrFileAndLine();
    for (const OBJHANDLE point : RestoreNeededPoints(database_, joined_)) {
        Tell("Przywrócono punkt usunięty w tej robocie, bo stoi na nim obiekt od innego wykonawcy"_pl,
             *database_.GetLiveObject(point));
        joined_.push_back(point);
    }
    const CGDatabase::Untracked marked(database_);
    EraseUnwantedPoints();
    if (erased_)
        erased_->TellOfErasedThere(policy_.erasedInSource);
    TellOlderWork();
    TellOfWorkGivenUpThere();
    TellOfMissingParts();
    if (CQvError error = StoreOriginals(); error.IsError())
        return error;
    if (policy_.TakesAsItIs() && !IsUpdate())
        database_.FindKnownRelations();
    for (const OBJHANDLE object : joined_)
        MarkWhatOthersChanged(database_, object);
    database_.LinkMovedVertices(joined_);
    target_.Commit();
    return {};
}
