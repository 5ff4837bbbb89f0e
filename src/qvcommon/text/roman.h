// Roman numerals, as the numbers of map sheets have them.
#pragma once

#include <optional>
#include <string>
#include <string_view>

// Empty for 0 and less; nothing for 4000 and more, which the letters cannot write.
std::optional<std::string> Int2RomanNumber(int number);
// The sum of the letters M, D, C, L, X, V and I, a smaller one before a greater one taken off; their order and number
// are not tested, so IIII is 4. Nothing for any other character.
std::optional<int> RomanNumber2Int(std::string_view text);
