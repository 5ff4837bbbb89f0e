// The three roads on which an object of a file meets the one that the job has already:
//   plain       somebody else's data: what he changed since the centre's last version is put together with what the
//               surveyor changed. Where there is no such version, the newer one of the two counts
//   colleague   the same, but his package tells what he began with, and what in it is the centre's
//   centre      the surveyor's work stays, everything else is as the centre says
// See reconciliation.h for what "together" means.
#include "core/attributes/attributes.h"
#include "core/database/decisions.h"
#include "core/database/exportmarks.h"
#include "core/editing/drawingchanges.h"
#include "core/editing/objectparts.h"
#include "core/editing/reconciliation.h"
#include "core/exchange/commonversion.h"
#include "core/exchange/fileerrors.h"
#include "core/exchange/importsession.h"
#include "core/operationhost.h"
#include "core/register/coderegister.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"

#include <algorithm>
#include <array>

namespace {

// The addresses of a place and a street come from the addresses themselves, which an update may not hold.
bool IsRelationReplacedOnUpdate(std::string_view code, std::string_view relation)
{
    return !(code == "GESMSC" && (relation == "Adresy w miejscowości"_pl || relation == "Ulice w miejscowości"_pl)) &&
           !(code == "GELULI" && relation == "Adresy przy ulicy"_pl);
}

bool Has(const std::vector<OBJRELSTC>& relations, const OBJRELSTC& wanted)
{
    return std::ranges::any_of(
        relations, [&](const OBJRELSTC& one) { return one.relation == wanted.relation && one.other == wanted.other; });
}

// What the surveyor tied or untied stays so; in everything else the centre is right.
std::vector<OBJRELSTC> ReconciledRelations(const std::vector<OBJRELSTC>& known, const std::vector<OBJRELSTC>& received,
                                           const std::vector<OBJRELSTC>& current)
{
    std::vector<OBJRELSTC> result;
    for (const OBJRELSTC& one : current)
        if (!Has(known, one) && !Has(received, one))
            result.push_back(one);
    for (const OBJRELSTC& one : received)
        if (Has(current, one) || !Has(known, one))
            result.push_back(one);
    return result;
}

bool TakesOne(HowMany partners)
{
    return partners == HowMany::AtMostOne || partners == HowMany::ExactlyOne;
}

// The centre's new tie would be the second one where only one may be, beside a tie that the surveyor made.
bool IsTiedOtherwise(const CGDatabase& database, const MapObject& object, const OBJRELSTC& tie)
{
    const auto hasOwn = [&](const MapObject& side) {
        const std::vector<OBJRELSTC> known = database.GetKnownRelations(side);
        return std::ranges::any_of(side.Parts().relations, [&](const OBJRELSTC& one) {
            return one.relation == tie.relation && !Has(known, one);
        });
    };
    const HowMany first = tie.relation->FirstSide(), second = tie.relation->SecondSide();
    return (TakesOne(tie.otherIsFirst ? second : first) && hasOwn(object)) ||
           (TakesOne(tie.otherIsFirst ? first : second) && hasOwn(*database.GetLiveObject(tie.other)));
}

// He cut or made a tie and took that back: only the mark still tells.
bool HasTakenTiesBack(const MapObject& object, const std::vector<OBJRELSTC>& known, const std::vector<OBJRELSTC>& now)
{
    return object.flags.Has(ObjectFlag::RelationChanged) && std::ranges::is_permutation(known, now);
}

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

bool IsReason(const qv::ImportedRelation& relation)
{
    return relation.nilReason != NILREASON::None;
}

bool HasReason(const MapObject& object, const qv::ImportedRelation& missing)
{
    return std::ranges::any_of(object.Parts().nilReasons, [&](const NILREASONSTC& entry) {
        return entry.relation && entry.relation->name == missing.name && entry.reason == missing.nilReason;
    });
}

// Other objects have no part in the reasons for missing relations, so these come with the object's own data.
void TakeReasons(const CGDatabase& database, qv::ImportedObject& imported, const MapObject& known)
{
    for (const NILREASONSTC& entry : known.Parts().nilReasons)
        if (entry.relation && !IsRelationReplacedOnUpdate(known.code->name, entry.relation->name))
            imported.object.EditParts().nilReasons.push_back(entry);
    for (const qv::ImportedRelation& missing : imported.relations)
        if (IsReason(missing) && IsRelationReplacedOnUpdate(imported.object.code->name, missing.name))
            SetNilReason(database, imported.object, missing.name, missing.nilReason);
    std::erase_if(imported.relations, IsReason);
}

} // namespace

