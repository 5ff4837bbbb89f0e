// The three roads on which an object of a file meets the one that the job has already:
//   plain       the newer one of the two counts
//   colleague   what both surveyors changed is put together, and the surveyor is asked where they differ
//   centre      the surveyor's work stays, everything else is as the centre says, see reconciliation.h
#include "core/attributes/attributes.h"
#include "core/database/exportmarks.h"
#include "core/editing/drawingchanges.h"
#include "core/editing/objectparts.h"
#include "core/editing/reconciliation.h"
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

// What tells of a surveyor's work on an object.
constexpr ObjectFlags ofSurveyor = AnyChange | qv::AnyExportedChange | ObjectFlag::Entered;

bool IsVersionOf(const MapObject& received, const MapObject& stored)
{
    return std::ranges::all_of(std::array<std::string_view, 2>{"_counter", "_version_number"},
                               [&](std::string_view field) {
                                   const std::string_view value = received.ValueOf(field);
                                   return !value.empty() && value == stored.ValueOf(field);
                               });
}

// Which version is the newer one.
std::strong_ordering CompareDates(const MapObject& imported, const MapObject& stored)
{
    constexpr std::string_view field = "_modification_date";
    return imported.ValueOf(field) <=> stored.ValueOf(field);
}

bool IsReason(const qv::ImportedRelation& relation)
{
    return relation.nilReason != NILREASON::None;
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
    // When the surveyor changed the object tells nothing of the centre's versions.
    const MapObject* original =
        RoadOf(received) == ImportRoad::Centre ? database_.GetLiveObject(stored.original) : nullptr;
    return CompareDates(received, original ? *original : stored) <= 0;
}

void qv::ImportSession::KeepStored(const MapObject& stored, ImportedObject&& imported)
{
    const bool isOlder = CompareDates(imported.object, stored) < 0;
    if (!known_.Add(imported.name, {stored.handle, true, isOlder}))
        return; // it came with this file
    ++alreadyThere_;
    if (isOlder && !IsUpdate() && imported.object.flags.HasAny(ofSurveyor))
        older_.push_back(std::move(imported));
}

