/*
 * Puts texts into the forms that quoted fields, delimited lists, file names and SQL scripts need,
 * and takes the quotes and backslashes off again. Each function builds a new string and leaves its
 * argument alone, and none keeps any state.
 */
#include "qvcommon/text/quoting.h"

#include "qvcommon/text/polish.h"

#include <algorithm>

namespace {

// Names that older systems keep for devices, whatever extension follows.
bool IsDeviceName(std::string_view name)
{
    // Only the part before the first dot counts, in any case, so "con.txt" is a device name and
    // "console.txt" is not.
    const std::string stem = qv::ToUpper(name.substr(0, name.find('.')));
    if (stem.size() == 4 && (stem.starts_with("COM") || stem.starts_with("LPT")))
        return stem[3] >= '1' && stem[3] <= '9';
    return stem == "CON" || stem == "PRN" || stem == "AUX" || stem == "NUL";
}

} // namespace

std::string StrReplaceChar(std::string_view text, char character, char replacement)
{
    std::string result(text);
    std::ranges::replace(result, character, replacement);
    return result;
}

std::string StrRemoveChar(std::string_view text, char character)
{
    std::string result(text);
    std::erase(result, character);
    return result;
}

std::string QuotStr(std::string_view text)
{
    std::string result = "\"";
    for (const char character : text)
        result.append(character == '"' ? 2 : 1, character);
    return result += '"';
}

std::string UnQuotStr(std::string_view text)
{
    std::string result;
    // Two characters or fewer leave nothing between the quotes, and the subtraction below must not
    // wrap around.
    if (text.size() <= 2)
        return result;
    text = text.substr(1, text.size() - 2);
    result.reserve(text.size());
    for (std::size_t i = 0; i < text.size(); ++i) {
        result += text[i];
        // The first quote of a pair is already copied, so only the second is passed over; four
        // quotes in a row become two.
        if (text.substr(i).starts_with("\"\""))
            ++i;
    }
    return result;
}

std::string EscapeDelimiterStr(std::string_view text, char delim)
{
    std::string result;
    for (const char character : text) {
        if (character == '\\' || character == delim)
            result += '\\';
        result += character;
    }
    return result;
}

// A backslash before any other character, or at the very end, stays as it is. With the delimiter
// ";" the text a\;b\c becomes a;b\c.
std::string UnEscapeDelimiterStr(std::string_view text, char delim)
{
    std::string result;
    for (std::size_t i = 0; i < text.size(); ++i) {
        // Stepping onto the escaped character copies it at once, so it is not taken for the start
        // of another escape.
        if (text[i] == '\\' && i + 1 < text.size() && (text[i + 1] == '\\' || text[i + 1] == delim))
            ++i;
        result += text[i];
    }
    return result;
}

std::string Convert2FileName(std::string_view text)
{
    std::string name(text);
    std::ranges::replace_if(
        name,
        [](char character) {
            return static_cast<unsigned char>(character) < ' ' ||
                   std::string_view("\"*:<>?\\/|").find(character) != std::string_view::npos;
        },
        '_');
    // Some systems drop these at the end, so that two names would mean one file, and "." or ".." a folder.
    for (std::size_t i = name.size(); i > 0 && (name[i - 1] == '.' || name[i - 1] == ' '); --i)
        name[i - 1] = '_';
    // The test for device names comes last, on the finished name: "CON.txt" becomes "_CON.txt",
    // and an empty text becomes "_".
    return name.empty() || IsDeviceName(name) ? '_' + name : name;
}

std::string SQLStr(std::string_view text)
{
    if (text.empty())
        return "NULL";
    std::string result = "'";
    for (const char character : text)
        result.append(character == '\'' ? 2 : 1, character);
    return result += '\'';
}

// The operator is part of the result, because NULL has to be compared with IS and not with "=".
std::string SQLEqStr(std::string_view text)
{
    return text.empty() ? " IS NULL" : '=' + SQLStr(text);
}
