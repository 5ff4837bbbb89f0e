// The job that an import fills, as far as the rules of the import ask for it. New objects wait here, since a job takes
// many at once for a fraction of what they cost one after another; no rule sees a difference.
#pragma once

#include "core/database/gdatabase.h"
#include "core/exchange/waitingobjects.h"

#include <functional>
#include <optional>

namespace qv {

class OperationHost;

class ImportTarget
{
public:
    // New objects are changes of this job, or carry their marks already.
    ImportTarget(CGDatabase& database, bool marksNewOnes);
    ~ImportTarget();

    void Expect(std::size_t objects);
    // From now on new objects wait.
    void Gather();
    bool IsGathering() const { return waiting_.has_value(); }
    bool IsWaiting(OBJHANDLE object) const { return waiting_ && waiting_->Holds(object); }
    // Whatever needs the job itself comes after this. `prepare` gets each object on one of several threads.
    CQvError TakeWaiting(const WaitingObjects::Preparation& prepare, OperationHost& host);
    void Commit() { transaction_.Commit(); }

    const MapObject* GetLiveObject(OBJHANDLE handle) const; // all but erased ones
    const MapObject* FindByIdentifier(std::string_view identifier) const;
    // In no particular order, and maybe one of them twice.
    template <typename Visit>
    void ForEachPointNear(const CQvPoint2& position, double tolerance, Visit visit) const
    {
        for (const OBJHANDLE handle : database_.WithRemoved().FindPointsNear(position, tolerance))
            visit(*database_.GetObjectByHandle(handle));
        if (waiting_)
            waiting_->ForEachPointNear(position, tolerance, visit);
    }

    struct Added
    {
        OBJHANDLE handle;   // none: refused
        bool isNew = false; // no vertex point that was there before
    };
    Added AddObject(MapObject object, AddMode mode);
    void EraseNewPoint(OBJHANDLE point);
    CQvError ChangeRelations(OBJHANDLE handle, const std::function<void(MapObject&)>& change);

private:
    OBJHANDLE FindVertexPoint(const MapObject& wanted) const;

    CGDatabase& database_;
    bool marksNewOnes_;
    CGDatabase::Transaction transaction_;
    std::optional<WaitingObjects> waiting_;
};

} // namespace qv
