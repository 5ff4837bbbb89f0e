#include "core/checks/attributerules.h"

#include "core/attributes/attributes.h"
#include "core/attributes/dictionaries.h"
#include "core/attributes/parcelidentifier.h"
#include "core/attributes/units.h"
#include "core/coretext.h"
#include "core/register/coderegister.h"
#include "qvcommon/base/checkvalue.h"
#include "qvcommon/base/qvdatetime.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/polish.h"
#include "qvcommon/text/trim.h"
#include "qvcommon/text/valuetests.h"

#include <algorithm>

namespace {

using enum qv::AttributeFinding;

enum Text
{
    WrongText = 1354,
    EmptyText = 1355,
    EmptyInSisterText = 1373,
    EmptyWithoutReasonText = 1374,
    AtMostOneText = 1375,
    ExactlyOneText = 1376,
    AtLeastOneText = 1377,
    RangeText = 1378,
    FutureText = 9331,
    ParentText = 9332,
    FewConduitsText = 9333,
    NoConduitsText = 9334,
    NeedlessConduitsText = 9335,
    NoSizeText = 9336,
    SwappedElevationsText = 9337,
    NoElevationText = 9338
};

constexpr int conduits = 2; // classes of codes
constexpr int elevations = 4;

CQvError Finding(qv::AttributeFinding code, Text text, std::string_view label, const std::string& addition = {})
{
    return CQvError(qv::Format(qv::CoreText(text), label) + addition, {}, code).SetErrFileAndLine();
}

bool TakesPart(const FIELDDEFSTC& field)
{
    return !field.flags.HasAny(FieldFlag::NotOffered | FieldFlag::NotEditable);
}

bool HasValue(const MapObject& object, const FIELDDEFSTC& field, std::uint32_t occurrence)
{
    // Nearly always there, and then no text needs to be made or compared.
    return std::ranges::any_of(
               object.Parts().attributes,
               [&](const ATTRVALSTC& entry) { return entry.field == &field && entry.occurrence == occurrence; }) ||
           ObjGetAttrValue(object, field.name, occurrence);
}

bool HasValueOrReason(const MapObject& object, const FIELDDEFSTC& field, std::uint32_t occurrence)
{
    return HasValue(object, field, occurrence) || (field.flags.Has(FieldFlag::NilReasons) &&
                                                   ObjGetNilReason(object, field.name, occurrence) != NILREASON::None);
}

// --- Single values

bool HasRightForm(const FIELDDEFSTC& field, std::string_view value, std::string_view description)
{
    if (IsParcelIdentifier(field) && !CheckParcelIdentifier(value, "DZE"))
        return false;
    switch (field.type) {
    case FieldType::List:
        return std::ranges::any_of(field.values, [&](const FIELDVALUESTC& allowed) {
            return qv::EqualNoCase(allowed.value, value) && qv::EqualNoCase(allowed.description, description);
        });
    case FieldType::Real:
        return IsNumberText(value);
    case FieldType::Integer:
        return IsIntegerText(value);
    case FieldType::Date:
        return IsDateText(value);
    case FieldType::ParcelNumber:
        return CheckParcelNumberText(value);
    case FieldType::DateTime: {
        const std::size_t blank = value.find(' ');
        return IsDateText(value.substr(0, blank)) &&
               (blank == value.npos || IsTimeText(StrTrimLeftChar(value.substr(blank), ' ')));
    }
    case FieldType::Digits:
        return IsDigitsOnly(value);
    default:
        return true;
    }
}

CQvError CheckAddress(const CGDatabase& database, const MapObject& object, const FIELDDEFSTC& field,
                      std::string_view value)
{
    if (!IsAddressField(field) || database.GetJob().addresses.empty())
        return {};
    constexpr std::string_view locality = "MJS.n";
    const bool isStreet = field.name != locality;
    const std::string_view city = isStreet ? object.ValueOf(locality) : value;
    const FIELDDEFSTC* cityField = database.GetRegister().GetCodeFieldDef(locality, object.code);
    if (isStreet && city.empty() && cityField)
        return Finding(MissingValue, EmptyText, cityField->label);
    const auto& addresses = database.GetJob().addresses;
    // A locality may stand there twice; its last entry counts.
    const auto entry = std::ranges::find_if(addresses.rbegin(), addresses.rend(),
                                            [&](const auto& known) { return qv::EqualNoCase(known.city, city); });
    const auto isValue = [&](const std::string& street) { return qv::EqualNoCase(street, value); };
    const bool isKnown = entry != addresses.rend() && (!isStreet || std::ranges::any_of(entry->streets, isValue));
    return isKnown ? CQvError() : Finding(WrongValue, WrongText, field.label);
}

CQvError CheckRange(const FIELDDEFSTC& field, double number)
{
    if (field.minimum == field.maximum || (number >= field.minimum && number <= field.maximum))
        return {};
    const auto limit = [&](double base) { return ValueFromBaseUnit(field.unit, base); };
    return Finding(WrongValue, WrongText, field.label,
                   " " + qv::Format(qv::CoreText(RangeText), limit(field.minimum), limit(field.maximum)));
}

// From version 9 on registers say so when a date may lie in the future.
CQvError CheckPast(const CGCodeRegister& codes, const FIELDDEFSTC& field, std::string_view value)
{
    constexpr int lastWithAnyDates = 8;
    const bool isDate = field.type == FieldType::Date;
    if (codes.GetVersion() <= lastWithAnyDates || field.maximum != 0 || value.empty() ||
        (!isDate && field.type != FieldType::DateTime))
        return {};
    const std::string now = isDate ? CQvDateTime::GetCurrentDate() : CQvDateTime::GetCurrentDateTime();
    if (CheckValueStr(value, isDate ? ValueDate : ValueDateTime, {.maximum = now}))
        return {};
    return Finding(WrongValue, WrongText, field.label, std::string(" ") + qv::CoreText(FutureText));
}

CQvError CheckValue(const CGDatabase& database, const MapObject& object, const FIELDDEFSTC& field,
                    std::string_view value, std::string_view description)
{
    if (!TakesPart(field))
        return {};
    if (!HasRightForm(field, value, description))
        return Finding(WrongValue, WrongText, field.label);
    if (CQvError error = CheckAddress(database, object, field, value); error.IsError())
        return error;
    const bool isNumber =
        field.type == FieldType::Real || field.type == FieldType::Integer || field.type == FieldType::Digits;
    if (isNumber && !value.empty())
        return CheckRange(field, qv::LeadingReal(value));
    return CheckPast(database.GetRegister(), field, value);
}

// The place of a point is no stored value, but its fields have ranges, too.
CQvError CheckPlaceRange(const CGDatabase& database, const MapObject& object)
{
    if (object.Kind() != ObjectKind::Point || object.position.IsNull())
        return {};
    for (const auto& [name, value] :
         {std::pair{SystemField::X, object.position.x}, {SystemField::Y, object.position.y}}) {
        const FIELDDEFSTC* field = database.GetRegister().GetCodeFieldDef(name, object.code);
        if (!field || !TakesPart(*field) || field->type != FieldType::Real)
            continue;
        if (CQvError error = CheckRange(*field, value); error.IsError())
            return error;
    }
    return {};
}

CQvError CheckValues(const CGDatabase& database, const MapObject& object)
{
    if (CQvError error = CheckPlaceRange(database, object); error.IsError())
        return error;
    for (const ATTRVALSTC& entry : object.Parts().attributes)
        if (CQvError error = CheckValue(database, object, *entry.field, entry.value, entry.description);
            error.IsError())
            return error;
    return {};
}

// A value of a list may belong to one value of another field.
CQvError CheckParents(const CGDatabase& database, const MapObject& object)
{
    for (const ATTRVALSTC& entry : object.Parts().attributes) {
        const FIELDDEFSTC& field = *entry.field;
        const FIELDDEFSTC* parent = field.type == FieldType::List && !field.parentField.empty()
                                        ? database.GetRegister().GetCodeFieldDef(field.parentField, object.code)
                                        : nullptr;
        if (!parent)
            continue;
        const std::optional<std::string> parentValue =
            ObjGetAttrValue(object, parent->name, OccurrenceOfParent(*parent, field, entry.occurrence));
        bool isListed = false, agrees = false;
        for (const FIELDVALUESTC& allowed : field.values) {
            if (allowed.value != entry.value.View() ||
                (field.flags.Has(FieldFlag::ListByDescription) && allowed.description != entry.description.View()))
                continue;
            isListed = true;
            agrees |= allowed.parentValue == parentValue;
        }
        if (isListed && !agrees)
            return Finding(WrongValue, WrongText, field.label,
                           " " + qv::Format(qv::CoreText(ParentText), parent->label));
    }
    return {};
}

// --- Missing values

// The fields of a repeatable group stand together; all others form the group without a name, which has one round.
struct FieldGroup
{
    std::string_view name;
    std::vector<const FIELDDEFSTC*> fields;
    std::size_t rounds = 1;
};

std::vector<FieldGroup> CollectGroups(const MapObject& object)
{
    std::vector<FieldGroup> groups;
    const auto add = [&](const FIELDDEFSTC& field) {
        auto group = std::ranges::find(groups, std::string_view(field.group), &FieldGroup::name);
        if (group == groups.end()) {
            const std::size_t rounds = field.group.empty() ? 1 : ObjCountFieldValues(object, field);
            group = groups.insert(groups.end(), {field.group, {}, rounds});
        }
        group->fields.push_back(&field);
    };
    if (object.code->table)
        for (const FIELDDEFSTC& field : object.code->table->fields)
            if (field.flags.Has(FieldFlag::OfTable))
                add(field);
    std::ranges::for_each(object.code->fields, add);
    return groups;
}

CQvError CheckRequired(const MapObject& object, const std::vector<FieldGroup>& groups)
{
    for (const FieldGroup& group : groups)
        for (std::uint32_t round = 0; round < group.rounds; ++round)
            for (const FIELDDEFSTC* field : group.fields)
                if (field->flags.Has(FieldFlag::Required) && TakesPart(*field) &&
                    !HasValueOrReason(object, *field, round))
                    return Finding(MissingValue, EmptyText, field->label);
    return {};
}

// --- Rules whose breach is only a warning

class Warnings
{
public:
    Warnings(const CGDatabase& database, const MapObject& object)
        : object_(object), isConduit_(object.Kind() >= ObjectKind::Line && object.code->codeClass == conduits &&
                                      database.GetRegister().GetCodeFieldDef("FNP", object.code))
    {
    }

