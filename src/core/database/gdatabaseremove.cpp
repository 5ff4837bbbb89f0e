// Removing objects, which the centre hears of, taking that back, and erasing what it never knew.
#include "core/coretext.h"
#include "core/database/exportmarks.h"
#include "core/database/faults.h"
#include "core/database/gdatabasecontent.h"
#include "core/register/coderegister.h"
#include "core/register/offices.h"

#include <algorithm>

// --- Removing and restoring

void CGDatabase::Content::SetActive(OBJHANDLE handle, bool active)
{
    // The original is made before the copy is taken, so the copy already carries any link to it.
    // NoteTakenBack has nothing to compare without that link.
    MakeOriginal(handle);
    const MapObject before = *store.Find(handle);
    MapObject object = before;
    object.active = active;
    if (!active && removalStamp && codeRegister->GetOffice() == qv::PortalOffice)
        object = removalStamp(std::move(object));
    MarkChange(object);
    // Names and labels of related objects may speak of this one.
    for (const OBJRELSTC& entry : object.Parts().relations)
        store.Edit(entry.other);
    if (active && TracksChanges())
        NoteTakenBack(before, object);
    // Until here the object was changed only as a copy; the store gets its new state in one piece.
    store.Replace(std::move(object));
}

// The object stays in the store under its handle, only inactive, so RestoreObject can bring it
// back. Rights and the lines on a point are not asked here; CheckRemoveObject answers for both.
CQvError CGDatabase::RemoveObject(OBJHANDLE handle)
{
    if (!content_->FindLive(handle))
        return qv::ErasedObject();
    Operation operation = content_->Begin();
    content_->SetActive(handle, false);
    operation.Commit();
    return {};
}

// Of a plain vertex nobody hears: one that is there again, and where it was, has no change to tell of.
void CGDatabase::Content::RestoreVertex(OBJHANDLE vertex)
{
    MapObject point = *store.Find(vertex);
    if (!point.IsVertexPoint() || !point.IsLive() || point.active)
        return;
    point.active = true;
    // The original counts only if the point still lies where it did. Otherwise the handle stays
    // empty, and the point keeps its original and its change marks.
    const MapObject* original = store.Find(point.original);
    const OBJHANDLE same = original && !IsMoved(original->position, point.position) ? original->handle : OBJHANDLE();
    if (same) {
        point.original = {};
        point.flags = point.flags.Without(AnyChange | qv::AnyExportedChange);
    }
    // The point is stored without its link before DropOriginal marks the original as erased, so no
    // restored point refers to an erased one. If point 12 had original 40, whatever stood on 40
    // stands on 12 afterwards.
    store.Replace(std::move(point));
    if (same)
        DropOriginal(same, vertex);
    JoinVertices(vertex); // others may have been drawn there meanwhile
}

// RestoreVertex passes over points that are not plain vertex points, so those stay removed.
// CheckRestoreObject therefore asks for them to be active, but lets a removed vertex point pass.
CQvError CGDatabase::RestoreObject(OBJHANDLE handle)
{
    const MapObject* object = content_->FindLive(handle);
    if (!object)
        return CQvError(qv::CoreText(6063)).SetErrFileAndLine();
    Operation operation = content_->Begin();
    if (object->IsVertexPoint()) {
        content_->RestoreVertex(handle);
    } else {
        // They went with it, and it could not be handed in without them.
        for (const OBJHANDLE point : content_->PointsOf(*object))
            content_->RestoreVertex(point);
        content_->SetActive(handle, true);
    }
    operation.Commit();
    return {};
}

// --- Erasing

std::vector<OBJHANDLE> CGDatabase::Content::PointsOf(const MapObject& object) const
{
    // Both versions count, each point by its live version. An object on 3 and 5 whose original
    // stands on 8 and 5, with 8 the original of 3, gives 3, 5, 3, 5 and in the end 3, 5. Sorting
    // must come first, as unique drops only equal neighbours.
    std::vector<OBJHANDLE> points;
    const auto collect = [&](const MapObject* version) {
        if (!version)
            return;
        for (const VERTSTC& vertex : version->Parts().Vertices()) {
            const OBJHANDLE point(ObjectKind::Point, vertex.point);
            const OBJHANDLE live = store.LiveVersionOf(point);
            points.push_back(live ? live : point);
        }
    };
    collect(&object);
    collect(store.Find(object.original));
    std::ranges::sort(points);
    points.erase(std::ranges::unique(points).begin(), points.end());
    return points;
}

// The handle must exist, since the result of Find is used unchecked. An original is erased
// together with its live version, so none is left behind alone.
void CGDatabase::Content::MarkErased(OBJHANDLE handle)
{
    const OBJHANDLE original = store.Find(handle)->original;
    store.SetFlags(handle, store.Find(handle)->flags | ObjectFlag::Erased);
    if (original)
        store.SetFlags(original, store.Find(original)->flags | ObjectFlag::Erased);
}

bool CGDatabase::Content::EraseIfUnused(OBJHANDLE vertexPoint)
{
    const MapObject* point = FindLive(vertexPoint);
    // A point is kept if anything stands on it or on its original, so callers may offer points
    // freely and get false for those still needed.
    if (!point || !point->IsVertexPoint() || store.IsPointUsed(vertexPoint.Index()) ||
        (point->original && store.IsPointUsed(point->original.Index())))
        return false;
    UpdatePartners(vertexPoint, point->Parts().relations, {});
    MarkErased(vertexPoint);
    return true;
}

CQvError CGDatabase::EraseObject(OBJHANDLE handle, bool withVertexPoints)
{
    Content& content = *content_;
    const MapObject* object = content.FindLive(handle);
    if (!object)
        return qv::ErasedObject();
    // Passing false leaves rights to the caller; only the users of a point can refuse here.
    if (const CQvError error = CheckEraseObject(*object, false); error.IsError())
        return error;
    Operation operation = content.Begin();
    content.UpdatePartners(handle, object->Parts().relations, {});
    const std::vector<OBJHANDLE> points = content.PointsOf(*object);
    // The object is marked before its points are tried: it stood on them itself, and EraseIfUnused
    // keeps points in use.
    content.MarkErased(handle);
    if (withVertexPoints)
        for (const OBJHANDLE point : points)
            content.EraseIfUnused(point);
    operation.Commit();
    return {};
}

bool CGDatabase::EraseUnusedVertexPoint(OBJHANDLE point)
{
    Operation operation = content_->Begin();
    const bool isErased = content_->EraseIfUnused(point);
    operation.Commit();
    return isErased;
}
