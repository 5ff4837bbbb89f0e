// Values on their way into an object.
#include "core/attributes/attributes.h"
#include "core/attributes/dictionaries.h"
#include "core/attributes/listvalues.h"
#include "core/attributes/recordfields.h"
#include "core/attributes/units.h"
#include "core/database/gdatabase.h"
#include "core/database/groupoccurrences.h"
#include "core/register/coderegister.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/numbershape.h"
#include "qvcommon/text/polish.h"
#include "qvcommon/text/trim.h"
#include "qvcommon/text/valuetests.h"

#include <algorithm>

namespace {

// Counted in chars. It is also the point at which LookupDictValue cuts a text before anything
// else.
constexpr std::size_t longestText = 4000;

// What data files and the centre's system hold of a value.
std::size_t LongestValue(const FIELDDEFSTC& field)
{
    // A negative maximum becomes 0 before the cast, which would otherwise turn it into a huge
    // unsigned number. For text the clamp then gives 32 for 0, 100 for 100 and 4000 for 5000.
    const auto maximum = static_cast<std::size_t>(std::max(field.maximumLength, 0));
    switch (field.type) {
    case FieldType::Text:
    case FieldType::ParcelNumber:
        return std::clamp<std::size_t>(maximum, 32, longestText);
    case FieldType::Dictionary:
        return std::clamp<std::size_t>(maximum, 127, longestText);
    case FieldType::Real:
        return 39;
    case FieldType::Integer:
    case FieldType::Date:
        return 11;
    case FieldType::DateTime:
    case FieldType::Digits:
        return 23;
    default:
        return longestText;
    }
}

// Both must match, which tells apart listed entries that share a value but differ in description.
const FIELDVALUESTC* FindDescribedValue(const FIELDDEFSTC& field, std::string_view value, std::string_view description)
{
    const auto found = std::ranges::find_if(field.values, [&](const FIELDVALUESTC& allowed) {
        return qv::EqualNoCase(allowed.value, value) && qv::EqualNoCase(allowed.description, description);
    });
    return found == field.values.end() ? nullptr : &*found;
}

// A date that IsDateText takes is kept as typed. Another is turned by DateTextToIso and tested
// again, so a result that is still no date is refused.
std::optional<std::string> CheckDate(std::string_view typed)
{
    if (IsDateText(typed))
        return std::string(typed);
    std::optional<std::string> turned = DateTextToIso(typed);
    return turned && IsDateText(*turned) ? turned : std::nullopt;
}

std::optional<std::string> CheckDateTime(std::string_view typed)
{
    const std::size_t blank = typed.find(' ');
    // Without a blank, find gives npos and substr takes the whole text, so a date alone is enough.
    std::optional<std::string> date = CheckDate(typed.substr(0, blank));
    if (!date || blank == typed.npos)
        return date;
    // The rest still begins with the blank. Trimming allows several blanks before the time, and
    // exactly one is written back.
    const std::string_view time = StrTrim(typed.substr(blank));
    return IsTimeText(time) ? *date + " " + std::string(time) : std::optional<std::string>();
}

// The text in the form that the field stores; nothing for one that it refuses.
std::optional<std::string> CheckTyped(const FIELDDEFSTC& field, std::string_view typed)
{
    const auto keepIf = [&](bool isRight) { return isRight ? std::optional(std::string(typed)) : std::nullopt; };
    switch (field.type) {
    case FieldType::Real: {
        const std::optional<double> value = IsNumberText(typed) ? qv::ParseReal(typed) : std::nullopt;
        // Without a unit the text stays as typed. With one, the number is converted to the base
        // unit and written anew, so the stored text may differ from the typed one.
        if (!value || field.unit == 0)
            return keepIf(value.has_value());
        return qv::FormatGeneral(ValueToBaseUnit(field.unit, *value));
    }
    case FieldType::Integer:
        // The last character must be a digit, so a lone sign is refused whatever IsIntegerText
        // says of it.
        return keepIf(IsIntegerText(typed) && qv::IsDigit(typed.back()));
    case FieldType::Date:
        return CheckDate(typed);
    case FieldType::ParcelNumber:
        return keepIf(CheckParcelNumberText(typed));
    case FieldType::DateTime:
        return CheckDateTime(typed);
    default:
        // Other types take any text here; whether a list knows the value is found out later, in
        // LookupDictValue.
        return keepIf(true);
    }
}

void RemoveNilReason(MapObject& object, std::string_view fieldOrRelation, std::uint32_t occurrence)
{
    // Asking first avoids calling EditParts when there is nothing to erase.
    if (ObjGetNilReason(object, fieldOrRelation, occurrence) != NILREASON::None)
        std::erase_if(object.EditParts().nilReasons, [&](const NILREASONSTC& entry) {
            // An entry names either a field or a relation. SetNilReason adds none without one of
            // them, so the relation may be followed when the field is null.
            return entry.occurrence == occurrence &&
                   qv::EqualNoCase(entry.field ? entry.field->name : entry.relation->name, fieldOrRelation);
        });
}

} // namespace

