/*
 * Finds out which repeating group each value of an object belongs to and closes gaps in the
 * numbering of the repetitions. GroupsOfValues does its counting once, in the constructor, and
 * afterwards only answers look-ups. CompactGroupOccurrences builds it before it edits, collects
 * the numbers in use, drops empty leftovers and renumbers values and nil reasons alike. The group
 * names are views into the field definitions, which must therefore outlive a GroupsOfValues.
 */
#include "core/database/groupoccurrences.h"

#include "core/database/unknownvalues.h"
#include "qvcommon/text/polish.h"

#include <algorithm>
#include <map>
#include <set>

GroupsOfValues::GroupsOfValues(const PartsView& parts)
{
    using Counts = std::map<std::string_view, std::uint32_t>;
    Counts ofGroups, ofUnknown;
    const auto count = [](Counts& counts, std::string_view name, std::uint32_t occurrence) {
        std::uint32_t& known = counts[name];
        // The highest number plus one, gaps included: occurrences 0 and 2 count as 3 repetitions.
        known = std::max(known, occurrence + 1);
    };
    const auto isUnknown = [](const ATTRVALSTC& entry) { return entry.field->isUnknown; };
    // Without unknown fields the map stays empty, and look-ups give the group of the field itself.
    if (std::ranges::none_of(parts.attributes, isUnknown))
        return;
    for (const ATTRVALSTC& entry : parts.attributes)
        if (entry.field->isUnknown)
            count(ofUnknown, qv::UnknownName(entry.field->name).stem, entry.occurrence);
        else if (!entry.field->group.empty())
            count(ofGroups, entry.field->group, entry.occurrence);
    for (const NILREASONSTC& entry : parts.nilReasons)
        if (entry.field && !entry.field->group.empty())
            count(ofGroups, entry.field->group, entry.occurrence);
    for (const ATTRVALSTC& entry : parts.attributes) {
        const std::uint32_t repetitions =
            entry.field->isUnknown ? ofUnknown[qv::UnknownName(entry.field->name).stem] : 0;
        // An unknown name that occurs three times joins the first group, in order of names, with
        // three repetitions. A single occurrence is not assigned, since it would fit any group
        // that occurs once.
        const auto group = std::ranges::find(ofGroups, repetitions, &Counts::value_type::second);
        if (repetitions > 1 && group != ofGroups.end())
            ofUnknown_[entry.field] = group->first;
    }
}

std::string_view GroupsOfValues::operator()(const FIELDDEFSTC& field) const
{
    const auto unknown = field.isUnknown ? ofUnknown_.find(&field) : ofUnknown_.end();
    return unknown == ofUnknown_.end() ? std::string_view(field.group) : unknown->second;
}

void CompactGroupOccurrences(MapObject& object)
{
    const auto isRepeated = [](const auto& entry) { return entry.occurrence > 0; };
    if (std::ranges::none_of(object.Parts().attributes, isRepeated) &&
        std::ranges::none_of(object.Parts().nilReasons, isRepeated))
        return;
    // Stays valid while the parts are edited below, because it holds field pointers and names, not
    // entries.
    const GroupsOfValues groupOf(object.Parts());
    ObjectParts& parts = object.EditParts();
    std::map<std::string_view, std::set<std::uint32_t>, qv::LessPolish> used;
    // Empty values do not keep a repetition alive, but a nil reason does.
    for (const ATTRVALSTC& entry : parts.attributes)
        if (!entry.value.IsEmpty())
            used[groupOf(*entry.field)].insert(entry.occurrence);
    for (const NILREASONSTC& entry : parts.nilReasons)
        if (entry.field)
            used[groupOf(*entry.field)].insert(entry.occurrence);
    // Must come before the renumbering: after it, the number of each remaining entry of a group is
    // found in the set.
    std::erase_if(parts.attributes, [&](const ATTRVALSTC& entry) {
        const std::string_view group = groupOf(*entry.field);
        return entry.value.IsEmpty() && !group.empty() && !used[group].contains(entry.occurrence);
    });
    const auto renumber = [&](const FIELDDEFSTC& field, std::uint32_t& occurrence) {
        const std::string_view group = groupOf(field);
        const std::set<std::uint32_t>& numbers = used[group];
        if (!group.empty())
            occurrence = static_cast<std::uint32_t>(std::distance(numbers.begin(), numbers.find(occurrence)));
        else if (!field.isUnknown)
            occurrence = 0;
    };
    for (ATTRVALSTC& entry : parts.attributes)
        renumber(*entry.field, entry.occurrence);
    for (NILREASONSTC& entry : parts.nilReasons)
        if (entry.field)
            renumber(*entry.field, entry.occurrence);
}

void DropContradictedNilReasons(MapObject& object)
{
    const auto isContradicted = [&object](const NILREASONSTC& reason) {
        return reason.field && FindEntry(object.Parts().attributes, reason.field->name, reason.occurrence);
    };
    // The parts are opened for editing only if there is something to remove.
    if (std::ranges::any_of(object.Parts().nilReasons, isContradicted))
        std::erase_if(object.EditParts().nilReasons, isContradicted);
}
