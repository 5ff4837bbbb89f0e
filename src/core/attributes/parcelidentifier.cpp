#include "core/attributes/parcelidentifier.h"

#include "core/attributes/attributes.h"
#include "core/register/codes.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/valuetests.h"

#include <algorithm>

bool IsParcelIdentifier(const FIELDDEFSTC& field)
{
    constexpr int parcelIdentifier = 1;
    return field.kind == parcelIdentifier;
}

const FIELDDEFSTC* FindParcelIdentifierField(const CODESTC& code)
{
    if (const auto own = std::ranges::find_if(code.fields, IsParcelIdentifier); own != code.fields.end())
        return &*own;
    if (!code.table)
        return nullptr;
    const auto shared = std::ranges::find_if(code.table->fields, [](const FIELDDEFSTC& field) {
        return field.flags.Has(FieldFlag::OfTable) && IsParcelIdentifier(field);
    });
    return shared == code.table->fields.end() ? nullptr : &*shared;
}

const FIELDDEFSTC* FindParcelIdentifierField(const MapObject& parcel, std::string_view identifier)
{
    if (const FIELDDEFSTC* marked = FindParcelIdentifierField(*parcel.code); marked || identifier.empty())
        return marked;
    for (const ATTRVALSTC& value : parcel.Parts().attributes)
        if (value.field->group.empty() && value.value.View() == identifier)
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
    if (sheet.starts_with(sheetMark))
        sheet.remove_prefix(sheetMark.size());
    std::string identifier = std::string(unit) + "." + std::string(precinct) + ".";
    if (!sheet.empty())
        identifier += std::string(sheetMark) + std::string(sheet) + ".";
    identifier += number;
    return CheckParcelIdentifier(identifier, "DZE") ? identifier : std::string();
}

void RenewParcelIdentifier(const CGDatabase& database, MapObject& parcel, const std::string& before)
{
    const FIELDDEFSTC* field = FindParcelIdentifierField(parcel, before);
    const std::string identifier = MakeParcelIdentifier(parcel);
    if (!field || identifier == before)
        return;
    const std::string_view stored = parcel.ValueOf(field->name);
    if (stored.empty() || stored == before)
        SetAttrValue(database, parcel, field->name, identifier);
}
