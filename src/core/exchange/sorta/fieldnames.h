// How the values of objects are called in attribute lines: by the field, with an ending for the value (".n"), the
// description (".d") and the nil reason (".v").
#pragma once

#include "core/register/coderegister.h"
#include "qvcommon/text/polish.h"

#include <cstdint>
#include <mutex>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace qv {

enum class ValuePart : std::uint8_t
{
    Value,
    Description,
    NilReason
};

struct NamedField
{
    const FIELDDEFSTC* field = nullptr;
    std::string value;
    std::string description; // empty: the value alone says all
    std::string nilReason;   // empty: the field allows none
};

// The fields of one code.
class FieldNames
{
public:
    struct Meaning
    {
        std::uint32_t field; // index in InFileOrder
        ValuePart part;
    };

    FieldNames(const CGCodeRegister& codeRegister, const CODESTC& code);

    std::span<const NamedField> InFileOrder() const { return fields_; }
    const Meaning* Find(std::string_view name) const;
    // False for what no object holds as a value, whatever the code set says.
    static bool IsKept(std::string_view name);

private:
    void Add(const FIELDDEFSTC& field);

    bool isPointCode_;
    std::vector<NamedField> fields_;
    std::unordered_map<std::string, Meaning, HashNoCase, SameNoCase> meanings_;
};

// Of all codes. Those of a code are made when its first object asks for them, since most files hold few codes; several
// threads may ask.
class FieldNamesOfCodes
{
public:
    explicit FieldNamesOfCodes(const CGCodeRegister& codeRegister);
    const FieldNames& operator[](const CODESTC& code) const;

private:
    struct OfCode
    {
        std::once_flag isAsked;
        std::optional<FieldNames> names;
    };

    const CGCodeRegister& codeRegister_;
    mutable std::unordered_map<const CODESTC*, OfCode> codes_;
};

} // namespace qv
