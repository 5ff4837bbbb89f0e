#include "core/editing/reconciliation.h"

#include "core/attributes/attributes.h"
#include "core/coretext.h"
#include "core/database/exportmarks.h"
#include "core/database/handedindrawing.h"
#include "core/database/jobbinding.h"
#include "core/database/unknownvalues.h"
#include "core/editing/drawingchanges.h"
#include "core/editing/objectparts.h"
#include "qvcommon/text/numbers.h"

#include <algorithm>
#include <cmath>
#include <map>

namespace {

using qv::AttributeDifference;
using qv::HasSameData;
using qv::Version;

constexpr std::array vertexLists = {&PartsView::visible, &PartsView::primary};

// --- Shapes

// The centre gives back what it accepted in whole centimetres.
constexpr double Rounding = 0.00501;

bool IsSamePlace(const CQvPoint2& a, const CQvPoint2& b, double tolerance)
{
    return a == b || (std::abs(a.x - b.x) <= tolerance && std::abs(a.y - b.y) <= tolerance);
}

bool IsSamePoint(const MapObject& a, const MapObject& b, double tolerance)
{
    return a.code->type == b.code->type && IsSamePlace(a.position, b.position, tolerance);
}

// A point with a record of its own is the same wherever it lies: its place is its own affair.
bool IsSameVertex(const CGDatabase& database, const VERTSTC& a, const VERTSTC& b, double tolerance)
{
    if (a.flags != b.flags)
        return false;
    const MapObject *one = database.GetVertexPoint(a), *other = database.GetVertexPoint(b);
    if (!one || !other || one->IsVertexPoint() != other->IsVertexPoint())
        return false;
    return one->IsVertexPoint() ? IsSamePlace(one->position, other->position, tolerance)
                                : database.GetLiveVersion(*one) == database.GetLiveVersion(*other);
}

bool HasSameShape(const CGDatabase& database, const MapObject& a, const MapObject& b, double tolerance = 0)
{
    if (a.Kind() == ObjectKind::Point)
        return IsSamePoint(a, b, tolerance);
    if (a.Kind() < ObjectKind::Line || a.Kind() != b.Kind())
        return qv::HaveEqualGeometry(a, b);
    return std::ranges::all_of(vertexLists, [&](const auto list) {
        return std::ranges::equal(a.Parts().*list, b.Parts().*list, [&](const VERTSTC& one, const VERTSTC& other) {
            return IsSameVertex(database, one, other, tolerance);
        });
    });
}

// A file loses the last digits of a computed place, and tells a plain vertex by its place alone. Several of these may
// lie there: the object stays on its own.
void StayInPlace(const CGDatabase& database, MapObject& received, const MapObject& current)
{
    constexpr double lostInFiles = 5e-6; // metres
    if (IsSamePlace(received.position, current.position, lostInFiles))
        received.position = current.position;
    std::map<std::pair<double, double>, std::uint32_t> own;
    for (const VERTSTC& vertex : current.Parts().Vertices())
        if (const MapObject* point = database.GetVertexPoint(vertex); point && point->IsVertexPoint())
            own.try_emplace({point->position.x, point->position.y}, vertex.point);
    if (own.empty())
        return;
    received.EditVertices([&](VERTSTC& vertex) {
        const MapObject* point = database.GetVertexPoint(vertex);
        if (!point || !point->IsVertexPoint())
            return;
        if (const auto there = own.find({point->position.x, point->position.y}); there != own.end())
            vertex.point = there->second;
    });
}

// --- Reasons for missing relations

using NilReasons = std::map<const RELATIONSTC*, NILREASON>;

NilReasons ReasonsOf(const MapObject& object)
{
    NilReasons reasons;
    for (const NILREASONSTC& entry : object.Parts().nilReasons)
        if (entry.relation)
            reasons[entry.relation] = entry.reason;
    return reasons;
}

void SetReasons(MapObject& object, const NilReasons& reasons)
{
    if (ReasonsOf(object) == reasons)
        return;
    std::vector<NILREASONSTC>& entries = object.EditParts().nilReasons;
    std::erase_if(entries, [](const NILREASONSTC& entry) { return entry.relation != nullptr; });
    for (const auto& [relation, reason] : reasons)
        entries.push_back({nullptr, relation, 0, reason});
}

// What he said of a relation stays; in everything else the centre is right.
NilReasons ReconciledReasons(const MapObject& original, const MapObject& received, const MapObject& current)
{
    const NilReasons known = ReasonsOf(original), own = ReasonsOf(current);
    NilReasons result = ReasonsOf(received);
    const auto reasonIn = [](const NilReasons& reasons, const RELATIONSTC* relation) {
        const auto found = reasons.find(relation);
        return found == reasons.end() ? NILREASON::None : found->second;
    };
    for (const NilReasons* some : {&known, &own})
        for (const auto& [relation, unused] : *some)
            if (const NILREASON reason = reasonIn(own, relation); reason == reasonIn(known, relation))
                continue;
            else if (reason == NILREASON::None)
                result.erase(relation);
            else
                result[relation] = reason;
    return result;
}

// --- Data

bool Names(const std::vector<AttributeDifference>& differences, const AttributeDifference& wanted)
{
    return std::ranges::any_of(differences, [&](const AttributeDifference& one) {
        return wanted.group.empty() ? one.field == wanted.field : one.group == wanted.group;
    });
}

qv::Standing StandingOf(const CGDatabase& database, const MapObject& current, const MapObject* original)
{
    if (current.flags.Has(ObjectFlag::Entered))
        return qv::Standing::New;
    if (!original)
        return qv::Standing::Untold;
    // An update may bring what was accepted before the program hears of that: the whole object, whatever was changed.
    const bool mayBeAccepted = current.flags.Has(ObjectFlag::Accepted) ||
                               (current.flags.HasAny(AnyChange) && current.flags.HasAny(qv::AnyExportedChange));
    if (!mayBeAccepted)
        return qv::Standing::Changed;
    return HasSameData(database, *original, current) ? qv::Standing::TakenBack : qv::Standing::ChangedSince;
}

// Where both have a part otherwise. What he has not touched since he handed it in the centre has corrected.
bool IsYounger(const CGDatabase& database, const MapObject& current, std::string_view part, const qv::MeetingRule& rule)
{
    const bool wasHandedIn = rule.standing != qv::Standing::Changed;
    return rule.isYounger && (!wasHandedIn || database.MayBeChangedSince(current, part));
}

std::string_view PartOf(const AttributeDifference& difference)
{
    return difference.group.empty() ? difference.field : difference.group;
}

// The centre sends back what it was handed, in whole centimetres.
bool HasDataAsHandedIn(const CGDatabase& database, const MapObject& current, const MapObject& received)
{
    return current.flags.HasAny(qv::AnyExportedChange | ObjectFlag::Accepted) &&
           HasSameData(database, current, received, Rounding);
}

// Something that he changed before he handed it in, and not since, has come from the centre.
bool HoldsDataHandedIn(const CGDatabase& database, const MapObject& current, const MapObject& original,
                       const MapObject& received)
{
    const auto isAsHandedIn = [&](std::string_view part) {
        return !current.flags.HasAny(AnyChange) || !database.MayBeChangedSince(current, part);
    };
    if (current.code != original.code && current.code == received.code && isAsHandedIn(SystemField::Code))
        return true;
    if (!HasSameShape(database, original, current) && HasSameShape(database, current, received, Rounding) &&
        isAsHandedIn(ShapePart))
        return true;
    const auto missing = qv::CompareAttributes(database, current, received, Rounding);
    return std::ranges::any_of(qv::CompareAttributes(database, original, current), [&](const AttributeDifference& own) {
        return !Names(missing, own) && isAsHandedIn(PartOf(own));
    });
}

// An update may bring what the centre accepted before the program hears of that; then the object shows it.
bool IsDrawingAccepted(const CGDatabase& database, const MapObject& current, const MapObject* original,
                       const MapObject& handedIn, const MapObject& received)
{
    // He has worked on and handed that in, too, and the centre may send the first stage only now.
    if (current.flags.Has(ObjectFlag::Accepted) && qv::IsUnanswered(current.flags))
        return qv::HoldsDrawingOf(received, handedIn, original ? *original : MapObject());
    if (!original || current.flags.Has(ObjectFlag::Accepted) || !current.flags.HasAny(qv::AnyExportedChange))
        return true;
    return !IsRejected(database.GetJob()) && !qv::HasSameDrawing(*original, handedIn) &&
           (qv::HoldsDrawingOf(received, handedIn, *original) ||
            HoldsDataHandedIn(database, current, *original, received));
}

// The version whose labels and symbols both sides began with.
MapObject FindCommonDrawing(const CGDatabase& database, const MapObject& current, const MapObject* original,
                            const MapObject& received)
{
    if (!current.flags.HasAny(qv::AnyExportedChange) && !database.IsAccepted(current))
        return original ? qv::WithFirstPlaces(*original, received, current) : MapObject();
    MapObject handedIn = qv::WithDrawingHandedIn(database, current);
    const bool isAccepted = IsDrawingAccepted(database, current, original, handedIn, received);
    return qv::WithFirstPlaces(isAccepted ? std::move(handedIn)
                               : original ? *original
                                          : MapObject(),
                               received, current);
}

// Labels go along with a point that he moves. Where it does not stay there, they have to come back.
MapObject WithLabelsBack(const CGDatabase& database, MapObject current, const MapObject* original,
                         const CQvPoint2& place)
{
    const bool mayBeAccepted = current.flags.HasAny(qv::AnyExportedChange) || database.IsAccepted(current);
    const bool goesBack =
        original && !mayBeAccepted && current.Kind() == ObjectKind::Point && place != current.position;
    return goesBack ? qv::WithPlacesBack(std::move(current), *original) : current;
}

// Gives whether he has to choose.
bool Propose(qv::VersionMerge& merge, const qv::Proposal& proposal)
{
    if (proposal.code == Version::Current)
        merge.TakeCode(Version::Current);
    if (proposal.shape == Version::Current)
        merge.TakeGeometry(Version::Current);
    for (std::size_t i = 0; i < proposal.values.size(); ++i)
        if (proposal.values[i])
            merge.TakeAttribute(i, *proposal.values[i]);
    return proposal.isAsked;
}

// Nothing when there is no version of the centre to compare with.
std::optional<CGDatabase::Differences> FindDifferences(const CGDatabase& database, OBJHANDLE handle)
{
    const MapObject* object = database.GetLiveObject(handle);
    const MapObject* original = object ? database.GetLiveObject(object->original) : nullptr;
    if (!original || qv::CameWithFile(original->flags))
        return {};
    const auto keyOf = [](const OBJRELSTC& entry) { return std::pair(entry.other, entry.relation); };
    std::vector<OBJRELSTC> before = database.GetKnownRelations(*object), relations = object->Parts().relations;
    std::ranges::sort(before, {}, keyOf);
    std::ranges::sort(relations, {}, keyOf);
    // What became of it at the centre is of another kind, and nothing to go back to.
    const std::string_view known = original->ValueOf(SystemField::Counter),
                           newest = object->ValueOf(SystemField::Counter);
    const bool isOtherThere = !known.empty() && !newest.empty() && known != newest;
    return CGDatabase::Differences{.data = isOtherThere || !HasSameData(database, *original, *object) ||
                                           !qv::HaveSameUnknownValues(*original, *object),
                                   .drawing = !qv::HasSameDrawing(*original, *object),
                                   .relations = !std::ranges::equal(before, relations, {}, keyOf, keyOf)};
}

} // namespace