// Finds the form in which a text would be stored, without changing the object. A text that is too
// long, not in the list or not among the known addresses still comes back, cut if need be, but
// with isAccepted false; for ordinary attributes SetAttrValue reports this as StoredUnlisted.
StoredText LookupDictValue(const CGDatabase& database, const MapObject* object, const FIELDDEFSTC& field,
                           std::string_view text, std::string_view description)
{
    StoredText stored;
    // Measured before trimming, so 4001 characters are not accepted even when the last one is a
    // blank.
    stored.isAccepted = text.size() <= longestText;
    text = StrTrim(text.substr(0, longestText));
    description = StrTrim(description);
    stored.value = text;
    if (text.empty())
        return stored;
    if (field.type == FieldType::List) {
        // A hit gives the list's own spelling and description instead of those passed in. When a
        // description is passed, one entry must match both.
        const FIELDVALUESTC* listed =
            description.empty() ? FindListValue(field, text) : FindDescribedValue(field, text, description);
        return listed ? StoredText{listed->value, listed->description, stored.isAccepted}
                      : StoredText{std::string(text), std::string(description), false};
    }
    // Without an object, or in a job without addresses, there is nothing to compare with and the
    // name passes unchecked.
    if (object && IsAddressField(field) && !database.GetJob().addresses.empty()) {
        const std::vector<std::string> known = GetFieldValueList(database, *object, field);
        const auto same = std::ranges::find_if(known, [&](const auto& name) { return qv::EqualNoCase(name, text); });
        stored.isAccepted &= same != known.end();
        stored.value = same == known.end() ? text : *same;
    }
    if (const std::size_t longest = LongestValue(field); stored.value.size() > longest) {
        stored.value.resize(longest);
        stored.isAccepted = false;
    }
    return stored;
}

// Does not check that the text suits the field's type; SetAttrChecked does so before it calls
// this. Refused leaves the object as it was, while StoredUnlisted means that the value was stored
// all the same.
SetResult SetAttrValue(const CGDatabase& database, MapObject& object, std::string_view field, std::string_view value,
                       std::uint32_t occurrence, std::string_view description)
{
    const FIELDDEFSTC* definition = database.GetRegister().GetCodeFieldDef(field, object.code);
    if (!definition)
        return SetResult::Refused;
    const StoredText stored = LookupDictValue(database, &object, *definition, value, description);
    // The record has a single place for such a field, so only occurrence 0 is taken. What
    // isAccepted says plays no part here.
    if (const qv::RecordField member = qv::FindRecordField(field); member != qv::RecordField::None)
        return occurrence == 0 && qv::WriteRecordField(object, member, stored.value) ? SetResult::Stored
                                                                                     : SetResult::Refused;
    // Clearing a value that is not there succeeds without adding an empty entry.
    if (stored.value.empty() && !FindAttrValue(object, field, occurrence))
        return SetResult::Stored;
    qv::TextPool& texts = database.Texts();
    SetEntry(object.EditParts().attributes, *definition, texts.Add(stored.value), occurrence,
             texts.Add(stored.description));
    // A value and a reason for its absence exclude each other: a value removes the reason here,
    // and SetNilReason removes the value. Empty text leaves the reason in place.
    if (!stored.value.empty())
        RemoveNilReason(object, field, occurrence);
    return stored.isAccepted ? SetResult::Stored : SetResult::StoredUnlisted;
}

SetResult SetAttrNumber(const CGDatabase& database, MapObject& object, std::string_view field, double value,
                        std::uint32_t occurrence)
{
    // A number that is not set becomes empty text, which clears the value.
    return SetAttrValue(database, object, field, qv::IsSet(value) ? qv::FormatGeneral(value) : std::string(),
                        occurrence);
}

