/*
 * Changes case, compares and searches texts of one byte per character through three tables built
 * at compile time. The tables for small letters and for weights are derived from upperTable, which
 * therefore has to stand first. Ordering and FindNoCase go by weights, while EqualNoCase and the
 * hash go by capitals.
 */
#include "qvcommon/text/polish.h"

#include "qvcommon/text/codepage.h"

#include <algorithm>
#include <array>

namespace {

using ByteTable = std::array<unsigned char, 256>;

constexpr ByteTable upperTable = [] {
    ByteTable table{};
    for (int i = 0; i < 256; ++i)
        table[i] = static_cast<unsigned char>(i);
    for (int i = 'a'; i <= 'z'; ++i)
        table[i] = static_cast<unsigned char>(i - 32);
    for (int i = 224; i <= 254; ++i)
        if (i != 247) // the division sign
            table[i] = static_cast<unsigned char>(i - 32);
    // These letters do not lie 32 codes from their capitals, so they are listed in pairs, the
    // small letter first; a swapped pair would turn capitals into small letters.
    const std::string_view pairs = "šŠśŚťŤžŽźŹłŁąĄşŞľĽżŻ"_pl;
    for (std::size_t i = 0; i < pairs.size(); i += 2)
        table[static_cast<unsigned char>(pairs[i])] = static_cast<unsigned char>(pairs[i + 1]);
    return table;
}();

constexpr ByteTable lowerTable = [] {
    ByteTable table{};
    for (int i = 0; i < 256; ++i)
        table[i] = static_cast<unsigned char>(i);
    // Reverses upperTable: only characters that have a capital are entered, each at the place of
    // that capital, and all others stay themselves.
    for (int i = 0; i < 256; ++i)
        if (upperTable[i] != i)
            table[upperTable[i]] = static_cast<unsigned char>(i);
    return table;
}();

constexpr ByteTable weightTable = [] {
    ByteTable table{};
    for (int i = 0; i < 256; ++i)
        table[i] = static_cast<unsigned char>(i);
    unsigned char weight = 'A';
    // A letter and its capital get the same weight before it goes up, which is what makes
    // comparisons by weight ignore case. Letters outside this alphabet keep their codes.
    for (const char letter : std::string_view("aąbcćdeęfghijklłmnńoópqrsśtuvwxyzźż"_pl)) {
        table[static_cast<unsigned char>(letter)] = weight;
        table[upperTable[static_cast<unsigned char>(letter)]] = weight++;
    }
    // The letters have used the weights 65 to 99, and these signs get 100 to 110. Together they
    // are all the codes from "A" to 127 in a new order, so no weight is given twice.
    for (const char sign : std::string_view("[\\]^_`{|}~\x7F"))
        table[static_cast<unsigned char>(sign)] = weight++;
    return table;
}();

std::string Mapped(std::string_view text, const ByteTable& table)
{
    std::string result(text);
    for (char& character : result)
        character = static_cast<char>(table[static_cast<unsigned char>(character)]);
    return result;
}

} // namespace

char qv::ToUpper(char character)
{
    // A plain char may be signed, and Polish letters would then be negative indexes without the
    // cast.
    return static_cast<char>(upperTable[static_cast<unsigned char>(character)]);
}
char qv::ToLower(char character)
{
    return static_cast<char>(lowerTable[static_cast<unsigned char>(character)]);
}
std::string qv::ToUpper(std::string_view text)
{
    return Mapped(text, upperTable);
}
std::string qv::ToLower(std::string_view text)
{
    return Mapped(text, lowerTable);
}
unsigned char qv::SortWeight(char character)
{
    return weightTable[static_cast<unsigned char>(character)];
}

// Equal here means equal but for case; a text that is the beginning of the other comes first.
std::strong_ordering qv::ComparePolish(std::string_view a, std::string_view b)
{
    return std::lexicographical_compare_three_way(a.begin(), a.end(), b.begin(), b.end(),
                                                  [](char x, char y) { return SortWeight(x) <=> SortWeight(y); });
}

std::weak_ordering qv::Collate(std::string_view a, std::string_view b)
{
    // Case decides only between texts that are otherwise equal: "kot" comes before "Kot", but
    // "Kot" before "koty".
    const std::strong_ordering order = ComparePolish(a, b);
    return order != 0 ? order : b <=> a; // in the code page every capital stands before its small letter
}

std::size_t qv::FindNoCase(std::string_view text, std::string_view pattern)
{
    // The search returns an empty range both for no match and for an empty pattern, so an empty
    // pattern counts as not found.
    const auto found = std::ranges::search(text, pattern, {}, SortWeight, SortWeight);
    return pattern.empty() || found.empty() ? std::string_view::npos
                                            : static_cast<std::size_t>(found.begin() - text.begin());
}

bool qv::EqualNoCase(std::string_view a, std::string_view b)
{
    // ToUpper has two overloads, so its name alone cannot be passed; the lambdas choose the one
    // for characters.
    return std::ranges::equal(
        a, b, {}, [](char c) { return ToUpper(c); }, [](char c) { return ToUpper(c); });
}

bool qv::StartsWithNoCase(std::string_view text, std::string_view beginning)
{
    return text.size() >= beginning.size() && EqualNoCase(text.substr(0, beginning.size()), beginning);
}

std::size_t qv::HashNoCase::operator()(std::string_view text) const
{
    std::size_t hash = 14695981039346656037ULL;
    // Hashing the capitals gives texts that EqualNoCase takes for equal the same hash, which a
    // hash table needs. The product may wrap round.
    for (const char character : text)
        hash = (hash ^ upperTable[static_cast<unsigned char>(character)]) * 1099511628211ULL;
    return hash;
}