bool qv::HasSameData(const CGDatabase& database, const MapObject& a, const MapObject& b, double tolerance)
{
    return a.code == b.code && HasSameShape(database, a, b, tolerance) &&
           CompareAttributes(database, a, b, tolerance).empty() && ReasonsOf(a) == ReasonsOf(b);
}

// Of a new object the centre sends what it was handed: what differs was changed here since then, or corrected there.
// What he has no value for was added there.
static qv::Proposal DecideWithoutCommon(const CGDatabase& database, const qv::VersionMerge& merge,
                                        const qv::MeetingRule& rule)
{
    const MapObject& current = merge.GetCurrent();
    const auto dateOf = [](const MapObject& object) { return object.ValueOf(SystemField::ModificationDate); };
    // The centre can have it only from another copy of this job: then dates tell which version is the younger one.
    const bool isOfOtherCopy =
        rule.standing == qv::Standing::New && !current.flags.HasAny(qv::AnyExportedChange | ObjectFlag::Accepted);
    const bool isYounger = !isOfOtherCopy || dateOf(current) >= dateOf(merge.GetReceived());
    const auto isHis = [&](std::string_view part) { return isYounger && IsYounger(database, current, part, rule); };
    const auto sideOf = [&](std::string_view part) { return isHis(part) ? Version::Current : Version::Received; };
    qv::Proposal proposal{
        .code = sideOf(SystemField::Code), .shape = sideOf(ShapePart), .isAsked = merge.HasDifferences()};
    for (const AttributeDifference& difference : merge.GetAttributes())
        proposal.values.push_back(
            difference.current.hasValue && isHis(PartOf(difference)) ? std::optional(Version::Current) : std::nullopt);
    return proposal;
}

