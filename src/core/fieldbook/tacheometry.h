// Coordinates of points that total stations measured: every station is oriented on known points, then its sightings
// become places and heights.
#pragma once

#include "core/fieldbook/observation.h"
#include "qvcommon/ucs/qvucs.h"

#include <optional>

namespace qv {

struct TacheometryResult
{
    bool isComputed = false; // at least one station was
    std::size_t stationsOverLimit = 0;
    std::vector<std::string> messages; // stations and reference points that lack something
};

// Coordinates that an earlier run computed give way; those that were typed or read stay, and those that the instrument
// computed stay where no station can be oriented. `limit` is the greatest mean error of an orientation, in grads, with
// which the points of a station are still computed; the others lose their coordinates.
TacheometryResult ComputeTacheometry(Observations& records, const CQvUcs& ucs, std::optional<double> limit = {});

} // namespace qv
