/*
 * Swaps the code of an object and carries over what the new code can hold. ChangeObjectCode works
 * on a copy inside a transaction: it reads the numbers under the old code, sets the new one, fits
 * vertices, values, relations and nil reasons to it, and commits once the check has passed.
 * StoreWithNewCode writes such a copy over the stored object or enters it anew after removing that
 * one. DescribeLostValues foretells the losses with the same helpers and changes no object.
 */
#include "core/editing/codechange.h"

#include "core/attributes/attributes.h"
#include "core/coretext.h"
#include "core/database/exportmarks.h"
#include "core/database/faults.h"
#include "core/editing/objectedit.h"
#include "core/editing/objectparts.h"
#include "core/editing/removal.h"
#include "core/register/coderegister.h"
#include "qvcommon/text/codepage.h"

#include <algorithm>
#include <optional>

namespace {

constexpr int refusedText = 9302;
constexpr int otherSpaceText = 9303;
constexpr std::string_view numberField = SystemField::Number;
constexpr std::string_view previousField = SystemField::PreviousNumber;

// An object without the Entered flag cannot leave the space of its code, unless that space is
// empty. The kind must match in any case, so a point cannot become a line or an area.
CQvError CheckCodes(const MapObject& object, const CODESTC& newCode)
{
    const bool isFromCentre = !object.flags.Has(ObjectFlag::Entered);
    const std::string refused = qv::CoreText(refusedText);
    if (isFromCentre && !object.code->space.empty() && newCode.space != object.code->space)
        return CQvError(refused + "\n" + qv::CoreText(otherSpaceText)).SetErrFileAndLine();
    if (CodeTypeToKind(newCode.type) != object.Kind())
        return CQvError(refused).SetErrFileAndLine();
    return {};
}

// The two numbers of an object, and which of them its code can hold.
struct Numbers
{
    Numbers(const CGCodeRegister& codes, const MapObject& object)
        : number(object.ValueOf(numberField)), previous(object.ValueOf(previousField)),
          hasNumber(Has(codes, *object.code, numberField)), hasPrevious(Has(codes, *object.code, previousField))
    {
    }
    static bool Has(const CGCodeRegister& codes, const CODESTC& code, std::string_view name)
    {
        // A field that the code has but marks as NotEditable counts as missing, so no number is
        // moved into it.
        const FIELDDEFSTC* field = codes.GetCodeFieldDef(name, &code);
        return field && !field->flags.Has(FieldFlag::NotEditable);
    }

