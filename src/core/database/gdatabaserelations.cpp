// Relations stand in the lists of both objects, with opposite marks for the side.
#include "core/database/gdatabasecontent.h"

#include <algorithm>
#include <set>

namespace {

bool IsSameLink(const OBJRELSTC& a, const OBJRELSTC& b)
{
    return a.relation == b.relation && a.other == b.other;
}

auto LinkKey(const OBJRELSTC& entry)
{
    return std::pair(entry.other, reinterpret_cast<std::uintptr_t>(entry.relation));
}

std::vector<OBJRELSTC> SortedByLink(std::vector<OBJRELSTC> entries)
{
    std::ranges::sort(entries, {}, LinkKey);
    return entries;
}

} // namespace

void DropRepeatedRelations(std::vector<OBJRELSTC>& relations)
{
    std::set<decltype(LinkKey({}))> known;
    if (relations.size() > 1)
        std::erase_if(relations, [&](const OBJRELSTC& entry) { return !known.insert(LinkKey(entry)).second; });
}

void CGDatabase::Content::DropInvalidRelations(MapObject& object) const
{
    if (object.Parts().relations.empty())
        return;
    std::vector<OBJRELSTC>& relations = object.EditParts().relations;
    std::erase_if(relations, [&](const OBJRELSTC& entry) {
        return !entry.relation || entry.other == object.handle || !FindLive(entry.other);
    });
    DropRepeatedRelations(relations);
}

void CGDatabase::Content::EditPartner(OBJHANDLE partner, const OBJRELSTC& entry, bool add)
{
    const MapObject& object = *store.Find(partner);
    if (tracksChanges && !object.original && !object.flags.HasAny(ChangedByPartner))
        relationsBefore[partner] = object.Parts().relations;
    std::vector<OBJRELSTC>& relations = store.Edit(partner).EditParts().relations;
    if (add)
        relations.push_back(entry);
    else
        std::erase_if(relations, [&](const OBJRELSTC& there) { return IsSameLink(there, entry); });
    if (tracksChanges && HasFormerRelations(object))
        store.SetFlags(partner, object.flags.Without(ObjectFlag::RelationChanged));
    else
        AddFlags(partner, RelationMark());
}

bool CGDatabase::Content::HasFormerRelations(const MapObject& object) const
{
    if (object.original || (object.flags & ChangedByPartner) != ObjectFlag::RelationChanged)
        return false;
    const auto before = relationsBefore.find(object.handle);
    const std::vector<OBJRELSTC>& now = object.Parts().relations;
    return before != relationsBefore.end() && before->second.size() == now.size() &&
           SortedByLink(before->second) == SortedByLink(now);
}

bool CGDatabase::Content::UpdatePartners(OBJHANDLE object, const std::vector<OBJRELSTC>& before,
                                         const std::vector<OBJRELSTC>& after)
{
    if (before == after)
        return false;
    const std::vector<OBJRELSTC> oldLinks = SortedByLink(before);
    const std::vector<OBJRELSTC> newLinks = SortedByLink(after);
    std::vector<OBJRELSTC> dropped, added;
    // A changed side counts as one link dropped and another one added.
    const auto key = [](const OBJRELSTC& entry) { return std::pair(LinkKey(entry), entry.otherIsFirst); };
    std::ranges::set_difference(oldLinks, newLinks, std::back_inserter(dropped), {}, key, key);
    std::ranges::set_difference(newLinks, oldLinks, std::back_inserter(added), {}, key, key);

    for (const OBJRELSTC& link : dropped)
        if (FindLive(link.other))
            EditPartner(link.other, {link.relation, object, !link.otherIsFirst}, false);
    for (const OBJRELSTC& link : added)
        EditPartner(link.other, {link.relation, object, !link.otherIsFirst}, true);
    return !dropped.empty() || !added.empty();
}
