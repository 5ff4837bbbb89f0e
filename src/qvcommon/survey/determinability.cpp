/*
 * Adds up, for each point, the observations and fixed coordinates that bear on it. Distances and
 * azimuths count for both ends, while an angle is first compared with the earlier ones at its
 * station, so that a side already seen there adds nothing to its target. Observations name points
 * by index, which must lie within network.points.
 */
#include "qvcommon/survey/determinability.h"

#include <optional>

namespace qv {

namespace {

// What earlier angles at the same station say of this one's two sides.
struct SeenSides
{
    std::optional<std::size_t> left;
    std::optional<std::size_t> right;
};

SeenSides FindSides(const QvNetwork& network, const std::vector<std::size_t>& earlier, const QvAngleObservation& angle)
{
    SeenSides seen;
    for (const std::size_t i : earlier) {
        const QvAngleObservation& other = network.angles[i];
        // A later match replaces an earlier one until both sides are found: after A-B and A-C, a
        // second A-C takes both sides from the latter.
        if (other.left == angle.left || other.right == angle.left)
            seen.left = i;
        if (other.left == angle.right || other.right == angle.right)
            seen.right = i;
        if (seen.left && seen.right)
            break;
    }
    return seen;
}

} // namespace

std::vector<std::size_t> CountDeterminingElements(const QvNetwork& network)
{
    std::vector<std::size_t> counts(network.points.size());
    for (const QvDistanceObservation& distance : network.distances) {
        ++counts[distance.from];
        ++counts[distance.to];
    }
    std::vector<std::vector<std::size_t>> atStation(network.points.size());
    for (std::size_t i = 0; i < network.angles.size(); ++i) {
        const QvAngleObservation& angle = network.angles[i];
        const SeenSides seen = FindSides(network, atStation[angle.centre], angle);
        counts[angle.left] += !seen.left;
        counts[angle.right] += !seen.right;
        // Both sides from one earlier angle mean a repeat, which tells the centre nothing new.
        counts[angle.centre] += !(seen.left && seen.left == seen.right);
        atStation[angle.centre].push_back(i);
    }
    for (const QvAzimuthObservation& azimuth : network.azimuths) {
        ++counts[azimuth.from];
        ++counts[azimuth.to];
    }
    constexpr std::size_t coordinates = 2;
    for (std::size_t i = 0; i < counts.size(); ++i)
        if (network.points[i].isFixed)
            counts[i] += coordinates;
    return counts;
}

} // namespace qv
