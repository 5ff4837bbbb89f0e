/*
 * Fits the modules of a network together and onto its given points, then writes new positions and
 * a report of the deviations. Modules that share new points are solved as one group; when a fit
 * names a loose module, that one is dropped and the rest is grouped again. A fit leaves the local
 * points of its modules in the common frame, where the tables of deviations read them, and only
 * then are they turned back into vectors from their stations. New positions are written after the
 * last fit, so every fit rests on the given points alone.
 */
#include "qvcommon/geometry/vectors.h"
#include "qvcommon/survey/modulefit.h"
#include "qvcommon/survey/modules.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace qv {

namespace {

using Group = std::vector<std::size_t>;

// Modules that hang together through the points that `connects` lets count.
template <typename Connects>
std::vector<Group> GroupsOf(const std::vector<Module>& modules, const Group& members, std::size_t pointCount,
                            Connects connects)
{
    // A forest over places in `members`, not over module numbers. Trees are joined under the
    // smaller root, so a root is the first member of its group.
    std::vector<std::size_t> parents(members.size());
    std::iota(parents.begin(), parents.end(), std::size_t{0});
    const auto root = [&](std::size_t i) {
        // Halving the path on the way up keeps later searches short.
        while (parents[i] != i)
            i = parents[i] = parents[parents[i]];
        return i;
    };
    // Holds the first member seen with each point; later ones with that point are joined to it, so
    // no pairs have to be compared. Modules with points {1, 2}, {5} and {2, 7} give the groups {0,
    // 2} and {1}, since the third meets the first at point 2.
    std::vector<std::ptrdiff_t> firstWith(pointCount, -1);
    for (std::size_t i = 0; i < members.size(); ++i)
        for (const ModulePoint& point : modules[members[i]].points) {
            if (!connects(point.point))
                continue;
            std::ptrdiff_t& first = firstWith[point.point];
            if (first < 0)
                first = static_cast<std::ptrdiff_t>(i);
            else
                parents[std::max(root(i), root(static_cast<std::size_t>(first)))] =
                    std::min(root(i), root(static_cast<std::size_t>(first)));
        }
    std::vector<Group> groups;
    std::vector<std::size_t> groupOf(members.size());
    for (std::size_t i = 0; i < members.size(); ++i) {
        // A root comes before the rest of its group, so its entry in `groupOf` is set before
        // another member reads it.
        if (root(i) == i) {
            groupOf[i] = groups.size();
            groups.emplace_back();
        }
        groups[groupOf[root(i)]].push_back(members[i]);
    }
    return groups;
}

// A length without any direction lets a point lie on either side of a line, and a fit would choose one by chance.
bool IsBar(const Module& module)
{
    return module.points.size() == 2 && !module.isOriented;
}

// Root mean square of differences, separately in x and y: 3 and 4 in x give sqrt((9 + 16) / 2) =
// 3.54.
class Dispersion
{
public:
    void Add(const CQvPoint2& difference)
    {
        squares_ = {squares_.x + difference.x * difference.x, squares_.y + difference.y * difference.y};
        ++count_;
    }
    std::string Written(std::string_view heading) const
    {
        // Without differences the line is left out, which also avoids a division by zero.
        if (count_ == 0)
            return {};
        return Format("%s Mx = %5.2lf,  My = %5.2lf\n", heading, std::sqrt(squares_.x / count_),
                      std::sqrt(squares_.y / count_));
    }

private:
    CQvPoint2 squares_{0, 0};
    double count_ = 0;
};

// `Solve` gathers module indices in `solved_` and the later steps read them. Nothing empties that
// list, so an object serves one run.
class ModularNetwork
{
public:
    ModularNetwork(ModuleNetwork& network, const QvNetwork& names) : network_(network), names_(names)
    {
        // Copied now, because `TiePoints` fills in positions and given points could not be told
        // from new ones afterwards.
        for (std::size_t i = 0; i < network.positions.size(); ++i)
            isGiven_.push_back(network.IsKnown(i));
    }

