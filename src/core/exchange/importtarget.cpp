/*
 * Keeps the new objects of an import in a store beside the job and hands them to the database in
 * one go. While that store exists, lookups ask it as well as the database, and AddObject puts into
 * it what the database admits. Once TakeWaiting has emptied it, the same calls work on the
 * database alone, until Gather opens a new store. The transaction begun in the constructor spans
 * all of this until Commit.
 */
#include "core/exchange/importtarget.h"

#include "core/database/positioncheck.h"
#include "core/exchange/fileerrors.h"
#include "core/operationhost.h"
#include "qvcommon/base/parallel.h"

#include <algorithm>

namespace {

// Order counts: the same reasons in another order are a difference, and so are lists of unequal
// length.
bool SameReasons(PartList<NILREASONSTC> a, PartList<NILREASONSTC> b)
{
    return std::ranges::equal(a, b, [](const NILREASONSTC& x, const NILREASONSTC& y) {
        return x.field == y.field && x.relation == y.relation && x.occurrence == y.occurrence && x.reason == y.reason;
    });
}

} // namespace

qv::ImportTarget::ImportTarget(CGDatabase& database, bool marksNewOnes)
    : database_(database), marksNewOnes_(marksNewOnes), transaction_(database)
{
    Gather();
}

qv::ImportTarget::~ImportTarget()
{
    if (waiting_) // the import was given up
        FreeAside(std::move(*waiting_));
}

void qv::ImportTarget::Expect(std::size_t objects)
{
    if (waiting_)
        waiting_->Expect(objects);
}

void qv::ImportTarget::Gather()
{
    if (!waiting_)
        waiting_.emplace(database_);
}

CQvError qv::ImportTarget::TakeWaiting(const WaitingObjects::Preparation& prepare, OperationHost& host)
{
    if (!waiting_)
        return {};
    const auto goesOn = [&host] { return host.Progress(100); };
    // When the user stops here, the objects are still in the store, and the destructor frees them.
    if (prepare && !waiting_->PrepareAll(prepare, goesOn))
        return StoppedByUser();
    std::vector<MapObject> objects = waiting_->TakeAll();
    waiting_.reset(); // the indexes of the job need the memory
    return database_.AddObjects(std::move(objects), goesOn) ? CQvError() : StoppedByUser();
}

const MapObject* qv::ImportTarget::GetLiveObject(OBJHANDLE handle) const
{
    return IsWaiting(handle) ? waiting_->GetLiveObject(handle) : database_.GetLiveObject(handle);
}

const MapObject* qv::ImportTarget::FindByIdentifier(std::string_view identifier) const
{
    const MapObject* waiting = waiting_ ? waiting_->FindByIdentifier(identifier) : nullptr;
    return waiting ? waiting : database_.FindByIdentifier(identifier);
}

OBJHANDLE qv::ImportTarget::FindVertexPoint(const MapObject& wanted) const
{
    OBJHANDLE first;
    // The visit has no fixed order, so the smallest handle decides: of equal points 7 and 12 it is
    // 7, whichever comes first.
    ForEachPointNear(wanted.position, 0, [&](const MapObject& point) {
        if (point.code == wanted.code && point.active == wanted.active && (!first || point.handle < first))
            first = point.handle;
    });
    return first;
}

qv::ImportTarget::Added qv::ImportTarget::AddObject(MapObject object, AddMode mode)
{
    // Lives until the method returns, and so covers both ways of storing below.
    std::optional<CGDatabase::Untracked> marked;
    if (!marksNewOnes_)
        marked.emplace(database_);
    if (!waiting_) {
        // The database may answer with a vertex point that it had already. With 40 points before,
        // index 40 is a new one and index 39 was there.
        const std::size_t pointsBefore = database_.TableSize(ObjectKind::Point);
        const OBJHANDLE handle = database_.AddObject(std::move(object), mode);
        return {handle, handle.Kind() != ObjectKind::Point || handle.Index() >= pointsBefore};
    }
    if (!database_.Admit(object, mode) || (mode.refuseDuplicates && waiting_->HasSame(object)))
        return {};
    // Lines share plain vertex points, so an equal one is handed back instead of storing a second
    // in the same place.
    if (object.IsVertexPoint())
        if (const OBJHANDLE there = FindVertexPoint(object))
            return {there, false};
    const OBJHANDLE handle = waiting_->Add(std::move(object));
    if (mode.refuseDuplicates)
        waiting_->NoteShape(handle);
    return {handle, true};
}

void qv::ImportTarget::EraseNewPoint(OBJHANDLE point)
{
    if (IsWaiting(point))
        waiting_->ErasePoint(point);
    else
        static_cast<void>(database_.EraseObject(point));
}

CQvError qv::ImportTarget::ChangeRelations(OBJHANDLE handle, const std::function<void(MapObject&)>& change)
{
    if (IsWaiting(handle)) {
        waiting_->ChangeRelations(handle, change);
        return {};
    }
    // The handle must belong to a live object.
    const MapObject& stored = *database_.GetLiveObject(handle);
    MapObject object = stored;
    change(object);
    // Only relations and their reasons are compared. Where both are as before nothing is
    // committed, whatever else `change` did to the copy.
    const PartsView now = object.Parts(), before = stored.Parts();
    if (now.relations == before.relations && SameReasons(now.nilReasons, before.nilReasons))
        return {};
    return database_.CommitObjectChange(std::move(object));
}
