/*
 * Turns the settings of a column filter into a function that tells for one cell text whether it
 * passes. MakeTest chooses by column type and leaves text patterns to TextTest, and yes/no,
 * numbers and dates to FilledTest. The functions keep copies of what they need, prepared once, so
 * they may outlive the filter and be called for many cells. The active flag is not looked at here.
 */
#include "qvcontrols/lists/columnfilter.h"

#include "qvcommon/text/polish.h"
#include "qvcommon/text/wildcard.h"
#include "qvcontrols/lists/rowsorting.h"

#include <unordered_set>

namespace qv {

namespace {

using NoCaseSet = std::unordered_set<std::string, HashNoCase, SameNoCase>;

// The text must not be empty, since front() needs a first character; MakeTest checks that before
// it calls the test.
CellTest FilledTest(ColumnType type, const ColumnFilter& filter)
{
    switch (type) {
    case ColumnType::YesNo:
        return [yes = filter.yes](std::string_view text) {
            // Either the first character or the word decides: for yes, "1" and "Tak" pass, "0" and
            // "Nie" do not.
            return text.front() == (yes ? '1' : '0') || ToUpper(text).find(yes ? "TAK" : "NIE") != std::string::npos;
        };
    case ColumnType::Number:
        return [min = filter.minimum, max = filter.maximum](std::string_view text) {
            const double value = CellValue(text);
            // Both limits belong to the range: from 2 to 5, the values 2 and 5 pass.
            return min <= value && value <= max;
        };
    default:
        return [earliest = filter.earliest, latest = filter.latest](std::string_view text) {
            const CQvDateTime date(text);
            // A null date leaves its side open; the limits themselves pass.
            return (earliest.IsNull() || date >= earliest) && (latest.IsNull() || date <= latest);
        };
    }
}

CellTest TextTest(const ColumnFilter& filter)
{
    // Pattern and text are both put in capitals, so case does not matter. Without wildcards the
    // pattern may stand anywhere in the text, and an empty one fits every text.
    const std::string pattern = ToUpper(filter.pattern);
    if (filter.wildcards)
        return [pattern](std::string_view text) { return MatchWildStr(ToUpper(text), pattern); };
    return [pattern](std::string_view text) { return ToUpper(text).find(pattern) != std::string::npos; };
}

} // namespace

CellTest MakeTest(ColumnType type, const ColumnFilter& filter)
{
    const auto isEmpty = [](std::string_view text) { return text.empty(); };
    switch (type) {
    case ColumnType::None:
        return [](std::string_view) { return true; };
    case ColumnType::Values:
        // A hash set that ignores case keeps the lookup quick for long lists of values. An empty
        // cell passes if an empty text is among them.
        return [values = NoCaseSet(filter.values.begin(), filter.values.end())](std::string_view text) {
            return values.contains(text);
        };
    case ColumnType::Filled:
        return [empty = !filter.onlyEmpty](std::string_view text) { return text.empty() == empty; };
    case ColumnType::Text:
        if (filter.onlyEmpty)
            return isEmpty;
        return TextTest(filter);
    default:
        if (filter.onlyEmpty)
            return isEmpty;
        // Empty cells are sorted out first, so they fail even when no limit is set.
        return [test = FilledTest(type, filter)](std::string_view text) { return !text.empty() && test(text); };
    }
}

} // namespace qv
