// A point that the user gave for a computation or an edit: one of the map's, or a free place.
#pragma once

#include "core/database/gdatabase.h"

namespace qv {

// The object is looked up at each use, since it may be moved or erased while a window keeps the point.
class PickedPoint
{
public:
    PickedPoint() = default; // none
    explicit PickedPoint(const CQvPoint2& place) : place_(place) {}
    explicit PickedPoint(const MapObject& point) : object_(point.handle), place_(point.position) {}

    OBJHANDLE Handle() const { return object_; }
    // Null for a free place, and when the point was erased meanwhile.
    const MapObject* Object(const CGDatabase& database) const { return database.GetLiveObject(object_); }
    // Where the point stands now; one that is gone keeps the place at which it was picked.
    CQvPoint2 Place(const CGDatabase& database) const
    {
        const MapObject* object = Object(database);
        return object ? CQvPoint2(object->position) : place_;
    }
    // Its number, or nothing for a free place.
    std::string Name(const CGDatabase& database) const
    {
        const MapObject* object = Object(database);
        return object ? database.GetObjectName(*object) : std::string();
    }

private:
    OBJHANDLE object_;
    CQvPoint2 place_;
};

} // namespace qv
