#include "core/fieldbook/freestations.h"

#include "qvcommon/text/numbers.h"
#include "qvcommon/text/polish.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>

namespace {

using Records = std::span<const REGISTERDATA_STC>;

// The second position of the telescope turns the reading by half a circle.
bool HaveSameReading(const REGISTERDATA_STC& a, const REGISTERDATA_STC& b)
{
    constexpr double halfCircle = 200;
    constexpr double tolerance = 0.1;
    const double difference = qv::NumberIn(a.direction).value_or(0) - qv::NumberIn(b.direction).value_or(0);
    return std::abs(std::remainder(difference, halfCircle)) < tolerance;
}

struct Evidence
{
    std::vector<int> against;  // how much contradicts a border before this observation
    std::vector<bool> isCheck; // a known point sighted once more, as one does before leaving
};

// A point has one reading from one station, and nobody sights the point that he stands on.
Evidence Collect(Records observations, const REGISTERDATA_STC& station)
{
    const std::size_t count = observations.size();
    std::vector<int> changes(count + 2);
    std::vector<bool> isCheck(count);
    const auto speakAgainst = [&](std::size_t first, std::size_t last) {
        ++changes[first];
        --changes[last + 1];
    };
    std::unordered_map<std::string, std::size_t> lastSightings;
    for (std::size_t i = 0; i < count; ++i) {
        const REGISTERDATA_STC& sighting = observations[i];
        if (qv::EqualNoCase(sighting.number, station.number))
            speakAgainst(0, i);
        const auto [last, isFirst] = lastSightings.try_emplace(qv::PointKey(sighting.code, sighting.number), i);
        const std::size_t before = std::exchange(last->second, i);
        if (isFirst)
            continue;
        if (HaveSameReading(observations[before], sighting)) {
            speakAgainst(before + 1, i);
            isCheck[i] = before + 1 < i;
        } else {
            speakAgainst(0, before);
            speakAgainst(i + 1, count);
        }
    }
    for (std::size_t i = 1; i < changes.size(); ++i)
        changes[i] += changes[i - 1];
    return {std::move(changes), std::move(isCheck)};
}

// The last sight of a station often goes to the next one. Known points have other codes than details, or at least
// numbers of their own.
bool IsChange(Records observations, std::size_t border, const REGISTERDATA_STC& station, bool hasCodes)
{
    const REGISTERDATA_STC& before = observations[border - 1];
    const REGISTERDATA_STC& behind = observations[border];
    if (qv::EqualNoCase(before.number, station.number))
        return true;
    constexpr double farOff = 50;
    return hasCodes ? before.code != behind.code
                    : std::abs(qv::LeadingReal(before.number) - qv::LeadingReal(behind.number)) >= farOff;
}

} // namespace

std::size_t qv::FirstFromFreeStation(Records observations, std::size_t oldest, const REGISTERDATA_STC& station)
{
    const std::size_t count = observations.size();
    const auto [against, isCheck] = Collect(observations, station);
    const int fewest = *std::min_element(against.begin() + static_cast<std::ptrdiff_t>(oldest),
                                         against.begin() + static_cast<std::ptrdiff_t>(count) + 1);
    const Records recent = observations.subspan(oldest);
    const bool hasCodes =
        std::ranges::adjacent_find(recent, std::ranges::not_equal_to(), &REGISTERDATA_STC::code) != recent.end();
    std::size_t latest = oldest;
    for (std::size_t border = count + 1; border-- > oldest;) {
        if (against[border] > fewest)
            continue;
        latest = std::max(latest, border);
        if (border > oldest && border < count &&
            (isCheck[border - 1] || IsChange(observations, border, station, hasCodes)))
            return border;
    }
    return latest;
}

std::size_t qv::FirstOfResection(Records observations, std::size_t oldest, const REGISTERDATA_STC& station)
{
    const std::vector<int> against = Collect(observations, station).against;
    const auto first = against.begin() + static_cast<std::ptrdiff_t>(oldest);
    const auto last = against.begin() + static_cast<std::ptrdiff_t>(observations.size());
    return static_cast<std::size_t>(std::min_element(first, last) - against.begin());
}
