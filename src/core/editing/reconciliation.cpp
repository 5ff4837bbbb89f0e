#include "core/editing/reconciliation.h"

#include "core/attributes/attributes.h"
#include "core/coretext.h"
#include "core/database/exportmarks.h"
#include "core/editing/objectparts.h"

#include <algorithm>
#include <map>
#include <tuple>

namespace {

using qv::AttributeDifference;
using qv::Version;

constexpr std::array vertexLists = {&ObjectParts::visible, &ObjectParts::primary};

// --- Shapes

// A point with a record of its own is the same wherever it lies: its place is its own affair.
bool IsSameVertex(const CGDatabase& database, const VERTSTC& a, const VERTSTC& b)
{
    if (a.flags != b.flags)
        return false;
    const MapObject *one = database.GetVertexPoint(a), *other = database.GetVertexPoint(b);
    if (!one || !other || one->IsVertexPoint() != other->IsVertexPoint())
        return false;
    return one->IsVertexPoint() ? one->position == other->position
                                : database.GetLiveVersion(*one) == database.GetLiveVersion(*other);
}

bool HasSameShape(const CGDatabase& database, const MapObject& a, const MapObject& b)
{
    if (a.Kind() < ObjectKind::Line || a.Kind() != b.Kind())
        return qv::HaveEqualGeometry(a, b);
    return std::ranges::all_of(vertexLists, [&](const auto list) {
        return std::ranges::equal(a.Parts().*list, b.Parts().*list, [&](const VERTSTC& one, const VERTSTC& other) {
            return IsSameVertex(database, one, other);
        });
    });
}

// Several plain points may lie at one place: the object stays on its own.
void StayOnVertices(const CGDatabase& database, MapObject& received, const MapObject& current)
{
    std::map<std::pair<double, double>, std::uint32_t> own;
    for (const auto list : vertexLists)
        for (const VERTSTC& vertex : current.Parts().*list)
            if (const MapObject* point = database.GetVertexPoint(vertex); point && point->IsVertexPoint())
                own.try_emplace({point->position.x, point->position.y}, vertex.point);
    if (own.empty())
        return;
    for (const auto list : vertexLists)
        for (std::size_t i = 0; i < (received.Parts().*list).size(); ++i) {
            const MapObject* point = database.GetVertexPoint((received.Parts().*list)[i]);
            if (!point || !point->IsVertexPoint())
                continue;
            if (const auto there = own.find({point->position.x, point->position.y}); there != own.end())
                (received.EditParts().*list)[i].point = there->second;
        }
}

// --- Labels and symbols

auto KeyOf(const DESCPLACESTC& place)
{
    return std::tuple(place.scaleName.View(), place.secondName.View(), place.key.View(), place.number);
}
auto KeyOf(const SYMBPLACESTC& place)
{
    return std::tuple(place.scaleName.View(), place.key, place.kind == SYMBPLACESTC::Kind::Hidden);
}

bool IsSame(const DESCPLACESTC& a, const DESCPLACESTC& b)
{
    return a.alignment == b.alignment && a.heightFactor == b.heightFactor && a.position == b.position &&
           a.angle == b.angle && a.leader == b.leader && a.flags == b.flags;
}
bool IsSame(const SYMBPLACESTC& a, const SYMBPLACESTC& b)
{
    return a.kind == b.kind && a.position == b.position && std::ranges::equal(a.parameters, b.parameters) &&
           a.flags == b.flags;
}

// Who edits an object loses what was drawn for it alone; that is no change of its own.
bool IsOwnDrawing(const DESCPLACESTC&)
{
    return false;
}
bool IsOwnDrawing(const SYMBPLACESTC& place)
{
    return place.kind == SYMBPLACESTC::Kind::OwnPrimitives;
}

template <typename Place>
const Place* FindPlace(const std::vector<Place>& places, const Place& wanted)
{
    const auto found = std::ranges::find_if(places, [&](const Place& place) {
        return IsOwnDrawing(place) == IsOwnDrawing(wanted) && KeyOf(place) == KeyOf(wanted);
    });
    return found == places.end() ? nullptr : &*found;
}

template <typename Place>
bool IsSameIn(const std::vector<Place>& places, const Place& place)
{
    const Place* other = FindPlace(places, place);
    return other && IsSame(*other, place);
}

template <typename Place>
bool HasSamePlaces(const std::vector<Place>& a, const std::vector<Place>& b)
{
    const auto isIn = [](const std::vector<Place>& places) {
        return [&places](const Place& place) { return IsOwnDrawing(place) || IsSameIn(places, place); };
    };
    return std::ranges::all_of(a, isIn(b)) && std::ranges::all_of(b, isIn(a));
}

template <typename Place>
std::vector<Place> KeepOwnPlaces(const std::vector<Place>& original, const std::vector<Place>& received,
                                 const std::vector<Place>& current)
{
    std::vector<Place> result;
    for (const Place& place : received) {
        const Place *before = FindPlace(original, place), *own = FindPlace(current, place);
        const bool isOwn = !IsOwnDrawing(place) && (own ? !before || !IsSame(*before, *own) : before != nullptr);
        if (!isOwn)
            result.push_back(place);
        else if (own)
            result.push_back(*own);
    }
    for (const Place& place : current)
        if (!IsOwnDrawing(place) && !FindPlace(received, place) && !IsSameIn(original, place))
            result.push_back(place);
    return result;
}

void KeepOwnDrawing(MapObject& result, const MapObject& original, const MapObject& received, const MapObject& current)
{
    const ObjectParts &before = original.Parts(), &theirs = received.Parts(), &own = current.Parts();
    auto labels = KeepOwnPlaces(before.descriptionPlacements, theirs.descriptionPlacements, own.descriptionPlacements);
    auto symbols = KeepOwnPlaces(before.symbolPlacements, theirs.symbolPlacements, own.symbolPlacements);
    if (labels.empty() && symbols.empty() && result.Parts().descriptionPlacements.empty() &&
        result.Parts().symbolPlacements.empty())
        return;
    ObjectParts& parts = result.EditParts();
    parts.descriptionPlacements = std::move(labels);
    parts.symbolPlacements = std::move(symbols);
    parts.ownPrimitives = theirs.ownPrimitives;
}

// --- Data

bool Names(const std::vector<AttributeDifference>& differences, const AttributeDifference& wanted)
{
    return std::ranges::any_of(differences, [&](const AttributeDifference& one) {
        return wanted.group.empty() ? one.field == wanted.field : one.group == wanted.group;
    });
}

// Proposes what only one side changed. Gives whether both changed the same part, so that he has to choose.
bool Propose(const CGDatabase& database, qv::VersionMerge& merge, const MapObject& original)
{
    const MapObject &current = merge.GetCurrent(), &received = merge.GetReceived();
    const auto ofSurveyor = qv::CompareAttributes(database, original, current),
               ofCentre = qv::CompareAttributes(database, original, received);
    const bool ownCode = original.code != current.code, theirCode = original.code != received.code;
    const bool ownShape = !HasSameShape(database, original, current),
               theirShape = !HasSameShape(database, original, received);
    bool ownData = ownCode, theirData = theirCode;
    if (ownCode && !theirCode)
        merge.TakeCode(Version::Current);
    if (ownShape && !theirShape)
        merge.TakeGeometry(Version::Current);
    for (std::size_t i = 0; i < merge.GetAttributes().size(); ++i) {
        const AttributeDifference& difference = merge.GetAttributes()[i];
        const bool isOwn = Names(ofSurveyor, difference), isTheirs = Names(ofCentre, difference);
        if (isOwn != isTheirs)
            merge.TakeAttribute(i, isOwn ? Version::Current : Version::Received);
        // Whoever removed an object has nothing to say about its new values.
        ownData |= isOwn && (!difference.IsStatus() || isTheirs);
        theirData |= isTheirs;
    }
    // What he changed after handing it in may be to go back to what the original version says.
    const bool isAhead = current.flags.Has(ObjectFlag::Accepted) && (theirData || theirShape);
    return isAhead || (ownData && theirData) || (ownShape && theirShape && merge.CanChooseGeometry()) ||
           (ownShape && theirCode) || (ownCode && theirShape) || !merge.GetRelations().empty();
}

} // namespace

