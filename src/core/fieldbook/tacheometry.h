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
    std::vector<std::string> messages; // stations and reference points that lack something or contradict each other
    bool isPlaceMissing = false;       // some of the messages tell of it
    // Measured points whose distance says nothing: its kind is missing, or the slope of one that is not reduced.
    std::vector<std::size_t> withoutLength;
    // Stations that could not be oriented, though measured points wait for their places.
    std::vector<std::size_t> withoutReference;
};

// What becomes of the places that an instrument computed itself, where the book does not orient its station. They are
// right only when somebody had told it where it stands and looks.
enum class InstrumentPlaces
{
    Forget,
    Keep
};

// Coordinates that an earlier run or the instrument computed give way; those that were typed or read stay. `limit` is
// the greatest mean error of an orientation, in grads, with which the points of a station are still computed; the
// others lose their coordinates.
TacheometryResult ComputeTacheometry(Observations& records, const CQvUcs& ucs, std::optional<double> limit = {},
                                     InstrumentPlaces unoriented = InstrumentPlaces::Forget);

// How many points have no other place than the instrument's, because their station has no reference point.
std::size_t CountPlacedByInstrument(const Observations& records);

} // namespace qv
