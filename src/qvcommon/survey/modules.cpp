/*
 * Turns the observations of a network into modules and builds the index that tells which modules
 * hold a point. Angles come first, since they mark the distances that serve as their sides; only
 * unmarked distances then get modules of their own, and azimuths follow. A side without a usable
 * length still gets a provisional one, so that its point keeps a direction in the frame.
 */
#include "qvcommon/survey/modules.h"

#include "qvcommon/geometry/vectors.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <unordered_map>

namespace qv {

namespace {

// Stands for a side of which nothing is known.
constexpr double someLength = 111;
// Also what an observed value of exactly -1 is taken for.
constexpr double noLength = -1;

class ModuleMaker
{
public:
    explicit ModuleMaker(const QvNetwork& network) : network_(network), isSide_(network.distances.size())
    {
        // A repeated distance does not replace the first. It is never marked as a side either, so
        // it makes a module of its own.
        for (std::size_t i = 0; i < network.distances.size(); ++i)
            distances_.try_emplace(Key(network.distances[i].from, network.distances[i].to), i);
    }

    std::vector<Module> Make()
    {
        std::vector<Module> modules;
        modules.reserve(network_.angles.size() + network_.distances.size());
        for (const QvAngleObservation& angle : network_.angles)
            modules.push_back(Of(angle));
        for (std::size_t i = 0; i < network_.distances.size(); ++i)
            if (!isSide_[i])
                modules.push_back(Of(network_.distances[i]));
        for (const QvAzimuthObservation& azimuth : network_.azimuths)
            modules.push_back(Of(azimuth));
        return modules;
    }

private:
    // The same for both directions, and unique as long as both numbers are below the count of
    // points: with 10 points, 3 to 7 and 7 to 3 both give 37.
    std::uint64_t Key(std::size_t a, std::size_t b) const
    {
        return std::min(a, b) * std::uint64_t(network_.points.size()) + std::max(a, b);
    }

    struct Side
    {
        double length;
        bool isKnown;
    };

    // A measured length of zero or more comes first, then the distance between two fixed points. A
    // negative value is only an approximate length: -250 gives 250, not known. With nothing at
    // all, the side gets 111, not known.
    Side SideOf(std::size_t from, std::size_t to, bool isOfAngle)
    {
        double length = noLength;
        if (const auto found = distances_.find(Key(from, to)); found != distances_.end()) {
            length = network_.distances[found->second].value;
            if (isOfAngle)
                isSide_[found->second] = true;
        }
        if (length >= 0)
            return {length, true};
        const QvNetworkPoint& a = network_.points[from];
        const QvNetworkPoint& b = network_.points[to];
        if (a.isFixed && b.isFixed)
            return {GMVectLen(a.position, b.position), true};
        return {length == noLength ? someLength : -length, false};
    }

    static ModulePoint At(std::size_t point, const Side& side, double cc)
    {
        return {point, GMPolar({0, 0}, cc / CcPerRadian, side.length), side.isKnown};
    }

    // The left target lies on the x axis and the right one is turned from it by the angle, so the
    // frame has no orientation.
    Module Of(const QvAngleObservation& angle)
    {
        return {{{angle.centre, {0, 0}},
                 At(angle.left, SideOf(angle.centre, angle.left, true), 0),
                 At(angle.right, SideOf(angle.centre, angle.right, true), angle.value)}};
    }
    static Module Of(const QvDistanceObservation& distance)
    {
        return {{{distance.from, {0, 0}}, {distance.to, {std::abs(distance.value), 0}, distance.value >= 0}}};
    }
    // The distance is not marked as a side here, so it still makes its own module beside this one.
    Module Of(const QvAzimuthObservation& azimuth)
    {
        return {{{azimuth.from, {0, 0}}, At(azimuth.to, SideOf(azimuth.from, azimuth.to, false), azimuth.value)}, true};
    }

    const QvNetwork& network_;
    std::unordered_map<std::uint64_t, std::size_t> distances_; // the first one between two points
    std::vector<bool> isSide_;
};

} // namespace

double LocalAzimuth(const ModulePoint& point)
{
    return std::atan2(point.local.y, point.local.x);
}

bool Module::HasAllLengths() const
{
    return std::ranges::all_of(points, &ModulePoint::isLengthKnown);
}

std::vector<Module> ModulesOf(const QvNetwork& network)
{
    return ModuleMaker(network).Make();
}

// A counting sort. Counts are entered two places further on, so that after summing, starts_[p + 1]
// is where the places of p begin. Filling moves it to their end, which is where those of p + 1
// begin, just as Of reads it. With two places for point 0 and one for point 1, the sums 0, 0, 2, 3
// become 0, 2, 3, 3. Every point number must be below pointCount.
ModulesOfPoints::ModulesOfPoints(std::size_t pointCount, const std::vector<Module>& modules) : starts_(pointCount + 2)
{
    for (const Module& module : modules)
        for (const ModulePoint& point : module.points)
            ++starts_[point.point + 2];
    for (std::size_t i = 2; i < starts_.size(); ++i)
        starts_[i] += starts_[i - 1];
    places_.resize(starts_.back());
    for (std::size_t module = 0; module < modules.size(); ++module)
        for (std::size_t i = 0; i < modules[module].points.size(); ++i)
            places_[starts_[modules[module].points[i].point + 1]++] = {module, i};
}

} // namespace qv
