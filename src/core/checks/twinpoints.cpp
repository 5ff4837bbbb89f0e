#include "core/checks/twinpoints.h"

#include "core/checks/duplicates.h"

qv::PointTwin qv::FindTwin(const CGDatabase& database, const MapObject& computed)
{
    if (CheckPointExists(database, computed.position).IsError())
        return PointTwin::AtPlace;
    const auto sameNumber = Duplicate::Number | Duplicate::PreviousNumber;
    // The number of a point that was removed may come again: mostly this is that point, measured anew.
    const auto isThere = [&](OBJHANDLE other) { return database.GetObjectByHandle(other)->active; };
    return CheckObjectDuplicates(database, computed, isThere).kinds.HasAny(sameNumber) ? PointTwin::ByNumber
                                                                                       : PointTwin::None;
}

void qv::TwinPoints::Add(PointTwin twin, const std::string& name)
{
    if (twin == PointTwin::AtPlace)
        atPlace.push_back(name);
    else if (twin == PointTwin::ByNumber)
        byNumber.push_back(name);
    else if (twin == PointTwin::OfCentre)
        ofCentre.push_back(name);
}
