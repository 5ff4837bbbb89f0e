#include "core/database/arena.h"

#include <algorithm>

std::span<std::byte> qv::Arena::FindFree(std::size_t size)
{
    const std::lock_guard lock(guard_);
    const auto rest = std::ranges::find_if(rests_, [size](const auto& one) { return one.size() >= size; });
    if (rest != rests_.end()) {
        const std::span<std::byte> found = *rest;
        rests_.erase(rest);
        return found;
    }
    // A small job needs little, and a county few blocks: from 16 kB up to 1 MB.
    const std::size_t wanted = std::max(size, std::size_t(1) << std::min<std::size_t>(14 + blocks_.size(), 20));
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