// A colleague hands on what he got from the centre, too.
qv::ImportRoad qv::ImportSession::RoadOf(const MapObject& object) const
{
    const bool isOfCentre = policy_.road == ImportRoad::Colleague && !object.flags.HasAny(ofSurveyor);
    return isOfCentre ? ImportRoad::Centre : policy_.road;
}

bool qv::ImportSession::IsKnown(const MapObject& received, const MapObject& stored) const
{
    if (IsUpdate())
        return IsVersionOf(received, stored);
    const MapObject* original = database_.GetLiveObject(stored.original);
    if (RoadOf(received) == ImportRoad::Centre) {
        // When the surveyor changed the object tells nothing of the centre's versions.
        const auto versions = CompareVersions(received, stored);
        return (versions ? *versions : CompareDates(received, original ? *original : stored)) <= 0;
    }
    if (const auto dates = CompareDates(received, stored); dates >= 0 || policy_.road == ImportRoad::NewJob)
        return dates <= 0;
    // It may hold work that is missing here, although the job's version is younger.
    return !received.flags.HasAny(ofSurveyor) &&
           (original ? CompareDates(received, *original) <= 0 : !stored.flags.Has(ObjectFlag::Entered));
}

void qv::ImportSession::KeepStored(const MapObject& stored, ImportedObject&& imported)
{
    const bool isOlder =
        CompareDates(imported.object, stored) < 0 || IsOfOlderMap(imported.object, stored, policy_.format);
    if (!known_.Add(imported.name, {stored.handle, true, isOlder}))
        return; // it came with this file
    ++alreadyThere_;
    if (policy_.format.hasRelationsTwice && IsOfOthers() && CompareDates(imported.object, stored) == 0 &&
        imported.object.flags.Has(ObjectFlag::RelationChanged))
        return openRelations_.push_back(
            {stored.handle, TiedBy::SameVersion, false, std::move(imported.relations), true, imported.name});
    // Whoever ties another object to this one leaves its date as it is, and only one of the two may tell.
    const bool mayBeTied = policy_.format.hasRelations && !policy_.format.hasRelationsTwice &&
                           policy_.road == ImportRoad::Plain &&
                           (!imported.relations.empty() || !stored.Parts().relations.empty());
    if (mayBeTied)
        openRelations_.push_back({stored.handle, isOlder ? TiedBy::OlderColleague : TiedBy::Colleague, false,
                                  std::move(imported.relations)});
}

CQvError qv::ImportSession::Meet(const MapObject& stored, ImportedObject&& imported, bool isLast)
{
    isPartInJob_ = true;
    if (IsKnown(imported.object, stored) || (IsOfOthers() && IsDecided(database_.GetJob(), imported.object))) {
        KeepStored(stored, std::move(imported));
        return {};
    }
    // Whatever it may stand on from now on must be in the job, too.
    if (CQvError error = TakeWaiting(); error.IsError())
        return error;
    if (IsUpdate() && !isLast && stored.Kind() == ObjectKind::Point && imported.object.Kind() != ObjectKind::Point) {
        imported.warnings.clear(); // are told already
        formerPoints_.push_back(std::move(imported));
        return {};
    }
    if (CQvError error = Prepare(imported); error.IsError())
        return Reject(imported, error);
    if (policy_.road == ImportRoad::NewJob)
        return StoreOver(stored, imported);
    return RoadOf(imported.object) == ImportRoad::Centre ? MeetCentre(stored, imported)
                                                         : MeetColleague(stored, imported);
}

