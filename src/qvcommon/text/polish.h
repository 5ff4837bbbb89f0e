// Upper and lower case and the Polish alphabetical order of texts in code page 1250.
#pragma once

#include <compare>
#include <string>
#include <string_view>

namespace qv {

char ToUpper(char character);
char ToLower(char character);
std::string ToUpper(std::string_view text);
std::string ToLower(std::string_view text);

// The place of a character in the order a ą b c ć ...; both cases of a letter share it.
unsigned char SortWeight(char character);

// Alphabetical order without regard to case; a text that begins another one stands first.
std::strong_ordering ComparePolish(std::string_view a, std::string_view b);
// The same order, but where only the case differs small letters come first.
std::weak_ordering Collate(std::string_view a, std::string_view b);
// Where the pattern first stands in the text, without regard to case; npos when it does not, or is empty.
std::size_t FindNoCase(std::string_view text, std::string_view pattern);
bool EqualNoCase(std::string_view a, std::string_view b);
bool StartsWithNoCase(std::string_view text, std::string_view beginning);

struct LessPolish
{
    using is_transparent = void;
    bool operator()(std::string_view a, std::string_view b) const { return ComparePolish(a, b) < 0; }
};

// Hash and equality without regard to case, for unordered containers keyed by names.
struct HashNoCase
{
    using is_transparent = void;
    std::size_t operator()(std::string_view text) const;
};
struct SameNoCase
{
    using is_transparent = void;
    bool operator()(std::string_view a, std::string_view b) const { return EqualNoCase(a, b); }
};

} // namespace qv
