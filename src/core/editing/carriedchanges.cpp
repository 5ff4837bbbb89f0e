#include "core/editing/carriedchanges.h"

#include "core/attributes/attributes.h"
#include "core/attributes/parcelidentifier.h"
#include "core/editing/objectedit.h"
#include "core/register/coderegister.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/polish.h"

#include <algorithm>
#include <functional>
#include <iterator>
#include <map>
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

struct PlacedEntry : Entry
{
    std::uint32_t occurrence = 0;
};

std::size_t CountSameValues(const Entry& a, const Entry& b)
{
    return static_cast<std::size_t>(std::ranges::count_if(a.values, [&](const auto& one) {
        return std::ranges::any_of(b.values, [&](const auto& other) {
            return one.field->name == other.field->name && one.text == other.text && one.reason == other.reason;
        });
    }));
}

bool IsSame(const Entry& a, const Entry& b)
{
    return a.values.size() == b.values.size() && CountSameValues(a, b) == a.values.size();
}

std::vector<PlacedEntry> EntriesOf(const CGDatabase& database, const MapObject& object, const GroupFields& fields)
{
    std::vector<PlacedEntry> entries;
    const std::size_t count = ObjCountFieldValues(object, *fields.front());
    for (std::uint32_t occurrence = 0; occurrence < count; ++occurrence) {
        PlacedEntry entry;
        entry.occurrence = occurrence;
        for (const FIELDDEFSTC* field : fields) {
            const std::string text = FormatAttrValue(database, object, field->name, occurrence, true);
            if (text.empty())
                continue;
            const NILREASON reason = ObjGetNilReason(object, field->name, occurrence);
            entry.values.push_back({field, reason == NILREASON::None ? text : std::string(), reason});
            entry.text += (entry.text.empty() ? "" : ", ") + text;
        }
        if (!entry.values.empty())
            entries.push_back(std::move(entry));
    }
    return entries;
}

// Those that the other list lacks, each with the number of common ones before it.
std::vector<std::pair<Entry, std::size_t>> WithoutCommon(const std::vector<PlacedEntry>& entries,
                                                         std::vector<PlacedEntry> others)
{
    std::vector<std::pair<Entry, std::size_t>> rest;
    std::size_t common = 0;
    for (const PlacedEntry& entry : entries) {
        const auto same = std::ranges::find_if(others, [&](const Entry& other) { return IsSame(entry, other); });
        if (same == others.end()) {
            rest.emplace_back(entry, common);
            continue;
        }
        others.erase(same);
        ++common;
    }
    return rest;
}

std::vector<ChangedEntry> FindChangedEntries(const CGDatabase& database, const MapObject& before,
                                             const MapObject& after, const GroupFields& fields)
{
    const std::vector<PlacedEntry> former = EntriesOf(database, before, fields),
                                   present = EntriesOf(database, after, fields);
    auto gone = WithoutCommon(former, present);
    std::vector<ChangedEntry> changes;
    for (const auto& [added, place] : WithoutCommon(present, former)) {
        ChangedEntry change{fields, {}, added, former.size() == 1};
        // What was typed over stands between the same neighbours; what was taken away and added does not.
        const auto likest = std::ranges::max_element(gone, {}, [&, &added = added, &place = place](const auto& one) {
            return one.second == place ? CountSameValues(one.first, added) + 1 : 0;
        });
        if (likest != gone.end() && likest->second == place) {
            change.before = likest->first;
            gone.erase(likest);
        }
        changes.push_back(std::move(change));
    }
    for (const auto& [entry, place] : gone)
        changes.push_back({fields, entry, {}, former.size() == 1});
    return changes;
}

// --- Doing the same to another object

CQvError SetValue(const CGDatabase& database, const qv::CarriedChanges::Value& value, MapObject& object,
                  std::uint32_t occurrence = 0)
{
    const auto& [field, text, reason] = value;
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
    for (const FIELDDEFSTC* field : fields) {
        SetNilReason(database, object, field->name, NILREASON::None, occurrence);
        RemoveAttrValue(object, field->name, occurrence);
    }
    for (const qv::CarriedChanges::Value& value : entry.values)
        if (std::ranges::find(fields, value.field) != fields.end())
            if (CQvError refused = SetValue(database, value, object, occurrence); refused.IsError())
                return refused;
    return {};
}

GroupFields ChangedFields(const ChangedEntry& change)
{
    const auto said = [](const Entry& entry, const FIELDDEFSTC* field) {
        const auto found = std::ranges::find(entry.values, field, &qv::CarriedChanges::Value::field);
        return found == entry.values.end() ? std::pair(std::string(), NILREASON::None)
                                           : std::pair(found->text, found->reason);
    };
    GroupFields changed;
    std::ranges::copy_if(change.fields, std::back_inserter(changed), [&](const FIELDDEFSTC* field) {
        return said(*change.before, field) != said(*change.after, field);
    });
    return changed;
}

