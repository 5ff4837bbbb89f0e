#include "qvcommon/clip/edgetree.h"

#include <algorithm>
#include <cmath>

namespace qv::clip {

namespace {

std::uint64_t SpreadBits(std::uint64_t bits)
{
    bits = (bits | bits << 16) & 0x0000FFFF0000FFFF;
    bits = (bits | bits << 8) & 0x00FF00FF00FF00FF;
    bits = (bits | bits << 4) & 0x0F0F0F0F0F0F0F0F;
    bits = (bits | bits << 2) & 0x3333333333333333;
    return (bits | bits << 1) & 0x5555555555555555;
}

// Numbers the places of a rectangle so that near numbers mostly lie near each other (Morton order).
std::uint64_t PlaceNumber(const CQvRect& place, const CQvRect& whole, double scale)
{
    const auto north = static_cast<std::uint64_t>((place.minX + place.maxX - 2 * whole.minX) * scale);
    const auto east = static_cast<std::uint64_t>((place.minY + place.maxY - 2 * whole.minY) * scale);
    return SpreadBits(north) | SpreadBits(east) << 1;
}

void Include(CQvRect& extent, const CQvRect& other)
{
    extent = {std::min(extent.minX, other.minX), std::min(extent.minY, other.minY), std::max(extent.maxX, other.maxX),
              std::max(extent.maxY, other.maxY)};
}

} // namespace

EdgeTree::EdgeTree(const Rings& rings, double reach) : reach_(reach)
{
    if (rings.empty())
        return;
    levels_.push_back(Runs(rings));
    while (levels_.back().size() > 1) {
        const std::vector<Box>& below = levels_.back();
        const auto count = static_cast<std::int32_t>(below.size());
        std::vector<Box> boxes;
        boxes.reserve(count / Fan + 1);
        for (std::int32_t first = 0; first < count; first += Fan) {
            Box box{{}, first, std::min(first + Fan, count)};
            for (std::int32_t i = box.first; i < box.last; ++i)
                Include(box.extent, below[i].extent);
            boxes.push_back(box);
        }
        levels_.push_back(std::move(boxes));
    }
}

std::vector<EdgeTree::Box> EdgeTree::Runs(const Rings& rings)
{
    const auto count = static_cast<std::int32_t>(rings.size());
    std::vector<Box> runs;
    runs.reserve(count / Fan + 1);
    CQvRect whole;
    for (std::int32_t first = 0; first < count;) {
        Box run{{}, first, first};
        while (run.last - first < Fan && !rings[run.last].isClosing)
            Include(run.extent, ExtentOfEdge(rings, run.last++));
        first = rings[run.last].isClosing ? run.last + 1 : run.last;
        Include(whole, run.extent);
        runs.push_back(run);
    }
    const double scale = 0x7FFFFFFF / std::max({whole.maxX - whole.minX, whole.maxY - whole.minY, 1.0});
    std::vector<std::pair<std::uint64_t, std::int32_t>> order;
    order.reserve(runs.size());
    for (std::size_t i = 0; i < runs.size(); ++i)
        order.emplace_back(PlaceNumber(runs[i].extent, whole, scale), static_cast<std::int32_t>(i));
    std::sort(order.begin(), order.end());
    std::vector<Box> sorted;
    sorted.reserve(runs.size());
    for (const auto& [place, run] : order)
        sorted.push_back(runs[run]);
    return sorted;
}

} // namespace qv::clip
