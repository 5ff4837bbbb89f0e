/*
 * Converts between integers and Roman numerals with one table of letters and values. Writing takes
 * the greatest value that still fits, again and again; reading takes numerals off the front of the
 * text and adds up their values.
 */
#include "qvcommon/text/roman.h"

#include <algorithm>
#include <array>

namespace {

struct Numeral
{
    std::string_view letters;
    int value;
};
// The values must fall from row to row, with pairs such as CM among them, because Int2RomanNumber
// goes through the table once.
constexpr std::array<Numeral, 13> numerals = {{{"M", 1000},
                                               {"CM", 900},
                                               {"D", 500},
                                               {"CD", 400},
                                               {"C", 100},
                                               {"XC", 90},
                                               {"L", 50},
                                               {"XL", 40},
                                               {"X", 10},
                                               {"IX", 9},
                                               {"V", 5},
                                               {"IV", 4},
                                               {"I", 1}}};

} // namespace

std::optional<std::string> Int2RomanNumber(int number)
{
    if (number >= 4000)
        return std::nullopt;
    std::string text;
    // 1994 gives M, CM, XC and IV in turn, leaving 994, 94, 4 and 0.
    for (const Numeral& numeral : numerals)
        for (; number >= numeral.value; number -= numeral.value)
            text += numeral.letters;
    return text;
}

std::optional<int> RomanNumber2Int(std::string_view text)
{
    // An empty text gives 0. XIV is read as X and IV, which makes 14; small letters are not
    // recognised.
    int number = 0;
    while (!text.empty()) {
        // Pairs first, or CM would be read as C and M.
        auto found = std::ranges::find_if(
            numerals, [&](const Numeral& n) { return n.letters.size() == 2 && text.starts_with(n.letters); });
        if (found == numerals.end())
            found = std::ranges::find_if(numerals, [&](const Numeral& n) { return text.starts_with(n.letters); });
        if (found == numerals.end())
            return std::nullopt;
        number += found->value;
        // Each round removes one or two letters, so the loop ends.
        text.remove_prefix(found->letters.size());
    }
    return number;
}