qv::Proposal qv::Decide(const CGDatabase& database, const VersionMerge& merge, const MapObject* common,
                        const MeetingRule& rule)
{
    if (!common || rule.isAsked == MeetingRule::Asked::ForAnyDifference)
        return DecideWithoutCommon(database, merge, rule);
    const MapObject &current = merge.GetCurrent(), &received = merge.GetReceived();
    const auto ours = CompareAttributes(database, *common, current),
               theirs = CompareAttributes(database, *common, received, Rounding);
    const bool ownCode = common->code != current.code, theirCode = common->code != received.code;
    const bool ownShape = !HasSameShape(database, *common, current),
               theirShape = !HasSameShape(database, *common, received, Rounding);
    const auto sideOf = [&](bool isOwn, bool isTheirs, std::string_view part) {
        const bool isKept = isOwn ? !isTheirs || IsYounger(database, current, part, rule)
                                  : isTheirs && rule.countsFrom == MeetingRule::From::Received &&
                                        IsYounger(database, current, part, rule);
        return isKept ? Version::Current : Version::Received;
    };
    Proposal proposal{.code = sideOf(ownCode, theirCode, SystemField::Code),
                      .shape = sideOf(ownShape, theirShape, ShapePart)};
    bool ownData = ownCode, theirData = theirCode;
    for (const AttributeDifference& difference : merge.GetAttributes()) {
        const bool isOwn = Names(ours, difference), isTheirs = Names(theirs, difference);
        const Version side = sideOf(isOwn, isTheirs, PartOf(difference));
        const bool isSaid = side == Version::Current || (isTheirs && !isOwn);
        proposal.values.push_back(isSaid ? std::optional(side) : std::nullopt);
        // Whoever removed an object has nothing to say about its new values.
        ownData |= isOwn && (!difference.IsStatus() || isTheirs);
        theirData |= isTheirs;
    }
    // What he changed after handing it in may be to go back to what the original version says; and the centre may have
    // gone back there after it accepted his change.
    const bool asksForNews = rule.isAsked == MeetingRule::Asked::ForAnyNews;
    const bool isGoneAgain = asksForNews && current.flags.Has(ObjectFlag::ChangedExported) &&
                             HasSameData(database, *common, received, Rounding);
    const bool isAhead = asksForNews && (theirData || theirShape || (ownData && isGoneAgain));
    proposal.isAsked = isAhead || (ownData && theirData) || (ownShape && theirShape && merge.CanChooseGeometry()) ||
                       (ownShape && theirCode) || (ownCode && theirShape) || !merge.GetRelations().empty();
    return proposal;
}

