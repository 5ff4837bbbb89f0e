#include "core/editing/objectchanges.h"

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
