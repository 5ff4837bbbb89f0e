// The memory in which one operation works.
#pragma once

#include <array>
#include <cstddef>
#include <functional>
#include <memory>
#include <memory_resource>
#include <vector>

namespace qv::clip {

// Vectors that live no longer than the operation.
template <typename T>
using Scratch = std::pmr::vector<T>;

// One block, taken at once and given back at once, holds all that most operations need. What does not fit is taken from
// the heap piece by piece.
class Arena : public std::pmr::memory_resource
{
public:
    explicit Arena(std::size_t vertices)
    {
        if (vertices > MostNearby) {
            size_ = vertices * BytesForVertex;
            far_ = std::make_unique_for_overwrite<std::byte[]>(size_);
            block_ = far_.get();
        }
    }

private:
    static constexpr std::size_t BytesForVertex = 256;
    static constexpr std::size_t MostNearby = 64;

    void* do_allocate(std::size_t bytes, std::size_t alignment) override
    {
        const std::size_t start = (used_ + alignment - 1) & ~(alignment - 1);
        if (alignment > alignof(std::max_align_t) || start + bytes > size_)
            return std::pmr::new_delete_resource()->allocate(bytes, alignment);
        used_ = start + bytes;
        return block_ + start;
    }

    void do_deallocate(void* memory, std::size_t bytes, std::size_t alignment) override
    {
        auto* const start = static_cast<std::byte*>(memory);
        if (std::less<>()(start, block_) || !std::less<>()(start, block_ + size_))
            std::pmr::new_delete_resource()->deallocate(memory, bytes, alignment);
        else if (start + bytes == block_ + used_)
            used_ -= bytes;
    }

    bool do_is_equal(const std::pmr::memory_resource& other) const noexcept override { return this == &other; }

    alignas(std::max_align_t) std::array<std::byte, MostNearby * BytesForVertex> near_; // parcels need no other
    std::unique_ptr<std::byte[]> far_;
    std::byte* block_ = near_.data();
    std::size_t size_ = near_.size();
    std::size_t used_ = 0;
};

} // namespace qv::clip
