#include "core/editing/carriedchanges.h"

#include "core/attributes/attributes.h"
#include "core/attributes/parcelidentifier.h"
#include "core/editing/objectedit.h"
#include "core/register/coderegister.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/polish.h"

#include <algorithm>

namespace {

template <typename List, typename TextOf>
std::string Joined(const List& list, TextOf textOf)
{
    std::string text;
    for (const auto& one : list)
        text += (text.empty() ? "" : ", ") + textOf(one);
    return text;
}

CQvError Refusal(const MapObject& object, std::string_view what)
{
    return CQvError("Kod " + object.code->name + std::string(what));
}

// An error tells the first change that the object cannot take.
CQvError Apply(const CGDatabase& database, const qv::CarriedChanges& changes, MapObject& object)
{
    const std::string identifier = MakeParcelIdentifier(object);
    for (const auto& [field, text, reason] : changes.values) {
        if (!database.GetRegister().GetCodeFieldDef(field->name, object.code))
            return Refusal(object, " nie ma pola „"_pl + field->label + "”."_pl);
        const SetResult result = reason == NILREASON::None ? SetAttrChecked(database, object, field->name, text)
                                                           : SetNilReason(database, object, field->name, reason);
        if (result != SetResult::Stored)
            return Refusal(object, " nie dopuszcza takiej wartości pola „"_pl + field->label + "”."_pl);
    }
    for (const auto& [relation, reason] : changes.relations) {
        if (!CGCodeRegister::CanHaveNilReason(*object.code, *relation))
            return Refusal(object, " nie dopuszcza wartości specjalnej relacji „"_pl + relation->name + "”."_pl);
        SetNilReason(database, object, relation->name, reason);
    }
    RenewParcelIdentifier(database, object, identifier);
    return {};
}

} // namespace

bool qv::CarriedChanges::HasNumber() const
{
    return std::ranges::any_of(values,
                               [](const Value& value) { return EqualNoCase(value.field->name, SystemField::Number); });
}

std::string qv::CarriedChanges::Describe() const
{
    std::string text;
    if (!values.empty())
        text = "Zmienione pola: " + Joined(values, [](const Value& value) { return value.field->label; }) + ".";
    if (!relations.empty())
        text += std::string(text.empty() ? "" : "\n") + "Zmienione relacje z wartościami specjalnymi 'voidable': "_pl +
                Joined(relations, [](const MissingRelation& one) { return one.relation->name; }) + ".";
    return text;
}

qv::CarriedChanges qv::FindChanges(const CGDatabase& database, const MapObject& before, const MapObject& after)
{
    CarriedChanges changes;
    const std::string identifier = MakeParcelIdentifier(after);
    for (const FIELDDEFSTC& field : after.code->table->fields) {
        // Every object has a place of its own, and every parcel an identifier that follows from its values.
        if (field.flags.HasAny(FieldFlag::NotOffered | FieldFlag::NotEditable) || IsCoordinateField(field.name) ||
            (!identifier.empty() && after.ValueOf(field.name) == identifier))
            continue;
        const auto textOf = [&](const MapObject& object) {
            return FormatAttrValue(database, object, field.name, 0, true);
        };
        const NILREASON reason = ObjGetNilReason(after, field.name);
        if (textOf(before) != textOf(after) || ObjGetNilReason(before, field.name) != reason)
            changes.values.push_back({&field, reason == NILREASON::None ? textOf(after) : std::string(), reason});
    }
    for (const NILREASONSTC& entry : after.Parts().nilReasons)
        if (entry.relation && ObjGetNilReason(before, entry.relation->name) != entry.reason)
            changes.relations.push_back({entry.relation, entry.reason});
    return changes;
}

CQvError qv::CarryOver(CGDatabase& database, const CarriedChanges& changes, OBJHANDLE object,
                       const std::function<CQvError(const MapObject& changed)>& accepts)
{
    ObjectEdit edit(database);
    if (!edit.Begin(object))
        return CQvError("Obiekt skasowany.").SetErrFileAndLine();
    if (CQvError refused = database.CheckObjectRights(edit.Object(), CodeRight::Edit); refused.IsError())
        return refused;
    CQvError unfit;
    edit.Change(EditedPart::Values | EditedPart::Relations,
                [&](MapObject& copy) { unfit = Apply(database, changes, copy); });
    if (unfit.IsError() || !edit.IsModified())
        return unfit;
    if (CQvError fault = FindNewFault(database, edit.Object()); fault.IsError())
        return fault;
    if (CQvError refused = accepts(edit.Object()); refused.IsError())
        return refused;
    return edit.Commit().error;
}
