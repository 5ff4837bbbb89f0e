#include "core/database/arena.h"

#include <algorithm>

std::span<std::byte> qv::Arena::FindFree(std::size_t size)
{
    constexpr std::size_t firstBlock = std::size_t(1) << 14, largestBlock = std::size_t(1) << 20;
    const std::lock_guard lock(guard_);
    const auto rest = std::ranges::find_if(rests_, [size](const auto& one) { return one.size() >= size; });
    if (rest != rests_.end()) {
        const std::span<std::byte> found = *rest;
        rests_.erase(rest);
        return found;
    }
    // A small job needs little, and a county few blocks.
    const std::size_t wanted =
        std::max(size, std::min(firstBlock << std::min<std::size_t>(blocks_.size(), 6), largestBlock));
    return {blocks_.emplace_back(std::make_unique_for_overwrite<std::byte[]>(wanted)).get(), wanted};
}

void qv::Arena::GiveBack(std::span<std::byte> rest)
{
    constexpr std::size_t worthwhile = 1024;
    if (rest.size() < worthwhile)
        return;
    const std::lock_guard lock(guard_);
    rests_.push_back(rest);
}
