/*
 * Turns the fields of an edited object into form rows and carries what the user types back into
 * the object. Build collects the entries; MakeRows lays them out and runs again after a repetition
 * is added or removed, so row numbers from before that no longer count. Set and SetReason change
 * the object through ObjectEdit::Change and leave the rows as they are. Typed values go through
 * ValueSetter, which also updates a parent list field and a describing companion field. Texts are
 * read from the object when asked for and not kept in the rows.
 */
#include "core/editing/attributeform.h"

#include "core/attributes/attributes.h"
#include "core/attributes/dictionaries.h"
#include "core/attributes/nilreasons.h"
#include "core/database/geometry.h"
#include "core/register/coderegister.h"
#include "core/register/offices.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/polish.h"

#include <algorithm>

namespace {

std::string_view HintFor(FieldType type)
{
    switch (type) {
    case FieldType::Text:
        return "Tekst jest za długi."_pl; // nothing else is wrong with a text
    case FieldType::List:
    case FieldType::Dictionary:
        return "Wybierz pozycję z listy lub wpisz jej nazwę."_pl;
    case FieldType::Real:
        return "Wprowadź liczbę zmiennoprzecinkową."_pl;
    case FieldType::Integer:
        return "Wprowadź liczbę całkowitą."_pl;
    case FieldType::Date:
        return "Wprowadź datę w formacie rrrr-mm-dd."_pl;
    case FieldType::ParcelNumber:
        return "Wprowadź łańcuch typu '12345678/123L' lub '12345678/123L.1234'."_pl;
    case FieldType::DateTime:
        return "Wprowadź datę i czas w formacie rrrr-mm-dd gg:mm:ss"_pl;
    // Set leaves out the second line of its message when the hint is empty.
    default:
        return {};
    }
}

// Stores typed values in a copy; a value can bring others with it.
class ValueSetter
{
public:
    ValueSetter(const CGDatabase& database, MapObject& object) : database_(database), object_(object) {}

    // Stores the value, then lets its parent and its companion follow through Set again, so a
    // parent can bring its own parent along. The answer tells only whether this field was stored:
    // a parent or companion that is refused does not undo the typed value.
    bool Set(const FIELDDEFSTC& field, std::string_view typed, std::uint32_t occurrence)
    {
        // Fields are told apart by their definition, not by occurrence, and are entered before
        // storing, so each is tried at most once for one typed value.
        if (std::ranges::find(set_, &field) != set_.end())
            return true; // fields may control each other in a ring
        set_.push_back(&field);
        const std::string text = field.type == FieldType::Real ? qv::WithPoint(typed) : std::string(typed);
        const std::vector<ATTRVALSTC> before = object_.Parts().attributes;
        if (SetAttrChecked(database_, object_, field.name, text, occurrence) != SetResult::Stored) {
            // The attributes go back to what they were before the attempt. With both lists empty
            // there is nothing to restore, and EditParts is not called.
            if (!before.empty() || !object_.Parts().attributes.empty())
                object_.EditParts().attributes = before;
            return false;
        }
        SetParent(field, occurrence);
        SetCompanion(field);
        return true;
    }

private:
    // A value that exists under one parent value only tells the parent.
    void SetParent(const FIELDDEFSTC& field, std::uint32_t occurrence)
    {
        if (field.type != FieldType::List || field.parentField.empty())
            return;
        const std::string value = ObjGetAttrValue(object_, field.name, occurrence).value_or("");
        const std::string* parentValue = nullptr;
        // A value listed under parents 1 and 2 leaves the parent alone; one listed only under 2
        // makes the parent 2. Entries without a parent value do not count.
        for (const FIELDVALUESTC& allowed : field.values)
            if (allowed.value == value && allowed.parentValue) {
                if (parentValue)
                    return;
                parentValue = &*allowed.parentValue;
            }
        const FIELDDEFSTC* parent = database_.GetRegister().GetCodeFieldDef(field.parentField, object_.code);
        const std::uint32_t place = parent ? OccurrenceOfParent(*parent, field, occurrence) : 0;
        // The parent is written at its own occurrence, which need not be the child's. Where it
        // already says this, nothing is stored and the chain ends.
        if (parentValue && parent && ObjGetAttrValue(object_, parent->name, place) != *parentValue)
            Set(*parent, *parentValue, place);
    }

