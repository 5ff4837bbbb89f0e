/*
 * Removes or erases an object, on request with its points, and brings removed points back when
 * something stands on them. CheckRemoval picks the check for the chosen way, and TakeOut applies
 * it to the object and to each point, with all changes in one transaction. RestoreNeededPoints
 * works apart from these and opens no transaction itself.
 */
#include "core/editing/removal.h"

#include "core/database/faults.h"

#include <algorithm>

CQvError qv::CheckRemoval(const CGDatabase& database, const MapObject& object, Removal how)
{
    return how == Removal::Remove ? database.CheckRemoveObject(object) : database.CheckEraseObject(object, true);
}

CQvError qv::TakeOut(CGDatabase& database, OBJHANDLE handle, Removal how, bool withPoints)
{
    const MapObject* object = database.GetLiveObject(handle);
    if (!object)
        return ErasedObject();
    if (CQvError refusal = CheckRemoval(database, *object, how); refusal.IsError())
        return refusal;
    // The handles are gathered while the object is still there, and each is kept once: a closed
    // line can name its first point again as its last.
    std::vector<OBJHANDLE> points;
    if (withPoints)
        for (const VERTSTC& vertex : object->Parts().visible)
            points.emplace_back(ObjectKind::Point, vertex.point);
    std::ranges::sort(points);
    points.erase(std::ranges::unique(points).begin(), points.end());

    CGDatabase::Transaction transaction(database);
    const auto takeOut = [&](OBJHANDLE one) {
        return how == Removal::Remove ? database.RemoveObject(one) : database.EraseObject(one);
    };
    if (CQvError error = takeOut(handle); error.IsError())
        return error;
    // The object goes before its points are checked, since it stands on them itself. A refused
    // point simply stays, but an error returns without a commit.
    for (const OBJHANDLE point : points)
        if (const MapObject* there = database.GetLiveObject(point);
            there && !CheckRemoval(database, *there, how).IsError())
            if (CQvError error = takeOut(point); error.IsError())
                return error;
    transaction.Commit();
    return {};
}

std::vector<OBJHANDLE> qv::RestoreNeededPoints(CGDatabase& database, const std::vector<OBJHANDLE>& objects)
{
    std::vector<OBJHANDLE> needed;
    const auto isRemoved = [&](OBJHANDLE point) {
        const MapObject* there = database.GetLiveObject(point);
        return there && !there->active && !there->IsVertexPoint();
    };
    for (const OBJHANDLE handle : objects) {
        const MapObject* object = database.GetLiveObject(handle);
        if (!object)
            continue;
        // Finds a changed point when what stands on it is not among the objects handed in.
        if (object->Kind() == ObjectKind::Point && isRemoved(handle) && !database.FindObjectsOnPoint(handle).empty())
            needed.push_back(handle);
        for (const VERTSTC& vertex : object->Parts().Vertices())
            if (const OBJHANDLE point(ObjectKind::Point, vertex.point); object->active && isRemoved(point))
                needed.push_back(point);
    }
    // Two lines on the same removed point list it twice, but it is restored once.
    std::ranges::sort(needed);
    needed.erase(std::ranges::unique(needed).begin(), needed.end());
    for (const OBJHANDLE point : needed)
        static_cast<void>(database.RestoreObject(point)); // it is there
    return needed;
}
