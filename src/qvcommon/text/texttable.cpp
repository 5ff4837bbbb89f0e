/*
 * Finds texts by binary search, so a table must be sorted by number.
 */
#include "qvcommon/text/texttable.h"

const char* qv::FindText(std::span<const NumberedText> table, int number)
{
    const auto found = std::ranges::lower_bound(table, number, {}, &NumberedText::number);
    return found != table.end() && found->number == number ? found->text : "";
}
