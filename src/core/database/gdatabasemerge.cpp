// A newer version of an object from the centre: it becomes the version that the object can go back to, and the marks
// tell what still differs from it.
#include "core/coretext.h"
#include "core/database/exportmarks.h"
#include "core/database/gdatabasecontent.h"

#include <algorithm>

namespace {

struct MovedVertex
{
    CQvPoint2 before;
    std::uint32_t original; // the point's own original version, which still lies there
};

} // namespace

// Points that were moved here lie elsewhere than the centre has them. The version to go back to stands on their own
// original versions, so that all of them go back together.
void CGDatabase::Content::SetOriginal(OBJHANDLE handle, MapObject version)
{
    const MapObject& live = *store.Find(handle);
    std::vector<MovedVertex> moved;
    for (const VERTSTC& vertex : live.Parts().Vertices()) {
        const MapObject& point = *store.Find(OBJHANDLE(ObjectKind::Point, vertex.point));
        if (point.IsVertexPoint() && point.original)
            moved.push_back({store.Find(point.original)->position, point.original.Index()});
    }
    version.EditVertices([&](VERTSTC& vertex) {
        const MapObject& point = *store.Find(OBJHANDLE(ObjectKind::Point, vertex.point));
        if (point.IsVertexPoint()) {
            const auto before = std::ranges::find_if(
                moved, [&](const MovedVertex& one) { return !IsMoved(one.before, point.position); });
            if (before != moved.end())
                vertex.point = before->original;
        } else if (point.original && IsMoved(point.position, store.Find(point.original)->position)) {
            vertex.point = point.original.Index();
        }
    });
    version.handle = live.original;
    version.original = {};
    version.flags = ObjectFlag::Original;
    if (!version.Parts().attributes.empty())
        SetFieldText(owner, version, SystemField::VersionNumber, "0");
    if (live.original) {
        store.Replace(std::move(version));
    } else {
        MapObject linked = live;
        linked.original = store.Append(std::move(version));
        store.Replace(std::move(linked));
    }
}

void CGDatabase::Content::ForgetOriginal(OBJHANDLE handle)
{
    MapObject object = *store.Find(handle);
    std::vector<OBJRELSTC> relations = owner.GetKnownRelations(object);
    if (const OBJHANDLE original = std::exchange(object.original, {})) {
        const std::vector<OBJHANDLE> points = PointsOf(*store.Find(original));
        store.Replace(object);
        DropOriginal(original, handle);
        KeepKnownRelations(handle, std::move(relations));
        for (const OBJHANDLE point : points)
            EraseIfUnused(point);
    }
    SettleVertices(object);
}

// A plain vertex has no record at the centre: where its line agrees with the centre, the vertex does.
void CGDatabase::Content::SettleVertices(const MapObject& object)
{
    for (const VERTSTC& vertex : object.Parts().Vertices()) {
        MapObject point = *store.Find(OBJHANDLE(ObjectKind::Point, vertex.point));
        if (!point.IsVertexPoint() || !point.original)
            continue;
        const OBJHANDLE original = std::exchange(point.original, {});
        // Neighbours that can still go back keep a point at the former place.
        if (const std::vector<OBJHANDLE> users = store.UsersOfPoint(original.Index()); !users.empty()) {
            const CQvPoint2 place = store.Find(original)->position;
            for (const OBJHANDLE user : users)
                ReplaceVertex(user, original.Index(), owner.AddVertexPoint(place, {}, store.Find(user)->code).Index());
        }
        point.flags = point.flags.Without(AnyChange | qv::AnyExportedChange);
        store.Replace(std::move(point));
        store.SetFlags(original, store.Find(original)->flags | ObjectFlag::Erased);
    }
}

CQvError CGDatabase::Content::StoreInstead(OBJHANDLE current, MapObject merged, const MapObject& received)
{
    // Neighbours keep their shape when a point becomes something else.
    owner.ReleasePoint(current);
    const std::vector<OBJHANDLE> points = PointsOf(*store.Find(current));
    if (CQvError error = owner.EraseObject(current, false); error.IsError())
        return error;
    const OBJHANDLE added = owner.AddObject(std::move(merged), {.checkPosition = true});
    if (!added)
        return CQvError(qv::CoreText(6050)).SetErrFileAndLine();
    if (received.Kind() == added.Kind())
        SetOriginal(added, received);
    for (const OBJHANDLE point : points)
        EraseIfUnused(point);
    return {};
}

CQvError CGDatabase::StoreReceived(OBJHANDLE current, MapObject merged, const MapObject& received)
{
    Content& content = *content_;
    const MapObject* stored = content.FindLive(current);
    if (!stored || !merged.code)
        return CQvError(qv::CoreText(6050)).SetErrFileAndLine();
    Transaction transaction(*this);
    // The centre knows the object, whoever entered it, and this is what it made of an accepted stage.
    const ObjectFlags answered = qv::IsUnanswered(stored->flags) ? ObjectFlags() : qv::AnyExportedChange;
    content.store.SetFlags(current, stored->flags.Without(ObjectFlag::Entered | ObjectFlag::Accepted | answered));
    merged.flags = stored->flags;
    const Untracked fromCentre(*this);
    CQvError error;
    if (merged.code->type != stored->code->type) {
        error = content.StoreInstead(current, std::move(merged), received);
    } else {
        const std::vector<OBJHANDLE> points = content.PointsOf(*stored);
        // A version of another kind cannot be gone back to; the former one still can.
        if (received.Kind() == current.Kind())
            content.SetOriginal(current, received);
        merged.handle = current;
        error = CommitObjectChange(std::move(merged), ChangeDate::AsGiven);
        for (const OBJHANDLE point : points)
            content.EraseIfUnused(point);
    }
    if (!error.IsError())
        transaction.Commit();
    return error;
}

