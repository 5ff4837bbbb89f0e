/*
 * Works out what an edit changed in one object and does the same to another. FindChanges compares
 * the object before and after and gives plain values, at most one changed entry for each repeated
 * group, and relations with nil reasons. CarryOver opens the other object, lets Apply make these
 * changes in the edited copy, and commits once the checks and the caller's own test have passed.
 * Fields are looked up by name in the other object's code, which may be a different one. The first
 * change that does not fit ends the work on that object.
 */
#include "core/editing/carriedchanges.h"

#include "core/attributes/attributes.h"
#include "core/attributes/parcelidentifier.h"
#include "core/editing/objectedit.h"
#include "core/register/coderegister.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/polish.h"

#include <algorithm>
#include <array>
#include <functional>
#include <iterator>
#include <map>
#include <ranges>
#include <utility>

namespace {

template <typename List, typename TextOf>
std::string Joined(const List& list, TextOf textOf, const char* separator = ", ")
{
    std::string text;
    for (const auto& one : list)
        text += (text.empty() ? "" : separator) + textOf(one);
    return text;
}

CQvError Refusal(const MapObject& object, std::string_view what)
{
    return CQvError("Kod " + object.code->name + std::string(what));
}

// --- Repeated groups

using Entry = qv::CarriedChanges::Entry;
using ChangedEntry = qv::CarriedChanges::ChangedEntry;
using GroupFields = std::vector<const FIELDDEFSTC*>;

// The occurrence is the real place in the object and not the index in the list, because empty
// repetitions are left out: with 0 and 2 filled there are two entries, placed at 0 and 2.
struct PlacedEntry
{
    Entry values;
    std::uint32_t occurrence = 0;
};

// A value counts only if field name, text and nil reason all agree. Names are compared rather than
// definitions, so entries of objects with different codes can be matched.
std::size_t CountSameValues(const Entry& a, const Entry& b)
{
    return static_cast<std::size_t>(std::ranges::count_if(a, [&](const auto& one) {
        return std::ranges::any_of(b, [&](const auto& other) {
            return one.field->name == other.field->name && one.text == other.text && one.reason == other.reason;
        });
    }));
}

// EntriesOf puts at most one value for each field into an entry, so with equal sizes and every
// value of one matched, nothing is left over in the other.
bool IsSame(const Entry& a, const Entry& b)
{
    return a.size() == b.size() && CountSameValues(a, b) == a.size();
}

std::vector<PlacedEntry> EntriesOf(const CGDatabase& database, const MapObject& object, const GroupFields& fields)
{
    std::vector<PlacedEntry> entries;
    const std::size_t count = ObjCountFieldValues(object, *fields.front());
    for (std::uint32_t occurrence = 0; occurrence < count; ++occurrence) {
        PlacedEntry entry{.occurrence = occurrence};
        for (const FIELDDEFSTC* field : fields) {
            const std::string text = FormatAttrValue(database, object, field->name, occurrence, true);
            // The text of a missing value is its nil reason, so empty text means that there is
            // neither.
            if (text.empty())
                continue;
            const NILREASON reason = ObjGetNilReason(object, field->name, occurrence);
            // A value holds either text or a reason; the wording of the reason is dropped so that
            // it is not stored as text later.
            entry.values.push_back({field, reason == NILREASON::None ? text : std::string(), reason});
        }
        if (!entry.values.empty())
            entries.push_back(std::move(entry));
    }
    return entries;
}

// Only the first entry of a group is followed, as it alone can be told apart from mere shifting.
// The result is a pair of before and after, where one side is missing if the entry was added or
// taken away. Empty means no change, or none that can be told for certain.
std::optional<ChangedEntry> FindChangedEntry(const CGDatabase& database, const MapObject& before,
                                             const MapObject& after, const GroupFields& fields)
{
    std::vector<PlacedEntry> former = EntriesOf(database, before, fields);
    const std::vector<PlacedEntry> present = EntriesOf(database, after, fields);
    if (present.empty() && former.size() == 1)
        return ChangedEntry{fields, former.front().values, {}};
    // Several entries gone at once are not one change, and none before means nothing happened.
    if (present.empty())
        return {};
    const Entry& first = present.front().values;
    if (former.empty())
        return ChangedEntry{fields, {}, first};
    // Where the first one was taken away, the next one has come to its place.
    for (const PlacedEntry& further : present | std::views::drop(1)) {
        // The former first entry is kept out of this search, because it is what the present first
        // one is to be compared with. From A, B to A2, B the pair of Bs drops out and A is left to
        // be compared with A2.
        const auto same = std::find_if(former.begin() + 1, former.end(),
                                       [&](const PlacedEntry& one) { return IsSame(one.values, further.values); });
        if (same != former.end())
            former.erase(same);
    }
    const auto likest = std::ranges::max_element(
        former, {}, [&](const PlacedEntry& one) { return CountSameValues(one.values, first); });
    // If the present first entry resembles a later former one more, it has moved up and was not
    // edited. With equal likeness max_element gives the earliest, so the former first one wins.
    if (likest != former.begin() || IsSame(likest->values, first))
        return {};
    return ChangedEntry{fields, likest->values, first};
}

// --- Doing the same to another object

CQvError SetValue(const CGDatabase& database, const qv::CarriedChanges::Value& value, MapObject& object,
                  std::uint32_t occurrence = 0)
{
    const auto& [field, text, reason] = value;
    // The definition comes from the object that was edited; the one here may have another code
    // without such a field.
    if (!database.GetRegister().GetCodeFieldDef(field->name, object.code))
        return Refusal(object, " nie ma pola „"_pl + field->label + "”."_pl);
    const SetResult result = reason == NILREASON::None
                                 ? SetAttrChecked(database, object, field->name, text, occurrence)
                                 : SetNilReason(database, object, field->name, reason, occurrence);
    return result == SetResult::Stored
               ? CQvError()
               : Refusal(object, " nie dopuszcza takiej wartości pola „"_pl + field->label + "”."_pl);
}

// In place of what these fields say there.
CQvError SetEntry(const CGDatabase& database, const Entry& entry, const GroupFields& fields, MapObject& object,
                  std::uint32_t occurrence)
{
    // Everything is cleared before anything is set, so a field that the entry does not mention
    // ends up empty. After a refusal the object stays half changed, and the caller must give it
    // up, as CarryOver does by returning before Commit.
    for (const FIELDDEFSTC* field : fields) {
        SetNilReason(database, object, field->name, NILREASON::None, occurrence);
        RemoveAttrValue(object, field->name, occurrence);
    }
    for (const qv::CarriedChanges::Value& value : entry)
        if (std::ranges::find(fields, value.field) != fields.end())
            if (CQvError refused = SetValue(database, value, object, occurrence); refused.IsError())
                return refused;
    return {};
}

GroupFields ChangedFields(const ChangedEntry& change)
{
    const auto said = [](const std::optional<Entry>& entry, const FIELDDEFSTC* field) {
        const auto same = [&](const qv::CarriedChanges::Value& value) { return value.field == field; };
        const auto found = entry ? std::ranges::find_if(*entry, same) : Entry::const_iterator();
        // Without an entry the iterator belongs to no list, so that case must be asked first,
        // before any comparison with end.
        return !entry || found == entry->end() ? std::pair(std::string(), NILREASON::None)
                                               : std::pair(found->text, found->reason);
    };
    GroupFields changed;
    // If before has a = 1 and b = 2, and after has a = 1 and b = 3, only b is given. A field that
    // one side lacks counts as empty text without a reason, so filling or clearing it is a change
    // too.
    std::ranges::copy_if(change.fields, std::back_inserter(changed), [&](const FIELDDEFSTC* field) {
        return said(change.before, field) != said(change.after, field);
    });
    return changed;
}

CQvError Apply(const CGDatabase& database, const ChangedEntry& change, MapObject& object)
{
    const std::vector<PlacedEntry> entries = EntriesOf(database, object, change.fields);
    const auto find = [&](const std::optional<Entry>& wanted) {
        return std::ranges::find_if(entries,
                                    [&](const PlacedEntry& entry) { return wanted && IsSame(entry.values, *wanted); });
    };
    const std::string& group = change.fields.front()->group;
    const auto old = find(change.before);
    // Whether the wished state already holds: the new entry is present or, for a removal, the
    // group is empty.
    const bool isThere = change.after ? find(change.after) != entries.end() : entries.empty();
    // The old entry goes if it was to be removed, or if the new one stands beside it already:
    // overwriting would then make two equal entries.
    if (old != entries.end() && (!change.after || isThere))
        RemoveAttrOccurrence(object, group, old->occurrence);
    else if (old != entries.end())
        return SetEntry(database, *change.after, change.fields, object, old->occurrence);
    else if (isThere)
        return {};
    else if (!change.before && entries.empty())
        return SetEntry(database, *change.after, change.fields, object, 0);
    else if (change.before && change.after && entries.size() == 1)
        return SetEntry(database, *change.after, ChangedFields(change), object, entries.front().occurrence);
    else
        return CQvError((entries.empty() ? "Obiekt nie ma pozycji „"_pl : "Obiekt ma inne pozycje „"_pl) + group +
                        "”."_pl);
    return {};
}

// An error tells the first change that the object cannot take.
CQvError Apply(const CGDatabase& database, const qv::CarriedChanges& changes, MapObject& object)
{
    for (const qv::CarriedChanges::Value& value : changes.values)
        if (CQvError refused = SetValue(database, value, object); refused.IsError())
            return refused;
    for (const ChangedEntry& change : changes.entries)
        if (CQvError refused = Apply(database, change, object); refused.IsError())
            return refused;
    for (const auto& [relation, reason] : changes.relations) {
        // Asked beforehand, because the answer of SetNilReason is not looked at below.
        if (!CGCodeRegister::CanHaveNilReason(*object.code, *relation))
            return Refusal(object, " nie dopuszcza wartości specjalnej relacji „"_pl + relation->name + "”."_pl);
        SetNilReason(database, object, relation->name, reason);
    }
    return {};
}

} // namespace

