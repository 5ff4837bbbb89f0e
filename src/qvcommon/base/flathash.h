// A hash table for millions of questions. Its entries lie side by side and never go, so that a question costs one step
// into memory, and the processor takes several of them at once.
#pragma once

#include <algorithm>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <string_view>
#include <vector>

namespace qv {

template <typename Value>
class FlatHash
{
public:
    static std::uint32_t HashOf(std::string_view text) { return Shorten(std::hash<std::string_view>()(text)); }
    // 0 is no hash.
    static std::uint32_t Shorten(std::size_t hash)
    {
        return std::max<std::uint32_t>(1, static_cast<std::uint32_t>(hash));
    }

    void Reserve(std::size_t count)
    {
        if (count * 2 > slots_.size())
            Rehash(std::bit_ceil(count * 2));
    }

    // The value for which `isWanted` holds, among those of the hash.
    template <typename Test>
    Value* Find(std::uint32_t hash, Test isWanted)
    {
        return const_cast<Value*>(std::as_const(*this).Find(hash, isWanted));
    }
    template <typename Test>
    const Value* Find(std::uint32_t hash, Test isWanted) const
    {
        if (slots_.empty())
            return nullptr;
        for (std::size_t place = hash; slots_[place & Mask()].hash != 0; ++place)
            if (const Slot& slot = slots_[place & Mask()]; slot.hash == hash && isWanted(slot.value))
                return &slot.value;
        return nullptr;
    }

    void Insert(std::uint32_t hash, const Value& value)
    {
        if (++count_ * 2 > slots_.size())
            Rehash(std::max<std::size_t>(64, slots_.size() * 2));
        Place({hash, value});
    }

private:
    struct Slot
    {
        std::uint32_t hash = 0; // 0: free
        Value value = {};
    };

    std::size_t Mask() const { return slots_.size() - 1; }
    void Place(const Slot& slot)
    {
        std::size_t place = slot.hash;
        while (slots_[place & Mask()].hash != 0)
            ++place;
        slots_[place & Mask()] = slot;
    }
    void Rehash(std::size_t size)
    {
        std::vector<Slot> old(size);
        old.swap(slots_);
        for (const Slot& slot : old)
            if (slot.hash != 0)
                Place(slot);
    }

    std::vector<Slot> slots_;
    std::size_t count_ = 0;
};

} // namespace qv