    // "KRG.d" describes "KRG.n".
    void SetCompanion(const FIELDDEFSTC& field)
    {
        // At least one character must stand before the ending, hence the three.
        if (field.type != FieldType::Dictionary || field.name.size() < 3 || !field.name.ends_with(".n"))
            return;
        std::string name = field.name;
        name.back() = 'd';
        const FIELDDEFSTC* companion = database_.GetRegister().GetCodeFieldDef(name, object_.code);
        if (!companion || companion->type != FieldType::Text)
            return;
        // The new value is already in the object, so the offer is asked for in its light. Without
        // any offer an empty text is stored, so that the old description does not stay beside a
        // new name.
        const std::vector<std::string> known = GetFieldValueList(database_, object_, *companion);
        Set(*companion, known.empty() ? std::string() : known.front(), 0);
    }

    const CGDatabase& database_;
    MapObject& object_;
    // Serves one typed value: a setter used for a second one would pass over the fields it has
    // already seen.
    std::vector<const FIELDDEFSTC*> set_;
};

} // namespace

// --- Rows

bool qv::AttributeForm::IsFieldEditable(const FIELDDEFSTC& field) const
{
    if (!isEditable_ || field.flags.Has(FieldFlag::NotEditable))
        return false;
    // These centres know one locality, and the first files every change by its job.
    const int office = edit_.Database().GetRegister().GetOffice();
    constexpr int lastOfOneLocality = 3;
    if (office >= PortalOffice && office <= lastOfOneLocality && EqualNoCase(field.name, "MJS.n"))
        return false;
    // The job fields are closed only in PortalOffice, and only once the job has an identifier;
    // until then they can be typed.
    const bool isJob = EqualNoCase(field.name, "KRG.n") || EqualNoCase(field.name, "KRG.d");
    return !(office == PortalOffice && isJob && !edit_.Database().GetJob().jobIdentifier.empty());
}

std::vector<qv::AttributeForm::Entry> qv::AttributeForm::CollectEntries(const CAttributeConfigInterface& config) const
{
    const MapObject& object = edit_.Object();
    const TABLESTC* table = object.code->table;
    std::vector<Entry> entries;
    const auto add = [&](const FIELDDEFSTC& field) {
        const bool isEmpty = ObjCountFieldValues(object, field) == 0;
        // Looks at the field's own flag, not at the office rules of IsFieldEditable. So an empty
        // field closed only by those rules still gets a row, while one that can never be filled is
        // left out, unless it is a geometry value.
        const bool canGetValue = isEditable_ && !field.flags.Has(FieldFlag::NotEditable);
        if (IsKeptByProgram(field.name) || (isEmpty && !canGetValue && !IsGeometryValueField(field.name)))
            return;
        // The configuration can change flags only where the code has a table; else the field's own
        // flags hold.
        const FieldFlags flags = table ? config.EffectiveFlags(*table, field) : field.flags;
        if (!flags.Has(FieldFlag::NotOffered))
            entries.push_back({&field, flags, IsFieldEditable(field)});
    };
    if (table)
        for (const FIELDDEFSTC& field : table->fields)
            if (field.flags.Has(FieldFlag::OfTable))
                add(field);
    std::ranges::for_each(object.code->fields, add);
    // Table fields were added before those of the code, and the stable sort keeps them so where
    // the order numbers are equal.
    std::ranges::stable_sort(entries, {}, [](const Entry& entry) { return entry.field->order; });
    return entries;
}

void qv::AttributeForm::Build(const CAttributeConfigInterface& config, bool isEditable)
{
    // Must be set before CollectEntries, which reads it directly and through IsFieldEditable.
    isEditable_ = isEditable;
    // Empty repetitions that were added belong to the form as it stood before.
    added_.clear();
    entries_ = edit_.IsOpen() ? CollectEntries(config) : std::vector<Entry>();
    MakeRows();
}

