// Numbers points: equal ones have the same number.
#pragma once

#include "qvcommon/base/hash.h"
#include "qvcommon/clip/arena.h"

#include <bit>
#include <cstdint>

namespace qv::clip {

// A hash table with linear steps: `table_` holds numbers, `places_` the points in the order in
// which they first came. No more than `mostPlaces` different points may be numbered; then over
// half of the entries stay free and a search ends.
class PlaceNumbers
{
public:
    static constexpr std::int32_t None = -1;

    // For 3 places the table has 8 entries and the shift is 61, which leaves 3 bits of the hash.
    // The + 2 gives 2 entries even for 0 places, as a shift by 64 would be undefined.
    PlaceNumbers(std::size_t mostPlaces, std::pmr::memory_resource* memory)
        : table_(std::bit_ceil(2 * mostPlaces + 2), None, memory), shift_(64 - std::countr_zero(table_.size())),
          places_(memory)
    {
        places_.reserve(mostPlaces);
    }

    std::int32_t NumberOf(const CQvPoint2& place)
    {
        std::int32_t& number = table_[EntryOf(place)];
        if (number == None) {
            number = static_cast<std::int32_t>(places_.size());
            places_.push_back(place);
        }
        return number;
    }

    // None when it was never numbered.
    std::int32_t Find(const CQvPoint2& place) const { return table_[EntryOf(place)]; }

    std::size_t Count() const { return places_.size(); }
    const CQvPoint2& operator[](std::size_t number) const { return places_[number]; }

private:
    // Where its number stands, or a free place.
    std::size_t EntryOf(const CQvPoint2& place) const
    {
        std::size_t entry = MixInto(0, place) >> shift_;
        while (table_[entry] != None && places_[table_[entry]] != place)
            entry = (entry + 1) & (table_.size() - 1);
        return entry;
    }

    Scratch<std::int32_t> table_;
    int shift_;
    Scratch<CQvPoint2> places_;
};

} // namespace qv::clip
