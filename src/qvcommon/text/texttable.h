// Texts of the program that are known by a number. Each library has its own table and function.
#pragma once

#include "qvcommon/text/codepage.h"

#include <algorithm>
#include <array>
#include <span>

namespace qv {

struct NumberedText
{
    int number;
    const char* text;
};

// A number that stands twice is a mistake in the table: the compiler refuses it here.
template <std::size_t Size>
consteval std::array<NumberedText, Size> SortedTexts(std::array<NumberedText, Size> table)
{
    std::ranges::sort(table, {}, &NumberedText::number);
    if (std::ranges::adjacent_find(table, {}, &NumberedText::number) != table.end())
        throw "a text number stands twice";
    return table;
}

// The text, or an empty one for an unknown number.
const char* FindText(std::span<const NumberedText> table, int number);

// The texts of the common library.
const char* CommonText(int number);

} // namespace qv
