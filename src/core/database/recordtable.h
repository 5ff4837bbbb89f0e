// The records of one kind, in blocks that never move: a record keeps its address while others are appended, and none
// takes longer than the others because all had to move.
#pragma once

#include "core/database/mapobject.h"
#include "qvcommon/base/parallel.h"

#include <algorithm>
#include <memory>
#include <vector>

namespace qv {

template <typename Record>
class TableInBlocks
{
public:
    // So many stand one behind the other in memory.
    static constexpr std::size_t BlockSize = 1024;

    TableInBlocks() = default;
    TableInBlocks(TableInBlocks&&) = default;
    TableInBlocks& operator=(TableInBlocks&&) = default;

    std::size_t Size() const { return size_; }
    Record& operator[](std::size_t index) { return blocks_[index / BlockSize][index % BlockSize]; }
    const Record& operator[](std::size_t index) const { return blocks_[index / BlockSize][index % BlockSize]; }

    // Another table of the same records, behind which it can get more while others read this one.
    TableInBlocks Share() const { return *this; }

    Record& Append(Record record)
    {
        Resize(size_ + 1);
        return (*this)[size_ - 1] = std::move(record);
    }
    // New records are empty slots.
    void Resize(std::size_t size)
    {
        const std::size_t before = blocks_.size();
        while (size_ > size)
            (*this)[--size_] = {};
        while (size_ < std::min(size, before * BlockSize)) // another table may have been there
            (*this)[size_++] = {};
        size_ = size;
        blocks_.resize((size + BlockSize - 1) / BlockSize);
        // On all cores: the system clears the memory of a county page by page.
        ForBlocks(blocks_.size() - std::min(before, blocks_.size()), 1, [this, before](std::size_t i, std::size_t) {
            blocks_[before + i] = std::make_shared<Record[]>(BlockSize);
        });
    }

private:
    TableInBlocks(const TableInBlocks&) = default;

    std::vector<std::shared_ptr<Record[]>> blocks_;
    std::size_t size_ = 0;
};

using RecordTable = TableInBlocks<MapObject>;

} // namespace qv
