// Spreads coordinates from known points over the modules that hold them, the best determined ones first. Taken in any
// other order, small errors would grow from module to module.
#pragma once

#include "qvcommon/geometry/tolerances.h"
#include "qvcommon/survey/modules.h"
#include "qvcommon/survey/similarity.h"

#include <queue>

#include <span>
#include <utility>
#include <vector>

namespace qv {

class ModuleGrowth
{
public:
    // Two known points must lie `shortestBase` apart in a module to place it. The scale is taken from given points
    // only: from found ones, its errors would grow like interest.
    ModuleGrowth(const std::vector<Module>& modules, std::size_t pointCount, Scale scale, double shortestBase);

    // Forgets the known points; modules that are used stay so.
    void Restart();
    void Use(std::size_t module) { isUsed_[module] = true; }
    bool IsUsed(std::size_t module) const { return isUsed_[module]; }
    void AddKnown(std::size_t point, const CQvPoint2& place, double variance = 0);
    void Run(std::vector<QvNetworkDeviation>& deviations);

    // Given and found ones, in the order in which they became known.
    std::span<const std::size_t> KnownPoints() const { return known_; }
    const CQvPoint2& PlaceOf(std::size_t point) const { return places_[point]; }
    std::span<const std::size_t> PlacedModules() const { return placed_; }
    // How the module lies now, when it holds enough known points.
    std::optional<Similarity> FitOf(const Module& module) const;

private:
    struct Candidate
    {
        double variance; // of its worst new point
        std::size_t module;
        bool operator<(const Candidate& other) const // the best one comes out of the queue first
        {
            return variance != other.variance ? variance > other.variance : module > other.module;
        }
    };

    std::vector<PointPair> PairsOf(const Module& module) const;
    void Judge(std::size_t module);
    void Place(const Candidate& candidate, std::vector<QvNetworkDeviation>& deviations);

    const std::vector<Module>& modules_;
    ModulesOfPoints modulesOf_;
    Scale scale_;
    double shortestBase_;
    std::vector<bool> isUsed_;
    QvPoints2 places_;
    std::vector<double> variances_;
    std::vector<std::size_t> known_;
    std::vector<std::size_t> placed_;
    std::priority_queue<Candidate> queue_;
    std::vector<double> best_; // the last judgement of each module; older ones in the queue no longer count
};

} // namespace qv
