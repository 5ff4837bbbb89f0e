// Whether a place that a known point may have fits what was measured between it and other known points.
#pragma once

#include "core/fieldbook/observation.h"
#include "qvcommon/base/qvpoint.h"

#include <functional>
#include <vector>

namespace qv {

// The places that the point of another record may have.
using PossiblePlaces = std::function<std::vector<CQvPoint2>(std::size_t record)>;

// False also where no length was measured to tell it.
bool AgreesWithLengths(const Observations& records, std::size_t record, const CQvPoint2& place,
                       const PossiblePlaces& placesOf);

} // namespace qv
