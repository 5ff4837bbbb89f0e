// The memory in which one operation works.
#pragma once

#include <array>
#include <cstddef>
#include <functional>
#include <memory_resource>
#include <optional>
#include <vector>

namespace qv::clip {

// Vectors that live no longer than the operation.
template <typename T>
using Scratch = std::pmr::vector<T>;

// Memory for large operations, in pages as large as the system has them: to be handed thousands of small ones takes as
// long as the operation itself.
class LargeBlock
{
public:
    explicit LargeBlock(std::size_t bytes);
    ~LargeBlock();
    LargeBlock(const LargeBlock&) = delete;
    LargeBlock& operator=(const LargeBlock&) = delete;

    std::byte* Start() const { return start_; }

private:
    std::byte* start_;
    std::size_t bytes_;
};

// One block, taken at once and given back at once, holds all that most operations need. What does not fit is taken from
// the heap piece by piece.
class Arena : public std::pmr::memory_resource
{
public:
    explicit Arena(std::size_t vertices)
    {
        if (vertices > MostNearby) {
            size_ = vertices * BytesForVertex;
            far_.emplace(size_);
            block_ = far_->Start();
        }
    }

private:
    // Enough where every edge crosses another one. What stays unused costs nothing.
    static constexpr std::size_t BytesForVertex = 640;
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
    std::optional<LargeBlock> far_;
    std::byte* block_ = near_.data();
    std::size_t size_ = near_.size();
    std::size_t used_ = 0;
};

} // namespace qv::clip