bool qv::CarriedChanges::HasNumber() const
{
    return std::ranges::any_of(values,
                               [](const Value& value) { return EqualNoCase(value.field->name, SystemField::Number); });
}

// Names single fields and, of each group entry, only those that differ. A part without content
// adds no line, so no changes at all give an empty text.
std::string qv::CarriedChanges::Describe() const
{
    std::vector<std::string> lines;
    GroupFields fields;
    std::ranges::transform(values, std::back_inserter(fields), &Value::field);
    for (const ChangedEntry& entry : entries)
        std::ranges::copy(ChangedFields(entry), std::back_inserter(fields));
    if (!fields.empty())
        lines.push_back("Zmienione pola: " + Joined(fields, [](const FIELDDEFSTC* field) { return field->label; }) +
                        ".");
    if (!relations.empty())
        lines.push_back("Zmienione relacje z wartościami specjalnymi 'voidable': "_pl +
                        Joined(relations, [](const MissingRelation& one) { return one.relation->name; }) + ".");
    return Joined(lines, std::identity(), "\n");
}

qv::CarriedChanges qv::FindChanges(const CGDatabase& database, const MapObject& before, const MapObject& after)
{
    CarriedChanges changes;
    // Identifier fields of both states are taken, since the code may have changed in the edit;
    // either can be null.
    const auto isIdentifier = [ofParcel = std::array{FindParcelIdentifierField(before),
                                                     FindParcelIdentifierField(after)}](const FIELDDEFSTC& field) {
        return std::ranges::any_of(ofParcel, [&](const FIELDDEFSTC* one) { return one && one->name == field.name; });
    };
    std::map<std::string_view, GroupFields> groups;
    for (const FIELDDEFSTC& field : after.code->table->fields) {
        // Every object has a place of its own, and every parcel an identifier.
        if (field.flags.HasAny(FieldFlag::NotOffered | FieldFlag::NotEditable) || IsCoordinateField(field.name) ||
            isIdentifier(field))
            continue;
        if (!field.group.empty()) {
            // Fields of a group are only collected here, for entries can be compared only once all
            // their fields are known.
            groups[field.group].push_back(&field);
            continue;
        }
        const auto textOf = [&](const MapObject& object) {
            return FormatAttrValue(database, object, field.name, 0, true);
        };
        // Text and reason are both compared. A cleared field is carried as empty text with no
        // reason, which clears it in the other object.
        const NILREASON reason = ObjGetNilReason(after, field.name);
        if (textOf(before) != textOf(after) || ObjGetNilReason(before, field.name) != reason)
            changes.values.push_back({&field, reason == NILREASON::None ? textOf(after) : std::string(), reason});
    }
    for (const auto& [group, fields] : groups)
        if (std::optional<ChangedEntry> change = FindChangedEntry(database, before, after, fields))
            changes.entries.push_back(std::move(*change));
    // Goes through the reasons present afterwards, so one that was set or replaced is carried, but
    // one that was only taken away is not.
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
    // Apply may stop halfway with an error, so the error is taken out of the function and looked
    // at before anything else.
    edit.Change(EditedPart::Values | EditedPart::Relations,
                [&](MapObject& copy) { unfit = Apply(database, changes, copy); });
    // An object that already has all the changes ends here without error, and accepts is not
    // asked.
    if (unfit.IsError() || !edit.IsModified())
        return unfit;
    // These tests see the finished copy. A return from here on still leaves the edit uncommitted.
    if (CQvError fault = FindNewFault(database, edit.Object()); fault.IsError())
        return fault;
    if (CQvError refused = accepts(edit.Object()); refused.IsError())
        return refused;
    return edit.Commit().error;
}
