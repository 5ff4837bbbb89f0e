/*
 * Walks through a pattern from left to right, cutting a sheet into smaller ones at each division
 * found in it and taking other characters literally. SubSheetName writes the name for a place and
 * ReadSubSheet finds the sheet for a name; both narrow the cell by Part and share the table of
 * divisions, so a change to one direction has to be matched in the other. Numbers count from 1,
 * row by row from the upper left part.
 */
#include "qvcommon/ucs/sheets/subsheets.h"

#include "qvcommon/text/numbers.h"
#include "qvcommon/text/roman.h"

#include <algorithm>
#include <cmath>

namespace qv::sheets {

namespace {

// How the number of a part is written, and how strictly it is read back.
enum class Numeral
{
    Letter,
    Roman,
    Decimal,        // no leading zeros
    TwoDigits,      // exactly; a sheet whose number has three has no name
    TwoDigitsOrMore // read also without the leading zero
};

// The name of the last part is the key that is looked up in patterns. Letters are listed in the
// order of the parts, side * side of them, and are used by Numeral::Letter alone.
struct Division
{
    std::string_view lastName;
    int side; // parts along each side
    Numeral numeral;
    std::string_view letters = {};
};

// A name that begins another one stands behind it.
constexpr Division divisions[] = {
    {"XXXVI", 6, Numeral::Roman},
    {"XXV", 5, Numeral::Roman},
    {"0100", 10, Numeral::TwoDigitsOrMore},
    {"099", 10, Numeral::TwoDigits},
    {"025", 5, Numeral::TwoDigits},
    {"256", 16, Numeral::Decimal},
    {"144", 12, Numeral::Decimal},
    {"100", 10, Numeral::Decimal},
    {"25", 5, Numeral::Decimal},
    {"4", 2, Numeral::Letter, "1234"},
    {"d", 2, Numeral::Letter, "abcd"},
    {"D", 2, Numeral::Letter, "ABCD"},
    // Counted from the lower right.
    {"1", 2, Numeral::Letter, "4321"},
    {"A", 2, Numeral::Letter, "DCBA"},
};

// The first entry that fits wins, so "256" is not taken for "25" followed by a literal 6. Null
// means that the pattern starts with a literal character.
const Division* FindDivision(std::string_view pattern)
{
    const auto found =
        std::ranges::find_if(divisions, [&](const Division& d) { return pattern.starts_with(d.lastName); });
    return found == std::end(divisions) ? nullptr : found;
}

// The number must lie between 1 and side * side, as it picks a letter without a check.
std::optional<std::string> NumberName(const Division& division, int number)
{
    switch (division.numeral) {
    case Numeral::Letter:
        return std::string(1, division.letters[static_cast<std::size_t>(number - 1)]);
    case Numeral::Roman:
        return Int2RomanNumber(number);
    case Numeral::Decimal:
        return std::to_string(number);
    case Numeral::TwoDigits:
        // In a division into 100 parts the last one has no name in this style, and so the whole
        // sheet name fails.
        return number < 100 ? std::optional(FormatPadded(number, 2)) : std::nullopt;
    case Numeral::TwoDigitsOrMore:
        return FormatPadded(number, 2);
    }
    return std::nullopt;
}

std::optional<FoundNumber> ReadRoman(std::string_view text)
{
    // No division with Roman numbers has more than 36 parts, so I, V and X suffice; the text
    // behind them is left for the rest of the pattern.
    const std::size_t length = std::min(text.find_first_not_of("IVX"), text.size());
    const auto number = RomanNumber2Int(text.substr(0, length));
    return length && number ? std::optional(FoundNumber{*number, length}) : std::nullopt;
}

std::optional<FoundNumber> ReadNumber(const Division& division, std::string_view text)
{
    // Nine digits always fit into an int of 32 bits.
    constexpr std::size_t mostDigits = 9;
    switch (division.numeral) {
    case Numeral::Letter: {
        const std::size_t at = text.empty() ? std::string_view::npos : division.letters.find(text.front());
        return at == std::string_view::npos ? std::nullopt : std::optional(FoundNumber{static_cast<int>(at) + 1, 1});
    }
    case Numeral::Roman:
        return ReadRoman(text);
    case Numeral::Decimal: {
        // The value 0 becomes place -1 in ReadSubSheet, which marks the sheet as not existing and
        // goes on reading.
        auto digits = ReadDigits(text, 1, mostDigits);
        // Such a number is well formed, but no sheet is called so.
        if (digits && text.front() == '0')
            digits->value = 0;
        return digits;
    }
    case Numeral::TwoDigits: {
        // For 25 parts the limit is (25 / 10 + 1) * 10 = 30: 27 is well formed though no sheet has
        // it, while 31 is another form. For 100 parts the limit is 110, which lets all two-digit
        // numbers pass.
        const auto digits = ReadDigits(text, 2, 2);
        // The first digit is one that the last number could have.
        const int limit = (division.side * division.side / 10 + 1) * 10;
        return digits && digits->value < limit ? digits : std::nullopt;
    }
    case Numeral::TwoDigitsOrMore:
        return ReadDigits(text, 1, mostDigits);
    }
    return std::nullopt;
}

Cell Part(const Cell& cell, int side, const Index& index)
{
    const double height = cell.height / side, width = cell.width / side;
    return {cell.north - index.row * height, cell.west + index.column * width, height, width};
}

} // namespace

// The sum is not checked for overflow, so the maximum has to keep the value within an int.
std::optional<FoundNumber> ReadDigits(std::string_view text, std::size_t minimum, std::size_t maximum)
{
    FoundNumber digits;
    for (; digits.length < std::min(maximum, text.size()); ++digits.length) {
        const char c = text[digits.length];
        if (c < '0' || c > '9')
            break;
        digits.value = digits.value * 10 + (c - '0');
    }
    return digits.length < minimum ? std::nullopt : std::optional(digits);
}

// Literal characters count as a factor of 1: "-25-100" gives 5 * 10 = 50.
int PartsAlongSide(std::string_view pattern)
{
    int parts = 1;
    while (!pattern.empty()) {
        const Division* const division = FindDivision(pattern);
        parts *= division ? division->side : 1;
        pattern.remove_prefix(division ? division->lastName.size() : 1);
    }
    return parts;
}

// Take ".025" in a cell with its corner at north 1000 and west 0 and sides of 1000. The place
// (300, 700) is 700 from both edges, 700 * 5 / 1000 = 3.5, so row 3 and column 3 give 3 * 5 + 3 +
// 1 = 19 and the name ".19".
std::optional<std::string> SubSheetName(std::string_view pattern, Cell cell, const CQvPoint2& place)
{
    std::string name;
    while (!pattern.empty()) {
        const Division* const division = FindDivision(pattern);
        if (!division) {
            name += pattern.front();
            pattern.remove_prefix(1);
            continue;
        }
        const int side = division->side;
        // Rounding may put a place beside a line onto the next part.
        const auto part = [&](double offset, double size) {
            return std::clamp(static_cast<int>(std::floor(offset * side / size)), 0, side - 1);
        };
        const Index index{part(cell.north - place.x, cell.height), part(place.y - cell.west, cell.width)};
        const auto number = NumberName(*division, index.row * side + index.column + 1);
        if (!number)
            return std::nullopt;
        name += *number;
        // The next division cuts the part just named, not the whole cell.
        cell = Part(cell, side, index);
        pattern.remove_prefix(division->lastName.size());
    }
    return name;
}

std::optional<ReadSheet> ReadSubSheet(std::string_view pattern, const Cell& cell, std::string_view text)
{
    ReadSheet sheet{cell};
    while (!pattern.empty()) {
        const Division* const division = FindDivision(pattern);
        if (!division) {
            if (!text.starts_with(pattern.front()))
                return std::nullopt;
            pattern.remove_prefix(1);
            text.remove_prefix(1);
            continue;
        }
        const auto number = ReadNumber(*division, text);
        if (!number)
            return std::nullopt;
        // The reverse of the count in SubSheetName: 19 in a division of side 5 is place 18, so row
        // 18 / 5 = 3 and column 18 % 5 = 3.
        const int side = division->side, place = number->value - 1;
        if (place >= 0 && place < side * side)
            sheet.cell = Part(sheet.cell, side, {place / side, place % side});
        else
            sheet.exists = false;
        // Reading continues after an impossible number too, since the remaining text still decides
        // whether the form fits.
        pattern.remove_prefix(division->lastName.size());
        text.remove_prefix(number->length);
    }
    // Text left over means a longer name, which lets ReadSheetName try the form of another scale.
    return text.empty() ? std::optional(sheet) : std::nullopt;
}

} // namespace qv::sheets