SetResult SetAttrChecked(const CGDatabase& database, MapObject& object, std::string_view field, std::string_view typed,
                         std::uint32_t occurrence)
{
    const FIELDDEFSTC* definition = database.GetRegister().GetCodeFieldDef(field, object.code);
    if (!definition)
        return SetResult::Refused;
    typed = StrTrim(typed);
    // Empty text skips the type check, so a value of any type can be cleared and CheckTyped always
    // has at least one character to look at.
    const std::optional<std::string> value = typed.empty() ? std::string() : CheckTyped(*definition, typed);
    return value ? SetAttrValue(database, object, field, *value, occurrence) : SetResult::Refused;
}

SetResult SetNilReason(const CGDatabase& database, MapObject& object, std::string_view fieldOrRelation,
                       NILREASON reason, std::uint32_t occurrence)
{
    const CGCodeRegister& codes = database.GetRegister();
    // The name is tried as a field first, and as a relation only when no field has it.
    NILREASONSTC entry{codes.GetCodeFieldDef(fieldOrRelation, object.code), nullptr, occurrence, reason};
    if (!entry.field)
        entry.relation = codes.GetRelation(fieldOrRelation);
    using Flag = RELATIONSTC::Flag;
    // Record fields take no reason: their values stand outside the attributes, where
    // RemoveAttrValue could not clear them.
    const bool isAllowed = entry.field ? entry.field->flags.Has(FieldFlag::NilReasons) &&
                                             qv::FindRecordField(fieldOrRelation) == qv::RecordField::None
                                       : entry.relation && (entry.relation->Has(Flag::FirstNilReasons) ||
                                                            entry.relation->Has(Flag::SecondNilReasons));
    if (!isAllowed)
        return SetResult::Refused;
    // The old reason goes first, so a new one replaces it instead of standing beside it. With None
    // the work ends there.
    RemoveNilReason(object, fieldOrRelation, occurrence);
    if (reason == NILREASON::None)
        return SetResult::Stored;
    object.EditParts().nilReasons.push_back(entry);
    if (entry.field)
        RemoveAttrValue(object, fieldOrRelation, occurrence);
    return SetResult::Stored;
}

// Without an occurrence all of them go. With one, the others keep their numbers and a gap may
// remain, unlike in RemoveAttrOccurrence.
void RemoveAttrValue(MapObject& object, std::string_view field, std::optional<std::uint32_t> occurrence)
{
    if (!object.Parts().attributes.empty())
        std::erase_if(object.EditParts().attributes, [&](const ATTRVALSTC& entry) {
            return (!occurrence || entry.occurrence == *occurrence) && qv::EqualNoCase(entry.field->name, field);
        });
}

void RemoveAttrGroup(MapObject& object, std::string_view group)
{
    // Fields outside any group have an empty group name, so an empty name here would match and
    // erase them all.
    if (!group.empty() && !object.Parts().attributes.empty())
        std::erase_if(object.EditParts().attributes,
                      [&](const ATTRVALSTC& entry) { return qv::EqualNoCase(entry.field->group, group); });
}

// Removes one repetition of a group and moves down those behind it: when 1 is removed from 0, 1,
// 2, 3, the old 2 and 3 become 1 and 2. Nil reasons are treated like values, so each stays with
// its repetition.
void RemoveAttrOccurrence(MapObject& object, std::string_view group, std::uint32_t occurrence)
{
    const GroupsOfValues groupOf(object.Parts());
    ObjectParts& parts = object.EditParts();
    const auto remove = [&](auto& entries) {
        const auto isBehind = [&](const auto& entry) {
            // Nil reasons of relations have no field and are left alone.
            return entry.field && qv::EqualNoCase(groupOf(*entry.field), group) && entry.occurrence >= occurrence;
        };
        // Erasing must come first. Whatever is still behind then has a higher number than the
        // removed one, so taking off 1 neither wraps below 0 nor merges two repetitions.
        std::erase_if(entries, [&](const auto& entry) { return isBehind(entry) && entry.occurrence == occurrence; });
        for (auto& entry : entries)
            entry.occurrence -= isBehind(entry);
    };
    remove(parts.attributes);
    remove(parts.nilReasons);
}
