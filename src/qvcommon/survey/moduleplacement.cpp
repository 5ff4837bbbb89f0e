/*
 * Uses one growth from known points for two tasks. To place modules, the growth starts from the
 * points of the network that have coordinates, and what it finds is written back. To merge them,
 * it starts from the points of one module in that module's own frame, and what it reaches becomes
 * a single module. The growth refers to the list of modules, so the list is changed only after the
 * last run.
 */
#include "qvcommon/survey/modulegrowth.h"

namespace qv {

namespace {

// What grew from one module, in its frame, or in that of an oriented one that joined it.
Module MergedOf(const Module& start, const std::vector<Module>& modules, const ModuleGrowth& growth)
{
    Module merged{{}, start.isOriented};
    // The points of the start were made known first, so its station stays the first point.
    for (const std::size_t point : growth.KnownPoints())
        merged.points.push_back({point, growth.PlaceOf(point)});
    for (const std::size_t i : growth.PlacedModules()) {
        const std::optional<Similarity> fit = growth.FitOf(modules[i]);
        // One oriented module is enough: after the first turn the axes are settled and the rest
        // are passed over.
        if (merged.isOriented || !modules[i].isOriented || !fit)
            continue;
        const Similarity back{fit->a, -fit->b};
        for (ModulePoint& point : merged.points)
            point.local = back.Apply(point.local);
        merged.isOriented = true;
    }
    return merged;
}

} // namespace

void PlaceModules(ModuleNetwork& network)
{
    // From a shorter base, errors of direction would grow too much.
    constexpr double shortestBase = 30;
    ModuleGrowth growth(network.modules, network.positions.size(), Scale::NearlyKept, shortestBase);
    for (std::size_t point = 0; point < network.positions.size(); ++point)
        if (network.IsKnown(point))
            growth.AddKnown(point, network.positions[point]);
    growth.Run(network.deviations);
    for (const std::size_t point : growth.KnownPoints())
        network.positions[point] = growth.PlaceOf(point);
    // Emptied first and erased together afterwards, because the placed modules are given by their
    // numbers.
    for (const std::size_t i : growth.PlacedModules())
        network.modules[i].points.clear();
    std::erase_if(network.modules, [](const Module& module) { return module.points.empty(); });
}

void MergeModules(ModuleNetwork& network)
{
    ModuleGrowth growth(network.modules, network.positions.size(), Scale::Kept, SamePlace);
    std::vector<Module> merged;
    for (std::size_t i = 0; i < network.modules.size(); ++i) {
        const Module& start = network.modules[i];
        if (!start.HasAllLengths()) {
            // Copied rather than moved, since the growth still reads the list.
            merged.push_back(start);
            continue;
        }
        if (growth.IsUsed(i))
            continue;
        growth.Use(i);
        // Every start has a frame of its own, so places known from the one before would not fit.
        growth.Restart();
        for (const ModulePoint& point : start.points)
            growth.AddKnown(point.point, point.local);
        growth.Run(network.deviations);
        merged.push_back(MergedOf(start, network.modules, growth));
    }
    network.modules = std::move(merged);
}

} // namespace qv
