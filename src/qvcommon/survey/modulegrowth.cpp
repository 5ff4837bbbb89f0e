/*
 * Spreads positions from known points over modules whose lengths are all known, one module at a
 * time. Each new known point rates the unused modules that contain it and queues them; `Run` takes
 * candidates from the queue, fits them onto their known points and adds their other points, which
 * queues further modules. Starting points must be added before `Run`, and `Restart` clears them
 * for another start.
 */
#include "qvcommon/survey/modulegrowth.h"

#include "qvcommon/geometry/vectors.h"

#include <algorithm>

namespace qv {

ModuleGrowth::ModuleGrowth(const std::vector<Module>& modules, std::size_t pointCount, Scale scale, double shortestBase)
    : modules_(modules), modulesOf_(pointCount, modules), scale_(scale), shortestBase_(shortestBase),
      isUsed_(modules.size()), places_(pointCount), variances_(pointCount), best_(modules.size(), NotSet)
{
    // A module without all lengths counts as used from the beginning. `Restart` undoes neither
    // this nor the marks of modules already placed.
    for (std::size_t i = 0; i < modules.size(); ++i)
        isUsed_[i] = !modules[i].HasAllLengths();
}

void ModuleGrowth::Restart()
{
    for (const std::size_t point : known_) {
        // Only what known points have touched is reset. Variances may stay, as they are read for
        // set places only.
        places_[point].SetNull();
        for (const ModulesOfPoints::Place& place : modulesOf_.Of(point))
            best_[place.module] = NotSet;
    }
    known_.clear();
    placed_.clear();
    queue_ = {};
}

void ModuleGrowth::AddKnown(std::size_t point, const CQvPoint2& place, double variance)
{
    places_[point] = place;
    variances_[point] = variance;
    known_.push_back(point);
    for (const ModulesOfPoints::Place& other : modulesOf_.Of(point))
        if (!isUsed_[other.module])
            Judge(other.module);
}

std::vector<PointPair> ModuleGrowth::PairsOf(const Module& module) const
{
    std::vector<PointPair> pairs;
    for (const ModulePoint& point : module.points)
        if (!places_[point.point].IsNull())
            pairs.push_back({point.local, places_[point.point]});
    return pairs;
}

std::optional<Similarity> ModuleGrowth::FitOf(const Module& module) const
{
    const std::vector<PointPair> pairs = PairsOf(module);
    // Two points close together fix a turn poorly; a third known point lifts this limit.
    if (pairs.size() < 2 || (pairs.size() == 2 && GMVectLen(pairs[0].from, pairs[1].from) < shortestBase_))
        return {};
    // `Judge` yields variances above 0, so 0 singles out points that were added with it from
    // outside. Once a fitted point takes part, the module keeps its size.
    const bool isOnGivenPoints = std::ranges::all_of(module.points, [&](const ModulePoint& point) {
        return places_[point.point].IsNull() || variances_[point.point] == 0;
    });
    return FitPoints(pairs, isOnGivenPoints ? scale_ : Scale::Kept);
}

// The variance of a fitted point grows with its distance from the middle of the known ones.
void ModuleGrowth::Judge(std::size_t index)
{
    constexpr double measuring = 1e-4; // square metres
    const Module& module = modules_[index];
    CQvPoint2 middle{0, 0};
    double variance = measuring;
    double count = 0;
    for (const ModulePoint& point : module.points)
        if (!places_[point.point].IsNull()) {
            ++count;
            middle = {middle.x + (point.local.x - middle.x) / count, middle.y + (point.local.y - middle.y) / count};
            variance += (variances_[point.point] + measuring - variance) / count;
        }
    if (count < 2)
        return;
    double spread = 0;
    double farthest = 0;
    for (const ModulePoint& point : module.points) {
        const CQvPoint2 arm = Difference(middle, point.local);
        (places_[point.point].IsNull() ? farthest : spread) =
            places_[point.point].IsNull() ? std::max(farthest, Dot(arm, arm)) : spread + Dot(arm, arm);
    }
    constexpr double onePlace = SamePlace * SamePlace;
    // Two points of variance 0 that lie 100 m apart have a spread of 5000; a new point 100 m from
    // their middle gives 1e-4 * (1/2 + 10000 / 5000) = 2.5e-4. The lower limit on the spread
    // prevents a division by zero.
    best_[index] = variance * (1 / count + farthest / std::max(spread, onePlace));
    queue_.push({best_[index], index});
}

void ModuleGrowth::Place(const Candidate& candidate, std::vector<QvNetworkDeviation>& deviations)
{
    const Module& module = modules_[candidate.module];
    const std::optional<Similarity> fit = FitOf(module);
    if (!fit)
        return; // until more of its points are known
    // Set before the loop, or `AddKnown` would queue this same module again.
    isUsed_[candidate.module] = true;
    placed_.push_back(candidate.module);
    for (const ModulePoint& point : module.points) {
        // A point that is already known keeps its place, and a gross difference is only recorded.
        const CQvPoint2 place = fit->Apply(point.local);
        if (places_[point.point].IsNull())
            AddKnown(point.point, place, candidate.variance);
        else if (const double distance = GMVectLen(place, places_[point.point]); distance > GrossError)
            deviations.push_back({point.point, distance, QvNetworkDeviation::Kind::Unjustified});
    }
}

void ModuleGrowth::Run(std::vector<QvNetworkDeviation>& deviations)
{
    while (!queue_.empty()) {
        // A copy, since `pop` destroys the top. Older entries of a module stay in the queue and
        // are skipped when their variance no longer matches `best_`.
        const Candidate candidate = queue_.top();
        queue_.pop();
        if (!isUsed_[candidate.module] && candidate.variance == best_[candidate.module])
            Place(candidate, deviations);
    }
}

} // namespace qv
