#include "qvcommon/text/quoting.h"

#include <algorithm>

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
    if (text.size() <= 2)
        return result;
    text = text.substr(1, text.size() - 2);
    result.reserve(text.size());
    for (std::size_t i = 0; i < text.size(); ++i) {
        result += text[i];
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

std::string UnEscapeDelimiterStr(std::string_view text, char delim)
{
    std::string result;
    for (std::size_t i = 0; i < text.size(); ++i) {
        if (text[i] == '\\' && i + 1 < text.size() && (text[i + 1] == '\\' || text[i + 1] == delim))
            ++i;
        result += text[i];
    }
    return result;
}
