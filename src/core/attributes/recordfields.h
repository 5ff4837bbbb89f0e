// The fields whose values stand in the record itself: `_code`, `_status`, `_X` and `_Y`.
#pragma once

#include "core/database/mapobject.h"

#include <optional>
#include <string>
#include <string_view>

namespace qv {

enum class RecordField : std::uint8_t
{
    None,
    Code,
    Status,
    X,
    Y,
};
RecordField FindRecordField(std::string_view field);

// Nothing for any other field, and for a position that the object does not have.
std::optional<std::string> ReadRecordField(const MapObject& object, std::string_view field);
std::string_view DescribeRecordField(const MapObject& object, std::string_view field);
// False when the record cannot take the value. A code is changed by ChangeObjectCode, not here.
bool WriteRecordField(MapObject& object, RecordField field, std::string_view value);

} // namespace qv
