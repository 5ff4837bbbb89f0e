#include "qvcommon/dxf/dxftexts.h"

#include "qvcommon/dxf/dxfentities.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/polish.h"

#include <algorithm>
#include <charconv>

namespace qv {

namespace {

constexpr char degreeSign = *"°"_pl;
constexpr char plusMinus = *"±"_pl;

// Gives the number of replacements.
std::size_t Replace(std::string& text, std::string_view pattern, std::string_view with)
{
    std::string result;
    std::size_t count = 0, from = 0;
    for (std::size_t place; (place = text.find(pattern, from)) != std::string::npos; ++count) {
        result.append(text, from, place - from).append(with);
        from = place + pattern.size();
    }
    if (count > 0)
        text = result.append(text, from);
    return count;
}

// The code goes with everything up to the next semicolon, or with the rest of the text.
void DeleteStr2Semicolon(std::string& text, std::string_view code)
{
    std::string result;
    std::size_t from = 0;
    for (std::size_t place; (place = text.find(code, from)) != std::string::npos;) {
        result.append(text, from, place - from);
        from = std::min(text.find(';', place + code.size()), text.size() - 1) + 1;
    }
    text = result.append(text, from);
}

// Braces that hold parts together go; those behind a backslash are meant.
void DropBraces(std::string& text)
{
    std::string result;
    for (const char letter : text) {
        const bool isBrace = letter == '{' || letter == '}';
        if (isBrace && !result.ends_with('\\'))
            continue;
        if (isBrace)
            result.pop_back();
        result += letter;
    }
    text = std::move(result);
}

// One number above the other, up to the next semicolon: they follow each other here.
void OpenStacks(std::string& text)
{
    constexpr std::string_view stack = "\\S";
    std::string result;
    std::size_t from = 0;
    for (std::size_t place; (place = text.find(stack, from)) != std::string::npos;) {
        result.append(text, from, place - from) += ' ';
        const std::size_t start = place + stack.size(), end = std::min(text.find(';', start), text.size());
        result.append(text, start, end - start);
        from = std::min(end + 1, text.size());
    }
    if (result.empty())
        return;
    text = result.append(text, from);
    std::ranges::replace(text, '^', ' ');
}

void DropForms(std::string& text)
{
    // Two stand for one that begins no code.
    constexpr std::string_view backslash = "\x01";
    Replace(text, "\\\\", backslash);
    for (const std::string_view end : {"\\P", "\\N"}) // of a paragraph or a column
        Replace(text, end, "|");
    if (Replace(text, "\\L", "") > 0)
        Replace(text, "\\l", "");
    if (Replace(text, "\\O", "") > 0)
        Replace(text, "\\o", "");
    Replace(text, "^I", "   ");
    OpenStacks(text);
    Replace(text, "\\~", " ");
    for (const std::string_view code : {"\\H", "\\W", "\\T", "\\F", "\\f", "\\p", "\\C", "\\c", "\\Q", "\\A"})
        DeleteStr2Semicolon(text, code);
    DropBraces(text);
    Replace(text, backslash, "\\");
}

// Codes of two percent signs: for the degree, for a letter by its number, or for lines at the text, which have no
// place here. Three stand for one sign.
std::string ResolveSigns(std::string_view text)
{
    constexpr std::string_view mark = "%%";
    constexpr std::size_t digits = 3;
    std::string result;
    for (std::size_t place; (place = text.find(mark)) != std::string_view::npos;) {
        result += text.substr(0, place);
        text.remove_prefix(place + mark.size());
        const char code = text.empty() ? '\0' : ToLower(text.front());
        unsigned letter = 0;
        const std::string_view number = text.substr(0, digits);
        const char* end = number.data() + number.size();
        const bool isNumber = number.size() == digits && std::from_chars(number.data(), end, letter).ptr == end;
        if (isNumber && letter >= ' ' && letter <= 0xFF) {
            result += static_cast<char>(letter);
            text.remove_prefix(digits);
            continue;
        }
        if (code == '%' || code == 'd' || code == 'p')
            result += code == '%' ? '%' : code == 'd' ? degreeSign : plusMinus;
        else if (code != 'c' && code != 'o' && code != 'u') {
            result += mark;
            continue;
        }
        text.remove_prefix(1);
    }
    return result.append(text);
}

} // namespace

std::string PlainDxfText(std::string_view given, bool isLongForm)
{
    std::string text = ResolveSigns(given);
    if (isLongForm)
        DropForms(text);
    return text.substr(0, LongestDxfText);
}

std::string EncodeDxfText(std::string_view text)
{
    std::string result;
    for (const char letter : text)
        if (letter == '%')
            result += "%%%";
        else if (letter == degreeSign)
            result += "%%d";
        else if (letter == plusMinus)
            result += "%%p";
        else
            result += letter;
    return result;
}

} // namespace qv