    void Check(const FieldGroup& group)
    {
        if (!group.name.empty())
            CheckMultiplicity(group);
        for (std::size_t round = 0; round < group.rounds; ++round)
            for (const FIELDDEFSTC* field : group.fields)
                CheckField(*field);
    }

    // Of manholes and the like: the map shows their upper and lower elevation, and they need one of them.
    void CheckElevations()
    {
        if (object_.Kind() != ObjectKind::Point || object_.code->codeClass != elevations)
            return;
        const std::string_view lower = object_.ValueOf(SystemField::LowerHeight),
                               upper = object_.ValueOf(SystemField::UpperHeight);
        if (lower.empty() && upper.empty())
            Add(ElevationsMissing, NoElevationText);
        else if (!lower.empty() && !upper.empty() && qv::LeadingReal(lower) >= qv::LeadingReal(upper))
            Add(ElevationsSwapped, SwappedElevationsText);
    }

    CQvError GetError() const { return texts_.empty() ? CQvError() : CQvError::Warning(texts_, {}, code_); }

private:
    void Add(qv::AttributeFinding code, Text text, std::string_view label = {})
    {
        if (texts_.empty())
            code_ = code;
        else
            texts_ += '\n';
        texts_ += qv::Format(qv::CoreText(text), label);
    }

