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

// --- Reading. Field names are compared without case.

// The stored entry, or null.
std::optional<ATTRVALSTC> FindAttrValue(const MapObject& object, std::string_view field, std::uint32_t occurrence = 0);
// The value as stored; nothing when the object has none.
std::optional<std::string> ObjGetAttrValue(const MapObject& object, std::string_view field,
                                           std::uint32_t occurrence = 0);
// What the register said of a value from a list: its description and its short form.
std::string_view ObjGetAttrDictText(const MapObject& object, std::string_view field, std::uint32_t occurrence = 0);
std::string_view ObjGetAttrShortForm(const MapObject& object, std::string_view field, std::uint32_t occurrence = 0);
NILREASON ObjGetNilReason(const MapObject& object, std::string_view fieldOrRelation, std::uint32_t occurrence = 0);

// For a field of a repeatable group the repetitions of the whole group; else 1 with a value or nil reason.
std::size_t ObjCountFieldValues(const MapObject& object, const FIELDDEFSTC& field);
std::size_t CountFieldValues(const CGDatabase& database, const MapObject& object, std::string_view field);

// Where the value stands that decides which ones this field may have: beside it, or once for the whole object.
std::uint32_t OccurrenceOfParent(const FIELDDEFSTC& parent, const FIELDDEFSTC& field, std::uint32_t occurrence);

struct FieldCount
{
    const FIELDDEFSTC* field = nullptr;
    std::size_t count = 0;
};
// The fields that the object has values for, in the order of the register.
std::vector<FieldCount> CollectAttrFields(const MapObject& object);

// As lists, dialogs and labels show it; a missing value gives its nil reason.
std::string FormatAttrValue(const CGDatabase& database, const MapObject& object, std::string_view field,
                            std::uint32_t occurrence = 0, bool fullPrecision = false);

bool IsCoordinateField(std::string_view field);    // X and Y, also of the second position
bool IsHeightField(std::string_view field);        // likewise
bool IsGeometryValueField(std::string_view field); // areas and lengths that the database computes

// --- Storing. These change the copy in the caller's hands; the database takes it with AddObject or
// CommitObjectChange. An empty text removes the value; a value and a nil reason take each other's place.

SetResult SetAttrValue(const CGDatabase& database, MapObject& object, std::string_view field, std::string_view value,
                       std::uint32_t occurrence = 0, std::string_view description = {});
SetResult SetAttrNumber(const CGDatabase& database, MapObject& object, std::string_view field, double value,
                        std::uint32_t occurrence = 0);
// A text as the user typed it: tested by the type of the field and converted to its base unit.
SetResult SetAttrChecked(const CGDatabase& database, MapObject& object, std::string_view field, std::string_view typed,
                         std::uint32_t occurrence = 0);
// None takes the nil reason away.
SetResult SetNilReason(const CGDatabase& database, MapObject& object, std::string_view fieldOrRelation,
                       NILREASON reason, std::uint32_t occurrence = 0);
// All occurrences, or one.
void RemoveAttrValue(MapObject& object, std::string_view field, std::optional<std::uint32_t> occurrence = {});
void RemoveAttrGroup(MapObject& object, std::string_view group);
// One repetition of the group. Those behind it move up; a gap that the user left before them stays where it is.
void RemoveAttrOccurrence(MapObject& object, std::string_view group, std::uint32_t occurrence);

struct StoredText
{
    std::string value;
    std::string description; // of a value from a list
    bool isAccepted = true;  // false: too long, or in no list
};
// How a field keeps a text. `object` helps with lists that depend on other values.
StoredText LookupDictValue(const CGDatabase& database, const MapObject* object, const FIELDDEFSTC& field,
                           std::string_view text, std::string_view description = {});
