// Computed points on their way into the job may be there already, at their place or under their number: a measurement
// that was corrected after storing gives every point a second time.
#pragma once

#include "core/database/gdatabase.h"

#include <string>
#include <vector>

namespace qv {

enum class PointTwin
{
    None,
    AtPlace,
    ByNumber, // elsewhere, but with the same code and number
    OfCentre  // the same point, accepted by the centre: it stays in its place
};
PointTwin FindTwin(const CGDatabase& database, const MapObject& computed);

// The names of the computed points that have a twin.
struct TwinPoints
{
    std::vector<std::string> atPlace;
    std::vector<std::string> byNumber;
    std::vector<std::string> ofCentre;

    bool IsEmpty() const { return atPlace.empty() && byNumber.empty() && ofCentre.empty(); }
    void Add(PointTwin twin, const std::string& name);
};

} // namespace qv
