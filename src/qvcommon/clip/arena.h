// The memory in which one operation works: taken at once and given back at once.
#pragma once

#include <array>
#include <cstddef>
#include <memory>
#include <memory_resource>
#include <vector>

namespace qv::clip {

// Vectors that live as long as the operation.
template <typename T>
using Scratch = std::pmr::vector<T>;

class Arena
{
public:
    explicit Arena(std::size_t vertices)
        : far_(vertices > MostNearby ? std::make_unique_for_overwrite<std::byte[]>(vertices * BytesForVertex)
                                     : nullptr),
          resource_(far_ ? far_.get() : near_.data(), far_ ? vertices * BytesForVertex : near_.size())
    {
    }

    std::pmr::memory_resource* Resource() { return &resource_; }

private:
    // Enough for most operations; others take more when they need it.
    static constexpr std::size_t BytesForVertex = 256;
    static constexpr std::size_t MostNearby = 64;

    std::array<std::byte, MostNearby * BytesForVertex> near_; // parcels need no other
    std::unique_ptr<std::byte[]> far_;
    std::pmr::monotonic_buffer_resource resource_;
};

} // namespace qv::clip
