#include "qvcommon/text/wildcard.h"

// When a character does not fit, only the last "%" has to take one more: what an earlier one took can stay, since
// everything between the two has already been found.
bool MatchWildStr(std::string_view text, std::string_view pattern)
{
    constexpr std::size_t none = std::string_view::npos;
    std::size_t at = 0, inPattern = 0, afterRun = none, runEnd = 0;
    while (at < text.size()) {
        if (inPattern < pattern.size() && pattern[inPattern] == '%') {
            afterRun = ++inPattern;
            runEnd = at;
        } else if (inPattern < pattern.size() && (pattern[inPattern] == '_' || pattern[inPattern] == text[at])) {
            ++inPattern;
            ++at;
        } else if (afterRun != none) {
            inPattern = afterRun;
            at = ++runEnd;
        } else {
            return false;
        }
    }
    return pattern.find_first_not_of('%', inPattern) == none;
}