    void CheckMultiplicity(const FieldGroup& group)
    {
        const auto howMany = static_cast<HowMany>(group.fields.front()->groupPosition);
        if (howMany == HowMany::AtMostOne && group.rounds > 1)
            Add(MissingValue, AtMostOneText, group.name);
        else if (howMany == HowMany::ExactlyOne && group.rounds != 1)
            Add(MissingValue, ExactlyOneText, group.name);
        else if (howMany == HowMany::AtLeastOne && group.rounds == 0)
            Add(MissingValue, AtLeastOneText, group.name);
    }

    void CheckField(const FIELDDEFSTC& field)
    {
        const bool isWanted = field.flags.Has(FieldFlag::RequiredWithWarning) && TakesPart(field);
        const bool isEmpty = isWanted && !Has(field.name);
        if (isEmpty && !(field.flags.Has(FieldFlag::NilReasons) && HasReason(field.name)))
            Add(MissingValue, field.flags.Has(FieldFlag::NilReasons) ? EmptyWithoutReasonText : EmptyInSisterText,
                field.label);
        if (!isConduit_)
            return;
        if (isWanted && !isEmpty && field.name == "WIA")
            CheckConduitCount(field);
        if (!isWanted && TakesPart(field) && field.name == "WPO")
            CheckSize(field);
    }