CQvError qv::ImportSession::MeetCentre(const MapObject& stored, ImportedObject& imported)
{
    if (CQvError refused = CheckRight(stored, imported.object.active ? CodeRight::Edit : CodeRight::Remove);
        refused.IsError())
        return refused.SetErrFileAndLine();
    const MapObject* original = database_.GetLiveObject(stored.original);
    const MapObject& known = original ? *original : stored;
    KeepHiddenNumbers(imported.object, known);
    TakeReasons(database_, imported, known);
    // One side removed what the other one changed. That is not asked about, but his new objects may stand in its place.
    const bool mayBeAccepted = stored.flags.HasAny(AnyExportedChange | ObjectFlag::Accepted);
    if (stored.active != imported.object.active && stored.flags.HasAny(AnyChange | AnyExportedChange))
        log_.Add(Format(stored.active   ? "Ośrodek usunął obiekt zmieniony w tej robocie: %s %s (%s)."_pl
                        : mayBeAccepted ? "Ośrodek przyjął lub zmienił obiekt usunięty w tej robocie: %s %s (%s)."_pl
                                        : "Ośrodek zmienił obiekt usunięty w tej robocie: %s %s (%s)."_pl,
                        stored.code->name, database_.GetObjectName(stored), stored.ValueOf(SystemField::Identifier)));
    const bool isUnanswered = IsUnanswered(stored.flags);
    const bool isNews = !IsAsHandedIn(database_, stored, imported.object);
    meetings_.number += HasOwnWork(stored);
    const ObjectTexts own = DescribeParts(database_, stored), base = DescribeParts(database_, known);
    bool isAsked = false;
    const Result<OBJHANDLE> there =
        MergeObjectData(database_, stored.handle, std::move(imported.object), [&](VersionMerge& merge) {
            isAsked = true;
            merge.SetTurn(meetings_);
            return host_.ChooseVersions(merge);
        });
    if (there.IsError())
        return there.error;
    ++loaded_;
    known_.Set(imported.name, {there.value});
    received_.push_back(there.value);
    if (!isAsked && isNews)
        changed_.push_back(there.value);
    if (isAsked)
        NoteGivenUp(own, base, *database_.GetLiveObject(there.value));
    if (isUnanswered && isAsked)
        chosenAgain_.push_back(there.value);
    openRelations_.push_back({there.value, TiedBy::Centre, true, std::move(imported.relations)});
    return {};
}

// What the file says that the object was made from.
std::optional<qv::ImportedObject> qv::ImportSession::FormerVersion(const MapObject& received)
{
    const auto before = formerVersions_.find(received.ValueOf(SystemField::Identifier));
    if (before == formerVersions_.end())
        return {};
    ImportedObject former = originals_[before->second];
    if (ResolveVertices(former).IsError())
        return {};
    return former;
}

// Some formats have no marks: then it may be anything.
ObjectFlags qv::ImportSession::ChangesOf(const MapObject& received) const
{
    return policy_.format.hasRelationsTwice ? received.flags & AnyChange : AnyChange;
}

void qv::ImportSession::Tell(std::string_view what, const MapObject& object)
{
    log_.Add(Format("%s: %s.", what, NameOf(object)));
    named_.insert(object.handle);
}

