/*
 * Joins the modules at each station that share a target into one set of directions. The modules
 * are grouped by station; within a group, each one that is left takes in others, turned so that
 * the common target agrees, until none fits any more. A module that was taken in is emptied at
 * once but erased only at the end, because the groups hold numbers into the list.
 */
#include "qvcommon/geometry/vectors.h"
#include "qvcommon/survey/modules.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>

namespace qv {

namespace {

// Angles measured at one station to a common target are directions of one set. Joined, they make the station visible
// for a resection even without a single length.
class StationJoiner
{
public:
    explicit StationJoiner(ModuleNetwork& network) : modules_(network.modules), deviations_(network.deviations) {}

    void Run()
    {
        std::unordered_map<std::size_t, std::vector<std::size_t>> atStation;
        // Keeps the stations in the order in which they first occur, so the result does not depend
        // on the order of the hash map.
        std::vector<std::size_t> stations;
        for (std::size_t i = 0; i < modules_.size(); ++i) {
            // A lone distance has no orientation and no second target, so it would add no
            // direction. An azimuth also has two points but is oriented, and takes part.
            if (modules_[i].points.size() == 2 && !modules_[i].isOriented)
                continue;
            std::vector<std::size_t>& list = atStation[modules_[i].points[0].point];
            if (list.empty())
                stations.push_back(modules_[i].points[0].point);
            list.push_back(i);
        }
        for (const std::size_t station : stations)
            JoinAt(atStation[station]);
        std::erase_if(modules_, [](const Module& module) { return module.points.empty(); });
    }

private:
    void JoinAt(const std::vector<std::size_t>& list)
    {
        std::vector<bool> isJoined(list.size());
        for (std::size_t i = 0; i < list.size(); ++i) {
            if (isJoined[i])
                continue;
            Module& first = modules_[list[i]];
            std::unordered_map<std::size_t, std::size_t> places;
            for (std::size_t k = 1; k < first.points.size(); ++k)
                places.emplace(first.points[k].point, k);
            // A module taken in can bring the target that an earlier one lacked. With targets A B,
            // C D and B C, the second joins only in the second round, after the third has brought
            // C.
            for (bool hasGrown = true; hasGrown;) {
                hasGrown = false;
                for (std::size_t j = i + 1; j < list.size(); ++j)
                    if (!isJoined[j] && Join(first, places, modules_[list[j]]))
                        isJoined[j] = hasGrown = true;
            }
        }
    }

    bool Join(Module& first, std::unordered_map<std::size_t, std::size_t>& places, Module& other)
    {
        const auto common = std::find_if(other.points.begin() + 1, other.points.end(),
                                         [&](const ModulePoint& point) { return places.contains(point.point); });
        // Two oriented modules stay apart, since turning either would spoil its axes.
        if (common == other.points.end() || (first.isOriented && other.isOriented))
            return false;
        // The common target at 1.0 in the first and 0.4 in the other gives 0.6. The other is
        // turned by that, unless it is oriented: then the first is turned by -0.6 and takes over
        // the orientation.
        const double turn = LocalAzimuth(first.points[places[common->point]]) - LocalAzimuth(*common);
        if (other.isOriented) {
            for (ModulePoint& point : first.points)
                point.local = GMRotatePoint({0, 0}, -turn, point.local);
            first.isOriented = true;
        } else {
            for (ModulePoint& point : other.points)
                point.local = GMRotatePoint({0, 0}, turn, point.local);
        }
        for (std::size_t k = 1; k < other.points.size(); ++k) {
            // The size is the index that the point gets if it is new, so the entry must be made
            // before the point is added.
            const auto [place, isNew] = places.emplace(other.points[k].point, first.points.size());
            if (isNew)
                first.points.push_back(other.points[k]);
            else
                Compare(first.points[place->second], other.points[k]);
        }
        other.points.clear();
        return true;
    }

    // The same target twice: a known length is worth more, and both should agree.
    void Compare(ModulePoint& present, const ModulePoint& again)
    {
        if (!present.isLengthKnown) {
            // Takes over the direction along with the length.
            if (again.isLengthKnown)
                present = again;
        } else if (const double distance = GMVectLen(present.local, again.local);
                   again.isLengthKnown && distance > GrossError) {
            deviations_.push_back({present.point, distance, QvNetworkDeviation::Kind::Unjustified});
        }
    }

    std::vector<Module>& modules_;
    std::vector<QvNetworkDeviation>& deviations_;
};

} // namespace

void JoinStations(ModuleNetwork& network)
{
    StationJoiner(network).Run();
}

} // namespace qv
