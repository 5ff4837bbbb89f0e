#include "qvcommon/dxf/dxftexts.h"

#include "qvcommon/dxf/dxfentities.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/polish.h"

#include <algorithm>

namespace qv {

namespace {

constexpr char Degree = *"°"_pl;
constexpr char PlusMinus = *"±"_pl;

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

void DropForms(std::string& text)
{
    Replace(text, "\\P", "|");
    if (Replace(text, "\\L", "") > 0)
        Replace(text, "\\l", "");
    if (Replace(text, "\\O", "") > 0)
        Replace(text, "\\o", "");
    Replace(text, "^I", "   ");
    if (Replace(text, "\\S", " ") > 0)
        std::ranges::replace(text, '^', ' ');
    Replace(text, "\\~", " ");
    for (const std::string_view code : {"\\H", "\\W", "\\T", "\\F", "\\f", "\\p", "\\C", "\\c", "\\Q", "\\A"})
        DeleteStr2Semicolon(text, code);
    DropBraces(text);
}

} // namespace

std::string PlainDxfText(std::string_view given, bool isLongForm)
{
    std::string text(given);
    if (text.find("%%") != std::string::npos) {
        Replace(text, "%%%", "%");
        for (const std::string_view code : {"%%d", "%%D"})
            Replace(text, code, {&Degree, 1});
        for (const std::string_view code : {"%%p", "%%P"})
            Replace(text, code, {&PlusMinus, 1});
        for (const std::string_view code : {"%%c", "%%C", "%%o", "%%O", "%%u", "%%U"})
            Replace(text, code, "");
    }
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
        else if (letter == Degree)
            result += "%%d";
        else if (letter == PlusMinus)
            result += "%%p";
        else
            result += letter;
    return result;
}

} // namespace qv
