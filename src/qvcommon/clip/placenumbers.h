// Numbers points: equal ones have the same number.
#pragma once

#include "qvcommon/base/qvpoint.h"

#include <bit>
#include <cstdint>
#include <vector>

namespace qv::clip {

class PlaceNumbers
{
public:
    explicit PlaceNumbers(std::size_t mostPlaces)
        : table_(std::bit_ceil(2 * mostPlaces + 2), None), shift_(64 - std::countr_zero(table_.size()))
    {
        places_.reserve(mostPlaces);
    }

    std::int32_t NumberOf(const CQvPoint2& place)
    {
        for (std::size_t i = HashOf(place) >> shift_;; i = (i + 1) & (table_.size() - 1)) {
            if (table_[i] == None) {
                table_[i] = static_cast<std::int32_t>(places_.size());
                places_.push_back(place);
            }
            if (places_[table_[i]] == place)
                return table_[i];
        }
    }

    std::size_t Count() const { return places_.size(); }
    const CQvPoint2& operator[](std::size_t number) const { return places_[number]; }

private:
    static constexpr std::int32_t None = -1;

    static std::uint64_t HashOf(const CQvPoint2& place)
    {
        constexpr std::uint64_t mixer = 0x9E3779B97F4A7C15;
        const auto bits = [](double value) { return std::bit_cast<std::uint64_t>(value + 0.0); }; // -0 is 0
        const std::uint64_t mixed = bits(place.x) * mixer;
        return (std::rotl(mixed, 32) ^ bits(place.y)) * mixer;
    }

    std::vector<std::int32_t> table_;
    int shift_;
    QvPoints2 places_;
};

} // namespace qv::clip
