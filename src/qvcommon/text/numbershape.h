// What a number typed by a user or found in a file looks like, for the tests that ask before they read it.
#pragma once

#include <cstddef>
#include <optional>
#include <string_view>

namespace qv {

struct NumberShape
{
    char sign = 0;              // '+', '-' or none
    std::string_view digits;    // the text from the first digit on
    std::size_t digitCount = 0; // in front of the exponent
    bool hasPoint = false;
    bool hasExponent = false;
};

// Takes a sign, digits with at most one point and an exponent, blanks around them. Nothing for a text that holds
// anything else; a text without digits has none in its shape, so that callers can tell "empty" from "wrong".
std::optional<NumberShape> ReadNumberShape(std::string_view text);

constexpr bool IsDigit(char character)
{
    return character >= '0' && character <= '9';
}

} // namespace qv
