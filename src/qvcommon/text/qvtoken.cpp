/*
 * Searches keyword tables from the first row on, so that of several equal rows the earliest wins.
 * Both searches pass their test to IndexOf and return the row's index, not its value.
 */
#include "qvcommon/text/qvtoken.h"

#include "qvcommon/text/polish.h"

#include <algorithm>

namespace {

template <typename Test>
int IndexOf(std::span<const CQvToken> table, Test test)
{
    const auto found = std::ranges::find_if(table, test);
    return found == table.end() ? -1 : static_cast<int>(found - table.begin());
}

} // namespace

int CQvToken::FindStr(std::span<const CQvToken> table, std::string_view text)
{
    return IndexOf(table, [&](const CQvToken& token) { return qv::EqualNoCase(token.text, text); });
}

int CQvToken::FindVal(std::span<const CQvToken> table, int value)
{
    return IndexOf(table, [&](const CQvToken& token) { return token.value == value; });
}
