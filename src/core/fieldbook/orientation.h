// The azimuth of a station's horizontal circle, from its sightings of known points.
#pragma once

#include "core/fieldbook/observation.h"
#include "qvcommon/base/qvpoint.h"
#include "qvcommon/ucs/qvucs.h"

#include <span>

namespace qv {

// Two places of one known point are never that far apart, metres.
inline constexpr double DoubtfulLength = 0.5;

std::optional<CQvPoint2> PlaceOf(const REGISTERDATA_STC& record);

// Lengths on the map differ from those in the field, as the projection has it halfway.
double LengthOnMap(const CQvUcs& ucs, const CQvPoint2& from, double azimuth, double length);

// How accuracy values stand in a record.
std::string AccuracyText(double value);

struct StationOrientation
{
    double azimuth = 0; // of the direction `reading`, grads
    double reading = 0;
    std::optional<double> meanError; // of one sighting; only several sightings tell
    std::vector<std::string> doubts; // what speaks against the reference points
};

// Writes the accuracy values into the station and its reference points, which all have places and directions. Nothing
// without a reference point beside the station.
std::optional<StationOrientation> Orient(REGISTERDATA_STC& station, std::span<REGISTERDATA_STC> observed,
                                         const CQvUcs& ucs);

} // namespace qv
