// Memory that is given out piece by piece and freed all at once.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <mutex>
#include <span>
#include <vector>

namespace qv {

class Arena
{
public:
    // A part of the memory that one thread fills without waiting for the others.
    class Room
    {
    public:
        explicit Room(Arena& arena) : arena_(arena) {}
        ~Room() { arena_.GiveBack(free_); }
        Room(const Room&) = delete;
        Room& operator=(const Room&) = delete;

        std::byte* Take(std::size_t size, std::size_t alignment)
        {
            if (GapBefore(alignment) + size > free_.size()) {
                arena_.GiveBack(free_);
                free_ = arena_.FindFree(size + alignment);
            }
            const std::size_t gap = GapBefore(alignment);
            std::byte* place = free_.data() + gap;
            free_ = free_.subspan(gap + size);
            return place;
        }

    private:
        std::size_t GapBefore(std::size_t alignment) const
        {
            return -reinterpret_cast<std::uintptr_t>(free_.data()) & (alignment - 1);
        }

        Arena& arena_;
        std::span<std::byte> free_;
    };

private:
    std::span<std::byte> FindFree(std::size_t size);
    void GiveBack(std::span<std::byte> rest);

    std::mutex guard_;
    std::vector<std::unique_ptr<std::byte[]>> blocks_;
    std::vector<std::span<std::byte>> rests_;
};

} // namespace qv
