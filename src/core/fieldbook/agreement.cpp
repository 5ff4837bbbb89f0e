#include "core/fieldbook/agreement.h"

#include "core/fieldbook/orientation.h"
#include "core/fieldbook/sight.h"
#include "qvcommon/geometry/vectors.h"

#include <algorithm>
#include <cmath>

bool qv::AgreesWithLengths(const Observations& records, std::size_t record, const CQvPoint2& place,
                           const PossiblePlaces& placesOf)
{
    const auto isStation = [](const REGISTERDATA_STC& one) { return one.kind == RegisterKind::Station; };
    std::size_t station = record;
    while (station > 0 && !isStation(records[station]))
        --station;
    if (!isStation(records[station]))
        return false;
    // Nothing when it has no length, or when nobody knows where the other end may be.
    const auto fits = [&](std::size_t sighting, std::size_t other) -> std::optional<bool> {
        const std::optional<double> length = SightOf(records[sighting]).length;
        const std::vector<CQvPoint2> ends = length ? placesOf(other) : std::vector<CQvPoint2>();
        if (ends.empty())
            return {};
        return std::ranges::any_of(
            ends, [&](const CQvPoint2& end) { return std::abs(GMVectLen(place, end) - *length) <= DoubtfulLength; });
    };
    if (record != station)
        return fits(record, station).value_or(false);
    bool isConfirmed = false;
    for (std::size_t i = station + 1; i < records.size() && !isStation(records[i]); ++i) {
        const auto found = records[i].kind == RegisterKind::Reference ? fits(i, i) : std::nullopt;
        if (found == false)
            return false;
        isConfirmed |= found.has_value();
    }
    return isConfirmed;
}
