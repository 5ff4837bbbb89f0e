/*
 * Widens a choice of objects before it is written: first by related objects, then by the points of
 * all vertices, and at last sorted with duplicates removed. WithOriginalVersions appends the
 * objects that the given ones were changed from.
 */
#include "core/exchange/writeselection.h"

#include <algorithm>

std::vector<OBJHANDLE> qv::ExtendWriteSelection(const CGDatabase& database, std::span<const OBJHANDLE> chosen,
                                                const SelectionGrowth& growth)
{
    std::vector<OBJHANDLE> objects;
    for (const OBJHANDLE handle : chosen) {
        const MapObject* object = database.GetLiveObject(handle);
        if (!object)
            continue;
        objects.push_back(handle);
        if (growth.relatedObjects)
            for (const OBJRELSTC& entry : object->Parts().relations)
                if (database.GetLiveObject(entry.other))
                    objects.push_back(entry.other);
    }
    // The size is fixed beforehand, because the loop appends points to the list that it reads.
    const std::size_t written = growth.vertexPoints ? objects.size() : 0;
    for (std::size_t i = 0; i < written; ++i)
        for (const VERTSTC& vertex : database.GetObjectByHandle(objects[i])->Parts().Vertices())
            objects.emplace_back(ObjectKind::Point, vertex.point);
    // Sorting brings equal handles together, so a point shared by two lines remains once.
    std::ranges::sort(objects);
    objects.erase(std::ranges::unique(objects).begin(), objects.end());
    return objects;
}

std::vector<OBJHANDLE> qv::WithOriginalVersions(const CGDatabase& database, std::vector<OBJHANDLE> objects)
{
    // Originals go unsorted to the end, and their own originals are not followed.
    for (std::size_t i = 0, count = objects.size(); i < count; ++i)
        if (const OBJHANDLE original = database.GetObjectByHandle(objects[i])->original)
            objects.push_back(original);
    return objects;
}
