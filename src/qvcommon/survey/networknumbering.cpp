/*
 * Orders the points so that those linked by observations come close together. Numbering builds
 * lists of neighbours from the observations; From walks them breadth first from a given point, and
 * Size rates the order found. NumberPoints tries the four outermost points as starts and keeps the
 * order of least size.
 */
#include "qvcommon/survey/networknumbering.h"

#include <algorithm>
#include <utility>

namespace qv {

namespace {

class Numbering
{
public:
    explicit Numbering(const QvNetwork& network) : neighbours_(network.points.size())
    {
        for (const QvDistanceObservation& distance : network.distances)
            Link(distance.from, distance.to);
        for (const QvAzimuthObservation& azimuth : network.azimuths)
            Link(azimuth.from, azimuth.to);
        // The three points of an angle occur in one equation, so left and right are linked as
        // well, though no side was measured between them.
        for (const QvAngleObservation& angle : network.angles) {
            Link(angle.left, angle.centre);
            Link(angle.left, angle.right);
            Link(angle.centre, angle.right);
        }
        // Must precede the sorting, which compares the lengths of the lists; repeated observations
        // would inflate them.
        DropRepeated();
        // Points with few neighbours are numbered first. Equal ones keep the order of the
        // observations, which makes the result repeatable.
        for (std::vector<std::size_t>& list : neighbours_)
            std::ranges::stable_sort(list, {}, [this](std::size_t point) { return neighbours_[point].size(); });
    }

    // Neighbour after neighbour; a part without connection goes on with its first point.
    std::vector<std::size_t> From(std::size_t start) const
    {
        std::vector<std::size_t> order;
        std::vector<bool> isNumbered(neighbours_.size());
        const auto number = [&](std::size_t point) {
            if (!isNumbered[point])
                order.push_back(point);
            isNumbered[point] = true;
        };
        number(start);
        std::size_t next = 0;
        // The order serves as its own queue: i is the point whose neighbours are being numbered,
        // while new ones are appended behind it.
        for (std::size_t i = 0; order.size() < neighbours_.size(); ++i) {
            if (i < order.size()) {
                for (const std::size_t neighbour : neighbours_[order[i]])
                    number(neighbour);
            } else {
                // The queue ran dry with points left over, so an unnumbered one exists and the
                // search ends. next need not go back, since numbered points stay numbered.
                while (isNumbered[next])
                    ++next;
                number(next);
                // Cancels the increment of the loop, so that the point just appended is visited
                // next.
                --i;
            }
        }
        return order;
    }

    // How much room the equations would take in a band along the diagonal.
    std::size_t Size(const std::vector<std::size_t>& order) const
    {
        std::vector<std::size_t> places(order.size());
        for (std::size_t i = 0; i < order.size(); ++i)
            places[order[i]] = i;
        std::size_t size = 0;
        std::size_t last = 0;
        for (std::size_t i = 0; i < order.size(); ++i) {
            // The last place reached never moves back, so a row extends at least as far as the one
            // before it. For links a-b and b-c the order a, b, c takes 2 + 2 + 1 = 5, but a, c, b
            // takes 3 + 2 + 1 = 6.
            last = std::max(last, i);
            for (const std::size_t neighbour : neighbours_[order[i]])
                last = std::max(last, places[neighbour]);
            size += last - i + 1;
        }
        return size;
    }

private:
    void Link(std::size_t a, std::size_t b)
    {
        neighbours_[a].push_back(b);
        neighbours_[b].push_back(a);
    }

    void DropRepeated()
    {
        constexpr auto nobody = static_cast<std::size_t>(-1);
        std::vector<std::size_t> seenBy(neighbours_.size(), nobody);
        for (std::size_t point = 0; point < neighbours_.size(); ++point)
            std::erase_if(neighbours_[point], [&](std::size_t neighbour) {
                // Removes the point itself and repeated entries, keeping the first of each. The
                // mark is the number of the current point, so seenBy needs no clearing between
                // lists.
                return neighbour == point || std::exchange(seenBy[neighbour], point) == point;
            });
    }

    std::vector<std::vector<std::size_t>> neighbours_;
};

} // namespace

std::vector<std::size_t> NumberPoints(const QvNetwork& network)
{
    // Without points the searches below would return the end, which is no valid start.
    if (network.points.empty())
        return {};
    const auto byX = [](const QvNetworkPoint& point) { return point.position.x; };
    const auto byY = [](const QvNetworkPoint& point) { return point.position.y; };
    const auto lowest = [&](auto by) { return std::ranges::min_element(network.points, {}, by); };
    const auto highest = [&](auto by) { return std::ranges::max_element(network.points, {}, by); };

    const Numbering numbering(network);
    std::vector<std::size_t> best;
    std::size_t bestSize = 0;
    const auto attempt = [&](auto start, bool evenWhenEqual) {
        std::vector<std::size_t> order = numbering.From(static_cast<std::size_t>(start - network.points.begin()));
        const std::size_t size = numbering.Size(order);
        // On equal size a start by y replaces an earlier order, while one by x does not.
        if (best.empty() || size < bestSize || (evenWhenEqual && size == bestSize)) {
            best = std::move(order);
            bestSize = size;
        }
    };
    attempt(lowest(byX), false);
    attempt(highest(byX), false);
    attempt(lowest(byY), true);
    attempt(highest(byY), true);
    return best;
}

} // namespace qv
