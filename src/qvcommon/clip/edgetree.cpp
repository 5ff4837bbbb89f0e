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

EdgeTree::EdgeTree(const Rings& rings, double reach) : reach_(reach), boxes_(rings.get_allocator())
{
    if (rings.empty())
        return;
    boxes_.reserve(rings.size() / 2 + Fan);
    AddRuns(rings);
    runCount_ = boxes_.size();
    if (AreRunsScattered())
        SortRuns();
    for (std::size_t start = 0; boxes_.size() - start > 1; ++height_) {
        const auto end = static_cast<std::int32_t>(boxes_.size());
        for (auto first = static_cast<std::int32_t>(start); first < end; first += Fan) {
            Box box{{}, first, std::min(first + Fan, end)};
            for (std::int32_t i = box.first; i < box.last; ++i)
                Include(box.extent, boxes_[i].extent);
            boxes_.push_back(box);
        }
        start = end;
    }
}

void EdgeTree::AddRuns(const Rings& rings)
{
    const auto count = static_cast<std::int32_t>(rings.size());
    for (std::int32_t first = 0; first < count;) {
        Box run{{}, first, first};
        int north = 0;
        int east = 0;
        for (; run.last - first < Fan && !rings[run.last].isClosing; ++run.last) {
            const CQvPoint2& from = rings[run.last].point;
            const CQvPoint2& to = rings[run.last + 1].point;
            Include(run.extent, ExtentOf(from, to));
            north += (to.x > from.x) - (to.x < from.x);
            east += (to.y > from.y) - (to.y < from.y);
        }
        run.isStraight = std::max(std::abs(north), std::abs(east)) == run.last - first;
        first = rings[run.last].isClosing ? run.last + 1 : run.last;
        boxes_.push_back(run);
    }
}

// A ring leads from run to run, and mostly one contour to the next, so runs near each other already come into one box.
// Contours in no order make boxes that are larger, all taken together, than if each had its own part of the ground.
bool EdgeTree::AreRunsScattered() const
{
    const auto sizeOf = [](const CQvRect& extent) { return extent.maxX - extent.minX + extent.maxY - extent.minY; };
    CQvRect whole;
    double sum = 0;
    int count = 0;
    for (std::size_t first = 0; first < boxes_.size(); first += Fan, ++count) {
        CQvRect box;
        for (std::size_t i = first; i < std::min(first + Fan, boxes_.size()); ++i)
            Include(box, boxes_[i].extent);
        Include(whole, box);
        sum += sizeOf(box);
    }
    return sum > 2 * sizeOf(whole) * std::sqrt(count);
}

// So that runs near each other come into one box.
void EdgeTree::SortRuns()
{
    CQvRect whole;
    for (const Box& run : boxes_)
        Include(whole, run.extent);
    const double scale = 0x7FFFFFFF / std::max({whole.maxX - whole.minX, whole.maxY - whole.minY, 1.0});
    Scratch<std::pair<std::uint64_t, std::int32_t>> order(boxes_.get_allocator());
    order.reserve(boxes_.size());
    for (const Box& run : boxes_)
        order.emplace_back(PlaceNumber(run.extent, whole, scale), static_cast<std::int32_t>(order.size()));
    std::sort(order.begin(), order.end());
    const Scratch<Box> runs(boxes_, boxes_.get_allocator());
    for (std::size_t i = 0; i < runs.size(); ++i)
        boxes_[i] = runs[order[i].second];
}

} // namespace qv::clip