CQvError Apply(const CGDatabase& database, const ChangedEntry& change, MapObject& object)
{
    const std::vector<PlacedEntry> entries = EntriesOf(database, object, change.fields);
    const auto find = [&](const std::optional<Entry>& wanted) {
        return wanted ? std::ranges::find_if(entries, [&](const Entry& entry) { return IsSame(entry, *wanted); })
                      : entries.end();
    };
    const FIELDDEFSTC& first = *change.fields.front();
    const auto old = find(change.before);
    const bool isThere = find(change.after) != entries.end();
    if (old != entries.end() && (!change.after || isThere))
        RemoveAttrOccurrence(object, first.group, old->occurrence);
    else if (old != entries.end())
        return SetEntry(database, *change.after, change.fields, object, old->occurrence);
    else if (!change.after || isThere)
        return {};
    else if (!change.before)
        return SetEntry(database, *change.after, change.fields, object,
                        static_cast<std::uint32_t>(ObjCountFieldValues(object, first)));
    else if (change.wasOnly && entries.size() == 1)
        return SetEntry(database, *change.after, ChangedFields(change), object, entries.front().occurrence);
    else
        return CQvError("Obiekt nie ma zmienionej pozycji „"_pl + first.group + ": " + change.before->text + "”."_pl);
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
        if (!CGCodeRegister::CanHaveNilReason(*object.code, *relation))
            return Refusal(object, " nie dopuszcza wartości specjalnej relacji „"_pl + relation->name + "”."_pl);
        SetNilReason(database, object, relation->name, reason);
    }
    return {};
}

// "Flats, changed: '1, 50.00' to '1, 55.00'."
std::string DescribeEntry(const ChangedEntry& change)
{
    const std::string& group = change.fields.front()->group;
    const auto quoted = [](const Entry& entry) { return "„"_pl + entry.text + "”"_pl; };
    if (!change.before)
        return group + ", dodano: " + quoted(*change.after) + ".";
    if (!change.after)
        return group + ", usunięto: "_pl + quoted(*change.before) + ".";
    return group + ", zmieniono: " + quoted(*change.before) + " na " + quoted(*change.after) + "." +
           (change.wasOnly
                ? " Obiekty z jedną inną pozycją dostaną tylko: "_pl +
                      Joined(ChangedFields(change), [](const FIELDDEFSTC* field) { return field->label; }) + "."
                : std::string());
}

} // namespace

bool qv::CarriedChanges::HasNumber() const
{
    return std::ranges::any_of(values,
                               [](const Value& value) { return EqualNoCase(value.field->name, SystemField::Number); });
}

std::string qv::CarriedChanges::Describe() const
{
    std::vector<std::string> lines;
    if (!values.empty())
        lines.push_back("Zmienione pola: " + Joined(values, [](const Value& value) { return value.field->label; }) +
                        ".");
    std::ranges::transform(entries, std::back_inserter(lines), DescribeEntry);
    if (!relations.empty())
        lines.push_back("Zmienione relacje z wartościami specjalnymi 'voidable': "_pl +
                        Joined(relations, [](const MissingRelation& one) { return one.relation->name; }) + ".");
    return Joined(lines, std::identity(), "\n");
}

qv::CarriedChanges qv::FindChanges(const CGDatabase& database, const MapObject& before, const MapObject& after)
{
    CarriedChanges changes;
    const std::string identifier = MakeParcelIdentifier(after);
    std::map<std::string_view, GroupFields> groups;
    for (const FIELDDEFSTC& field : after.code->table->fields) {
        // Every object has a place of its own, and every parcel an identifier that follows from its values.
        if (field.flags.HasAny(FieldFlag::NotOffered | FieldFlag::NotEditable) || IsCoordinateField(field.name) ||
            (!identifier.empty() && after.ValueOf(field.name) == identifier))
            continue;
        if (!field.group.empty()) {
            groups[field.group].push_back(&field);
            continue;
        }
        const auto textOf = [&](const MapObject& object) {
            return FormatAttrValue(database, object, field.name, 0, true);
        };
        const NILREASON reason = ObjGetNilReason(after, field.name);
        if (textOf(before) != textOf(after) || ObjGetNilReason(before, field.name) != reason)
            changes.values.push_back({&field, reason == NILREASON::None ? textOf(after) : std::string(), reason});
    }
    for (const auto& [group, fields] : groups)
        std::ranges::move(FindChangedEntries(database, before, after, fields), std::back_inserter(changes.entries));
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
