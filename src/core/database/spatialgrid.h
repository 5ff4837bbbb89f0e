// Finds the records of one table near a place. A record stands in the cell of its lowest corner, in a grid whose
// cells are as large as the record or larger; so a search looks at few cells of each grid, and a change costs the
// same however many records there are.
#pragma once

#include "qvcommon/base/parallel.h"
#include "qvcommon/geometry/qvrect.h"

#include <atomic>
#include <cstdint>
#include <vector>

namespace qv {

class SpatialGrid
{
public:
    // Cells of the finest grid measure 2^finestLevel metres. `points`: no record has a size.
    SpatialGrid(int finestLevel, bool points) : finestLevel_(finestLevel), points_(points) {}

    // Everything anew, on all cores. `extentOf` tells the extent of a record, an empty one for a record that lies
    // nowhere; it is called on several threads at once.
    template <typename ExtentOf>
    void Build(std::size_t records, ExtentOf extentOf)
    {
        Clear(records);
        constexpr std::size_t blockSize = 4096;
        ForBlocks(records, blockSize, [&](std::size_t begin, std::size_t end) {
            std::size_t count = 0;
            std::uint64_t levels = 0;
            for (std::size_t i = begin; i < end; ++i) {
                const CQvRect extent = extentOf(static_cast<std::uint32_t>(i));
                if (extent.IsEmpty())
                    continue;
                const Cell cell = CellOf(extent);
                entries_[i] = {cell.hash, std::atomic_ref(Head(cell.hash)).exchange(static_cast<std::uint32_t>(i))};
                levels |= std::uint64_t(1) << cell.level;
                ++count;
            }
            std::atomic_ref(count_) += count;
            std::atomic_ref(usedLevels_) |= levels;
        });
    }
    void Reserve(std::size_t records);
    void Insert(std::uint32_t index, const CQvRect& extent);
    void Erase(std::uint32_t index);

    // Visits every record that may meet the window, some others too, and seldom one of them twice. False, without
    // a visit, when the window is so large that walking the whole table costs less.
    template <typename Visit>
    bool ForEachNear(const CQvRect& window, Visit visit) const
    {
        if (heads_.empty())
            return true;
        std::vector<Range> ranges;
        double cells = 0;
        for (int level = finestLevel_; level <= CoarsestLevel; ++level) {
            if (!(usedLevels_ >> level & 1))
                continue;
            ranges.push_back(CellsOf(window, level));
            cells += static_cast<double>(ranges.back().toX - ranges.back().fromX + 1) *
                     static_cast<double>(ranges.back().toY - ranges.back().fromY + 1);
        }
        if (cells > static_cast<double>(std::max<std::size_t>(count_ / 8, 64)))
            return false;
        for (const Range& range : ranges)
            for (std::int64_t x = range.fromX; x <= range.toX; ++x)
                for (std::int64_t y = range.fromY; y <= range.toY; ++y)
                    VisitCell(Hash(range.level, x, y), visit);
        return true;
    }

private:
    static constexpr std::uint32_t None = 0xFFFFFFFF;
    static constexpr int CoarsestLevel = 40;

    struct Range
    {
        int level;
        std::int64_t fromX, toX, fromY, toY;
    };

    struct Cell
    {
        int level;
        std::uint32_t hash;
    };

    struct Entry
    {
        std::uint32_t hash = 0;
        std::uint32_t next = None;
    };

    static std::uint32_t Hash(int level, std::int64_t x, std::int64_t y);
    static std::int64_t Place(double coordinate, int level);
    Range CellsOf(const CQvRect& window, int level) const;
    Cell CellOf(const CQvRect& extent) const;
    std::uint32_t& Head(std::uint32_t hash) { return heads_[hash & (heads_.size() - 1)]; }
    void Clear(std::size_t records);
    void Rehash(std::size_t size);

    template <typename Visit>
    void VisitCell(std::uint32_t hash, Visit& visit) const
    {
        for (std::uint32_t index = heads_[hash & (heads_.size() - 1)]; index != None; index = entries_[index].next)
            if (entries_[index].hash == hash)
                visit(index);
    }

    int finestLevel_;
    bool points_;
    std::vector<std::uint32_t> heads_;
    std::vector<Entry> entries_; // one for each record of the table
    std::size_t count_ = 0;
    std::uint64_t usedLevels_ = 0;
};

} // namespace qv
