/*
 * Finds the values, dictionary texts and nil reasons of a map object's fields, counts them and
 * formats them for display. A lookup goes to the attribute entries of the object first and, for
 * occurrence 0 only, falls back to the fields of its record. Counting follows the same two sources
 * and lets nil reasons count where the field admits them. FormatAttrValue rests on these lookups
 * and then decides between nil reason, template, list text, number and plain text.
 */
#include "core/attributes/attributes.h"

#include "core/attributes/listvalues.h"
#include "core/attributes/nilreasons.h"
#include "core/attributes/objectdescformat.h"
#include "core/attributes/recordfields.h"
#include "core/attributes/units.h"
#include "core/database/gdatabase.h"
#include "core/register/coderegister.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/polish.h"

#include <algorithm>
#include <array>

namespace {

bool IsOneOf(std::string_view field, std::span<const std::string_view> names)
{
    return std::ranges::any_of(names, [&](std::string_view name) { return qv::EqualNoCase(field, name); });
}

// All digits that a real number has, and at least `decimals` behind the point.
std::string FormatAllDigits(double value, int decimals)
{
    // A double keeps 15 significant decimal digits reliably; more would show rounding noise.
    constexpr int digits = 15;
    std::string text = qv::FormatGeneral(value, digits);
    if (const std::size_t exponent = text.find('e'); exponent != text.npos) {
        const auto power = static_cast<int>(qv::LeadingInteger(std::string_view(text).substr(exponent + 1)));
        // Writes an exponent out in full. For 1.5e-07 the power is -7, so 21 decimals are written
        // and the zeros at the end are cut off again, which leaves 0.00000015. From power 14 on
        // there are no decimals and no point, and the zeros of the whole number must stay.
        text = qv::FormatFixed(value, std::max(digits - 1 - power, 0));
        if (text.find('.') != text.npos)
            text.erase(text.find_last_not_of("0.") + 1);
    }
    if (decimals <= 0)
        return text;
    if (text.find('.') == text.npos)
        text += '.';
    // The length needed for the decimals: "2.5" with 3 decimals needs 1 + 1 + 3 = 5 characters and
    // becomes "2.500". A longer text is not cut.
    const std::size_t length = text.find('.') + 1 + static_cast<std::size_t>(decimals);
    if (text.size() < length)
        text.append(length - text.size(), '0');
    return text;
}

std::string FormatReal(const FIELDDEFSTC& field, std::string_view stored, const DatabaseSettings& settings,
                       bool fullPrecision)
{
    // For coordinates and heights the settings of the database go before the decimals of the
    // field.
    const int decimals = IsCoordinateField(field.name) ? settings.coordinateDecimals
                         : IsHeightField(field.name)   ? settings.heightDecimals
                                                       : field.decimals;
    // Values are stored in the base unit, so the conversion must come before the rounding.
    const double value = ValueFromBaseUnit(field.unit, qv::LeadingReal(stored));
    return fullPrecision ? FormatAllDigits(value, decimals) : qv::FormatFixed(value, decimals);
}

bool AdmitsNilReasons(const FIELDDEFSTC& field)
{
    return field.flags.Has(FieldFlag::NilReasons);
}

} // namespace

std::optional<ATTRVALSTC> FindAttrValue(const MapObject& object, std::string_view field, std::uint32_t occurrence)
{
    return FindEntry(object.Parts().attributes, field, occurrence);
}

std::optional<std::string> ObjGetAttrValue(const MapObject& object, std::string_view field, std::uint32_t occurrence)
{
    if (const auto entry = FindAttrValue(object, field, occurrence))
        return std::string(entry->value.View());
    // The record holds each of its fields once, so a higher occurrence can only be an attribute
    // entry.
    return occurrence == 0 ? qv::ReadRecordField(object, field) : std::nullopt;
}

std::string_view ObjGetAttrDictText(const MapObject& object, std::string_view field, std::uint32_t occurrence)
{
    if (const auto entry = FindAttrValue(object, field, occurrence))
        return entry->description;
    return occurrence == 0 ? qv::DescribeRecordField(object, field) : std::string_view();
}

std::string_view ObjGetAttrShortForm(const MapObject& object, std::string_view field, std::uint32_t occurrence)
{
    const auto entry = FindAttrValue(object, field, occurrence);
    if (!entry || entry->field->type != FieldType::List)
        return {};
    const auto listed = std::ranges::find_if(entry->field->values, [&](const FIELDVALUESTC& allowed) {
        // Value and description must both agree, so an entry whose description differs from the
        // one in the register has no short form.
        return qv::EqualNoCase(allowed.value, entry->value) && qv::EqualNoCase(allowed.description, entry->description);
    });
    return listed == entry->field->values.end() ? std::string_view() : listed->shortForm;
}

NILREASON ObjGetNilReason(const MapObject& object, std::string_view fieldOrRelation, std::uint32_t occurrence)
{
    for (const NILREASONSTC& entry : object.Parts().nilReasons)
        if (entry.occurrence == occurrence &&
            qv::EqualNoCase(entry.field ? entry.field->name : entry.relation->name, fieldOrRelation))
            return entry.reason;
    return NILREASON::None;
}

