// The values that new objects get for an attribute: one or several, each a text or a reason why there is none. The
// user sets them for each object code; they are kept in a section of an INI file.
#pragma once

#include "qvcommon/base/qverror.h"
#include "qvcommon/report/qvnilreason.h"

#include <filesystem>
#include <span>
#include <string>
#include <string_view>
#include <vector>

class CQvDefaultAttributeValue
{
public:
    struct CSingleValue
    {
        std::string text;
        CQvNilReason::Reason reason = CQvNilReason::None;

        friend bool operator==(const CSingleValue&, const CSingleValue&) = default;
    };
    using Values = std::vector<CSingleValue>;
    using List = std::vector<CQvDefaultAttributeValue>;

    static constexpr std::string_view UsualSection = "OBJECT_ATTRIBUTES";

    explicit CQvDefaultAttributeValue(std::string_view key = {}, std::string_view text = {},
                                      CQvNilReason::Reason reason = CQvNilReason::None);
    CQvDefaultAttributeValue(std::string_view key, Values values);

    const std::string& GetKey() const { return key_; }
    const Values& GetValues() const { return values_; }

    // A missing file or section gives an empty list.
    static List LoadDefaultAttributeValueArr(const std::filesystem::path& file,
                                             std::string_view section = UsualSection);
    static CQvError SaveDefaultAttributeValueArr(const std::filesystem::path& file, const List& list,
                                                 std::string_view section = UsualSection);

    // Without a default there are no values, and the first one is empty.
    static Values GetDefaultAttributeValues(const List& list, std::string_view code, std::string_view attribute);
    static CSingleValue GetDefaultAttributeValue(const List& list, std::string_view code, std::string_view attribute);
    // No values at all remove the default.
    static void SetDefaultAttributeValues(List& list, std::string_view code, std::string_view attribute, Values values);
    static void SetDefaultAttributeValue(List& list, std::string_view code, std::string_view attribute,
                                         std::string_view text, CQvNilReason::Reason reason = CQvNilReason::None);

private:
    std::string key_; // code and attribute with a point between them
    Values values_;
};