    // Copies, for ChangeObjectCode removes both values from the object and needs the texts
    // afterwards.
    std::string number, previous;
    bool hasNumber, hasPrevious;
};

// What becomes of them in the new code of `object`. One without room for the previous number takes that as its number,
// if there is one.
Numbers TakenNumbers(const CGCodeRegister& codes, const MapObject& object, const Numbers& old)
{
    Numbers now(codes, object);
    now.number = now.previous = {};
    if (!now.hasNumber)
        return now;
    // With number 12 under an old code without a previous number, a new code that has one gets 12
    // as the previous number, and its number stays empty.
    if (now.hasPrevious)
        now.previous = old.hasPrevious ? old.previous : old.number;
    // From number 12 with previous number 7, a code without the previous number gets 7, and 12 is
    // dropped. Had the previous number been empty, 12 would stay. When both codes have both
    // fields, each keeps its text.
    const bool isNumberedAnew = old.hasPrevious && !now.hasPrevious && !old.previous.empty();
    if (old.hasPrevious || !now.hasPrevious)
        now.number = isNumberedAnew ? old.previous : old.number;
    return now;
}

// The value as the object's code holds it; nothing when it has no place for it.
std::optional<ATTRVALSTC> Converted(const CGDatabase& database, const MapObject& object, const ATTRVALSTC& value)
{
    const FIELDDEFSTC* field = database.GetRegister().GetCodeFieldDef(value.field->name, object.code);
    if (!field)
        return {};
    // A text that the new field does not accept is dropped, and so is one that comes out empty.
    const StoredText stored = LookupDictValue(database, &object, *field, value.value);
    if (!stored.isAccepted || stored.value.empty())
        return {};
    qv::TextPool& texts = database.Texts();
    return ATTRVALSTC{field, texts.Add(stored.value), texts.Add(stored.description), value.occurrence};
}

bool IsKeptByProgram(const FIELDDEFSTC& field)
{
    return field.flags.HasAny(FieldFlag::NotOffered | FieldFlag::NotEditable);
}

// `changed` is the object with its new code.
bool Survives(const CGDatabase& database, const MapObject& object, const MapObject& changed, const ATTRVALSTC& value)
{
    const CGCodeRegister& codes = database.GetRegister();
    const Numbers old(codes, object);
    // Numbers may change places, so one survives if its text turns up in either field. When number
    // 12 with previous number 7 goes to a code without the previous number, only 7 is taken and 12
    // counts as lost. Without a number field in the old code, both are ordinary values, as in
    // ChangeObjectCode.
    if (!old.hasNumber || (value.field->name != numberField && value.field->name != previousField))
        return Converted(database, changed, value).has_value();
    const Numbers taken = TakenNumbers(codes, changed, old);
    return value.value.View() == taken.number || value.value.View() == taken.previous;
}

// Needs the new code in the object already, since Converted looks the fields up there.
void ConvertValues(const CGDatabase& database, MapObject& object)
{
    std::vector<ATTRVALSTC> kept;
    for (const ATTRVALSTC& value : object.Parts().attributes)
        if (const auto converted = Converted(database, object, value))
            kept.push_back(*converted);
    object.EditParts().attributes = std::move(kept);
}

// Nobody here knows whether the new code has them.
MapObject WithoutUnknownRelations(MapObject object)
{
    const auto isUnknown = [](const OBJRELSTC& entry) { return entry.relation->isUnknown; };
    if (std::ranges::any_of(object.Parts().relations, isUnknown))
        std::erase_if(object.EditParts().relations, isUnknown);
    return object;
}

void DropForeignNilReasons(MapObject& object)
{
    if (!object.Parts().nilReasons.empty())
        std::erase_if(object.EditParts().nilReasons, [&](const NILREASONSTC& entry) {
            return entry.relation && !CGCodeRegister::CanHaveNilReason(*object.code, *entry.relation);
        });
}

} // namespace

qv::Result<MapObject> ChangeObjectCode(CGDatabase& database, MapObject object, const CODESTC& newCode,
                                       const ObjectCheck& check)
{
    if (!object.code || object.code == &newCode)
        return object;
    if (CQvError refusal = CheckCodes(object, newCode); refusal.IsError())
        return refusal;

    const CODESTC& oldCode = *object.code;
    // Must come before the swap below: which numbers there is room for is asked of the object's
    // present code.
    const Numbers numbers(database.GetRegister(), object);
    CGDatabase::Transaction transaction(database);
    object.code = &newCode;
    object = MoveAreaVertexLists(ReplaceForeignVertexPoints(database, std::move(object)), oldCode);
    // Taken out before ConvertValues, which would otherwise carry each number into the field of
    // the same name, and set again after it by the rules of TakenNumbers.
    if (numbers.hasNumber) {
        RemoveAttrValue(object, numberField);
        RemoveAttrValue(object, previousField);
    }
    ConvertValues(database, object);
    if (numbers.hasNumber) {
        const Numbers taken = TakenNumbers(database.GetRegister(), object, numbers);
        SetAttrValue(database, object, previousField, taken.previous);
        SetAttrValue(database, object, numberField, taken.number);
    }
    object = WithoutUnknownRelations(PurgeDisallowedLinks(database, RebindNilReasons(database, std::move(object))));
    DropForeignNilReasons(object);

    // Runs before the commit, while new vertex points are already in the database; on failure the
    // transaction ends without Commit.
    if (CQvError failure = check(object); failure.IsError())
        return failure.SetErrFileAndLine();
    transaction.Commit();
    return object;
}

