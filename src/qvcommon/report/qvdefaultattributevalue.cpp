/*
 * Keeps default values for pairs of object code and attribute in a plain list and moves them to
 * and from a section of an INI file. Each entry is found by one joined key, which the getters and
 * setters build in the same way. Loading turns a line's text into values and saving writes them
 * back as quoted items. The setters change only the caller's list, so nothing reaches the file
 * until the list is saved.
 */
#include "qvcommon/report/qvdefaultattributevalue.h"

#include "qvcommon/files/qvinifilesection.h"
#include "qvcommon/text/quoting.h"
#include "qvcommon/text/tokenizer.h"
#include "qvcommon/text/trim.h"

#include <algorithm>

namespace {

using Value = CQvDefaultAttributeValue;

// "AB" and "name" give "AB.name". The parts are joined as they are, so upper and lower case matter
// in every search.
std::string MakeKey(std::string_view code, std::string_view attribute)
{
    return std::string(code) + "." + std::string(attribute);
}

Value::Values ParseValues(const std::string& text)
{
    // Only a text with quotes at both ends is a list. So a,b without quotes is a single value with
    // a comma in it, and a lone quote is plain text.
    const bool isList = text.size() > 1 && text.starts_with('"') && text.ends_with('"');
    if (!isList)
        return {{text}};
    Value::Values values;
    // In a list, an item that begins with '<' is taken as a reason, never as text.
    for (std::string& item : ParseStringParams(text))
        if (item.starts_with('<'))
            values.push_back({{}, CQvNilReason::GetNilReason(StrTrimRightChar(StrTrimLeftChar(item, '<'), '>'))});
        else
            values.push_back({std::move(item)});
    return values;
}

// Each item is quoted, even a single one, so that ParseValues sees a list. A text goes before a
// reason; a value with neither leaves its place empty, as in "a",,"b".
std::string WriteValues(const Value::Values& values)
{
    std::string text;
    for (const Value::CSingleValue& value : values) {
        if (&value != &values.front())
            text += ',';
        if (!value.text.empty())
            text += QuotStr(value.text);
        else if (value.reason != CQvNilReason::None)
            text += QuotStr(CQvNilReason::GetGmlCode(value.reason));
    }
    return text;
}

} // namespace

// Holds exactly one value, even when both text and reason are left out.
CQvDefaultAttributeValue::CQvDefaultAttributeValue(std::string_view key, std::string_view text,
                                                   CQvNilReason::Reason reason)
    : key_(key), values_{{std::string(text), reason}}
{
}

CQvDefaultAttributeValue::CQvDefaultAttributeValue(std::string_view key, Values values)
    : key_(key), values_(std::move(values))
{
}

Value::List CQvDefaultAttributeValue::LoadDefaultAttributeValueArr(const std::filesystem::path& file,
                                                                   std::string_view section)
{
    List list;
    CQvIniFileSection lines(section, file);
    // Any failure to load looks the same to the caller as a section without entries.
    if (lines.Load().IsError())
        return list;
    for (int i = 0; i < lines.GetCount(); ++i) {
        const std::string key = lines.GetKey(i);
        const std::string value = lines.GetValue(i);
        // Repeated keys are all kept, but the searches below find only the first of them.
        if (!key.empty() && !value.empty())
            list.emplace_back(key, ParseValues(value));
    }
    return list;
}

CQvError CQvDefaultAttributeValue::SaveDefaultAttributeValueArr(const std::filesystem::path& file, const List& list,
                                                                std::string_view section)
{
    CQvIniFileSection lines(section, file);
    for (const CQvDefaultAttributeValue& entry : list)
        if (!entry.key_.empty() && !entry.values_.empty())
            lines.AddLine(entry.key_, WriteValues(entry.values_));
    CQvError error = lines.Insert();
    return error.SetErrFileAndLine();
}

Value::Values CQvDefaultAttributeValue::GetDefaultAttributeValues(const List& list, std::string_view code,
                                                                  std::string_view attribute)
{
    const auto found = std::ranges::find(list, MakeKey(code, attribute), &CQvDefaultAttributeValue::key_);
    return found == list.end() ? Values() : found->values_;
}

Value::CSingleValue CQvDefaultAttributeValue::GetDefaultAttributeValue(const List& list, std::string_view code,
                                                                       std::string_view attribute)
{
    const Values values = GetDefaultAttributeValues(list, code, attribute);
    // The caller cannot tell a missing default from a first value that is empty.
    return values.empty() ? CSingleValue() : values.front();
}

void CQvDefaultAttributeValue::SetDefaultAttributeValues(List& list, std::string_view code, std::string_view attribute,
                                                         Values values)
{
    const std::string key = MakeKey(code, attribute);
    const auto found = std::ranges::find(list, key, &CQvDefaultAttributeValue::key_);
    if (values.empty()) {
        // Removing or adding an entry can make references and iterators into the caller's list
        // invalid.
        if (found != list.end())
            list.erase(found);
    } else if (found != list.end())
        found->values_ = std::move(values);
    else
        list.emplace_back(key, std::move(values));
}

void CQvDefaultAttributeValue::SetDefaultAttributeValue(List& list, std::string_view code, std::string_view attribute,
                                                        std::string_view text, CQvNilReason::Reason reason)
{
    Values values;
    // A text makes the reason irrelevant. With neither, `values` stays empty and the call removes
    // the default.
    if (!text.empty())
        values.push_back({std::string(text)});
    else if (reason != CQvNilReason::None)
        values.push_back({{}, reason});
    SetDefaultAttributeValues(list, code, attribute, std::move(values));
}
