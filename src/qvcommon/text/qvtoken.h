// Tables that give keywords a number.
#pragma once

#include <span>
#include <string_view>

struct CQvToken
{
    std::string_view text;
    int value = 0;

    // The index of the first row with that text (in any case) or value; -1 without one.
    static int FindStr(std::span<const CQvToken> table, std::string_view text);
    static int FindVal(std::span<const CQvToken> table, int value);
};
