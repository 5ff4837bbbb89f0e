/*
 * Translates between reasons, their codes and their Polish words through one table, in which the
 * position of an entry is the number of its reason.
 */
#include "qvcommon/report/qvnilreason.h"

#include "qvcommon/text/codepage.h"

#include <algorithm>

namespace {

struct Words
{
    std::string_view code;
    std::string_view text;
};

// Must keep the order of the enumeration: Missing is 2, so "missing" stands at index 2.
constexpr std::array<Words, 6> words = {{{"", "<brak>"},
                                         {"inapplicable", "nie stosuje się"_pl},
                                         {"missing", "brak danych"},
                                         {"template", "tymczasowy brak danych"},
                                         {"unknown", "nieznany"},
                                         {"withheld", "zastrzeżony"_pl}}};

// A negative number turns into a huge index, so one comparison refuses it too.
const Words* Find(CQvNilReason::Reason reason)
{
    const auto index = static_cast<std::size_t>(reason);
    return index < words.size() ? &words[index] : nullptr;
}

std::string Enclose(std::string_view text, bool bare)
{
    return bare ? std::string(text) : "<" + std::string(text) + ">";
}

} // namespace

std::string CQvNilReason::GetGmlCode(Reason reason, bool bare)
{
    const Words* found = Find(reason);
    return found && reason != None ? Enclose(found->code, bare) : std::string();
}

// The words for None carry their brackets in the table; enclosing them again would give
// "<<brak>>".
std::string CQvNilReason::GetText(Reason reason, bool bare)
{
    const Words* found = Find(reason);
    return found ? Enclose(found->text, bare || reason == None) : std::string();
}

CQvNilReason::Reason CQvNilReason::GetNilReason(std::string_view code)
{
    // The empty code matches the first entry, which is None as well; "<missing>" with its brackets
    // matches nothing.
    const auto found = std::ranges::find(words, code, &Words::code);
    return found == words.end() ? None : static_cast<Reason>(found - words.begin());
}
