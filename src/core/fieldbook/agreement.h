// Whether a place that a known point may have fits what was measured between it and other known points.
#pragma once

#include "core/fieldbook/observation.h"
#include "core/fieldbook/orientation.h"
#include "qvcommon/base/qvpoint.h"

#include <functional>
#include <vector>

namespace qv {

// The places that the point of another record may have.
using PossiblePlaces = std::function<std::vector<CQvPoint2>(std::size_t record)>;

struct LengthsToPlace
{
    std::size_t fitting = 0;
    std::size_t contradicting = 0;

    bool Confirm() const { return fitting > 0 && contradicting == 0; }
};
LengthsToPlace CompareLengths(const Observations& records, std::size_t record, const CQvPoint2& place,
                              const PossiblePlaces& placesOf, double tolerance = DoubtfulLength);

} // namespace qv