CQvError qv::ImportSession::MeetColleague(const MapObject& stored, ImportedObject& imported)
{
    const MapObject current = stored;
    const MapObject* original = database_.GetLiveObject(current.original);
    KeepHiddenNumbers(imported.object, original ? *original : current);
    KeepWhatFormatLacks(imported.object, current);
    if (!policy_.format.hasRelations) // he has changed it, maybe just what the file does not hold
        withoutRelations_.push_back(current.handle);

    const std::vector<OBJHANDLE> points = madePoints_;
    const std::optional<ImportedObject> former = FormerVersion(imported.object);
    imported.isOnOtherPoints |= former && former->isOnOtherPoints;
    const std::vector<OBJHANDLE> formerPoints = std::exchange(madePoints_, points);
    const CommonVersion common =
        FindCommonVersion(database_, current, imported.object, former ? &former->object : nullptr, policy_.format);
    if (common.hasGivenUp)
        Tell("Nie przyjęto od innego wykonawcy tego, co wycofano lub odrzucono w tej robocie"_pl, current);
    const bool isOlder = CompareDates(imported.object, current) < 0;
    if (isOlder && !(IsUntouched(imported.object) && !common.object)) // else it is what he has changed since
        older_.push_back(imported);
    CQvError error;
    if (!common.object && isOlder)
        KeepStored(current, std::move(imported));
    else if (common.isOurs && !isOlder && !HasGivenUpShape(database_.GetJob(), current))
        error = StoreOver(current, imported);
    else
        error = JoinWithColleague(current, common.object ? &*common.object : nullptr, imported);
    for (const OBJHANDLE point : formerPoints)
        database_.EraseUnusedVertexPoint(point);
    return error;
}

// `before` is what both began with.
CQvError qv::ImportSession::JoinWithColleague(const MapObject& current, const MapObject* before,
                                              ImportedObject& imported)
{
    const bool isOlder = CompareDates(imported.object, current) < 0;
    const ObjectFlags changed = ChangesOf(imported.object);
    bool isStored = false, isAsked = false;
    const MapObject received = imported.object;
    CQvError error = JoinWork(
        database_, current.handle, {imported.object, before, isOlder},
        [&](VersionMerge& merge) {
            isAsked = true;
            return host_.ChooseVersions(merge);
        },
        [&](MapObject joined) {
            isStored = true;
            if (current.active && !joined.active && current.original)
                Tell("Inny wykonawca usunął obiekt zmieniony w tej robocie"_pl, current);
            else if (!isAsked &&
                     (current.original || (current.flags.Has(ObjectFlag::Entered) && !IsUntouched(current))))
                Tell("Połączono zmiany z tej roboty ze zmianami innego wykonawcy"_pl, current);
            if (!HasSameDrawing(WithOwnDrawing(joined, joined, before ? *before : MapObject(), current), joined))
                Tell("Przyjęto nowsze położenie opisów lub symboli od innego wykonawcy"_pl, current);
            if (isAsked)
                TellOfReplacedValues(current, joined);
            if (HasGivenUpShape(database_.GetJob(), current) && !HaveEqualGeometry(joined, current))
                Tell(
                    "Przyjęto od innego wykonawcy nowszą geometrię obiektu, którego geometrię wycofano w tej robocie"_pl,
                    current);
            if (imported.isOnOtherPoints && !HaveEqualGeometry(joined, current))
                Tell("Przyjęto od innego wykonawcy geometrię sprzed zmiany jej punktów, oparto ją na obecnych"_pl,
                     current);
            if (isAsked)
                NoteDecision(received, before, joined);
            joined.flags = isOlder ? ObjectFlags() : changed;
            imported.object = std::move(joined);
            return StoreOver(*database_.GetLiveObject(current.handle), imported);
        });
    if (isAsked && !error.IsError() && !isStored)
        NoteDecision(received, before, current);
    if (error.IsError() || isStored)
        return error;
    if (isAsked)
        KeepAsDecided(current);
    else if (changed.Has(ObjectFlag::Changed))
        TellOfWorkTakenBack(current, imported.object);
    if (policy_.format.hasRelations)
        openRelations_.push_back({current.handle, TiedBy::Colleague, false, imported.relations,
                                  changed.Has(ObjectFlag::RelationChanged), imported.name});
    KeepStored(current, std::move(imported));
    return {};
}

// The same file must neither ask again nor bring what he has declined, and the next one brings only what is new in it.
void qv::ImportSession::NoteDecision(const MapObject& received, const MapObject* before, const MapObject& now)
{
    JobData job = database_.GetJob();
    DecideOn(job, received);
    database_.SetJob(std::move(job));
    NoteGivenUp(DescribeParts(database_, received), before ? DescribeParts(database_, *before) : ObjectTexts(), now);
}