    // "WIA": the line stands for several conduits; "LPW": how many.
    void CheckConduitCount(const FIELDDEFSTC& field)
    {
        const std::string_view several = object_.ValueOf("WIA"), count = object_.ValueOf("LPW");
        if (several == "1" && !count.empty() && qv::LeadingInteger(count) <= 1)
            Add(WrongValue, FewConduitsText, field.label);
        else if (several == "1" && count.empty() && !HasReason("LPW"))
            Add(MissingValue, NoConduitsText, field.label);
        else if (several == "0" && !count.empty())
            Add(WrongValue, NeedlessConduitsText, field.label);
    }

    // A conduit has a diameter, or else a height and a width.
    void CheckSize(const FIELDDEFSTC& field)
    {
        if (!Has("SSN") && !(Has("WPO") && Has("WPI")) && !HasReason("SSN") && !(HasReason("WPO") && HasReason("WPI")))
            Add(MissingValue, NoSizeText, field.label);
    }

    // In any repetition of the field's group.
    bool Has(std::string_view field) const
    {
        return ObjGetAttrValue(object_, field) ||
               std::ranges::any_of(object_.Parts().attributes,
                                   [&](const ATTRVALSTC& entry) { return qv::EqualNoCase(entry.field->name, field); });
    }
    bool HasReason(std::string_view field) const
    {
        return std::ranges::any_of(object_.Parts().nilReasons, [&](const NILREASONSTC& entry) {
            return entry.field && qv::EqualNoCase(entry.field->name, field);
        });
    }

    const MapObject& object_;
    bool isConduit_;
    std::string texts_;
    int code_ = 0;
};

} // namespace

CQvError CheckObjectAttributes(const CGDatabase& database, const MapObject& object)
{
    if (!object.code)
        return {};
    if (CQvError error = CheckValues(database, object); error.IsError())
        return error;
    const std::vector<FieldGroup> groups = CollectGroups(object);
    if (CQvError error = CheckRequired(object, groups); error.IsError())
        return error;
    if (CQvError error = CheckParents(database, object); error.IsError())
        return error;
    Warnings warnings(database, object);
    for (const FieldGroup& group : groups)
        warnings.Check(group);
    warnings.CheckElevations();
    return warnings.GetError();
}
