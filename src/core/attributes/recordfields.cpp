/*
 * Lets fields that are members of the object be read, described and written as text, like stored
 * attributes. Reading and describing map the name through FindRecordField themselves, while
 * WriteRecordField expects its caller to have done so. An active object has the status "1" and an
 * inactive one "0"; coordinates are given and taken for points only.
 */
#include "core/attributes/recordfields.h"

#include "qvcommon/text/numbers.h"
#include "qvcommon/text/polish.h"

#include <algorithm>
#include <array>

namespace {

constexpr std::string_view removed = "0";
constexpr std::string_view active = "1";

const FIELDDEFSTC* FindDefinition(const std::vector<FIELDDEFSTC>& fields, std::string_view name)
{
    const auto field = std::ranges::find(fields, name, &FIELDDEFSTC::name);
    return field == fields.end() ? nullptr : &*field;
}

// The code's own definition of the status field wins over that of its table. Without a definition,
// or without a listed value for the present status, the text is empty. The object must have a
// code, which DescribeRecordField checks beforehand.
std::string_view DescribeStatus(const MapObject& object)
{
    const FIELDDEFSTC* field = FindDefinition(object.code->fields, SystemField::Status);
    if (!field && object.code->table)
        field = FindDefinition(object.code->table->fields, SystemField::Status);
    if (!field)
        return {};
    const auto value = std::ranges::find(field->values, object.active ? active : removed, &FIELDVALUESTC::value);
    return value == field->values.end() ? std::string_view() : value->description;
}

} // namespace

qv::RecordField qv::FindRecordField(std::string_view field)
{
    static constexpr std::array<std::pair<std::string_view, RecordField>, 4> fields = {
        {{SystemField::Code, RecordField::Code},
         {SystemField::Status, RecordField::Status},
         {SystemField::X, RecordField::X},
         {SystemField::Y, RecordField::Y}}};
    // The underscore is a quick first test that spares other names the comparisons. Case is
    // ignored, so "_x" finds X.
    if (field.starts_with('_'))
        for (const auto& [name, found] : fields)
            if (EqualNoCase(field, name))
                return found;
    return RecordField::None;
}

std::optional<std::string> qv::ReadRecordField(const MapObject& object, std::string_view field)
{
    // A coordinate that is not set reads as nothing, not as a number.
    const auto measure = [&](double value) {
        return object.Kind() == ObjectKind::Point && IsSet(value) ? std::optional(FormatGeneral(value)) : std::nullopt;
    };
    if (!object.code)
        return std::nullopt;
    switch (FindRecordField(field)) {
    case RecordField::Code:
        return object.code->name;
    case RecordField::Status:
        return std::string(object.active ? active : removed);
    case RecordField::X:
        return measure(object.position.x);
    case RecordField::Y:
        return measure(object.position.y);
    case RecordField::None:
        break;
    }
    return std::nullopt;
}

std::string_view qv::DescribeRecordField(const MapObject& object, std::string_view field)
{
    if (!object.code)
        return {};
    const RecordField found = FindRecordField(field);
    return found == RecordField::Code     ? object.code->description
           : found == RecordField::Status ? DescribeStatus(object)
                                          : std::string_view();
}

// The caller must rule out None, as SetAttrValue does, because whatever is not Code, Status or X
// is written to y. A code is only compared: the one that the object already has succeeds, another
// fails.
bool qv::WriteRecordField(MapObject& object, RecordField field, std::string_view value)
{
    if (field == RecordField::Code)
        return object.code && EqualNoCase(object.code->name, value);
    if (field == RecordField::Status) {
        // Only "0" makes the object inactive; empty text or any other value makes it active.
        object.active = value != removed;
        return true;
    }
    // Empty text clears the coordinate, while text that is no number leaves the position untouched
    // and gives false.
    const std::optional<double> measure = value.empty() ? NotSet : ParseReal(value);
    if (object.Kind() != ObjectKind::Point || !measure)
        return false;
    (field == RecordField::X ? object.position.x : object.position.y) = *measure;
    return true;
}
