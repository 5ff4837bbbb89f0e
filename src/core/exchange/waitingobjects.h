// New objects on their way into a job. They have the handles that they will have there, and can be found by what an
// import asks for; everything else follows once for all of them, when the job takes them.
#pragma once

#include "core/database/gdatabase.h"
#include "core/exchange/pointplaces.h"
#include "qvcommon/base/flathash.h"

#include <array>
#include <functional>
#include <vector>

namespace qv {

class WaitingObjects
{
public:
    // `job` must get no other objects before it has taken these.
    explicit WaitingObjects(const CGDatabase& job);

    void Expect(std::size_t objects) { identifiers_.Reserve(objects); }

    bool Holds(OBJHANDLE handle) const
    {
        return handle && handle.Index() >= sizesOfJob_[static_cast<std::size_t>(handle.Kind())];
    }
    const MapObject* GetLiveObject(OBJHANDLE handle) const;
    const MapObject* FindByIdentifier(std::string_view identifier) const;
    template <typename Visit>
    void ForEachPointNear(const CQvPoint2& position, double tolerance, Visit visit) const
    {
        const std::vector<MapObject>& points = Table(ObjectKind::Point);
        places_.ForEachNear(position, tolerance, [&](std::uint32_t index) { visit(points[index]); });
    }

    OBJHANDLE Add(MapObject object);
    // A line or area that was noted, with the same code, vertices and numbers.
    bool HasSame(const MapObject& object) const;
    void NoteShape(OBJHANDLE object);
    void ErasePoint(OBJHANDLE point);
    // The objects at the other ends get the relations that `change` adds, too.
    void ChangeRelations(OBJHANDLE handle, const std::function<void(MapObject&)>& change);

    // Lines and areas, before the job takes them, so that all cores can work at it. False when `goesOn` stopped it.
    using Preparation = std::function<void(MapObject& object)>;
    bool PrepareAll(const Preparation& prepare, const std::function<bool()>& goesOn);
    // Nothing is left here.
    std::vector<MapObject> TakeAll();

private:
    const std::vector<MapObject>& Table(ObjectKind kind) const { return tables_[static_cast<std::size_t>(kind)]; }
    std::vector<MapObject>& Table(ObjectKind kind) { return tables_[static_cast<std::size_t>(kind)]; }
    MapObject& Record(OBJHANDLE handle) { return Table(handle.Kind())[PlaceOf(handle)]; }
    std::size_t PlaceOf(OBJHANDLE handle) const
    {
        return handle.Index() - sizesOfJob_[static_cast<std::size_t>(handle.Kind())];
    }
    static std::uint32_t HashOfShape(const MapObject& object);

    std::array<std::size_t, 5> sizesOfJob_{};
    std::array<std::vector<MapObject>, 5> tables_;

    FlatHash<OBJHANDLE> identifiers_, shapes_;
    PointPlaces places_;
};

} // namespace qv