CQvError StoreWithNewCode(CGDatabase& database, OBJHANDLE handle, MapObject changed)
{
    const MapObject* stored = database.GetLiveObject(handle);
    if (!stored)
        return qv::ErasedObject();
    const auto isHandedIn = [](const CODESTC& code) { return code.settings.rights.Has(CodeRight::Further1); };
    const bool isOfThisJob =
        !qv::IsKnownToCentre(stored->flags) || database.GetObjectRights(*stored).Has(CodeRight::Erase);
    // Removal and new entry are needed only when a code with the Further1 right gives way to one
    // without it, on an object that the centre knows and that has no Erase right here.
    if (isOfThisJob || !isHandedIn(*stored->code) || isHandedIn(*changed.code))
        return qv::StoreChanged(database, std::move(changed));
    // The copy enters as an object of its own, so it must not carry the identifier, version,
    // counter and dates of the one removed.
    for (const std::string_view field : {SystemField::Identifier, SystemField::VersionNumber, SystemField::Counter,
                                         SystemField::CreationDate, SystemField::ModificationDate})
        RemoveAttrValue(changed, field);
    changed.flags = {};
    changed.EditParts().relations.clear();
    // Joins both steps: if AddObject fails after TakeOut, leaving without Commit brings the old
    // object back.
    CGDatabase::Transaction together(database);
    if (CQvError refused = qv::TakeOut(database, handle, qv::Removal::Remove); refused.IsError())
        return refused;
    if (!database.AddObject(std::move(changed)))
        return CQvError(qv::CoreText(6050)).SetErrFileAndLine();
    together.Commit();
    return {};
}

std::string DescribeLostValues(const CGDatabase& database, std::span<const OBJHANDLE> objects, const CODESTC& newCode)
{
    std::vector<std::pair<std::string, std::size_t>> lost;
    const auto count = [&lost](const std::string& what) {
        auto known = std::ranges::find(lost, what, &std::pair<std::string, std::size_t>::first);
        if (known == lost.end())
            known = lost.insert(known, {what, 0});
        ++known->second;
    };
    for (const OBJHANDLE handle : objects) {
        const MapObject* stored = database.GetLiveObject(handle);
        if (!stored || stored->code == &newCode || stored->Kind() != CodeTypeToKind(newCode.type))
            continue;
        MapObject object = *stored;
        object.code = &newCode;
        // Counts values, not objects: a repeated field with three lost entries adds three. Values
        // of unknown fields count even if their flags say that the program keeps them.
        for (const ATTRVALSTC& value : stored->Parts().attributes)
            if ((value.field->isUnknown || !IsKeptByProgram(*value.field)) && !value.value.IsEmpty() &&
                !Survives(database, *stored, object, value))
                count(value.field->label);
        if (stored->code->flags.Has(CodeFlag::Directional) && !newCode.flags.Has(CodeFlag::Directional) &&
            !stored->Parts().visible.empty() && !stored->Parts().primary.empty())
            count("polilinia kierunkowa");
        if (stored->Parts().relations.empty())
            continue;
        // The same purge as in ChangeObjectCode, on a copy; a stored relation that is not among
        // its results counts as lost.
        const std::vector<OBJRELSTC> kept =
            WithoutUnknownRelations(PurgeDisallowedLinks(database, object)).Parts().relations;
        for (const OBJRELSTC& relation : stored->Parts().relations)
            if (std::ranges::find(kept, relation) == kept.end())
                count("relacja „"_pl + relation.relation->name + "”"_pl);
    }
    std::string text;
    for (const auto& [what, number] : lost)
        text += (text.empty() ? "" : ", ") + what + " (" + std::to_string(number) + ")";
    return text;
}
