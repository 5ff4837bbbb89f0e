#include "core/exchange/importedties.h"

#include "core/attributes/attributes.h"
#include "core/database/decisions.h"
#include "core/editing/dividedrelations.h"
#include "core/editing/objectparts.h"
#include "core/exchange/fileerrors.h"
#include "core/operationhost.h"
#include "core/register/coderegister.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"

#include <algorithm>
#include <map>

namespace {

bool Has(const std::vector<OBJRELSTC>& relations, const OBJRELSTC& wanted)
{
    return std::ranges::any_of(
        relations, [&](const OBJRELSTC& one) { return one.relation == wanted.relation && one.other == wanted.other; });
}

} // namespace

qv::Result<std::vector<OBJHANDLE>> qv::ImportedTies::Tie()
{
    std::vector<OBJHANDLE> partners;
    std::size_t done = 0;
    for (const Arrival& arrival : run_.arrivals) {
        if (arrival.tiedBy == TiedBy::Nobody)
            continue;
        if (!run_.GoesOn(done++, run_.arrivals.size()))
            return StoppedByUser();
        const MapObject* stored = run_.target.GetLiveObject(arrival.object);
        if (!stored)
            continue;
        if (arrival.tiedBy != TiedBy::File) {
            if (CQvError error = Reconcile(arrival, *stored); error.IsError())
                return error.SetErrFileAndLine();
            continue;
        }
        Result<std::vector<OBJHANDLE>> tied = TieAsInFile(arrival);
        if (tied.IsError())
            return tied.error.SetErrFileAndLine();
        partners.insert(partners.end(), tied.value.begin(), tied.value.end());
    }
    return partners;
}

// --- As the file says

qv::Result<std::vector<OBJHANDLE>> qv::ImportedTies::TieAsInFile(const Arrival& arrival)
{
    // The objects of the file carry their marks already; an original version made now would hold half of them.
    const CGDatabase::Untracked marked(run_.database);
    std::vector<OBJHANDLE> partners;
    CQvError error = run_.target.ChangeRelations(arrival.object, [&](MapObject& object) {
        std::vector<OBJRELSTC> before;
        if (arrival.isReplaced) {
            before = object.Parts().relations;
            std::erase_if(object.EditParts().relations,
                          [this](const OBJRELSTC& relation) { return LeadsToSource(relation); });
        }
        partners = AddRelations(object, arrival.ties);
        if (object.Parts().relations == before)
            partners.clear(); // they only came back
    });
    return {std::move(partners), std::move(error)};
}

