// The order in which people look for parcel and point numbers: 2, 10, 10/2, 10/10.
#pragma once

#include <compare>
#include <string_view>

// Compares the texts part by part, up to the first, between the first and second and behind the second "/", ".",
// "," or ";". Parts that begin with a number go by its value, all others by the Polish alphabet.
std::weak_ordering CmpNumber(std::string_view a, std::string_view b);

namespace qv {

struct LessNumber
{
    using is_transparent = void;
    bool operator()(std::string_view a, std::string_view b) const { return CmpNumber(a, b) < 0; }
};

} // namespace qv
