/*
 * Turns the attribute lines of one object into its values, its reasons for lacking values and
 * warnings. Fill lets Sort give each line of a known field its field and repetition and put these
 * lines in field order; then it walks over them, storing values through Set and the reasons
 * itself. Lines whose name the code does not know go through KeepUnknown and are added last. Items
 * and line counts stay behind in members, so FindFieldsWithoutLine makes sense only after Fill,
 * for the code of that object and before the next Fill.
 */
#include "core/exchange/sorta/objectvalues.h"

#include "core/attributes/attributes.h"
#include "core/attributes/recordfields.h"
#include "core/database/unknownvalues.h"
#include "qvcommon/report/qvnilreason.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"

#include <algorithm>
#include <iterator>
#include <tuple>

namespace {

constexpr int valueNotAccepted = 107;

CQvError NotAccepted(const qv::NamedField& named, std::string_view value, std::string_view description)
{
    // Only a list has a dictionary to search, so for other types the message speaks of a wrong or
    // too long value.
    if (named.field->type != FieldType::List)
        return CQvError(qv::Format("Błędna lub zbyt długa wartość atrybutu 'C,%s=%s'."_pl, named.value, value), {},
                        valueNotAccepted);
    if (description.empty())
        return CQvError(qv::Format("W słowniku atrybutu '%s' nie znaleziono wartości atrybutu 'C,%s=%s'."_pl,
                                   named.field->label, named.value, value),
                        {}, valueNotAccepted);
    return CQvError(qv::Format("W słowniku atrybutu '%s' nie znaleziono wartości atrybutów 'C,%s=%s' i 'C,%s=%s'."_pl,
                               named.field->label, named.value, value, named.description, description),
                    {}, valueNotAccepted);
}

} // namespace

// The k-th line of a field belongs to its k-th repetition, whether or not it holds a value.
std::uint32_t qv::ObjectValues::NextOccurrence(Progress& progress, ValuePart part, bool hasValue)
{
    if (part == ValuePart::Description)
        return progress.descriptions++;
    if (part == ValuePart::Value) {
        // An empty value line counts, too; the flag lets a reason that follows tell whether this
        // repetition is still without a value.
        progress.hasLastValue = hasValue;
        return progress.values++;
    }
    // A reason belongs to the empty value line before it and opens a repetition of its own only if
    // there is none. After "a" and an empty line, values is 2 and the reason gets 1, the number of
    // the empty line. Right after "a", values grows from 1 to 2 and the reason gets 1 again.
    if (progress.values == 0 || progress.hasLastValue)
        ++progress.values;
    progress.hasLastValue = false;
    return progress.values - 1;
}

void qv::ObjectValues::KeepUnknown(ImportedObject& imported, const FieldNames& names, const SortaAttribute& attribute)
{
    if (!FieldNames::IsKept(attribute.name))
        return;
    const UnknownName name(attribute.name);
    const ValuePart part = name.ending == DescriptionEnding ? ValuePart::Description
                           : name.ending == NilEnding       ? ValuePart::NilReason
                                                            : ValuePart::Value;
    // Where the stem is a known field, the counter is shared with its other lines, so an unknown
    // reason lands on the right repetition. The reference must be used at once, as a later
    // emplace_back may move the entries.
    const auto progressOf = [&]() -> Progress& {
        if (const FieldNames::Meaning* field = names.Find(name.stem)) // which only has no reasons
            return progress_[field->field];
        const auto known =
            std::ranges::find(unknownProgress_, name.stem, &std::pair<std::string_view, Progress>::first);
        return (known != unknownProgress_.end() ? *known : unknownProgress_.emplace_back(name.stem, Progress())).second;
    };
    // Counted before anything is rejected, so a too long line still moves the following ones on.
    // Of the lines "" and "b", the first is dropped and the second is kept with occurrence 1.
    const std::uint32_t occurrence = NextOccurrence(progressOf(), part, !attribute.value.empty());
    if (attribute.value.size() > LongestUnknownValue)
        imported.warnings.push_back(
            CQvError(Format("Za długa wartość atrybutu 'C,%s'."_pl, attribute.name), {}, valueNotAccepted));
    else if (!attribute.value.empty() || occurrence > 0) // how many lines there are tells the group
        unknown_.push_back(
            {&database_.GetRegister().GetUnknownField(attribute.name), texts_.Add(attribute.value), {}, occurrence});
}