void qv::ImportSession::NoteGivenUp(const ObjectTexts& given, const ObjectTexts& before, const MapObject& now)
{
    JobData job = database_.GetJob();
    GiveUp(job, now.ValueOf(SystemField::Identifier), given, before, DescribeParts(database_, now));
    database_.SetJob(std::move(job));
}

// His own version is the newer one from now on, and whatever he decides on while he corrects a rejected stage belongs
// to that.
void qv::ImportSession::KeepAsDecided(const MapObject& object)
{
    if (!HasOwnWork(object))
        return;
    // As it is already: that marks and dates it.
    static_cast<void>(object.active ? database_.RestoreObject(object.handle) : database_.RemoveObject(object.handle));
}

void qv::ImportSession::TellOfReplacedValues(const MapObject& current, const MapObject& joined)
{
    std::string values;
    for (const AttributeDifference& difference : CompareAttributes(database_, current, joined))
        if (difference.current.hasValue)
            values += (values.empty() ? "" : ", ") + difference.label + " „"_pl + difference.current.text + "”"_pl;
    if (!values.empty())
        Tell(Format("Zastąpiono wartości z tej roboty (%s)"_pl, values), current);
}

// The other one has changed the object and lacks what the surveyor changed: he may have gone back on that.
void qv::ImportSession::TellOfWorkTakenBack(const MapObject& current, const MapObject& received)
{
    const MapObject* original = database_.GetLiveObject(current.original);
    if (!original || HasSameData(database_, current, received))
        return;
    // An older version has much that the surveyor has changed since.
    if (CompareDates(received, current) < 0 && !HasSameData(database_, *original, received))
        return;
    Tell("Inny wykonawca nie ma zmian danych wprowadzonych w tej robocie, pozostawiono je"_pl, current);
}

// Whether the file says if the object has this tie.
bool qv::ImportSession::IsInFile(const MapObject& object, const OBJRELSTC& tie) const
{
    return IsUpdate() ? IsRelationReplacedOnUpdate(object.code->name, tie.relation->name)
                      : LeadsToSource(tie) && (policy_.format.hasRelationsTwice || !tie.otherIsFirst);
}

std::vector<OBJRELSTC> qv::ImportSession::FindReceivedRelations(const MapObject& object,
                                                                const std::vector<ImportedRelation>& relations) const
{
    std::vector<OBJRELSTC> received = database_.GetKnownRelations(object);
    std::erase_if(received, [&](const OBJRELSTC& entry) { return IsInFile(object, entry); });
    for (const ImportedRelation& wanted : relations)
        if (wanted.nilReason == NILREASON::None)
            if (const auto entry = FindRelation(object, wanted);
                entry && IsInFile(object, *entry) && !Has(received, *entry))
                received.push_back(*entry);
    return received;
}

// Files of older programs hold no original versions of chosen objects.
bool qv::ImportSession::TellsFormerTies(const OpenRelations& open) const
{
    return policy_.format.hasRelationsTwice && (!open.mayHaveOldTies || !formerVersions_.empty());
}

// What the colleague's object was tied to before he worked on it. Of two objects that he tied or untied only one may
// have its original version in the file.
std::vector<qv::ImportedRelation> qv::ImportSession::FindFormerTies(const OpenRelations& open) const
{
    const auto original = formerVersions_.find(open.name);
    if (original != formerVersions_.end())
        return originals_[original->second].relations;
    // Of objects that the centre does not have nobody can tell.
    const auto isNew = [&](OBJHANDLE object) {
        return database_.GetLiveObject(object)->flags.Has(ObjectFlag::Entered);
    };
    std::vector<ImportedRelation> before;
    if (isNew(open.owner))
        return before;
    const auto [first, last] = formerTies_.equal_range(open.name);
    for (auto tie = first; tie != last; ++tie) {
        const ImportedObject& other = originals_[tie->second.first];
        ImportedRelation mirrored = other.relations[tie->second.second];
        mirrored.other = other.object.ValueOf(SystemField::Identifier);
        if (mirrored.otherIsFirst)
            mirrored.otherIsFirst = !*mirrored.otherIsFirst;
        before.push_back(mirrored);
    }
    for (const ImportedRelation& tie : open.relations) {
        const KnownObject* other = known_.Find(tie.other);
        if (!formerVersions_.contains(tie.other) && other && !isNew(other->handle))
            before.push_back(tie);
    }
    return before;
}