    std::string Run()
    {
        // Bars stay out of the fit; their points get a position here only when another module
        // brings one.
        Group all;
        for (std::size_t i = 0; i < network_.modules.size(); ++i)
            if (!IsBar(network_.modules[i]))
                all.push_back(i);
        const std::size_t count = network_.positions.size();
        std::string report;
        // Given points join modules here, too, unlike in `Solve`. Each group beyond the first adds
        // one warning, so three groups give two lines.
        for (std::size_t i = 1; i < GroupsOf(
                                        network_.modules, all, count, [](std::size_t) { return true; })
                                        .size();
             ++i)
            report += " * UWAGA: O D O S O B N I O N E  UKŁADY MODUŁÓW!\n"_pl;
        Solve(all);
        // Groups come off a stack, so the indices are in mixed order. Sorting settles the order of
        // the rows and which module speaks for a given point in `KnownPoints`.
        std::ranges::sort(solved_);
        // Both tables need the points in the common frame, so they must be made before
        // `ReturnToStations`.
        report += TiePoints() + KnownPoints();
        ReturnToStations();
        return report;
    }

private:
    // One group after the other, so that none that hangs loose spoils the others. A loose module leaves its group.
    void Solve(const Group& members)
    {
        // Given points do not tie modules together here: they are fixed in every fit, so modules
        // that meet only there can be solved apart.
        const auto isNew = [&](std::size_t point) { return !isGiven_[point]; };
        std::vector<Group> waiting = GroupsOf(network_.modules, members, network_.positions.size(), isNew);
        while (!waiting.empty()) {
            Group group = std::move(waiting.back());
            waiting.pop_back();
            // A module that stands alone and stays undecided is not solved, and its points remain
            // as they were.
            if (group.size() == 1 && !IsDecided(network_.modules[group[0]]))
                continue;
            std::vector<Module*> modules;
            for (const std::size_t i : group)
                modules.push_back(&network_.modules[i]);
            const auto loose = ModuleFit(std::move(modules), network_.positions).Run();
            if (!loose) {
                solved_.insert(solved_.end(), group.begin(), group.end());
                continue;
            }
            // `loose` counts within `group`, whose order `modules` follows. Without that module
            // the rest may fall apart, so it is grouped anew. Every failure takes one module away,
            // so the loop ends.
            group.erase(group.begin() + static_cast<std::ptrdiff_t>(*loose));
            std::ranges::move(GroupsOf(network_.modules, group, network_.positions.size(), isNew),
                              std::back_inserter(waiting));
        }
    }

    // Where two places fit, the fit would choose one by chance. The one near to what the user gave is meant.
    bool IsDecided(Module& module)
    {
        // No pair of places means that there is nothing to choose, not that the module can be
        // placed; that is left to the fit.
        const std::optional<QvTwoPlaces> two = FindTwoPlaces(network_, module);
        if (!two)
            return true;
        const CQvPoint2& given = names_.points[two->point].position;
        // The network has no position for this station, but `names_` may carry one as a hint.
        // Without it the pair goes to `undecided` and the module is left out.
        if (given.IsNull()) {
            network_.undecided.push_back(*two);
            return false;
        }
        const CQvPoint2& place =
            *std::ranges::min_element(two->places, {}, [&](const CQvPoint2& one) { return GMVectLen(one, given); });
        // The chosen place gives the open ray to the known point a length, and with that length
        // the other place no longer fits.
        for (ModulePoint& point : module.points)
            if (!point.isLengthKnown && network_.IsKnown(point.point)) {
                point.local = GMPolar({0, 0}, LocalAzimuth(point), GMVectLen(place, network_.positions[point.point]));
                point.isLengthKnown = true;
            }
        return true;
    }

    // Rays that are still open serve the next stages, which measure them from the station.
    void ReturnToStations()
    {
        for (const std::size_t i : solved_) {
            // This must be a copy: the station is itself the first point of the loop and becomes
            // {0, 0} at once.
            const CQvPoint2 station = network_.modules[i].points[0].local;
            for (ModulePoint& point : network_.modules[i].points)
                point.local = Difference(station, point.local);
        }
    }

    struct Sight
    {
        std::size_t module;
        CQvPoint2 place;
        double weight;
    };

    // Lists the sights by point number. A ray that is still open has no definite end and is left
    // out.
    std::vector<std::vector<Sight>> SightsOfPoints() const
    {
        // The constant keeps the weight finite at the station itself: 0.01 there, 0.005 at 10 m
        // and 0.001 at 30 m.
        constexpr double nearby = 100; // square metres
        std::vector<std::vector<Sight>> sights(network_.positions.size());
        for (const std::size_t i : solved_)
            for (const ModulePoint& point : network_.modules[i].points) {
                if (!point.isLengthKnown)
                    continue;
                const CQvPoint2 arm = Difference(network_.modules[i].points[0].local, point.local);
                sights[point.point].push_back({i, point.local, 1 / (Dot(arm, arm) + nearby)});
            }
        return sights;
    }

