// The job that an import fills, as far as the rules of the import ask for it. A new one takes all objects at once,
// which costs a fraction of storing them one after another: until then they wait here, and no rule sees a difference.
#pragma once

#include "core/database/gdatabase.h"
#include "core/exchange/waitingobjects.h"

#include <functional>
#include <optional>

namespace qv {

class OperationHost;

enum class ImportedJob
{
    Used,
    Empty,
    New, // empty, and nobody but the import knows it yet
};

inline ImportedJob OpenJobIs(const CGDatabase& database)
{
    return database.IsUnused() ? ImportedJob::Empty : ImportedJob::Used;
}

class ImportTarget
{
public:
    ImportTarget(CGDatabase& database, ImportedJob job, bool tracksChanges);

    void Expect(std::size_t objects);
    bool HasWaiting() const { return waiting_.has_value(); }
    // Whatever needs the job itself comes after this. `complete` gets each object on one of several threads.
    CQvError TakeWaiting(const WaitingObjects::Completion& complete, OperationHost& host);
    void Commit();

    const MapObject* GetLiveObject(OBJHANDLE handle) const; // all but erased ones
    const MapObject* FindByIdentifier(std::string_view identifier) const;
    // In no particular order, and maybe one of them twice.
    template <typename Visit>
    void ForEachPointNear(const CQvPoint2& position, double tolerance, Visit visit) const
    {
        if (waiting_)
            return waiting_->ForEachPointNear(position, tolerance, visit);
        for (const OBJHANDLE handle : database_.FindPointsNear(position, tolerance))
            visit(*database_.GetObjectByHandle(handle));
    }

    using Added = WaitingObjects::Added;
    // No handle: refused.
    Added AddObject(MapObject object, AddMode mode);
    void EraseNewPoint(OBJHANDLE point);
    CQvError ChangeRelations(OBJHANDLE handle, const std::function<void(MapObject&)>& change);

private:
    CGDatabase& database_;
    ImportedJob job_;
    bool tracksChanges_;
    std::optional<WaitingObjects> waiting_;
    std::optional<CGDatabase::Transaction> transaction_; // none while objects are waiting
};

} // namespace qv
