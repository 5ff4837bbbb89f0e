// Where the labels of an object belong before anybody moves them.
#pragma once

#include "core/database/gdatabase.h"

#include <optional>
#include <vector>

namespace qv {

struct LabelAnchor
{
    CQvPoint2 position; // unset: nowhere
    double angle = 0;   // azimuth
};

// One segment of a line, or one half of an arc.
struct LabelSegment
{
    int index = 0;
    CQvPoint2 middle;
    double angle = 0;
    double length = 0; // on the ground
};

// Computes what the labels of one object ask for, once.
class LabelAnchors
{
public:
    LabelAnchors(const CGDatabase& database, const MapObject& object) : database_(database), object_(object) {}

    // `segment` counts only where each one has its own label.
    LabelAnchor Find(LabelPlacement placement, int segment) const;
    const std::vector<LabelSegment>& Segments() const;
    const LabelSegment* FindSegment(int index) const;
    int Direction() const; // of an area: 1 counter-clockwise, -1 clockwise

private:
    const QvPoints3& Line() const;

    const CGDatabase& database_;
    const MapObject& object_;
    mutable std::optional<QvPoints3> line_;
    mutable std::optional<std::vector<LabelSegment>> segments_;
    mutable std::optional<int> direction_;
};

} // namespace qv