// Ties that the surveyor has taken back stay so, although the other one has them still.
std::vector<OBJRELSTC> qv::ImportSession::WithTheirChanges(std::vector<OBJRELSTC> relations, const MapObject& object,
                                                           const OpenRelations& open)
{
    const auto find = [&](const std::vector<ImportedRelation>& told) {
        std::vector<OBJRELSTC> ties;
        for (const ImportedRelation& wanted : told)
            if (const auto tie = wanted.nilReason == NILREASON::None ? FindRelation(object, wanted) : std::nullopt)
                ties.push_back(*tie);
        return ties;
    };
    const std::vector<OBJRELSTC> before = find(FindFormerTies(open)), now = find(open.relations);
    const auto isGivenUp = [&](const OBJRELSTC& tie, bool isTied) {
        // Of two objects the younger one tells, and that may be the job's.
        const KnownObject* other = known_.Find(database_.GetLiveObject(tie.other)->ValueOf(SystemField::Identifier));
        if (open.by == TiedBy::SameVersion && !(other && other->isUnchanged && !other->isNewer))
            return true;
        if (!IsTieGivenUp(database_, object, tie, isTied) || Has(object.Parts().relations, tie) == isTied)
            return false;
        Tell("Nie przyjęto od innego wykonawcy powiązań, które wycofano w tej robocie"_pl, object);
        return true;
    };
    for (const OBJRELSTC& tie : now)
        if (!Has(before, tie) && !Has(relations, tie) && !isGivenUp(tie, true))
            relations.push_back(tie);
    std::erase_if(relations,
                  [&](const OBJRELSTC& tie) { return Has(before, tie) && !Has(now, tie) && !isGivenUp(tie, false); });
    return relations;
}

// An old version tells of the ties to objects that the file has brought now.
std::vector<OBJRELSTC> qv::ImportSession::WithNewPartners(std::vector<OBJRELSTC> relations, const MapObject& object,
                                                          const std::vector<ImportedRelation>& told) const
{
    for (const ImportedRelation& wanted : told)
        if (const KnownObject* other = known_.Find(wanted.other); other && !other->isUnchanged)
            if (const auto entry = FindRelation(object, wanted); entry && !Has(relations, *entry))
                relations.push_back(*entry);
    return relations;
}

// A tie that only one of the two has tells nothing of who was the last: the surveyor's stay as they are, and he is
// told.
void qv::ImportSession::KeepTakenBack(const OpenRelations& open, const MapObject& stored,
                                      const std::vector<OBJRELSTC>& known, std::vector<OBJRELSTC>& received)
{
    const std::vector<OBJRELSTC> own = stored.Parts().relations;
    const auto tell = [&] {
        Tell("Inny wykonawca nie ma zmian powiązań wprowadzonych w tej robocie, pozostawiono je"_pl, stored);
    };
    if (HasTakenTiesBack(stored, known, own)) {
        std::vector<OBJRELSTC> kept = WithNewPartners(known, stored, open.relations);
        if (std::ranges::is_permutation(kept, received))
            return;
        tell();
        received = std::move(kept);
        return;
    }
    const auto isMissing = [&](const OBJRELSTC& tie) {
        return Has(own, tie) != Has(received, tie) && Has(known, tie) == Has(received, tie) && IsInFile(stored, tie);
    };
    if (open.mayHaveOldTies && (std::ranges::any_of(own, isMissing) || std::ranges::any_of(known, isMissing)))
        tell();
}

