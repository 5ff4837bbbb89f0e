#include "qvcommon/geometry/vectors.h"
#include "qvcommon/survey/fieldmethods.h"
#include "qvcommon/survey/modules.h"
#include "qvcommon/survey/similarity.h"

#include <algorithm>
#include <cmath>
#include <deque>

namespace qv {

namespace {

// From a shorter base, errors of direction would grow too much.
constexpr double shortestBase = 30;

class Placement
{
public:
    explicit Placement(ModuleNetwork& network)
        : network_(network), modulesOf_(network.positions.size(), network.modules), isPlaced_(network.modules.size()),
          isWaiting_(network.modules.size())
    {
    }

    void Run()
    {
        for (std::size_t i = 0; i < network_.modules.size(); ++i)
            Enqueue(i);
        while (!queue_.empty()) {
            const std::size_t next = queue_.front();
            queue_.pop_front();
            isWaiting_[next] = false;
            if (Place(network_.modules[next]))
                isPlaced_[next] = true;
        }
        std::size_t i = 0;
        std::erase_if(network_.modules, [&](const Module&) { return isPlaced_[i++]; });
    }

private:
    void Enqueue(std::size_t module)
    {
        if (isPlaced_[module] || isWaiting_[module] || !network_.modules[module].HasAllLengths())
            return;
        isWaiting_[module] = true;
        queue_.push_back(module);
    }

    bool Place(const Module& module)
    {
        std::vector<PointPair> pairs;
        for (const ModulePoint& point : module.points)
            if (network_.IsKnown(point.point))
                pairs.push_back({point.local, network_.positions[point.point]});
        if (pairs.size() < 2 || (pairs.size() == 2 && GMVectLen(pairs[0].from, pairs[1].from) < shortestBase))
            return false;
        const std::optional<Similarity> fit = FitPoints(pairs, Scale::Free);
        if (!fit)
            return false;
        for (const ModulePoint& point : module.points)
            TakeOver(point.point, fit->Apply(point.local));
        return true;
    }

    void TakeOver(std::size_t point, const CQvPoint2& place)
    {
        if (network_.IsKnown(point)) {
            if (const double distance = GMVectLen(network_.positions[point], place); distance > GrossError)
                network_.deviations.push_back({point, distance, QvNetworkDeviation::Kind::Unjustified});
            return;
        }
        network_.positions[point] = place;
        for (const ModulesOfPoints::Place& other : modulesOf_.Of(point))
            Enqueue(other.module);
    }

    ModuleNetwork& network_;
    ModulesOfPoints modulesOf_;
    std::vector<bool> isPlaced_;
    std::vector<bool> isWaiting_;
    std::deque<std::size_t> queue_;
};

struct Circle
{
    CQvPoint2 centre;
    double radius;
};

double WorstMisfit(const CQvPoint2& place, const std::vector<Circle>& circles)
{
    double worst = 0;
    for (const Circle& circle : circles)
        worst = std::max(worst, std::abs(GMVectLen(place, circle.centre) - circle.radius));
    return worst;
}

// The known points to which the distance of this one was measured.
std::vector<Circle> CirclesAround(std::size_t point, const ModuleNetwork& network, const ModulesOfPoints& modulesOf)
{
    std::vector<Circle> circles;
    const auto add = [&](const Module& module, const ModulePoint& target, std::size_t other) {
        if (target.isLengthKnown && network.IsKnown(other))
            circles.push_back({network.positions[other], GMVectLen(module.points[0].local, target.local)});
    };
    for (const auto& [index, place] : modulesOf.Of(point)) {
        const Module& module = network.modules[index];
        if (place != 0)
            add(module, module.points[place], module.points[0].point);
        else
            for (std::size_t i = 1; i < module.points.size(); ++i)
                add(module, module.points[i], module.points[i].point);
    }
    return circles;
}

// Of the two places at the distances from two known points, the others must confirm one and rule out the other.
std::optional<CQvPoint2> CommonPoint(const std::vector<Circle>& circles)
{
    constexpr double clearly = 3;
    for (std::size_t i = 1; i < circles.size(); ++i) {
        const auto side = [&](QvSide which) {
            return QvIncisionMethod(circles[0].centre, circles[i].centre, circles[0].radius, circles[i].radius, which);
        };
        const auto right = side(QvSide::Right);
        const auto left = side(QvSide::Left);
        if (!right)
            continue;
        const double rightMisfit = WorstMisfit(*right, circles);
        const double leftMisfit = WorstMisfit(*left, circles);
        if (std::min(rightMisfit, leftMisfit) < 1 && std::max(rightMisfit, leftMisfit) > clearly)
            return rightMisfit < leftMisfit ? right : left;
    }
    return {};
}

} // namespace

void PlaceModules(ModuleNetwork& network)
{
    Placement(network).Run();
}

void PlaceByDistances(ModuleNetwork& network)
{
    constexpr std::size_t fewest = 3;
    const ModulesOfPoints modulesOf(network.positions.size(), network.modules);
    for (bool hasFound = true; hasFound;) {
        hasFound = false;
        for (std::size_t point = 0; point < network.positions.size(); ++point) {
            if (network.IsKnown(point))
                continue;
            const std::vector<Circle> circles = CirclesAround(point, network, modulesOf);
            if (circles.size() < fewest)
                continue;
            if (const auto place = CommonPoint(circles)) {
                network.positions[point] = *place;
                hasFound = true;
            }
        }
    }
}

} // namespace qv
