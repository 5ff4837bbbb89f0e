// The records of one kind, in blocks that never move: a record keeps its address while others are appended.
#pragma once

#include "core/database/mapobject.h"

#include <memory>
#include <vector>

namespace qv {

class RecordTable
{
public:
    std::size_t Size() const { return size_; }
    MapObject& operator[](std::size_t index) { return blocks_[index / BlockSize][index % BlockSize]; }
    const MapObject& operator[](std::size_t index) const { return blocks_[index / BlockSize][index % BlockSize]; }

    MapObject& Append(MapObject object)
    {
        if (size_ == blocks_.size() * BlockSize)
            blocks_.push_back(std::make_unique<MapObject[]>(BlockSize));
        MapObject& place = (*this)[size_++];
        place = std::move(object);
        return place;
    }
    void Truncate(std::size_t size)
    {
        while (size_ > size)
            (*this)[--size_] = {};
        blocks_.resize((size + BlockSize - 1) / BlockSize);
    }

private:
    static constexpr std::size_t BlockSize = 1024;

    std::vector<std::unique_ptr<MapObject[]>> blocks_;
    std::size_t size_ = 0;
};

} // namespace qv
