/*
 * Replaces the characters that mean something in HTML in a single pass, so that the ampersand of a
 * new entity is not escaped again.
 */
#include "qvcommon/report/output/htmltext.h"

std::string qv::EscapedHtml(std::string_view text)
{
    std::string result;
    result.reserve(text.size());
    for (const char character : text)
        switch (character) {
        case '&':
            result += "&amp;";
            break;
        case '<':
            result += "&lt;";
            break;
        case '>':
            result += "&gt;";
            break;
        case '"':
            result += "&quot;";
            break;
        case '\'':
            result += "&#39;";
            break;
        // Dropped, so that "\r\n" gives one break and not two.
        case '\r':
            break;
        case '\n':
            result += "<br>\n";
            break;
        default:
            result += character;
        }
    return result;
}
