#include "core/editing/objectchanges.h"

#include <algorithm>

std::vector<OBJHANDLE> qv::ChangeObjects(CGDatabase& database, const std::vector<OBJHANDLE>& objects,
                                         const ObjectChange& change, const RefusalTold& refused)
{
    std::vector<OBJHANDLE> changed;
    CGDatabase::Transaction together(database);
    for (const OBJHANDLE handle : objects) {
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

CQvError qv::RestoreRemoved(CGDatabase& database, const MapObject& object)
{
    const CQvError refusal = database.CheckRestoreObject(object);
    return refusal.IsError() ? refusal : database.RestoreObject(object.handle);
}
