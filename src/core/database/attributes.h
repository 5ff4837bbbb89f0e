// Attribute values of objects: reading, checking, storing and showing them.
//
// `_code`, `_status`, `_X` and `_Y` are not stored: they are read from the record and written into it.
#pragma once

#include "core/database/mapobject.h"
#include "qvcommon/base/qverror.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

class CGDatabase;
class CGCodeRegister;

enum class SetResult
{
    Stored,
    Refused,        // nothing changed: unknown field or a text of the wrong form
    StoredUnlisted, // stored, but no list of allowed values holds it
};

// The stored entry, or null. Field names are compared without case.
const ATTRVALSTC* FindAttrValue(const MapObject& object, std::string_view field, std::uint32_t occurrence = 0);
// The value as stored; nothing when the object has none.
std::optional<std::string> ObjGetAttrValue(const MapObject& object, std::string_view field,
                                           std::uint32_t occurrence = 0);
std::string_view ObjGetAttrDictText(const MapObject& object, std::string_view field, std::uint32_t occurrence = 0);
NILREASON ObjGetNilReason(const MapObject& object, std::string_view fieldOrRelation, std::uint32_t occurrence = 0);

// These change the copy in the caller's hands; the database takes it with AddObject or CommitObjectChange.
SetResult SetAttrValue(const CGDatabase& database, MapObject& object, std::string_view field, std::string_view value,
                       std::uint32_t occurrence = 0, std::string_view description = {});
SetResult SetAttrNumber(const CGDatabase& database, MapObject& object, std::string_view field, double value,
                        std::uint32_t occurrence = 0);
// A text as the user typed it: tested by the type of the field and converted to its base unit.
SetResult SetAttrChecked(const CGDatabase& database, MapObject& object, std::string_view field, std::string_view typed,
                         std::uint32_t occurrence = 0);
SetResult SetNilReason(const CGDatabase& database, MapObject& object, std::string_view fieldOrRelation,
                       NILREASON reason, std::uint32_t occurrence = 0);

// As lists, dialogs and labels show it.
std::string FormatAttrValue(const CGDatabase& database, const MapObject& object, std::string_view field,
                            std::uint32_t occurrence = 0, bool fullPrecision = false);
