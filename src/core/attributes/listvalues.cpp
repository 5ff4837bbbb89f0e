/*
 * Matches a text against the allowed values of a field and joins value and description for lists,
 * so that a line picked from a list finds its value again.
 */
#include "core/attributes/listvalues.h"

#include "qvcommon/text/polish.h"
#include "qvcommon/text/trim.h"

#include <algorithm>

const FIELDVALUESTC* FindListValue(const FIELDDEFSTC& field, std::string_view text)
{
    const auto find = [&](auto isMeant) -> const FIELDVALUESTC* {
        const auto value = std::ranges::find_if(field.values, isMeant);
        return value == field.values.end() ? nullptr : &*value;
    };
    if (text.empty())
        return nullptr;
    // Values go before descriptions: if "2" is the value of one entry and the description of
    // another, the first is meant.
    if (const auto* value = find([&](const FIELDVALUESTC& v) { return qv::EqualNoCase(v.value, text); }))
        return value;
    if (const auto* value = find([&](const FIELDVALUESTC& v) { return qv::EqualNoCase(v.description, text); }))
        return value;
    // Without a hyphen the joined form cannot match, which saves building it for each entry.
    if (text.find('-') == text.npos)
        return nullptr;
    return find([&](const FIELDVALUESTC& v) { return qv::EqualNoCase(ListValueText(v.value, v.description), text); });
}

std::string ListValueText(std::string_view value, std::string_view description)
{
    std::string text(value);
    if (!description.empty())
        text.append(" - ").append(description);
    return text;
}
