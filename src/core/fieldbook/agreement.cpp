/*
 * Checks a supposed place of a point against measured lengths, counting those that fit and those
 * that contradict. The record is first assigned to its station; then one or several sightings are
 * compared with the places that the caller's function gives for the other end.
 */
#include "core/fieldbook/agreement.h"

#include "core/fieldbook/sight.h"
#include "qvcommon/geometry/vectors.h"

#include <algorithm>
#include <cmath>

qv::LengthsToPlace qv::CompareLengths(const Observations& records, std::size_t record, const CQvPoint2& place,
                                      const PossiblePlaces& placesOf, double tolerance)
{
    const auto isStation = [](const REGISTERDATA_STC& one) { return one.kind == RegisterKind::Station; };
    std::size_t station = record;
    while (station > 0 && !isStation(records[station]))
        --station;
    LengthsToPlace result;
    // Without a station before the record both counts stay zero, so Confirm is false.
    if (!isStation(records[station]))
        return result;
    // One without length, or to where nobody knows the other end, tells nothing.
    const auto compare = [&](std::size_t sighting, std::size_t other) {
        const std::optional<double> length = SightOf(records[sighting]).length;
        const std::vector<CQvPoint2> ends = length ? placesOf(other) : std::vector<CQvPoint2>();
        if (ends.empty())
            return;
        // One fitting end is enough: with ends 30 and 50 away, a length of 50.02 fits at a
        // tolerance of 0.05.
        const bool isFitting = std::ranges::any_of(
            ends, [&](const CQvPoint2& end) { return std::abs(GMVectLen(place, end) - *length) <= tolerance; });
        ++(isFitting ? result.fitting : result.contradicting);
    };
    // A sighting is compared with its station only, a station with its references up to the next
    // station.
    if (record != station)
        compare(record, station);
    else
        for (std::size_t i = station + 1; i < records.size() && !isStation(records[i]); ++i)
            if (records[i].kind == RegisterKind::Reference)
                compare(i, i);
    return result;
}
