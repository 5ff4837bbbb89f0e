/*
 * Turns codes and values into lines, two for each pair, and collects them in one string that the
 * caller takes with GetText and empties with Clear. Codes and many integers are padded on the left
 * to fixed columns. Clear leaves the remembered colour alone, as its index does not depend on the
 * text.
 */
#include "qvcommon/dxf/dxfoutput.h"

#include "qvcommon/dxf/dxfentities.h"
#include "qvcommon/dxf/dxfunits.h"

#include <array>
#include <charconv>
#include <cmath>

namespace qv {

namespace {

constexpr std::string_view lineEnd = "\r\n";

bool IsBetween(int code, int first, int last)
{
    return code >= first && code <= last;
}

// The columns that integers of a code take; 0 for other values.
std::size_t WidthOfCode(int code)
{
    if (IsBetween(code, 90, 99) || code == 420 || code == 1071)
        return 9;
    const bool isShort = IsBetween(code, 60, 79) || IsBetween(code, 170, 179) || IsBetween(code, 270, 299) ||
                         IsBetween(code, 370, 389) || code == 1070;
    return isShort ? 6 : 0;
}

} // namespace

void DxfOutput::Padded(std::string_view value, std::size_t width)
{
    if (value.size() < width)
        text_.append(width - value.size(), ' ');
    text_ += value;
}

void DxfOutput::Code(int code)
{
    char digits[16];
    Padded({digits, std::to_chars(digits, std::end(digits), code).ptr}, 3);
    text_ += lineEnd;
}

// A line end within a value would make a pair of its own.
void DxfOutput::Text(int code, std::string_view value)
{
    Code(code);
    // The handle mark is blanked as well, or a value that holds it would later be taken for a
    // handle.
    for (const char letter : value)
        text_ += letter == '\n' || letter == '\r' || letter == '\0' || letter == DxfHandleMark ? ' ' : letter;
    text_ += lineEnd;
}

void DxfOutput::Integer(int code, long long value)
{
    Code(code);
    char digits[32];
    Padded({digits, std::to_chars(digits, std::end(digits), value).ptr}, WidthOfCode(code));
    text_ += lineEnd;
}

void DxfOutput::Real(int code, double value)
{
    constexpr int decimals = 15;
    Code(code);
    // Room for the largest number.
    std::array<char, 340> digits;
    // Infinite, undefined and unset numbers become 0. Adding 0.0 turns a negative zero into a
    // plain one, so that no "-0" is written.
    const double written = std::isfinite(value) && std::abs(value) < NotSet ? value + 0.0 : 0.0;
    text_.append(
        digits.data(),
        std::to_chars(digits.data(), digits.data() + digits.size(), written, std::chars_format::fixed, decimals).ptr);
    text_ += lineEnd;
}

void DxfOutput::NewHandle(int code)
{
    Code(code);
    text_ += DxfHandleMark;
    text_ += lineEnd;
}

void DxfOutput::Point(int first, double x, double y)
{
    // The axes change places: with 10 as the first code, y goes under 10 and x under 20.
    Real(first, y);
    Real(first + 10, x);
}

void DxfOutput::Colour(qv::Colour colour)
{
    constexpr int whiteIndex = 255, blackOrWhite = 7;
    if (colour == InheritedColour) {
        Integer(62, 256);
        return;
    }
    if (colour == DxfWhite) {
        Integer(62, whiteIndex);
        Integer(420, DxfPaperWhite);
        return;
    }
    if (colour != lastColour_) {
        lastColour_ = colour;
        lastIndex_ = colour == qv::Colour{0xFFFFFF} ? blackOrWhite : QVGetCadColor(colour);
    }
    Integer(62, lastIndex_);
    // Index 7 stands alone, since a true colour beside it would fix what is to be black or white
    // by the background.
    if (lastIndex_ != blackOrWhite)
        Integer(420, ChangeColorRGB(colour));
}

void DxfOutput::Pairs(std::string_view pairs)
{
    while (!pairs.empty()) {
        const std::size_t end = std::min(pairs.find_first_of("|\n"), pairs.size());
        const std::string_view pair = pairs.substr(0, end);
        // The last pair may have no divider behind it, hence the limit.
        pairs.remove_prefix(std::min(end + 1, pairs.size()));
        // Only the first blank divides, so a value may hold more of them. "70 4" gives code 70 and
        // a 4 padded to six columns.
        const std::size_t blank = std::min(pair.find(' '), pair.size());
        int code = 0;
        std::from_chars(pair.data(), pair.data() + blank, code);
        Code(code);
        Padded(pair.substr(std::min(blank + 1, pair.size())), WidthOfCode(code));
        text_ += lineEnd;
    }
}

} // namespace qv