void qv::ObjectValues::Sort(ImportedObject& imported, std::span<const SortaAttribute> attributes)
{
    const CODESTC& code = *imported.object.code;
    const FieldNames& names = names_[code];
    // Cached by position: a name is looked up only if it differs from the one last seen at the
    // same place for this code. The cached names are views, so the text behind the attributes must
    // outlive the whole run of objects, not just this call.
    std::vector<UsualLine>& usual = usualLines_[&code];
    usual.resize(std::max(usual.size(), attributes.size()));
    items_.clear();
    progress_.assign(names.InFileOrder().size(), {});
    unknown_.clear();
    unknownProgress_.clear();
    for (std::size_t i = 0; i < attributes.size(); ++i) {
        const SortaAttribute& attribute = attributes[i];
        if (usual[i].name != attribute.name)
            usual[i] = {attribute.name, names.Find(attribute.name)};
        const FieldNames::Meaning* meaning = usual[i].meaning;
        if (!meaning) {
            KeepUnknown(imported, names, attribute);
            continue;
        }
        const std::uint32_t occurrence =
            NextOccurrence(progress_[meaning->field], meaning->part, !attribute.value.empty());
        items_.push_back({meaning->field, occurrence, meaning->part, attribute.value});
    }
    // Fill looks for a description only in the item right behind its value, which relies on this
    // order and on Description following Value in ValuePart.
    const auto key = [](const Item& item) { return std::tuple(item.field, item.occurrence, item.part); };
    if (!std::ranges::is_sorted(items_, {}, key))
        std::ranges::stable_sort(items_, {}, key);
}

void qv::ObjectValues::Set(ImportedObject& imported, const NamedField& named, const Item& item,
                           std::string_view description)
{
    const FIELDDEFSTC& field = *named.field;
    MapObject& object = imported.object;
    // Fields of the record itself do not become attributes; apart from the status they are passed
    // over here.
    if (const RecordField member = FindRecordField(field.name); member != RecordField::None) {
        // Whatever is not "removed" is there.
        if (member == RecordField::Status)
            object.active = item.value != "0";
        return;
    }
    // Without the object: addresses that the job does not list are no fault of the file.
    const StoredText stored = LookupDictValue(database_, nullptr, field, item.value, description);
    // The warning does not keep the value out: whatever text the lookup returns is stored below.
    if (!stored.isAccepted)
        imported.warnings.push_back(NotAccepted(named, item.value, description));
    if (!stored.value.empty())
        object.EditParts().attributes.push_back(
            {&field, texts_.Add(stored.value), texts_.Add(stored.description), item.occurrence});
}

void qv::ObjectValues::Fill(ImportedObject& imported, std::span<const SortaAttribute> attributes)
{
    const FieldNames& names = names_[*imported.object.code];
    Sort(imported, attributes);
    const auto hasValue = [](const Item& item) { return item.part == ValuePart::Value && !item.value.empty(); };
    constexpr std::size_t dates = 2; // that every object of a job gets
    imported.object.EditParts().attributes.reserve(static_cast<std::size_t>(std::ranges::count_if(items_, hasValue)) +
                                                   dates);
    for (std::size_t i = 0; i < items_.size(); ++i) {
        const Item& item = items_[i];
        const NamedField& named = names.InFileOrder()[item.field];
        // A field without a group holds one value, so just its occurrence 0 counts. A reason
        // behind a filled value has occurrence 1 and is dropped here as well.
        if (item.value.empty() || (item.occurrence > 0 && named.field->group.empty()))
            continue;
        if (item.part == ValuePart::Value) {
            const Item* next = i + 1 < items_.size() ? &items_[i + 1] : nullptr;
            const bool isDescribed = next && next->field == item.field && next->occurrence == item.occurrence &&
                                     next->part == ValuePart::Description;
            Set(imported, named, item, isDescribed ? next->value : std::string_view());
        } else if (item.part == ValuePart::NilReason) {
            const auto reason = CQvNilReason::GetNilReason(item.value);
            if (reason != CQvNilReason::None)
                imported.object.EditParts().nilReasons.push_back(
                    {named.field, nullptr, item.occurrence, static_cast<NILREASON>(reason)});
        }
    }
    if (!unknown_.empty())
        std::ranges::copy(unknown_, std::back_inserter(imported.object.EditParts().attributes));
}

std::vector<const FIELDDEFSTC*> qv::ObjectValues::FindFieldsWithoutLine(const CODESTC& code) const
{
    std::vector<const FIELDDEFSTC*> found;
    const std::span<const NamedField> fields = names_[code].InFileOrder();
    // Repetitions have such lines in any case, to be counted.
    const auto isForEmpty = [&](const Item& item) {
        return item.value.empty() && fields[item.field].field->group.empty();
    };
    // A file without a single empty line of such a field does not write empty fields at all, so a
    // missing line tells nothing and the result stays empty.
    if (std::ranges::none_of(items_, isForEmpty))
        return found;
    for (std::size_t i = 0; i < fields.size(); ++i) {
        // Indexed like InFileOrder() of the code that Sort used; another code would read foreign
        // counts. A reason without a value line has raised values, too, so its field is not
        // reported.
        const Progress& lines = progress_[i];
        constexpr char ofProgram = '_'; // these have a line only where they are needed
        if (lines.values == 0 && lines.descriptions == 0 && !fields[i].field->name.starts_with(ofProgram))
            found.push_back(fields[i].field);
    }
    return found;
}
