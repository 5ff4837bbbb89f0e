#include "core/database/spatialgrid.h"

#include <bit>
#include <cmath>

namespace qv {

void SpatialGrid::Reserve(std::size_t records)
{
    entries_.reserve(records);
    if (records > heads_.size())
        Rehash(std::bit_ceil(records));
}

void SpatialGrid::Insert(std::uint32_t index, const CQvRect& extent)
{
    if (count_ >= heads_.size())
        Rehash(std::max<std::size_t>(64, heads_.size() * 2));
    if (index >= entries_.size())
        entries_.resize(index + 1);
    const double size = std::max(extent.maxX - extent.minX, extent.maxY - extent.minY);
    int level = finestLevel_;
    while (level < CoarsestLevel && std::ldexp(1.0, level) < size)
        ++level;
    const std::uint32_t hash = Hash(level, Cell(extent.minX, level), Cell(extent.minY, level));
    std::uint32_t& head = heads_[hash & (heads_.size() - 1)];
    entries_[index] = {hash, head};
    head = index;
    ++count_;
    usedLevels_ |= std::uint64_t(1) << level;
}

void SpatialGrid::Erase(std::uint32_t index)
{
    if (index >= entries_.size() || heads_.empty())
        return;
    for (std::uint32_t* link = &heads_[entries_[index].hash & (heads_.size() - 1)]; *link != None;
         link = &entries_[*link].next) {
        if (*link != index)
            continue;
        *link = entries_[index].next;
        --count_;
        return;
    }
}

std::uint32_t SpatialGrid::Hash(int level, std::int64_t x, std::int64_t y)
{
    std::uint64_t mixed = static_cast<std::uint64_t>(x) * 0x9E3779B97F4A7C15ULL;
    mixed = (mixed ^ mixed >> 29 ^ static_cast<std::uint64_t>(y)) * 0xBF58476D1CE4E5B9ULL;
    mixed = (mixed ^ mixed >> 32 ^ static_cast<std::uint64_t>(level)) * 0x94D049BB133111EBULL;
    return static_cast<std::uint32_t>(mixed >> 32);
}

std::int64_t SpatialGrid::Cell(double coordinate, int level)
{
    // Far beyond any map, so that a damaged coordinate still has a cell.
    constexpr double Farthest = 1e11;
    return static_cast<std::int64_t>(std::floor(std::ldexp(std::clamp(coordinate, -Farthest, Farthest), -level)));
}

SpatialGrid::Range SpatialGrid::CellsOf(const CQvRect& window, int level) const
{
    const int reach = points_ ? 0 : 1; // a record may reach into the next cell
    return {level, Cell(window.minX, level) - reach, Cell(window.maxX, level), Cell(window.minY, level) - reach,
            Cell(window.maxY, level)};
}

void SpatialGrid::Rehash(std::size_t size)
{
    std::vector<std::uint32_t> old(size, None);
    old.swap(heads_);
    for (std::uint32_t index : old) {
        while (index != None) {
            const std::uint32_t next = entries_[index].next;
            std::uint32_t& head = heads_[entries_[index].hash & (size - 1)];
            entries_[index].next = head;
            head = index;
            index = next;
        }
    }
}

} // namespace qv
