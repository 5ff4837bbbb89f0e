#include "core/editing/objectchanges.h"

#include "core/attributes/attributes.h"
#include "core/database/objectset.h"

#include <algorithm>
#include <unordered_set>

std::vector<OBJHANDLE> qv::ChangeObjects(CGDatabase& database, const std::vector<OBJHANDLE>& objects,
                                         const ObjectChange& change, const RefusalTold& refused,
                                         const ProgressFunction& progress)
{
    std::vector<OBJHANDLE> changed;
    CGDatabase::Transaction together(database);
    std::size_t done = 0;
    for (const OBJHANDLE handle : objects) {
        if (progress && !progress(100.0 * static_cast<double>(done++) / static_cast<double>(objects.size())))
            return {};
        const MapObject* object = database.GetLiveObject(handle);
        if (!object)
            continue;
        const CQvError refusal = change(*object);
        if (!refusal.IsError())
            changed.push_back(handle);
        else if (!refused(refusal))
            break;
    }
    together.Commit();
    return changed;
}

std::vector<OBJHANDLE> qv::FromPointsUp(std::vector<OBJHANDLE> objects)
{
    std::ranges::sort(objects);
    return objects;
}

std::vector<OBJHANDLE> qv::DownToPoints(std::vector<OBJHANDLE> objects)
{
    std::ranges::sort(objects, std::greater());
    return objects;
}

std::vector<OBJHANDLE> qv::CollectToRevert(const CGDatabase& database, std::span<const OBJHANDLE> objects)
{
    constexpr ObjectFlags ofObject = ObjectFlag::Changed | ObjectFlag::ChangedExported | ObjectFlag::Graphic |
                                     ObjectFlag::GraphicExported; // not of its partners
    ObjectSet known;
    std::vector<OBJHANDLE> together;
    for (const OBJHANDLE handle : objects) {
        const MapObject* object = database.GetLiveObject(handle);
        if (!object || !object->flags.HasAny(ofObject) || known.Contains(handle))
            continue; // whatever goes back with a known one is known
        for (const OBJHANDLE one : database.CollectRevertSet(handle))
            if (known.Insert(one))
                together.push_back(one);
    }
    std::ranges::sort(together);
    return together;
}

qv::ObjectChange qv::RevertEach(CGDatabase& database)
{
    return [&database, reverted = std::unordered_set<OBJHANDLE>()](const MapObject& object) mutable {
        if (!object.original || reverted.contains(object.handle))
            return CQvError();
        const OBJHANDLE handle = object.handle;
        const std::vector<OBJHANDLE> together = database.CollectRevertSet(handle);
        reverted.insert(together.begin(), together.end());
        return database.RevertObjects({&handle, 1});
    };
}

CQvError qv::RestoreRemoved(CGDatabase& database, const MapObject& object)
{
    const CQvError refusal = database.CheckRestoreObject(object);
    return refusal.IsError() ? refusal : database.RestoreObject(object.handle);
}

CQvError qv::GiveUpChanges(CGDatabase& database, const MapObject& object)
{
    const OBJHANDLE handle = object.handle;
    const bool isAccepted = database.IsAccepted(object); // its original version may tell, which goes
    CGDatabase::Transaction together(database);
    database.SetKnownRelations(handle, database.GetKnownRelations(object), object.Parts().relations);
    database.SettleMarks(handle, {});
    MapObject counted = *database.GetLiveObject(handle);
    if (isAccepted) {
        database.SetObjectFlags(handle, {}, ObjectFlag::Accepted);
    } else if (SetAttrValue(database, counted, SystemField::Counter, "0") == SetResult::Stored) {
        // The centre sends whatever has another number there. A code may count no changes; then its objects always
        // come.
        const CGDatabase::Untracked noChange(database);
        if (CQvError error = database.CommitObjectChange(std::move(counted)); error.IsError())
            return error;
    }
    together.Commit();
    return {};
}
