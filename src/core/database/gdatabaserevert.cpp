// Going back to the original versions. A moved point takes the lines and areas on it along, and a line takes its
// points; each object gets the content of its original back and keeps its handle.
#include "core/database/decisions.h"
#include "core/database/exportmarks.h"
#include "core/database/gdatabasecontent.h"
#include "core/database/objectset.h"
#include "core/register/coderegister.h"
#include "qvcommon/text/codepage.h"

#include <algorithm>

namespace {

// Of a point that goes back to being removed: the lines and areas that stay on it.
std::size_t CountLeftOn(const qv::ObjectStore& store, const MapObject& point, std::span<const OBJHANDLE> together)
{
    if (point.Kind() != ObjectKind::Point || !point.active || store.Find(point.original)->active)
        return 0;
    const std::vector<OBJHANDLE> users = store.UsersOfPoint(point.handle.Index());
    return static_cast<std::size_t>(std::ranges::count_if(users, [&](OBJHANDLE user) {
        const MapObject& line = *store.Find(user);
        return line.IsLive() && line.active && !std::ranges::binary_search(together, user);
    }));
}

bool HasSameLabels(const MapObject& a, const MapObject& b)
{
    return std::ranges::is_permutation(a.Parts().descriptionPlacements, b.Parts().descriptionPlacements,
                                       [](const DESCPLACESTC& one, const DESCPLACESTC& other) {
                                           return one.scaleName == other.scaleName && one.key == other.key &&
                                                  one.position == other.position && one.angle == other.angle;
                                       });
}

} // namespace

// In one walk for all of them: in a precinct with new coordinates each one leads to all others.
std::vector<OBJHANDLE> CGDatabase::Content::CollectTogether(std::vector<OBJHANDLE> open) const
{
    qv::ObjectSet known;
    std::vector<OBJHANDLE> found;
    while (!open.empty()) {
        const MapObject* object = FindLive(open.back());
        open.pop_back();
        if (!object || !object->original || !known.Insert(object->handle))
            continue;
        found.push_back(object->handle);
        const MapObject& original = *store.Find(object->original);
        if (object->Kind() == ObjectKind::Point && IsMoved(object->position, original.position)) {
            const std::vector<OBJHANDLE> users = store.UsersOfPoint(object->handle.Index());
            open.insert(open.end(), users.begin(), users.end());
        }
        for (const VERTSTC& vertex : original.Parts().Vertices()) {
            const MapObject* point = owner.GetVertexPoint(vertex);
            const MapObject* live = point ? owner.GetLiveVersion(*point) : nullptr;
            const MapObject* before = live ? store.Find(live->original) : nullptr;
            const bool wasRemoved = before && before->active && !live->active;
            if (before && (wasRemoved || (before == point && IsMoved(live->position, before->position))))
                open.push_back(live->handle);
        }
    }
    std::ranges::sort(found);
    return found;
}

std::vector<OBJHANDLE> CGDatabase::CollectRevertSet(OBJHANDLE handle) const
{
    return content_->CollectTogether({handle});
}

void CGDatabase::Content::PutBackOriginal(OBJHANDLE handle)
{
    constexpr ObjectFlags exportedChange = qv::AnyExportedChange | ObjectFlag::Accepted;
    const MapObject& changed = *store.Find(handle);
    const OBJHANDLE originalHandle = changed.original;
    ObjectFlags exported = changed.flags & exportedChange;
    MapObject restored = *store.Find(originalHandle);
    if (!exported.IsEmpty() && !HasSameLabels(restored, changed))
        exported |= ObjectFlag::GraphicExported;
    restored.handle = handle;
    restored.original = {};
    // What was imported here had its mark before it was edited, and the centre still has to hear of it.
    const ObjectFlags imported = restored.flags & ObjectFlag::Changed;
    restored.flags = restored.flags.Without(ObjectFlag::Original | AnyChange | qv::AnyExportedChange) | imported;
    if (!restored.Parts().attributes.empty())
        SetFieldText(owner, restored, SystemField::VersionNumber, changed.ValueOf(SystemField::VersionNumber));
    restored.EditVertices([this](VERTSTC& vertex) {
        const MapObject& point = *store.Find(OBJHANDLE(ObjectKind::Point, vertex.point));
        if (point.IsLive())
            return;
        // A file may hold the original of a point without the point itself.
        const OBJHANDLE live = store.LiveVersionOf(point.handle);
        vertex.point = (live ? live : owner.AddObject(MapObject(*point.code, point.position))).Index();
    });
    DropInvalidRelations(restored);
    UpdatePartners(handle, changed.Parts().relations, restored.Parts().relations);
    store.Replace(std::move(restored));

    DropOriginal(originalHandle, handle);
    if (exported.IsEmpty())
        return;
    ForgetChangedParts(*store.Find(handle));
    // The centre has the version that was just given up, so going back is a change that it must hear of.
    MakeOriginal(handle);
    MapObject again = *store.Find(handle);
    SetNow(again, SystemField::ModificationDate);
    again.flags = Settled(again.flags | exported | ObjectFlag::Changed);
    store.Replace(std::move(again));
}