std::vector<OBJHANDLE> qv::ImportedTies::AddRelations(MapObject& object,
                                                      const std::vector<ImportedRelation>& relations) const
{
    std::vector<OBJHANDLE> partners;
    std::vector<OBJRELSTC> entries = object.Parts().relations;
    const auto keyOf = [](const OBJRELSTC& entry) { return std::pair(entry.relation, entry.other); };
    // Counted from 1. Objects that were tied before have left their entries here in an order of their own.
    std::map<std::pair<const RELATIONSTC*, OBJHANDLE>, std::size_t> placesInFile;
    for (const OBJRELSTC& entry : entries)
        placesInFile[keyOf(entry)] = 0;
    for (std::size_t i = 0; i < relations.size(); ++i) {
        const ImportedRelation& wanted = relations[i];
        if (wanted.IsReason()) {
            static_cast<void>(SetNilReason(run_.database, object, wanted.name, wanted.nilReason));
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
        if (const NamedObject* named = run_.names.Find(wanted.other); named && named->IsAsBefore())
            partners.push_back(entry->other);
    }
    std::ranges::stable_sort(entries, {}, [&](const OBJRELSTC& entry) { return placesInFile[keyOf(entry)]; });
    if (entries != object.Parts().relations)
        object.EditParts().relations = std::move(entries);
    return partners;
}

// --- Ties of both sides

// What the surveyor tied or untied stays so; in everything else `received` is right, the centre's or a colleague's.
static std::vector<OBJRELSTC> ReconciledRelations(const std::vector<OBJRELSTC>& known,
                                                  const std::vector<OBJRELSTC>& received,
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

// The centre's new tie would be the second one where only one may be, beside a tie that the surveyor made.
static bool IsTiedOtherwise(const CGDatabase& database, const MapObject& object, const OBJRELSTC& tie)
{
    const auto hasOwn = [&](const MapObject& side) {
        const std::vector<OBJRELSTC> known = database.GetKnownRelations(side);
        return std::ranges::any_of(side.Parts().relations, [&](const OBJRELSTC& one) {
            return one.relation == tie.relation && !Has(known, one);
        });
    };
    return (qv::TakesOnePartner(tie) && hasOwn(object)) ||
           (qv::PartnerTakesOne(tie) && hasOwn(*database.GetLiveObject(tie.other)));
}

static bool HasReason(const MapObject& object, const qv::ImportedRelation& missing)
{
    return std::ranges::any_of(object.Parts().nilReasons, [&](const NILREASONSTC& entry) {
        return entry.relation && entry.relation->name == missing.name && entry.reason == missing.nilReason;
    });
}

CQvError qv::ImportedTies::Reconcile(const Arrival& arrival, const MapObject& stored)
{
    const bool isOfCentre = arrival.tiedBy == TiedBy::Centre;
    std::vector<OBJRELSTC> known = run_.database.GetKnownRelations(stored);
    std::vector<OBJRELSTC> received =
        isOfCentre ? FindReceivedRelations(stored, arrival.ties) : FindColleaguesRelations(arrival, stored, known);
    MapObject object = stored;
    std::vector<OBJRELSTC> relations = ReconciledRelations(known, received, object.Parts().relations);
    std::erase_if(relations, [&](const OBJRELSTC& tie) {
        if (Has(stored.Parts().relations, tie) || !IsTiedOtherwise(run_.database, stored, tie))
            return false;
        run_.log.Add(Format("%s powiązał inaczej obiekt powiązany w tej robocie: %s, relacja „%s”."_pl,
                            isOfCentre ? "Ośrodek"_pl : "Inny wykonawca", run_.NameOf(stored), tie.relation->name));
        return true;
    });
    if (arrival.tiedBy == TiedBy::Colleague)
        TellOfReturnedTies(arrival, stored, relations);
    if (!isOfCentre) {
        NoteUntouched(stored.Parts().relations);
        NoteUntouched(relations);
    }
    const PartList<OBJRELSTC> now = object.Parts().relations;
    bool isChanged = isOfCentre ? relations != now : !std::ranges::is_permutation(relations, now);
    if (isChanged)
        object.EditParts().relations = std::move(relations);
    for (const ImportedRelation& missing : arrival.ties)
        if (missing.IsReason() && !HasReason(object, missing))
            isChanged |= SetNilReason(run_.database, object, missing.name, missing.nilReason) != SetResult::Refused;
    std::optional<CGDatabase::Untracked> fromCentre;
    if (isOfCentre)
        fromCentre.emplace(run_.database);
    if (isChanged)
        if (CQvError error = run_.database.CommitObjectChange(std::move(object), ChangeDate::AsGiven); error.IsError())
            return error;
    if (isOfCentre)
        run_.database.SetKnownRelations(arrival.object, std::move(known), std::move(received));
    else if (isChanged)
        run_.touched.push_back(arrival.object);
    return {};
}

// --- What a colleague tied or cut

// The surveyor has taken it back, tied or cut, and has not done it again since.
static bool IsGivenUp(const CGDatabase& database, const MapObject& object, const OBJRELSTC& tie, bool isTied)
{
    return Has(object.Parts().relations, tie) != isTied && qv::IsTieGivenUp(database, object, tie, isTied);
}

// The known ties as a colleague's work leaves them: with what he tied, without what he cut, and without what the
// surveyor has taken back. `known` itself means that nothing of his comes.
std::vector<OBJRELSTC> qv::ImportedTies::FindColleaguesRelations(const Arrival& arrival, const MapObject& stored,
                                                                 const std::vector<OBJRELSTC>& known)
{
    if (arrival.tiedBy == TiedBy::OlderColleague)
        return WithNewPartners(known, stored, arrival.ties);
    if (arrival.tiedBy == TiedBy::SameVersion)
        return WithTheirChanges(known, stored, arrival);
    std::vector<OBJRELSTC> received = TellsFormerTies(arrival) ? WithTheirChanges(known, stored, arrival)
                                                               : FindReceivedRelations(stored, arrival.ties);
    KeepTakenBack(arrival, stored, known, received);
    // WithTheirChanges has left these out already; what the file has now, or both had once, may hold them.
    if (std::erase_if(received, [&](const OBJRELSTC& tie) { return IsGivenUp(run_.database, stored, tie, true); }) > 0)
        run_.Tell("Nie przyjęto od innego wykonawcy powiązań, które wycofano w tej robocie"_pl, stored);
    return received;
}

// What the colleague's object was tied to before he worked on it. Of two objects that he tied or untied only one may
// have its original version in the file.
std::vector<qv::ImportedRelation> qv::ImportedTies::FindFormerTies(const Arrival& arrival) const
{
    if (const ImportedObject* original = run_.former.Find(arrival.name))
        return original->relations;
    // Of objects that the centre does not have nobody can tell.
    const auto isNew = [&](OBJHANDLE object) {
        return run_.database.GetLiveObject(object)->flags.Has(ObjectFlag::Entered);
    };
    if (isNew(arrival.object))
        return {};
    std::vector<ImportedRelation> before = run_.former.FindTiesTo(arrival.name);
    // A tie between two objects without original versions nobody has touched.
    for (const ImportedRelation& tie : arrival.ties) {
        const NamedObject* other = run_.names.Find(tie.other);
        if (!run_.former.Find(tie.other) && other && !isNew(other->handle))
            before.push_back(tie);
    }
    return before;
}

// Whether the former ties can be trusted. A file of an older program may hold no original versions although he has tied
// or cut something: then those of today would pass for the former ones.
bool qv::ImportedTies::TellsFormerTies(const Arrival& arrival) const
{
    return run_.policy.format.hasMarks && (!arrival.mayHaveTiedLast || !run_.former.IsEmpty());
}

// Adds what the colleague tied and removes what he cut. Ties that the surveyor has taken back stay so, although the
// other one has them still.
std::vector<OBJRELSTC> qv::ImportedTies::WithTheirChanges(std::vector<OBJRELSTC> relations, const MapObject& object,
                                                          const Arrival& arrival)
{
    const auto find = [&](const std::vector<ImportedRelation>& told) {
        std::vector<OBJRELSTC> ties;
        for (const ImportedRelation& wanted : told)
            if (const auto tie = !wanted.IsReason() ? FindRelation(object, wanted) : std::nullopt)
                ties.push_back(*tie);
        return ties;
    };
    const std::vector<OBJRELSTC> before = find(FindFormerTies(arrival)), now = find(arrival.ties);
    // This object is the same in both. A partner that the file changed, or that is newer here, tells of the tie itself.
    const auto isToldByOther = [&](const OBJRELSTC& tie) {
        const NamedObject* other =
            run_.names.Find(run_.database.GetLiveObject(tie.other)->ValueOf(SystemField::Identifier));
        return arrival.tiedBy == TiedBy::SameVersion && !(other && other->taken == Taken::Ours);
    };
    const auto isDeclined = [&](const OBJRELSTC& tie, bool isTied) {
        if (!IsGivenUp(run_.database, object, tie, isTied))
            return false;
        run_.Tell("Nie przyjęto od innego wykonawcy powiązań, które wycofano w tej robocie"_pl, object);
        return true;
    };
    for (const OBJRELSTC& tie : now)
        if (!Has(before, tie) && !Has(relations, tie) && !isToldByOther(tie) && !isDeclined(tie, true))
            relations.push_back(tie);
    std::erase_if(relations, [&](const OBJRELSTC& tie) {
        return Has(before, tie) && !Has(now, tie) && !isToldByOther(tie) && !isDeclined(tie, false);
    });
    return relations;
}

// An old version tells of the ties to objects that the file has brought now.
std::vector<OBJRELSTC> qv::ImportedTies::WithNewPartners(std::vector<OBJRELSTC> relations, const MapObject& object,
                                                         const std::vector<ImportedRelation>& told) const
{
    for (const ImportedRelation& wanted : told)
        if (const NamedObject* other = run_.names.Find(wanted.other); other && !other->IsAsBefore())
            if (const auto entry = FindRelation(object, wanted); entry && !Has(relations, *entry))
                relations.push_back(*entry);
    return relations;
}

// He cut or made a tie and took that back: only the mark still tells.
static bool HasTakenTiesBack(const MapObject& object, const std::vector<OBJRELSTC>& known,
                             const std::vector<OBJRELSTC>& now)
{
    return object.flags.Has(ObjectFlag::RelationChanged) && std::ranges::is_permutation(known, now);
}

// A tie that only one of the two has tells nothing of who was the last: the surveyor's stay as they are, and he is
// told.
void qv::ImportedTies::KeepTakenBack(const Arrival& arrival, const MapObject& stored,
                                     const std::vector<OBJRELSTC>& known, std::vector<OBJRELSTC>& received)
{
    const std::vector<OBJRELSTC> own = stored.Parts().relations;
    const auto tell = [&] {
        run_.Tell("Inny wykonawca nie ma zmian powiązań, które ma ta robota, pozostawiono je"_pl, stored);
    };
    if (HasTakenTiesBack(stored, known, own)) {
        std::vector<OBJRELSTC> kept = WithNewPartners(known, stored, arrival.ties);
        if (std::ranges::is_permutation(kept, received))
            return;
        tell();
        received = std::move(kept);
        return;
    }
    const auto isMissing = [&](const OBJRELSTC& tie) {
        return Has(own, tie) != Has(received, tie) && Has(known, tie) == Has(received, tie) && FileTellsOf(stored, tie);
    };
    // ReconciledRelations keeps these anyway, he only hears of it.
    if (arrival.mayHaveTiedLast && (std::ranges::any_of(own, isMissing) || std::ranges::any_of(known, isMissing)))
        tell();
}

constexpr ObjectFlags marksOfTies = ObjectFlag::RelationChanged | ObjectFlag::RelationChangedExported;

// The next object to arrive may have the same partners, which then carry marks like those of the surveyor's work.
void qv::ImportedTies::NoteUntouched(const std::vector<OBJRELSTC>& relations)
{
    for (const OBJRELSTC& tie : relations)
        if (const MapObject* other = run_.database.GetLiveObject(tie.other); other && !other->flags.HasAny(marksOfTies))
            untouched_.insert(tie.other);
}

bool qv::ImportedTies::HasMarksOfSurveyor(const MapObject& object) const
{
    return object.flags.HasAny(marksOfTies) && !untouched_.contains(object.handle);
}

// Of the ties that still come or go after KeepTakenBack. What the surveyor has tied and cut again leaves no trace but
// the marks: a tie that comes now may be a new one, or the one that he cut. The same is true of one that goes.
void qv::ImportedTies::TellOfReturnedTies(const Arrival& arrival, const MapObject& stored,
                                          const std::vector<OBJRELSTC>& relations)
{
    for (const OBJRELSTC& tie : stored.Parts().relations)
        if (const MapObject* other = run_.database.GetLiveObject(tie.other);
            other && !Has(relations, tie) && (HasMarksOfSurveyor(stored) || HasMarksOfSurveyor(*other)))
            run_.Tell(
                Format("Inny wykonawca usunął powiązanie „%s” obiektu, którego powiązania zmieniono w tej robocie"_pl,
                       tie.relation->name),
                stored);
    for (const ImportedRelation& wanted : arrival.ties) {
        const NamedObject* other = run_.names.Find(wanted.other);
        const auto tie = FindRelation(stored, wanted);
        if (tie && !(other && other->taken == Taken::New) && Has(relations, *tie) &&
            !Has(stored.Parts().relations, *tie) &&
            (HasMarksOfSurveyor(stored) || HasMarksOfSurveyor(*run_.database.GetLiveObject(tie->other))))
            run_.Tell(Format("Przyjęto od innego wykonawcy powiązanie „%s” obiektu, którego powiązania zmieniono w tej "
                             "robocie"_pl,
                             tie->relation->name),
                      stored);
    }
}

// --- What the file says of an object

std::vector<OBJRELSTC> qv::ImportedTies::FindReceivedRelations(const MapObject& object,
                                                               const std::vector<ImportedRelation>& relations) const
{
    std::vector<OBJRELSTC> received = run_.database.GetKnownRelations(object);
    std::erase_if(received, [&](const OBJRELSTC& entry) { return FileTellsOf(object, entry); });
    for (const ImportedRelation& wanted : relations)
        if (!wanted.IsReason())
            if (const auto entry = FindRelation(object, wanted);
                entry && FileTellsOf(object, *entry) && !Has(received, *entry))
                received.push_back(*entry);
    return received;
}

bool qv::IsRelationReplacedOnUpdate(std::string_view code, std::string_view relation)
{
    return !(code == "GESMSC" && (relation == "Adresy w miejscowości"_pl || relation == "Ulice w miejscowości"_pl)) &&
           !(code == "GELULI" && relation == "Adresy przy ulicy"_pl);
}

// Whether the file says if the object has this tie.
bool qv::ImportedTies::FileTellsOf(const MapObject& object, const OBJRELSTC& tie) const
{
    return run_.IsUpdate() ? IsRelationReplacedOnUpdate(object.code->name, tie.relation->name)
                           : LeadsToSource(tie) && (run_.policy.format.hasRelationsTwice || !tie.otherIsFirst);
}

bool qv::ImportedTies::LeadsToSource(const OBJRELSTC& relation) const
{
    const MapObject* other = run_.database.GetLiveObject(relation.other);
    const std::string_view identifier = other ? other->ValueOf(SystemField::Identifier) : std::string_view();
    return !identifier.empty() && (run_.names.Find(identifier) || run_.policy.objectsOfSource.contains(identifier));
}

std::optional<OBJRELSTC> qv::ImportedTies::FindRelation(const MapObject& object, const ImportedRelation& wanted) const
{
    const CGCodeRegister& codes = run_.database.GetRegister();
    const RELATIONSTC* relation = codes.GetRelation(wanted.name);
    const NamedObject* named = run_.names.Find(wanted.other);
    const MapObject* other = named             ? run_.target.GetLiveObject(named->handle)
                             : run_.IsUpdate() ? run_.target.FindByIdentifier(wanted.other) // came earlier
                                               : nullptr;
    if (other && other->flags.Has(ObjectFlag::Original)) // goes by the same name
        other = run_.database.GetLiveVersion(*other);
    if (!relation || !other)
        return std::nullopt;
    const auto isAllowed = [&](bool otherIsFirst) {
        return otherIsFirst ? codes.IsRelationAllowed(*other->code, *object.code, *relation)
                            : codes.IsRelationAllowed(*object.code, *other->code, *relation);
    };
    const bool otherIsFirst = wanted.otherIsFirst.value_or(!isAllowed(false));
    return isAllowed(otherIsFirst) ? std::optional(OBJRELSTC{relation, other->handle, otherIsFirst}) : std::nullopt;
}