bool qv::HasOwnWork(const MapObject& stored)
{
    const ObjectFlags own = IsUnanswered(stored.flags) ? AnyChange | AnyExportedChange : AnyChange;
    return stored.original ||
           stored.flags.HasAny(own.Without(ObjectFlag::RelationChanged | ObjectFlag::RelationChangedExported));
}

bool qv::MayAskAboutUpdate(const MapObject& stored)
{
    using enum ObjectFlag;
    // What was handed in and arranged anew since may have been accepted meanwhile.
    const bool isHandedInTwice = stored.flags.HasAny(AnyChange) && stored.flags.HasAny(AnyExportedChange);
    return HasOwnWork(stored) &&
           (isHandedInTwice || !stored.original || stored.flags.HasAny(Entered | Changed | ChangedExported | Accepted));
}

qv::Result<OBJHANDLE> MergeObjectData(CGDatabase& database, OBJHANDLE stored, MapObject received,
                                      const MergeChooser& choose)
{
    using namespace qv;
    const MapObject* live = database.GetLiveObject(stored);
    if (!live || !received.code)
        return CQvError(CoreText(6049)).SetErrFileAndLine();
    const MapObject current = *live;
    const std::string identifier(current.ValueOf(SystemField::Identifier));
    const MapObject* original = database.GetLiveObject(current.original);
    StayInPlace(database, received, current);
    const NilReasons reasons = ReasonsOf(received);
    received = CopyObjectParts(database, std::move(received), current, ObjectPart::AllRelations);
    SetReasons(received, reasons);
    MapObject known = received; // the version to go back to
    if (!known.Parts().relations.empty() || !database.GetKnownRelations(current).empty())
        known.EditParts().relations = database.GetKnownRelations(current);

    CQvError error;
    if (!HasOwnWork(current) || !received.active) {
        error = database.StoreReceived(stored, std::move(received), known);
    } else {
        VersionMerge merge(database, stored, received); // holds the points that its result needs
        merge.JoinUnknownValues(original, Version::Received);
        const MeetingRule& rule = RuleFor(StandingOf(database, current, original));
        if (!HasDataAsHandedIn(database, current, merge.GetReceived())) {
            const bool hasToChoose = Propose(merge, Decide(database, merge, original, rule));
            // Where both changed it he looks at the result, also when each changed something else.
            const bool isShown = hasToChoose || (current.flags.Has(ObjectFlag::Changed) && merge.HasDifferences());
            if (isShown && !choose(merge))
                return CQvError(CoreText(1303), {}, CQvError::CodeCancelled).SetErrFileAndLine();
        }
        MapObject result = merge.Build();
        if (rule.countsFrom != MeetingRule::From::Nothing) {
            const bool isTakenBack = rule.countsFrom == MeetingRule::From::Received;
            SetReasons(result, ReconciledReasons(isTakenBack ? received : *original, received, current));
        } else {
            SetReasons(result, reasons);
        }
        result = WithOwnDrawing(std::move(result), received, FindCommonDrawing(database, current, original, received),
                                WithLabelsBack(database, current, original, result.position));
        error = database.StoreReceived(stored, std::move(result), known);
    }
    if (error.IsError())
        return error;
    const MapObject* there = database.GetLiveObject(stored);
    if (!there)
        there = database.FindByIdentifier(identifier);
    return there ? there->handle : OBJHANDLE();
}

