// Writes the lists of objects into the memory of a job. Most objects are made like others from a moment ago: what they
// have in common is written once.
#pragma once

#include "core/database/arena.h"
#include "core/database/valuelist.h"
#include "qvcommon/base/hash.h"

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>
#include <string_view>
#include <type_traits>
#include <vector>

namespace qv {

// For one thread.
class PartsPacker
{
public:
    explicit PartsPacker(Arena::Room& room) : room_(room), recent_(Places) {}

    std::byte* Take(std::size_t size) { return room_.Take(size, Alignment); }

    // How the entry of a list is kept.
    template <typename Entry>
    static const Entry& Pack(const Entry& entry)
    {
        static_assert(std::is_trivially_copyable_v<Entry> && sizeof(Entry) % Alignment == 0);
        return entry;
    }
    PackedValue Pack(const ATTRVALSTC& entry)
    {
        if (entry.description.IsEmpty())
            return PackedValue(entry.value);
        const DescribedText text{entry.value, entry.description};
        return PackedValue(Share(&text));
    }
    const PackedField* ShareFields(std::span<const ATTRVALSTC> values)
    {
        fields_.clear();
        for (const ATTRVALSTC& value : values)
            fields_.push_back({value.field, value.occurrence, !value.description.IsEmpty()});
        return Share(fields_.data(), fields_.size());
    }

    template <typename Entry>
    const Entry* Share(const Entry* entries, std::size_t count = 1)
    {
        static_assert(std::has_unique_object_representations_v<Entry> && sizeof(Entry) % Alignment == 0);
        const std::string_view bytes(reinterpret_cast<const char*>(entries), count * sizeof(Entry));
        std::string_view& recent = recent_[PlaceOf(bytes)];
        if (recent != bytes) {
            std::byte* place = Take(bytes.size());
            std::memcpy(place, bytes.data(), bytes.size());
            recent = {reinterpret_cast<const char*>(place), bytes.size()};
        }
        return reinterpret_cast<const Entry*>(recent.data());
    }

private:
    static constexpr std::size_t Alignment = 8;
    static constexpr int PlaceBits = 10;
    static constexpr std::size_t Places = std::size_t(1) << PlaceBits;

    static std::size_t PlaceOf(std::string_view bytes)
    {
        std::uint64_t hash = 0, word = 0;
        for (std::size_t i = 0; i < bytes.size(); i += sizeof(word)) {
            std::memcpy(&word, bytes.data() + i, sizeof(word));
            hash = MixInto(hash, word);
        }
        return hash >> (64 - PlaceBits);
    }

    Arena::Room& room_;
    std::vector<std::string_view> recent_;
    std::vector<PackedField> fields_; // of the object that is being written
};

} // namespace qv
