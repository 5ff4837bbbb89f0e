/*
 * Builds a parcel's identifier from the object's values and finds the field that holds one. The
 * search by code goes by the field definitions alone. The search by object takes that answer first
 * for a parcel and otherwise looks through the stored values; for anything but a parcel it
 * compares them with what MakeParcelIdentifier builds from the same object.
 */
#include "core/attributes/parcelidentifier.h"

#include "core/attributes/attributes.h"
#include "core/register/codes.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/valuetests.h"

#include <algorithm>

namespace {

constexpr std::string_view parcelKind = "DZE";

bool IsParcelNumber(const FIELDDEFSTC& field)
{
    return field.name == SystemField::Number && field.type == FieldType::ParcelNumber;
}

// Fields of the code come before those of its table, and a table's field counts only when flagged
// OfTable. The result points into the vectors of the code or table, so it must not outlive them.
const FIELDDEFSTC* FindField(const CODESTC& code, bool (*isWanted)(const FIELDDEFSTC& field))
{
    if (const auto own = std::ranges::find_if(code.fields, isWanted); own != code.fields.end())
        return &*own;
    if (!code.table)
        return nullptr;
    const auto shared = std::ranges::find_if(code.table->fields, [isWanted](const FIELDDEFSTC& field) {
        return field.flags.Has(FieldFlag::OfTable) && isWanted(field);
    });
    return shared == code.table->fields.end() ? nullptr : &*shared;
}

} // namespace

bool IsParcelIdentifier(const FIELDDEFSTC& field)
{
    constexpr int parcelIdentifier = 1;
    return field.kind == parcelIdentifier;
}

const FIELDDEFSTC* FindParcelIdentifierField(const CODESTC& code)
{
    return FindField(code, IsParcelIdentifier);
}

const FIELDDEFSTC* FindParcelIdentifierField(const MapObject& parcel)
{
    // A building may name the parcel on which it stands.
    const bool isParcel = FindField(*parcel.code, IsParcelNumber) != nullptr;
    // On anything but a parcel a marked field is passed over and the values decide.
    if (const FIELDDEFSTC* marked = FindParcelIdentifierField(*parcel.code); marked && isParcel)
        return marked;
    const std::string ofNumber = isParcel ? std::string() : MakeParcelIdentifier(parcel);
    const auto isIdentifier = [&](std::string_view value) {
        // The test for empty text matters because ofNumber is empty when the parts make no
        // identifier; an empty value would then match it.
        return isParcel ? CheckParcelIdentifier(value, parcelKind) : !value.empty() && value == ofNumber;
    };
    for (const ATTRVALSTC& value : parcel.Parts().attributes)
        if (value.field->group.empty() && isIdentifier(value.value.View()))
            return value.field;
    return nullptr;
}

std::string MakeParcelIdentifier(const MapObject& parcel)
{
    const std::string_view unit = parcel.ValueOf("_s.Jednostka_ewidencyjna.n"),
                           precinct = parcel.ValueOf("_s.Obręb.n"_pl), number = parcel.ValueOf(SystemField::Number);
    std::string_view sheet = parcel.ValueOf("_s.Arkusz_ewidencyjny.n");
    if (unit.empty() || precinct.empty() || number.empty())
        return {};
    constexpr std::string_view sheetMark = "AR_";
    // The mark is cut here and added again below, so the sheets "3" and "AR_3" both give "AR_3."
    // between precinct and number.
    if (sheet.starts_with(sheetMark))
        sheet.remove_prefix(sheetMark.size());
    std::string identifier = std::string(unit) + "." + std::string(precinct) + ".";
    if (!sheet.empty())
        identifier += std::string(sheetMark) + std::string(sheet) + ".";
    identifier += number;
    return CheckParcelIdentifier(identifier, parcelKind) ? identifier : std::string();
}