// A group stands where its first field belongs.
void qv::AttributeForm::MakeRows()
{
    rows_.clear();
    std::vector<std::string_view> done;
    for (const Entry& entry : entries_) {
        const std::string& name = entry.field->group;
        if (name.empty()) {
            AddGroup({entry});
            continue;
        }
        if (std::ranges::find(done, name) != done.end())
            continue;
        done.push_back(name);
        std::vector<Entry> group;
        // Fields of one group may lie apart in the order: entries of groups a, b, a give one block
        // with both fields of a, then the block of b.
        std::ranges::copy_if(entries_, std::back_inserter(group),
                             [&](const Entry& other) { return other.field->group == name; });
        AddGroup(group);
    }
}

void qv::AttributeForm::AddGroup(const std::vector<Entry>& group)
{
    const Entry& first = group.front();
    const auto addRow = [&](const Entry& entry, FormRow::Kind kind, std::uint32_t occurrence, bool isEditable) {
        rows_.push_back({kind, entry.field, entry.flags, occurrence, isEditable});
    };
    if (first.field->group.empty()) {
        addRow(first, FormRow::Kind::Value, 0, first.isEditable);
        return;
    }
    // One editable field is enough for the head and the tail to count as editable, though each
    // value row keeps its own answer.
    const bool isEditable = std::ranges::any_of(group, &Entry::isEditable);
    const auto wanted = added_.find(first.field->group);
    const auto inObject = static_cast<std::uint32_t>(ObjCountFieldValues(edit_.Object(), *first.field));
    // Two repetitions in the object and three wanted give heads 0, 1 and 2 and a tail with
    // occurrence 3. The 1 gives an empty group one repetition to type into. Repetitions in the
    // object are counted by the first field of the group.
    const std::uint32_t count = std::max({inObject, wanted == added_.end() ? 0 : wanted->second, 1U});
    for (std::uint32_t occurrence = 0; occurrence < count; ++occurrence) {
        addRow(first, FormRow::Kind::GroupHead, occurrence, isEditable);
        for (const Entry& entry : group)
            addRow(entry, FormRow::Kind::Value, occurrence, entry.isEditable);
    }
    addRow(first, FormRow::Kind::GroupTail, count, isEditable);
}

// Gives the number of rows when there is no such head.
std::size_t qv::AttributeForm::FindOccurrence(std::string_view group, std::uint32_t occurrence) const
{
    const auto head = std::ranges::find_if(rows_, [&](const FormRow& row) {
        return row.kind == FormRow::Kind::GroupHead && row.field->group == group && row.occurrence == occurrence;
    });
    return static_cast<std::size_t>(head - rows_.begin());
}

// --- What stands in a row

std::string qv::AttributeForm::LabelOf(std::size_t row) const
{
    const FormRow& shown = rows_[row];
    switch (shown.kind) {
    case FormRow::Kind::GroupHead:
        // Occurrences count from 0 and labels from 1, so the first head of a group ends in "(1)".
        return shown.field->group + " (" + std::to_string(shown.occurrence + 1) + ")";
    case FormRow::Kind::GroupTail:
        return shown.field->group + " (koniec)";
    default:
        return shown.field->label;
    }
}

std::string qv::AttributeForm::TextOf(std::size_t row, bool forEditing) const
{
    const FormRow& shown = rows_[row];
    return shown.IsValue()
               ? FormatAttrValue(edit_.Database(), edit_.Object(), shown.field->name, shown.occurrence, forEditing)
               : std::string();
}

NILREASON qv::AttributeForm::ReasonOf(std::size_t row) const
{
    const FormRow& shown = rows_[row];
    return shown.IsValue() && shown.flags.Has(FieldFlag::NilReasons)
               ? ObjGetNilReason(edit_.Object(), shown.field->name, shown.occurrence)
               : NILREASON::None;
}

std::vector<std::string> qv::AttributeForm::OfferedFor(std::size_t row) const
{
    return GetFieldValueList(edit_.Database(), edit_.Object(), *rows_[row].field, rows_[row].occurrence);
}