// Without a group the answer is 0 or 1. Within a group it is the highest occurrence of any of its
// fields plus one, so that all of them get the same count: entries at 0 and 2 give 3, even if this
// field has a value only at 0.
std::size_t ObjCountFieldValues(const MapObject& object, const FIELDDEFSTC& field)
{
    const PartsView parts = object.Parts();
    std::size_t count = 0;
    const auto countEntry = [&](const FIELDDEFSTC* other, std::uint32_t occurrence) {
        if (field.group.empty() ? qv::EqualNoCase(other->name, field.name) : qv::EqualNoCase(other->group, field.group))
            count = std::max<std::size_t>(count, field.group.empty() ? 1 : occurrence + 1);
    };
    for (const ATTRVALSTC& entry : parts.attributes)
        countEntry(entry.field, entry.occurrence);
    // Whether nil reasons count depends on the field asked for, not on the field of the entry.
    // Those of relations are passed over.
    if (AdmitsNilReasons(field))
        for (const NILREASONSTC& entry : parts.nilReasons)
            if (entry.field)
                countEntry(entry.field, entry.occurrence);
    // Only a field without a group may still have its value in the record; a group without entries
    // stays at 0.
    return count > 0 || !field.group.empty() ? count : qv::ReadRecordField(object, field.name).has_value();
}

std::size_t CountFieldValues(const CGDatabase& database, const MapObject& object, std::string_view field)
{
    const FIELDDEFSTC* definition = database.GetRegister().GetCodeFieldDef(field, object.code);
    return definition ? ObjCountFieldValues(object, *definition) : 0;
}

std::uint32_t OccurrenceOfParent(const FIELDDEFSTC& parent, const FIELDDEFSTC& field, std::uint32_t occurrence)
{
    // A parent in the same group is repeated along with the field; one outside it is looked up at
    // its first occurrence.
    return parent.group == field.group ? occurrence : 0;
}

std::vector<FieldCount> CollectAttrFields(const MapObject& object)
{
    std::vector<FieldCount> found;
    if (!object.code)
        return found;
    // A field that is not offered counts as having no values. The result points to the definitions
    // of the register, which must outlive it.
    const auto add = [&](const FIELDDEFSTC& field) {
        const std::size_t count = field.flags.Has(FieldFlag::NotOffered) ? 0 : ObjCountFieldValues(object, field);
        if (count > 0)
            found.push_back({&field, count});
    };
    if (object.code->table)
        for (const FIELDDEFSTC& field : object.code->table->fields)
            if (field.flags.Has(FieldFlag::OfTable))
                add(field);
    std::ranges::for_each(object.code->fields, add);
    // Stable, so with equal order numbers the fields of the table stay before those of the code.
    std::ranges::stable_sort(found, {}, [](const FieldCount& entry) { return entry.field->order; });
    return found;
}

std::string FormatAttrValue(const CGDatabase& database, const MapObject& object, std::string_view field,
                            std::uint32_t occurrence, bool fullPrecision)
{
    const auto entry = FindAttrValue(object, field, occurrence);
    // A value from the record has no entry, so its definition must be looked up by name and code.
    const FIELDDEFSTC* definition = entry ? entry->field : database.GetRegister().GetCodeFieldDef(field, object.code);
    std::optional<std::string> value = ObjGetAttrValue(object, field, occurrence);
    // Without a value or a definition the nil reason is shown, or an empty text if there is none.
    if (!value || !definition) {
        const NILREASON reason = ObjGetNilReason(object, field, occurrence);
        return reason == NILREASON::None ? std::string() : NilReasonLabel(reason);
    }
    // With full precision an editable field skips its template and gives the value itself; one
    // that cannot be edited still uses it.
    if (!definition->displayTemplate.IsEmpty() && (!fullPrecision || definition->flags.Has(FieldFlag::NotEditable))) {
        qv::Result<std::string> shown =
            FormatObject(database, object, definition->displayTemplate, static_cast<int>(occurrence));
        // If the template fails, the value is formatted below as if there were none.
        if (!shown.IsError())
            return std::move(shown.value);
    }
    if (definition->type == FieldType::List)
        return ListValueText(*value, ObjGetAttrDictText(object, field, occurrence));
    // Only real numbers are converted and rounded; other types come out as they are stored.
    return definition->type == FieldType::Real ? FormatReal(*definition, *value, database.GetSettings(), fullPrecision)
                                               : *value;
}

bool IsCoordinateField(std::string_view field)
{
    // FormatReal gives these the coordinate decimals of the database settings.
    static constexpr std::array<std::string_view, 4> names = {SystemField::X, SystemField::Y, SystemField::OtherX,
                                                              SystemField::OtherY};
    return IsOneOf(field, names);
}

bool IsHeightField(std::string_view field)
{
    static constexpr std::array<std::string_view, 2> names = {SystemField::Height, SystemField::OtherHeight};
    return IsOneOf(field, names);
}

bool IsGeometryValueField(std::string_view field)
{
    // The attribute configuration locks the choice of keeping these for the next object.
    static constexpr std::array<std::string_view, 4> names = {SystemField::Area, SystemField::GeodesyArea,
                                                              SystemField::Length, SystemField::GeodesyLength};
    return IsOneOf(field, names);
}
