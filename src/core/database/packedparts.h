// How the records of an open job keep their lists: one behind the other in a single piece of memory, which lives as
// long as the job and is never changed. The million objects of a county take a third of the room then, and copying an
// object costs nothing.
#pragma once

#include "core/database/arena.h"
#include "core/database/partlists.h"

#include <array>
#include <cstddef>
#include <cstdint>
#include <limits>
#include <type_traits>
#include <utility>

namespace qv {

class alignas(8) PackedParts
{
public:
    // Not the few objects with a drawing or with very long lists.
    static bool CanHold(const ObjectParts& parts)
    {
        bool fits = !parts.ownPrimitives;
        ForEachList(parts, [&fits](const auto& list) { fits &= list.size() <= std::numeric_limits<Count>::max(); });
        return fits;
    }
    // Null when there is nothing.
    static const PackedParts* Write(const ObjectParts& parts, Arena::Room& room)
    {
        std::size_t size = sizeof(PackedParts);
        ForEachList(parts, [&size](const auto& list) { size += std::span(list).size_bytes(); });
        if (size == sizeof(PackedParts))
            return nullptr;
        std::byte* place = room.Take(size, alignof(PackedParts));
        auto* packed = new (place) PackedParts;
        place += sizeof(PackedParts);
        ForEachList(parts, [&, count = packed->counts_.data()]<typename Entry>(const std::vector<Entry>& list) mutable {
            static_assert(std::is_trivially_copyable_v<Entry> && sizeof(Entry) % alignof(PackedParts) == 0);
            std::ranges::uninitialized_copy(list, std::span(reinterpret_cast<Entry*>(place), list.size()));
            place += std::span(list).size_bytes();
            *count++ = static_cast<Count>(list.size());
        });
        return packed;
    }

    PartsView View() const
    {
        PartsView view;
        const Count* count = counts_.data();
        const std::byte* place = reinterpret_cast<const std::byte*>(this + 1);
        ForEachList(view, [&]<typename Entry>(PartList<Entry>& list) {
            list = {reinterpret_cast<const Entry*>(place), *count++};
            place += list.size_bytes();
        });
        return view;
    }

private:
    using Count = std::uint16_t;

    std::array<Count, 7> counts_{};
};

// What one object holds: no lists, lists of its own, or packed ones, which it shares with its copies.
class HeldParts
{
public:
    HeldParts() = default;
    explicit HeldParts(ObjectParts* own) : parts_(reinterpret_cast<std::uintptr_t>(own)) {} // takes it
    explicit HeldParts(const PackedParts* packed)
        : parts_(packed ? reinterpret_cast<std::uintptr_t>(packed) | PackedBit : 0)
    {
    }
    HeldParts(const HeldParts& other) : parts_(other.parts_)
    {
        if (const ObjectParts* own = other.Own())
            parts_ = reinterpret_cast<std::uintptr_t>(new ObjectParts(*own));
    }
    HeldParts(HeldParts&& other) noexcept : parts_(std::exchange(other.parts_, 0)) {}
    HeldParts& operator=(HeldParts other) noexcept
    {
        std::swap(parts_, other.parts_);
        return *this;
    }
    ~HeldParts() { delete Own(); }

    // Null unless the object has lists of its own.
    ObjectParts* Own() const { return parts_ & PackedBit ? nullptr : reinterpret_cast<ObjectParts*>(parts_); }
    PartsView View() const
    {
        if (parts_ & PackedBit)
            return reinterpret_cast<const PackedParts*>(parts_ - PackedBit)->View();
        if (const ObjectParts* own = Own())
            return {own->visible,          own->primary,      own->attributes,
                    own->relations,        own->nilReasons,   own->descriptionPlacements,
                    own->symbolPlacements, own->ownPrimitives};
        return {};
    }

private:
    static constexpr std::uintptr_t PackedBit = 1;

    std::uintptr_t parts_ = 0; // a pointer, whose lowest bit tells to what
};

} // namespace qv