// What the surveyor has tied and cut again leaves no trace but the marks: a tie that comes now may be a new one, or the
// one that he cut. The same is true of one that goes.
void qv::ImportSession::TellOfReturnedTies(const OpenRelations& open, const MapObject& stored,
                                           const std::vector<OBJRELSTC>& relations)
{
    constexpr ObjectFlags isTied = ObjectFlag::RelationChanged | ObjectFlag::RelationChangedExported;
    for (const OBJRELSTC& tie : stored.Parts().relations)
        if (const MapObject* other = database_.GetLiveObject(tie.other);
            other && !Has(relations, tie) && (stored.flags.HasAny(isTied) || other->flags.HasAny(isTied)))
            Tell(Format("Inny wykonawca usunął powiązanie „%s” obiektu, którego powiązania zmieniono w tej robocie"_pl,
                        tie.relation->name),
                 stored);
    for (const ImportedRelation& wanted : open.relations) {
        const KnownObject* other = known_.Find(wanted.other);
        const auto tie = FindRelation(stored, wanted);
        if (tie && !(other && other->isNew) && Has(relations, *tie) && !Has(stored.Parts().relations, *tie) &&
            (stored.flags.HasAny(isTied) || database_.GetLiveObject(tie->other)->flags.HasAny(isTied)))
            Tell(Format("Przyjęto od innego wykonawcy powiązanie „%s” obiektu, którego powiązania zmieniono w tej "
                        "robocie"_pl,
                        tie->relation->name),
                 stored);
    }
}

// What the surveyor tied or untied stays so.
CQvError qv::ImportSession::ReconcileRelations(const OpenRelations& open, const MapObject& stored)
{
    const bool isOfCentre = open.by == TiedBy::Centre;
    std::vector<OBJRELSTC> known = database_.GetKnownRelations(stored);
    std::vector<OBJRELSTC> received =
        open.by == TiedBy::OlderColleague ? WithNewPartners(known, stored, open.relations)
        : open.by == TiedBy::SameVersion || (open.by == TiedBy::Colleague && TellsFormerTies(open))
            ? WithTheirChanges(known, stored, open)
            : FindReceivedRelations(stored, open.relations);
    if (open.by == TiedBy::Colleague)
        KeepTakenBack(open, stored, known, received);
    MapObject object = stored;
    std::vector<OBJRELSTC> relations = ReconciledRelations(known, received, object.Parts().relations);
    std::erase_if(relations, [&](const OBJRELSTC& tie) {
        if (Has(stored.Parts().relations, tie) || !IsTiedOtherwise(database_, stored, tie))
            return false;
        log_.Add(Format("%s powiązał inaczej obiekt powiązany w tej robocie: %s %s (%s), relacja „%s”."_pl,
                        isOfCentre ? "Ośrodek"_pl : "Inny wykonawca", stored.code->name,
                        database_.GetObjectName(stored), stored.ValueOf(SystemField::Identifier), tie.relation->name));
        return true;
    });
    if (open.by == TiedBy::Colleague)
        TellOfReturnedTies(open, stored, relations);
    const PartList<OBJRELSTC> now = object.Parts().relations;
    bool isChanged = isOfCentre ? relations != now : !std::ranges::is_permutation(relations, now);
    if (isChanged)
        object.EditParts().relations = std::move(relations);
    for (const ImportedRelation& missing : open.relations)
        if (IsReason(missing) && !HasReason(object, missing))
            isChanged |= SetNilReason(database_, object, missing.name, missing.nilReason) != SetResult::Refused;
    std::optional<CGDatabase::Untracked> fromCentre;
    if (isOfCentre)
        fromCentre.emplace(database_);
    if (isChanged)
        if (CQvError error = database_.CommitObjectChange(std::move(object), ChangeDate::AsGiven); error.IsError())
            return error;
    if (isOfCentre)
        database_.SetKnownRelations(open.owner, std::move(known), std::move(received));
    else if (isChanged)
        joined_.push_back(open.owner);
    return {};
}