qv::Result<OBJHANDLE> qv::Reconcile(CGDatabase& database, OBJHANDLE stored, MapObject received,
                                    const MergeChooser& choose)
{
    const MapObject current = *database.GetLiveObject(stored);
    const std::string identifier(current.ValueOf("_identifier"));
    const MapObject* original = database.GetLiveObject(current.original);
    const bool isChanged = original || current.flags.HasAny(AnyChange | AnyExportedChange);
    StayOnVertices(database, received, current);
    received = CopyObjectParts(database, std::move(received), current, ObjectPart::Relations);
    MapObject known = received; // the version to go back to
    if (!known.Parts().relations.empty() || !database.GetKnownRelations(current).empty())
        known.EditParts().relations = database.GetKnownRelations(current);

    CQvError error;
    if (!isChanged || !received.active) {
        error = database.StoreReceived(stored, std::move(received), known);
    } else {
        VersionMerge merge(database, stored, received); // holds the points that its result needs
        const bool isQuestion = original ? Propose(database, merge, *original) : merge.HasDifferences();
        if (isQuestion && !choose(merge))
            return CQvError(CoreText(1303), {}, CQvError::CodeCancelled).SetErrFileAndLine();
        MapObject result = merge.Build();
        if (original)
            KeepOwnDrawing(result, *original, received, current);
        error = database.StoreReceived(stored, std::move(result), known);
    }
    if (error.IsError())
        return error;
    const MapObject* there = database.GetLiveObject(stored);
    if (!there)
        there = database.FindByIdentifier(identifier);
    return there ? there->handle : OBJHANDLE();
}

void qv::MarkWhatDiffers(CGDatabase& database, OBJHANDLE handle)
{
    const MapObject* object = database.GetLiveObject(handle);
    const MapObject* original = object ? database.GetLiveObject(object->original) : nullptr;
    if (!original)
        return;
    const ObjectParts &now = object->Parts(), &before = original->Parts();
    const auto keyOf = [](const OBJRELSTC& entry) { return std::pair(entry.other, entry.relation); };
    std::vector<OBJRELSTC> known = database.GetKnownRelations(*object), relations = now.relations;
    std::ranges::sort(known, {}, keyOf);
    std::ranges::sort(relations, {}, keyOf);
    database.SettleMarks(handle,
                         {.data = object->code != original->code || !HasSameShape(database, *original, *object) ||
                                  !CompareAttributes(database, *original, *object).empty(),
                          .drawing = !HasSamePlaces(before.descriptionPlacements, now.descriptionPlacements) ||
                                     !HasSamePlaces(before.symbolPlacements, now.symbolPlacements),
                          .relations = !std::ranges::equal(known, relations, {}, keyOf, keyOf)});
}
