#include "core/exchange/importtarget.h"

#include "core/database/positioncheck.h"
#include "core/exchange/fileerrors.h"
#include "core/operationhost.h"
#include "qvcommon/base/parallel.h"

#include <algorithm>

namespace {

bool SameReasons(PartList<NILREASONSTC> a, PartList<NILREASONSTC> b)
{
    return std::ranges::equal(a, b, [](const NILREASONSTC& x, const NILREASONSTC& y) {
        return x.field == y.field && x.relation == y.relation && x.occurrence == y.occurrence && x.reason == y.reason;
    });
}

} // namespace

qv::ImportTarget::ImportTarget(CGDatabase& database, ImportedJob job, bool tracksChanges)
    : database_(database), job_(job), tracksChanges_(tracksChanges)
{
    if (job != ImportedJob::Used)
        waiting_.emplace();
    else
        transaction_.emplace(database);
}

void qv::ImportTarget::Expect(std::size_t objects)
{
    if (waiting_)
        waiting_->Expect(objects);
}

CQvError qv::ImportTarget::TakeWaiting(const WaitingObjects::Completion& complete, OperationHost& host)
{
    if (!waiting_)
        return {};
    CQvError error;
    std::vector<MapObject> objects;
    const auto take = [&] {
        waiting_->CompleteAll(complete);
        objects = waiting_->TakeAll();
        if (job_ == ImportedJob::New)
            error = database_.Load(database_.GetJob(), std::move(objects));
    };
    const bool isWanted = RunAside(take, [&host] { return host.Progress(100); });
    waiting_.reset();
    transaction_.emplace(database_);
    if (!isWanted)
        return StoppedByUser();
    // Windows look at an open job while another thread works.
    return job_ == ImportedJob::Empty ? database_.Fill(std::move(objects)) : error;
}

void qv::ImportTarget::Commit()
{
    transaction_->Commit();
}

const MapObject* qv::ImportTarget::GetLiveObject(OBJHANDLE handle) const
{
    return waiting_ ? waiting_->GetLiveObject(handle) : database_.GetLiveObject(handle);
}

const MapObject* qv::ImportTarget::FindByIdentifier(std::string_view identifier) const
{
    return waiting_ ? waiting_->FindByIdentifier(identifier) : database_.FindByIdentifier(identifier);
}

qv::ImportTarget::Added qv::ImportTarget::AddObject(MapObject object, AddMode mode)
{
    if (!waiting_) {
        const std::size_t pointsBefore = database_.TableSize(ObjectKind::Point);
        const OBJHANDLE handle = database_.AddObject(std::move(object), mode);
        return {handle, handle.Kind() != ObjectKind::Point || handle.Index() >= pointsBefore};
    }
    if (mode.checkPosition && CheckObjectCoordinates(database_, object).IsError())
        return {};
    if (mode.refuseDuplicates && waiting_->HasSame(object))
        return {};
    object.flags.Set(ObjectFlag::Erased | ObjectFlag::Original, false);
    if (tracksChanges_ && !object.IsVertexPoint())
        object.flags |= database_.GetExportState() ? ObjectFlag::Changed | ObjectFlag::ChangedExported
                                                   : ObjectFlags(ObjectFlag::Changed);
    const Added added = waiting_->Add(std::move(object));
    if (mode.refuseDuplicates)
        waiting_->NoteShape(added.handle);
    return added;
}

void qv::ImportTarget::EraseNewPoint(OBJHANDLE point)
{
    if (waiting_)
        waiting_->ErasePoint(point);
    else
        static_cast<void>(database_.EraseObject(point));
}

CQvError qv::ImportTarget::ChangeRelations(OBJHANDLE handle, const std::function<void(MapObject&)>& change)
{
    if (waiting_) {
        waiting_->ChangeRelations(handle, change);
        return {};
    }
    const MapObject& stored = *database_.GetLiveObject(handle);
    MapObject object = stored;
    change(object);
    const PartsView now = object.Parts(), before = stored.Parts();
    if (now.relations == before.relations && SameReasons(now.nilReasons, before.nilReasons))
        return {};
    return database_.CommitObjectChange(std::move(object));
}