CQvError qv::ImportSession::Meet(const MapObject& stored, ImportedObject&& imported, bool isLast)
{
    isPartInJob_ = true;
    if (IsKnown(imported.object, stored)) {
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
    if (!MeetsWork(stored))
        return StoreOver(stored, imported);
    return RoadOf(imported.object) == ImportRoad::Centre ? StoreNewerVersion(stored, imported)
                                                         : StoreOfColleague(stored, imported);
}

bool qv::ImportSession::MeetsWork(const MapObject& stored) const
{
    return IsUpdate() || (policy_.road == ImportRoad::Colleague &&
                          (stored.original || stored.flags.HasAny(AnyChange | AnyExportedChange)));
}

CQvError qv::ImportSession::StoreNewerVersion(const MapObject& stored, ImportedObject& imported)
{
    if (CQvError refused = CheckRight(stored, imported.object.active ? CodeRight::Edit : CodeRight::Remove);
        refused.IsError())
        return refused.SetErrFileAndLine();
    const MapObject* original = database_.GetLiveObject(stored.original);
    const MapObject& known = original ? *original : stored;
    KeepHiddenNumbers(imported.object, known);
    TakeReasons(database_, imported, known);
    // One side removed what the other one changed. That is not asked about, but his new objects may stand in its place.
    if (stored.active != imported.object.active && stored.flags.HasAny(AnyChange | AnyExportedChange))
        log_.Add(Format(stored.active ? "Ośrodek usunął obiekt zmieniony w tej robocie: %s %s (%s)."_pl
                                      : "Ośrodek zmienił obiekt usunięty w tej robocie: %s %s (%s)."_pl,
                        stored.code->name, database_.GetObjectName(stored), stored.ValueOf("_identifier")));
    const bool isHandedIn = stored.flags.HasAny(AnyExportedChange) && !stored.flags.Has(ObjectFlag::Accepted);
    bool isAsked = false, givesUp = false;
    const Result<OBJHANDLE> there =
        Reconcile(database_, stored.handle, std::move(imported.object), [&](VersionMerge& merge) {
            isAsked = true;
            const bool isChosen = host_.ChooseVersions(merge);
            givesUp = merge.Takes(Version::Received);
            return isChosen;
        });
    if (there.IsError())
        return there.error;
    ++loaded_;
    known_.Set(imported.name, {there.value});
    received_.push_back(there.value);
    if (!isAsked)
        changed_.push_back(there.value);
    if (isHandedIn && givesUp)
        chosenAgain_.push_back(there.value);
    (IsUpdate() ? openRelations_ : metRelations_).push_back({there.value, true, std::move(imported.relations)});
    return {};
}

CQvError qv::ImportSession::StoreOfColleague(const MapObject& stored, ImportedObject& imported)
{
    const MapObject current = stored;
    const MapObject* original = database_.GetLiveObject(current.original);
    const MapObject received = CopyObjectParts(database_, std::move(imported.object), current, ObjectPart::Relations);
    VersionMerge merge(database_, current.handle, received); // holds the points that its result needs
    if ((original ? ProposeVersions(database_, merge, *original) : merge.HasDifferences()) &&
        !host_.ChooseVersions(merge))
        return StoppedByUser();
    imported.object = WithOwnDrawing(merge.Build(), received, original ? *original : MapObject(), current);
    imported.object.flags = received.flags;
    withOriginals_.push_back(current.handle);
    return StoreOver(stored, imported);
}

std::vector<OBJRELSTC> qv::ImportSession::FindReceivedRelations(const MapObject& object,
                                                                const std::vector<ImportedRelation>& relations) const
{
    // The file says nothing of these.
    std::vector<OBJRELSTC> received = database_.GetKnownRelations(object);
    const auto isReplaced = [&](const OBJRELSTC& entry) {
        return IsUpdate() ? IsRelationReplacedOnUpdate(object.code->name, entry.relation->name) : LeadsToSource(entry);
    };
    std::erase_if(received, isReplaced);
    for (const ImportedRelation& wanted : relations)
        if (wanted.nilReason == NILREASON::None)
            if (const auto entry = FindRelation(object, wanted); entry && isReplaced(*entry) && !Has(received, *entry))
                received.push_back(*entry);
    return received;
}

CQvError qv::ImportSession::ReconcileRelations(const std::vector<OpenRelations>& all)
{
    return ForEachOpenRelations(all, [this](const OpenRelations& open, const MapObject& stored) -> CQvError {
        std::vector<OBJRELSTC> known = database_.GetKnownRelations(stored);
        std::vector<OBJRELSTC> received = FindReceivedRelations(stored, open.relations);
        MapObject object = stored;
        std::vector<OBJRELSTC> relations = ReconciledRelations(known, received, object.Parts().relations);
        std::erase_if(relations, [&](const OBJRELSTC& tie) {
            if (Has(stored.Parts().relations, tie) || !IsTiedOtherwise(database_, stored, tie))
                return false;
            log_.Add(Format("Ośrodek powiązał inaczej obiekt powiązany w tej robocie: %s %s (%s), relacja „%s”."_pl,
                            stored.code->name, database_.GetObjectName(stored), stored.ValueOf("_identifier"),
                            tie.relation->name));
            return true;
        });
        bool isChanged = relations != object.Parts().relations;
        if (isChanged)
            object.EditParts().relations = std::move(relations);
        for (const ImportedRelation& missing : open.relations)
            if (IsReason(missing))
                isChanged |= SetNilReason(database_, object, missing.name, missing.nilReason) != SetResult::Refused;
        if (isChanged)
            if (CQvError error = database_.CommitObjectChange(std::move(object)); error.IsError())
                return error;
        database_.SetKnownRelations(open.owner, std::move(known), std::move(received));
        return {};
    });
}
