// Trimming. The results are views: they live as long as the text they were cut from.
#pragma once

#include <string_view>

namespace qv {

inline constexpr std::string_view WhiteSpace = " \t\n\v\f\r";

constexpr std::string_view TrimLeft(std::string_view text, std::string_view set = WhiteSpace)
{
    const std::size_t first = text.find_first_not_of(set);
    return first == std::string_view::npos ? text.substr(text.size()) : text.substr(first);
}

constexpr std::string_view TrimRight(std::string_view text, std::string_view set = WhiteSpace)
{
    return text.substr(0, text.find_last_not_of(set) + 1);
}

constexpr std::string_view Trim(std::string_view text, std::string_view set = WhiteSpace)
{
    return TrimLeft(TrimRight(text, set), set);
}

} // namespace qv

// Only blanks go, not other white space.
constexpr std::string_view StrTrim(std::string_view text)
{
    return qv::Trim(text, " ");
}
constexpr std::string_view StrTrimLeftChar(std::string_view text, char character)
{
    return qv::TrimLeft(text, {&character, 1});
}
constexpr std::string_view StrTrimRightChar(std::string_view text, char character)
{
    return qv::TrimRight(text, {&character, 1});
}
