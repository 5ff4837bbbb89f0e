/*
 * Keeps the records of a table in chains, one for each head of a hash table, linked through
 * entries_ by record number instead of through nodes of their own. Insert and Erase reach a chain
 * by the hash of the record's cell, and a search must compute the same hash for the cells that
 * CellsOf names. The number of heads has to be a power of two, because Head masks the hash.
 */
#include "core/database/spatialgrid.h"

#include "qvcommon/base/hash.h"

#include <bit>
#include <cmath>
#include <utility>

namespace qv {

void SpatialGrid::Reserve(std::size_t records)
{
    entries_.reserve(records);
    if (records > heads_.size())
        Rehash(std::bit_ceil(records));
}

void SpatialGrid::Clear(std::size_t records)
{
    heads_.assign(std::bit_ceil(records), None);
    entries_.assign(records, {});
    count_ = 0;
    usedLevels_ = 0;
}

// A record that moves has to be erased first: a second Insert overwrites its link, and the old
// chain loses its tail.
void SpatialGrid::Insert(std::uint32_t index, const CQvRect& extent)
{
    if (count_ >= heads_.size())
        Rehash(std::max<std::size_t>(64, heads_.size() * 2));
    if (index >= entries_.size())
        entries_.resize(index + 1);
    const Cell cell = CellOf(extent);
    entries_[index] = {cell.hash, std::exchange(Head(cell.hash), index)};
    ++count_;
    usedLevels_ |= std::uint64_t(1) << cell.level;
}

void SpatialGrid::Erase(std::uint32_t index)
{
    if (index >= entries_.size() || heads_.empty())
        return;
    // Holding the link rather than the record treats the head like any later place. A record in no
    // chain is not found, and nothing changes.
    for (std::uint32_t* link = &Head(entries_[index].hash); *link != None; link = &entries_[*link].next) {
        if (*link != index)
            continue;
        *link = entries_[index].next;
        --count_;
        return;
    }
}

std::uint32_t SpatialGrid::Hash(int level, std::int64_t x, std::int64_t y)
{
    // The heads of neighbouring cells share a line of the processor's cache: records and searches go from one place to
    // the next one.
    constexpr int sideBits = 2;
    constexpr std::int64_t inBlock = (1 << sideBits) - 1;
    const std::size_t mixed = HashOf(x >> sideBits, y >> sideBits, level);
    // Cell (5, 6) lies in block (1, 1) at (1, 2), which gives the low bits 1 * 4 + 2 = 6.
    const std::int64_t cell = (x & inBlock) << sideBits | (y & inBlock);
    return static_cast<std::uint32_t>(mixed >> 32 << 2 * sideBits) | static_cast<std::uint32_t>(cell);
}

std::int64_t SpatialGrid::Place(double coordinate, int level)
{
    // Far beyond any map, so that a damaged coordinate still has a cell.
    constexpr double farthest = 1e11;
    // Rounding down, not towards zero, keeps cells equally wide on both sides of it: at level 3,
    // -1 goes to cell -1 and 1 to cell 0.
    return static_cast<std::int64_t>(std::floor(std::ldexp(std::clamp(coordinate, -farthest, farthest), -level)));
}

SpatialGrid::Cell SpatialGrid::CellOf(const CQvRect& extent) const
{
    const double size = std::max(extent.maxX - extent.minX, extent.maxY - extent.minY);
    int level = finestLevel_;
    // An extent of 20 m gets cells of 32 m, level 5, unless the finest level is coarser. So it
    // reaches at most one cell further.
    while (level < CoarsestLevel && std::ldexp(1.0, level) < size)
        ++level;
    return {level, Hash(level, Place(extent.minX, level), Place(extent.minY, level))};
}

SpatialGrid::Range SpatialGrid::CellsOf(const CQvRect& window, int level) const
{
    const int reach = points_ ? 0 : 1; // a record may reach into the next cell
    return {level, Place(window.minX, level) - reach, Place(window.maxX, level), Place(window.minY, level) - reach,
            Place(window.maxY, level)};
}

void SpatialGrid::Rehash(std::size_t size)
{
    std::vector<std::uint32_t> old(size, None);
    old.swap(heads_);
    for (std::uint32_t index : old) {
        while (index != None) {
            // Read before the entry joins its new chain, which overwrites the link.
            const std::uint32_t next = entries_[index].next;
            entries_[index].next = std::exchange(Head(entries_[index].hash), index);
            index = next;
        }
    }
}

} // namespace qv