CQvError qv::AttributeForm::Set(std::size_t row, std::string_view typed)
{
    // The reference stays good to the end because nothing here makes the rows anew.
    const FormRow& edited = rows_[row];
    bool isStored = false;
    edit_.Change(EditedPart::Values, [&](MapObject& object) {
        isStored = ValueSetter(edit_.Database(), object).Set(*edited.field, typed, edited.occurrence);
    });
    if (isStored) {
        // The value is read back from the object, so what is kept is the stored form and not the
        // raw text. Where the object has no value afterwards, nothing is kept.
        if (const auto value = FindAttrValue(edit_.Object(), edited.field->name, edited.occurrence))
            edit_.KeepTyped(*value);
        return {};
    }
    const std::string_view hint = IsAddressField(*edited.field)
                                      ? "Nazwy ulic i miejscowości podaje ośrodek: wybierz pozycję z listy."_pl
                                      : HintFor(edited.field->type);
    return CQvError("Błędna wartość!"_pl + (hint.empty() ? "" : "\n" + std::string(hint)));
}

CQvError qv::AttributeForm::SetReason(std::size_t row, NILREASON reason)
{
    const FormRow& edited = rows_[row];
    SetResult result = SetResult::Stored;
    edit_.Change(EditedPart::Values, [&](MapObject& object) {
        // With None both the value and the reason are cleared; the answer comes from SetNilReason
        // alone.
        if (reason == NILREASON::None)
            SetAttrValue(edit_.Database(), object, edited.field->name, {}, edited.occurrence);
        result = SetNilReason(edit_.Database(), object, edited.field->name, reason, edited.occurrence);
    });
    return result == SetResult::Stored ? CQvError() : CQvError("To pole nie przyjmuje powodu braku wartości."_pl);
}

// --- Repetitions of a group

std::size_t qv::AttributeForm::AddOccurrence(std::size_t tail)
{
    // A copy, because MakeRows empties rows_ and a reference into it would dangle.
    const std::string group = rows_[tail].field->group;
    const std::uint32_t added = rows_[tail].occurrence;
    // A tail with occurrence 2 makes this 3, and the new repetition has index 2. The object itself
    // is not touched until something is typed there. The row given back is the one behind the new
    // head, the first field of the group.
    added_[group] = added + 1;
    MakeRows();
    return FindOccurrence(group, added) + 1;
}

std::size_t qv::AttributeForm::RemoveOccurrence(std::size_t head)
{
    const std::string group = rows_[head].field->group;
    const std::uint32_t removed = rows_[head].occurrence;
    // AddGroup ends every group with a tail, so one is found for any head of the present rows.
    const auto tail = std::ranges::find_if(
        rows_, [&](const FormRow& row) { return row.kind == FormRow::Kind::GroupTail && row.field->group == group; });
    const std::uint32_t count = tail->occurrence;
    edit_.Change(EditedPart::Values, [&](MapObject& object) { RemoveAttrOccurrence(object, group, removed); });
    // Three repetitions leave 2, and one leaves 1, since a group shows at least one. Writing the
    // number down keeps the other repetitions in the form even where they are still empty.
    added_[group] = std::max(count, 2U) - 1;
    MakeRows();
    // After the last of three, index 2, is removed, the user goes on at index 1; after index 0 he
    // stays at 0.
    return FindOccurrence(group, std::min(removed, added_[group] - 1)) + 1;
}

// --- Checks

// A repetition of a group that holds nothing is not there.
bool qv::AttributeForm::IsUsed(const FormRow& row) const
{
    // Serves attributes and nil reasons alike; an entry without a field belongs to no group and is
    // passed over.
    const auto isOfRepetition = [&](const auto& entry) {
        return entry.field && entry.field->group == row.field->group && entry.occurrence == row.occurrence;
    };
    const PartsView parts = edit_.Object().Parts();
    return row.field->group.empty() || std::ranges::any_of(parts.attributes, isOfRepetition) ||
           std::ranges::any_of(parts.nilReasons, isOfRepetition);
}

// A field with a nil reason passes, because TextOf gives the reason as text. Rows that the user
// cannot edit are skipped, since he could not fill them.
std::optional<std::size_t> qv::AttributeForm::FindMissingRequired() const
{
    for (std::size_t row = 0; row < rows_.size(); ++row)
        if (rows_[row].IsValue() && rows_[row].isEditable && rows_[row].flags.Has(FieldFlag::Required) &&
            TextOf(row).empty() && IsUsed(rows_[row]))
            return row;
    return std::nullopt;
}