// --- What was changed since it was handed in

void CGDatabase::Content::NoteChangedParts(const MapObject& before, const MapObject& now)
{
    if (!TracksChanges() || !before.flags.HasAny(qv::AnyExportedChange))
        return;
    const std::string identifier(before.ValueOf(SystemField::Identifier));
    if (!before.flags.HasAny(AnyChange))
        changedSince[identifier].clear();
    const auto noted = changedSince.find(identifier);
    if (noted == changedSince.end())
        return;
    const auto noteMissing = [&](const ValueList& values, const ValueList& others) {
        for (const ATTRVALSTC& value : values)
            if (const auto other = FindEntry(others, value.field->name, value.occurrence);
                !other || other->value != value.value)
                noted->second.insert(value.field->group.empty() ? value.field->name : value.field->group);
    };
    noteMissing(before.Parts().attributes, now.Parts().attributes);
    noteMissing(now.Parts().attributes, before.Parts().attributes);
    if (before.code != now.code)
        noted->second.emplace(SystemField::Code);
    if (before.position != now.position || before.Parts().visible != now.Parts().visible ||
        before.Parts().primary != now.Parts().primary)
        noted->second.emplace(ShapePart);
}

void CGDatabase::Content::ForgetChangedParts(const MapObject& object)
{
    if (!changedSince.empty())
        if (const auto noted = changedSince.find(object.ValueOf(SystemField::Identifier)); noted != changedSince.end())
            changedSince.erase(noted);
}

bool CGDatabase::MayBeChangedSince(const MapObject& object, std::string_view part) const
{
    const auto noted = content_->changedSince.find(object.ValueOf(SystemField::Identifier));
    return noted == content_->changedSince.end() || noted->second.contains(std::string(part));
}

ChangedParts CGDatabase::CollectChangedSince() const
{
    ChangedParts parts = content_->changedSince;
    std::erase_if(parts, [this](const auto& noted) {
        const MapObject* object = FindByIdentifier(noted.first);
        return !object || !object->flags.HasAny(AnyChange) ||
               !object->flags.HasAny(qv::AnyExportedChange | ObjectFlag::Accepted);
    });
    return parts;
}

// --- What the centre accepted

bool CGDatabase::IsAccepted(const MapObject& object) const
{
    const MapObject* before = content_->store.Find(object.original);
    return object.flags.Has(ObjectFlag::Accepted) || (before && before->flags.Has(ObjectFlag::Accepted));
}

void CGDatabase::SettleMarks(OBJHANDLE handle, Differences differences)
{
    Content& content = *content_;
    const MapObject* object = content.FindLive(handle);
    if (!object)
        return;
    Operation operation = content.Begin();
    const ObjectFlags before = object->flags;
    // Whoever edits a relation changes the object, too; that lasts as long as the relation differs.
    constexpr ObjectFlags dataMarks = ObjectFlag::Changed | ObjectFlag::ChangedExported;
    const std::array differs = {differences.data || (differences.relations && before.HasAny(dataMarks)),
                                differences.relations, differences.drawing};
    const bool isOnlyExported = before.HasAny(qv::AnyExportedChange) && !before.HasAny(AnyChange);
    ObjectFlags flags = before;
    bool canGoBack = differs[0] || differs[2];
    for (std::size_t i = 0; i < differs.size(); ++i) {
        const auto [change, exported] = qv::ExportMarks[i];
        if (!differs[i] && differences.isUnanswered && before.Has(exported)) {
            flags |= change;
            canGoBack = true;
        } else if (!differs[i])
            flags = flags.Without(change | exported);
        else if (!flags.HasAny(change | exported))
            flags |= isOnlyExported ? exported : change;
    }
    // What he did since he handed it in is among the differences.
    const bool isChangedSince = before.HasAny(AnyChange) && !flags.HasAny(AnyChange);
    for (std::size_t i = 0; isChangedSince && i < differs.size(); ++i)
        if (differs[i])
            flags |= qv::ExportMarks[i].change;
    content.store.SetFlags(handle, qv::StayInStage(before, Content::Settled(flags)));
    if (!canGoBack)
        content.ForgetOriginal(handle);
    operation.Commit();
}

void CGDatabase::AcceptExported()
{
    Content& content = *content_;
    Operation operation = content.Begin();
    // What was tied since the delivery is known only from the partners' versions.
    content.EditRelationsBefore();
    content.FindRelationsBefore();
    struct Accepted
    {
        OBJHANDLE object;
        std::vector<OBJRELSTC> known; // before
    };
    std::vector<Accepted> accepted;
    WithRemoved().ForEachObject(OBJSEL::All, [&](const MapObject& object) {
        if (object.flags.HasAny(qv::AnyExportedChange))
            accepted.push_back({object.handle, GetKnownRelations(object)});
    });
    // What was changed since then still counts from the version before. Plain vertices follow their lines.
    std::erase_if(accepted, [&](const Accepted& one) {
        const MapObject& object = *content.store.Find(one.object);
        const bool isPlain = object.IsVertexPoint();
        content.store.SetFlags(one.object, isPlain ? object.flags.Without(qv::AnyExportedChange) | ObjectFlag::Accepted
                                                   : qv::MarksAfter(qv::StageEvent::Accepted, object.flags));
        return isPlain || object.flags.HasAny(AnyChange);
    });
    for (Accepted& one : accepted)
        SetKnownRelations(one.object, std::move(one.known), content.store.Find(one.object)->Parts().relations);
    for (const Accepted& one : accepted)
        content.ForgetOriginal(one.object);
    operation.Commit();
}
