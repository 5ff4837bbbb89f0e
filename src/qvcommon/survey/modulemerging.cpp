/*
 * Joins modules whose lengths are all known into larger ones, without any coordinates of the
 * network. Each such module in turn becomes a start that grows: a point that enters it is looked
 * up in an index of the modules that hold it, and a module that shares two points is queued,
 * fitted and taken in, which lets further points enter. Modules with open lengths pass through
 * unchanged. The index goes by module numbers, so the list must keep its length and order until
 * the growing is over.
 */
#include "qvcommon/geometry/vectors.h"
#include "qvcommon/survey/modules.h"
#include "qvcommon/survey/similarity.h"

#include <algorithm>
#include <deque>
#include <unordered_map>

namespace qv {

namespace {

class Merging
{
public:
    explicit Merging(ModuleNetwork& network)
        : network_(network), modulesOf_(network.positions.size(), network.modules), isUsed_(network.modules.size())
    {
        for (std::size_t i = 0; i < network.modules.size(); ++i)
            isRigid_.push_back(network.modules[i].HasAllLengths());
    }

    void Run()
    {
        std::vector<Module> merged;
        for (std::size_t i = 0; i < network_.modules.size(); ++i) {
            if (isUsed_[i])
                continue;
            // Marked before it grows, so that Enter does not queue the start to join itself.
            isUsed_[i] = true;
            if (isRigid_[i])
                Grow(network_.modules[i]);
            // The moved entry stays in the list as a slot, so the numbers in modulesOf_ still hold
            // for later starts.
            merged.push_back(std::move(network_.modules[i]));
        }
        network_.modules = std::move(merged);
    }

private:
    // Takes in one module after the other, those first that lie nearest to the start.
    void Grow(Module& start)
    {
        places_.clear();
        shared_.clear();
        queue_.clear();
        for (std::size_t i = 0; i < start.points.size(); ++i)
            Enter(start.points[i].point, i);
        while (!queue_.empty()) {
            const std::size_t next = queue_.front();
            queue_.pop_front();
            if (!isUsed_[next] && Join(start, network_.modules[next]))
                isUsed_[next] = true;
        }
    }

    // Modules that share a second point with the grown one can join it.
    void Enter(std::size_t point, std::size_t place)
    {
        places_.emplace(point, place);
        // The count goes on past two, so each further common point queues the module again and a
        // fit that failed gets another try. Entries of modules taken in meanwhile are skipped in
        // Grow.
        for (const ModulesOfPoints::Place& other : modulesOf_.Of(point))
            if (!isUsed_[other.module] && isRigid_[other.module] && ++shared_[other.module] >= 2)
                queue_.push_back(other.module);
    }

    // The fit carries the frame of the other module into that of the start. A point that the start
    // already holds keeps its place, and a gross difference is only reported. New points are added
    // with known lengths, so the start stays rigid.
    bool Join(Module& start, const Module& other)
    {
        std::vector<PointPair> pairs;
        for (const ModulePoint& point : other.points)
            if (const auto place = places_.find(point.point); place != places_.end())
                pairs.push_back({point.local, start.points[place->second].local});
        const std::optional<Similarity> fit = FitPoints(pairs, Scale::Kept);
        if (!fit)
            return false;
        for (const ModulePoint& point : other.points) {
            const CQvPoint2 local = fit->Apply(point.local);
            if (const auto place = places_.find(point.point); place != places_.end()) {
                const double distance = GMVectLen(local, start.points[place->second].local);
                if (distance > GrossError)
                    network_.deviations.push_back({point.point, distance, QvNetworkDeviation::Kind::Unjustified});
            } else {
                start.points.push_back({point.point, local});
                Enter(point.point, start.points.size() - 1);
            }
        }
        if (other.isOriented && !start.isOriented)
            Orient(start, *fit);
        return true;
    }

    // Turns the grown module back by what the oriented one was turned to fit it.
    static void Orient(Module& start, const Similarity& fit)
    {
        // The points keep their order, so the indexes in places_ stay right, and later modules are
        // fitted onto the turned frame.
        const Similarity back{fit.a, -fit.b};
        for (ModulePoint& point : start.points)
            point.local = back.Apply(point.local);
        start.isOriented = true;
    }

    ModuleNetwork& network_;
    ModulesOfPoints modulesOf_;
    std::vector<bool> isUsed_;
    std::vector<bool> isRigid_;
    std::unordered_map<std::size_t, std::size_t> places_; // of each point in the growing module
    std::unordered_map<std::size_t, int> shared_;         // points that another module has in common with it
    std::deque<std::size_t> queue_;
};

} // namespace

void MergeModules(ModuleNetwork& network)
{
    Merging(network).Run();
}

} // namespace qv