// The partner may have got a code here that has no place for what the centre has tied.
void CGDatabase::Content::DropLostRelations(OBJHANDLE handle)
{
    const std::vector<OBJRELSTC> relations = store.Find(handle)->Parts().relations;
    for (const OBJRELSTC& entry : relations) {
        const CODESTC& own = *store.Find(handle)->code;
        const MapObject& partner = *store.Find(entry.other);
        const MapObject* before = store.Find(partner.original);
        if (!before || before->code == partner.code ||
            (entry.otherIsFirst ? codeRegister->IsRelationAllowed(*partner.code, own, *entry.relation)
                                : codeRegister->IsRelationAllowed(own, *partner.code, *entry.relation)))
            continue;
        EditPartner(handle, entry, false);
        EditPartner(entry.other, {entry.relation, handle, !entry.otherIsFirst}, false);
    }
}

void CGDatabase::Content::DropOriginal(OBJHANDLE original, OBJHANDLE live)
{
    // Other originals may still stand on this one.
    if (original.Kind() == ObjectKind::Point)
        for (const OBJHANDLE user : store.UsersOfPoint(original.Index()))
            ReplaceVertex(user, original.Index(), live.Index());
    store.SetFlags(original, store.Find(original)->flags | ObjectFlag::Erased);
}

// Neighbours that came from the centre meanwhile stand on a vertex of their own where this one comes back to.
void CGDatabase::Content::JoinVertices(OBJHANDLE vertex)
{
    constexpr double samePlace = 0.000005; // as when a file is read
    // One that was moved there goes back to where it came from.
    const auto isAtHome = [this](OBJHANDLE point) {
        const MapObject* live = FindLive(point);
        return live && live->IsVertexPoint() && !live->original;
    };
    if (!isAtHome(vertex))
        return;
    for (const OBJHANDLE other : owner.WithRemoved().FindPointsNear(store.Find(vertex)->position, samePlace)) {
        const OBJHANDLE kept = std::min(vertex, other), dropped = std::max(vertex, other);
        if (kept == dropped || !isAtHome(other))
            continue;
        const std::vector<OBJHANDLE> users = store.UsersOfPoint(dropped.Index());
        const auto standsOnBoth = [&](OBJHANDLE user) {
            return std::ranges::any_of(store.Find(user)->Parts().Vertices(),
                                       [&](const VERTSTC& one) { return one.point == kept.Index(); });
        };
        if (std::ranges::any_of(users, standsOnBoth))
            continue;
        for (const OBJHANDLE user : users)
            ReplaceVertex(user, dropped.Index(), kept.Index());
        EraseIfUnused(dropped);
        vertex = kept;
    }
}

void CGDatabase::Content::NoteTakenBack(const MapObject& before, const MapObject& now)
{
    const MapObject* original = store.Find(now.original);
    if (!original || now.IsVertexPoint())
        return;
    const std::vector<std::string> lines = qv::FindTakenBack(owner, before, *original, now);
    if (lines.empty())
        return;
    // Not through SetJob: that copies the job for each of many objects that are changed together.
    if (std::optional<JobData>& jobBefore = levels.back().jobBefore; !jobBefore)
        jobBefore = job;
    job.decisions.insert(lines.begin(), lines.end());
}

CQvError CGDatabase::RevertObjects(std::span<const OBJHANDLE> objects)
{
    const std::vector<OBJHANDLE> all = content_->CollectTogether({objects.begin(), objects.end()});
    if (all.empty())
        return CQvError("Obiekt nie ma zmian, które można wycofać."_pl);
    for (const OBJHANDLE handle : all)
        if (const std::size_t users = CountLeftOn(content_->store, *GetObjectByHandle(handle), all))
            return Refusal(1301, *GetObjectByHandle(handle), users);

    Operation operation = content_->Begin();
    std::vector<qv::ObjectTexts> given;
    for (const OBJHANDLE handle : all)
        given.push_back(qv::DescribeParts(*this, *GetObjectByHandle(handle)));
    std::vector<OBJHANDLE> vertices, moved;
    for (const OBJHANDLE handle : all) {
        const MapObject& object = *GetObjectByHandle(handle);
        const std::vector<OBJHANDLE> points = content_->PointsOf(object);
        vertices.insert(vertices.end(), points.begin(), points.end());
        if (handle.Kind() == ObjectKind::Point &&
            IsMoved(object.position, GetObjectByHandle(object.original)->position))
            moved.push_back(handle);
    }
    // Table order puts points before the lines and areas that stand on them.
    for (const OBJHANDLE handle : all)
        content_->PutBackOriginal(handle);
    // Only now all have the codes that they are going to keep.
    for (const OBJHANDLE handle : all)
        content_->DropLostRelations(handle);
    // What was drawn here on a moved point has nothing to go back to, and follows the point.
    for (const OBJHANDLE point : moved)
        content_->RefreshUsers(*GetObjectByHandle(point), all);
    for (const OBJHANDLE point : moved)
        content_->JoinVertices(point);
    // Points that only the dropped shapes needed.
    for (const OBJHANDLE point : vertices)
        content_->EraseIfUnused(point);
    for (std::size_t i = 0; i < all.size(); ++i)
        if (const MapObject& object = *GetObjectByHandle(all[i]); !object.IsVertexPoint()) {
            const qv::ObjectTexts now = qv::DescribeParts(*this, object);
            qv::GiveUp(content_->EditJob(), object.ValueOf(SystemField::Identifier), given[i], now, now);
        }
    operation.Commit();
    return {};
}