CQvError qv::JoinWork(CGDatabase& database, OBJHANDLE stored, ColleaguesVersion theirs, const MergeChooser& choose,
                      const std::function<CQvError(MapObject)>& store)
{
    const MapObject current = *database.GetLiveObject(stored);
    StayInPlace(database, theirs.object, current);
    const MapObject received = CopyObjectParts(database, std::move(theirs.object), current, ObjectPart::AllRelations);
    const MapObject* original = database.GetLiveObject(current.original);
    // The surveyor has taken it back, or somebody has worked since on what the other one removed.
    const bool isRemoval = current.active && !received.active;
    if (theirs.isOlder && (isRemoval || (original && HasSameData(database, *original, current))))
        return {};
    // What he handed in has come back from the centre.
    if (theirs.isOfOlderMap && !received.flags.HasAny(AnyChange) && IsAsHandedIn(database, received, current))
        return {};
    VersionMerge merge(database, stored, received); // holds the points that its result needs
    merge.JoinUnknownValues(theirs.before, theirs.isOlder ? Version::Current : Version::Received);
    const MeetingRule rule{Standing::Changed, MeetingRule::From::Original, theirs.isOlder,
                           MeetingRule::Asked::ForWhatBothChanged};
    const bool isQuestion = Propose(merge, Decide(database, merge, theirs.before, rule));
    // The surveyor removed it, and the other one has worked on it since.
    const bool isAliveAgain = received.active && !current.active;
    if ((isQuestion || isAliveAgain) && !theirs.isOlder && !choose(merge))
        return CQvError(CoreText(1303), {}, CQvError::CodeCancelled).SetErrFileAndLine();
    MapObject result = WithOwnDrawing(merge.Build(), received, theirs.before ? *theirs.before : MapObject(), current,
                                      theirs.isOlder ? MovedByBoth::StaysOwn : MovedByBoth::IsReceived);
    if (!merge.Takes(Version::Received) && HasSameDrawing(result, current))
        return {};
    // It tells what the centre has, and that is no matter between the two.
    for (const std::string_view field : {SystemField::Counter, SystemField::VersionNumber})
        static_cast<void>(SetAttrValue(database, result, field, current.ValueOf(field)));
    return store(std::move(result));
}

bool qv::IsAsHandedIn(const CGDatabase& database, const MapObject& current, const MapObject& received)
{
    return HasDataAsHandedIn(database, current, received) && HasSameDrawing(current, received);
}

void qv::MarkWhatDiffers(CGDatabase& database, OBJHANDLE object)
{
    if (const auto differences = FindDifferences(database, object))
        database.SettleMarks(object, *differences);
}

void qv::MarkWhatOthersChanged(CGDatabase& database, OBJHANDLE object)
{
    if (auto differences = FindDifferences(database, object)) {
        differences->isUnanswered = true;
        database.SettleMarks(object, *differences);
    }
}
