// Why an attribute has no value, with the codes of exchange files and the words shown to the user.
#pragma once

#include <array>
#include <string>
#include <string_view>

struct CQvNilReason
{
    enum Reason : int
    {
        None = 0,
        Inapplicable = 1,
        Missing = 2,
        Template = 3,
        Unknown = 4,
        Withheld = 5
    };
    static constexpr std::array All = {None, Inapplicable, Missing, Template, Unknown, Withheld};

    // Enclosed in "<" and ">" unless `bare`; the text of None always is. Other numbers give empty texts.
    static std::string GetGmlCode(Reason reason, bool bare = false);
    static std::string GetText(Reason reason, bool bare = false);
    // None for a text that is no bare code.
    static Reason GetNilReason(std::string_view code);
};