    // A running weighted mean: places 0 and 3 with weights 0.01 and 0.005 give 0 + 3 * 0.005 /
    // 0.015 = 1. An empty list would give {0, 0}, so `TiePoints` skips those first.
    static CQvPoint2 MeanOf(const std::vector<Sight>& sights)
    {
        CQvPoint2 mean{0, 0};
        double weights = 0;
        for (const Sight& sight : sights) {
            weights += sight.weight;
            const double share = sight.weight / weights;
            mean = {mean.x + (sight.place.x - mean.x) * share, mean.y + (sight.place.y - mean.y) * share};
        }
        return mean;
    }

    // The limit itself counts: {12, 16} is recorded with distance 20, {12, 15} is not.
    void Judge(std::size_t point, const CQvPoint2& difference)
    {
        constexpr double farOff = 20;
        if (const double distance = std::hypot(difference.x, difference.y); distance >= farOff)
            network_.deviations.push_back({point, distance, QvNetworkDeviation::Kind::Justified});
    }

    // Each new point gets the mean of its places in the modules.
    std::string TiePoints()
    {
        std::string report = "\n ODCHYŁKI DLA PUNKTÓW WIĄŻĄCYCH\n        NR        DX        DY    MODUŁ\n"_pl;
        Dispersion dispersion;
        const std::vector<std::vector<Sight>> sights = SightsOfPoints();
        for (std::size_t point = 0; point < sights.size(); ++point) {
            if (isGiven_[point] || sights[point].empty())
                continue;
            const CQvPoint2 mean = MeanOf(sights[point]);
            // A point with a single sight gets its position as well, but has nothing to be
            // compared with and so no row.
            network_.positions[point] = mean;
            if (sights[point].size() < 2)
                continue;
            std::string_view name = names_.points[point].name;
            CQvPoint2 worst{0, 0};
            for (const Sight& sight : sights[point]) {
                const CQvPoint2 difference = Difference(mean, sight.place);
                dispersion.Add(difference);
                report += Format("%10s%10.2lf%10.2lf%8i\n", name, difference.x, difference.y, sight.module + 1);
                // The name stands only in the first row of its point.
                name = {};
                if (Dot(difference, difference) > Dot(worst, worst))
                    worst = difference;
            }
            Judge(point, worst);
        }
        return report + dispersion.Written(" DYSPERSJE PRZYBLIŻONE SIECI MODULARNEJ\n"_pl);
    }

    // Given positions are still untouched here, as `TiePoints` skips them. A point that several
    // solved modules have is taken from the first of them.
    std::string KnownPoints()
    {
        std::string report = "\n ODCHYŁKI NA PUNKTACH NAWIĄZANIA\n        NR        DX        DY\n"_pl;
        Dispersion dispersion;
        std::vector<bool> isSeen(network_.positions.size());
        for (const std::size_t i : solved_)
            for (const ModulePoint& point : network_.modules[i].points) {
                if (!isGiven_[point.point] || isSeen[point.point])
                    continue;
                isSeen[point.point] = true;
                const CQvPoint2 difference = Difference(network_.positions[point.point], point.local);
                dispersion.Add(difference);
                report += Format("%10s%10.2lf%10.2lf\n", names_.points[point.point].name, difference.x, difference.y);
                Judge(point.point, difference);
            }
        return report + dispersion.Written(" PRZYBLIŻONE WPASOWANIE W OSNOWĘ\n"_pl);
    }

    ModuleNetwork& network_;
    const QvNetwork& names_;
    std::vector<bool> isGiven_; // when the fit began
    Group solved_;
};

} // namespace

// Positions, deviations and undecided places go into `network`. `undecided` is emptied even when
// nothing is solved, while deviations are added to those already there. `names.points` must follow
// the numbering of `network.positions`. The report comes in one piece, and not at all without
// modules or without a known position.
void AdjustModularNetwork(ModuleNetwork& network, const QvNetwork& names,
                          const std::function<void(std::string_view)>& report)
{
    network.undecided.clear();
    const auto isKnown = [](const CQvPoint2& position) { return !position.IsNull(); };
    if (!network.modules.empty() && std::ranges::any_of(network.positions, isKnown))
        report(ModularNetwork(network, names).Run());
}

} // namespace qv
