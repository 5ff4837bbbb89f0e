// Gathers the closed ways around zones, and finds the places in them.
#pragma once

#include "qvcommon/clip/besideway.h"
#include "qvcommon/clip/notches.h"
#include "qvcommon/clip/operations.h"

#include <vector>

namespace qv::clip {

class ZoneRings
{
public:
    explicit ZoneRings(double width) : width_(width) {}

    void Add(PO_VERTEX_LIST ring) { rings_.push_back(std::move(ring)); }
    // The zone to the right of a closed way, with what the way surrounds to the left; see BesideWay.
    void AddBeside(std::span<const CQvPoint2> way) { ways_.push_back(WithoutNotches(way, width_)); }

    PO_POLYGON Find(Turning wanted) const;

private:
    struct Gathered
    {
        PO_POLYGON rings;
        std::size_t cuts = 0;
        std::size_t corners = 0;
    };
    Gathered Gather(Steps steps) const;
    bool HasGaps(const PO_POLYGON& found) const;

    double width_;
    PO_POLYGON rings_;
    std::vector<QvPoints2> ways_;
};

} // namespace qv::clip
