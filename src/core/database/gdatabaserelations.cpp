// Relations stand in the lists of both objects, with opposite marks for the side.
#include "core/database/exportmarks.h"
#include "core/database/gdatabasecontent.h"
#include "core/database/relationlinks.h"

#include <algorithm>
#include <set>

using qv::LinkKey;
using qv::SortedByLink;

namespace {

// The side is left out, so a link is found even when its two entries disagree on who is first.
bool IsSameLink(const OBJRELSTC& a, const OBJRELSTC& b)
{
    return a.relation == b.relation && a.other == b.other;
}

} // namespace

void DropRepeatedRelations(MapObject& object)
{
    if (object.Parts().relations.size() < 2)
        return;
    // Sorting a copy brings repetitions side by side; a list without them is left unedited.
    const std::vector<OBJRELSTC> sorted = SortedByLink(object.Parts().relations);
    if (std::ranges::adjacent_find(sorted, {}, LinkKey) == sorted.end())
        return;
    // The first entry of a link stays and the order of the list is kept: a, b, a becomes a, b.
    std::set<decltype(LinkKey({}))> known;
    std::erase_if(object.EditParts().relations,
                  [&](const OBJRELSTC& entry) { return !known.insert(LinkKey(entry)).second; });
}

void CGDatabase::Content::DropInvalidRelations(MapObject& object) const
{
    if (object.Parts().relations.empty())
        return;
    // Changes this object's list alone; the entries on the partners' side are the business of
    // UpdatePartners.
    std::erase_if(object.EditParts().relations, [&](const OBJRELSTC& entry) {
        return !entry.relation || entry.other == object.handle || !FindLive(entry.other);
    });
    DropRepeatedRelations(object);
}

// Changes to the former lists go through here, so that they can be taken back. The innermost level
// gets a copy before the first change made in it; later calls find that copy and leave it.
CGDatabase::Content::RelationLists& CGDatabase::Content::EditRelationsBefore()
{
    if (!levels.empty() && !levels.back().relationsBefore)
        levels.back().relationsBefore = relationsBefore;
    return relationsBefore;
}

void CGDatabase::Content::EditPartner(OBJHANDLE partner, const OBJRELSTC& entry, bool add)
{
    const MapObject& object = *store.Find(partner);
    // The list has to be noted before the edit below. An object with an original has it there, and
    // one already marked by a partner had it noted at the first change.
    if (TracksChanges() && !object.original && !object.flags.HasAny(ChangedByPartner))
        EditRelationsBefore()[partner] = object.Parts().relations;
    std::vector<OBJRELSTC>& relations = store.Edit(partner).EditParts().relations;
    if (add)
        relations.push_back(entry);
    else
        std::erase_if(relations, [&](const OBJRELSTC& there) { return IsSameLink(there, entry); });
    // A link that was added and then dropped again brings the former list back, and the mark goes
    // with it.
    if (TracksChanges() && HasFormerRelations(object))
        store.SetFlags(partner, object.flags.Without(ObjectFlag::RelationChanged));
    else
        AddFlags(partner, RelationMark());
}

bool CGDatabase::Content::HasFormerRelations(const MapObject& object) const
{
    // Of the marks in ChangedByPartner, RelationChanged must be the one that is set, and alone;
    // otherwise the mark has to stay.
    if ((object.flags & ChangedByPartner) != ObjectFlag::RelationChanged)
        return false;
    const auto known = relationsBefore.find(object.handle);
    if (!object.original && known == relationsBefore.end())
        return false;
    // `known` is read only without an original, and the test above made sure that it was found in
    // that case.
    std::vector<OBJRELSTC> before =
        object.original ? store.Find(object.original)->Parts().relations : PartList<OBJRELSTC>(known->second);
    std::erase_if(before, [this](const OBJRELSTC& entry) { return !FindLive(entry.other); }); // gone since
    const PartList<OBJRELSTC> now = object.Parts().relations;
    // The lists are compared sorted, because dropping a link and adding it again moves it to the
    // end.
    return before.size() == now.size() && SortedByLink(before) == SortedByLink(now);
}

bool CGDatabase::Content::UpdatePartners(OBJHANDLE object, const std::vector<OBJRELSTC>& before,
                                         const std::vector<OBJRELSTC>& after)
{
    if (before == after)
        return false;
    // Both differences need sorted lists. From B, C to C, D gives B as dropped and D as added, and
    // C is not touched.
    const std::vector<OBJRELSTC> oldLinks = SortedByLink(before);
    const std::vector<OBJRELSTC> newLinks = SortedByLink(after);
    std::vector<OBJRELSTC> dropped, added;
    // A changed side counts as one link dropped and another one added.
    const auto key = [](const OBJRELSTC& entry) { return std::pair(LinkKey(entry), entry.otherIsFirst); };
    std::ranges::set_difference(oldLinks, newLinks, std::back_inserter(dropped), {}, key, key);
    std::ranges::set_difference(newLinks, oldLinks, std::back_inserter(added), {}, key, key);

    // Dropping goes first. EditPartner removes without regard to the side, so for a link that
    // changed its side the other order would remove the new entry as well. Partners that are gone
    // are passed over.
    for (const OBJRELSTC& link : dropped)
        if (FindLive(link.other))
            EditPartner(link.other, {link.relation, object, !link.otherIsFirst}, false);
    // Added links must lead to stored objects; EditPartner takes the partner without asking.
    for (const OBJRELSTC& link : added)
        EditPartner(link.other, {link.relation, object, !link.otherIsFirst}, true);
    // A list that was merely put in another order gives false.
    return !dropped.empty() || !added.empty();
}

// --- What the centre knows

// An object that was changed only by edits of its partners has no original version, but the partners have.
void CGDatabase::Content::FindRelationsBefore()
{
    // Worked out in two passes: present lists without the entries that a partner may have changed,
    // then the links that the partners' original versions name.
    RelationLists before;
    owner.WithRemoved().ForEachObject(OBJSEL::All, [&](const MapObject& object) {
        // What was never handed in has no relations to go back to.
        const bool isUnknown =
            object.flags.Has(ObjectFlag::Entered) && !object.flags.HasAny(qv::AnyExportedChange | ObjectFlag::Accepted);
        if (object.original || isUnknown || !object.flags.HasAny(ChangedByPartner))
            return;
        std::vector<OBJRELSTC>& relations = before[object.handle] = object.Parts().relations;
        // Entries of partners that have an original, were entered or were changed prove nothing
        // about the former state. The second pass brings back those that an original confirms.
        std::erase_if(relations, [&](const OBJRELSTC& entry) {
            const MapObject& partner = *store.Find(entry.other);
            return partner.original || partner.flags.HasAny(ObjectFlag::Entered | ObjectFlag::Changed);
        });
    });
    if (!before.empty())
        owner.WithRemoved().ForEachObject(OBJSEL::All, [&](const MapObject& object) {
            if (!object.original)
                return;
            // Say X lists B, and B has an original. If that original names X, the link returns to
            // X's list with the side turned round; if not, it is new and stays out.
            for (const OBJRELSTC& entry : store.Find(object.original)->Parts().relations)
                if (const auto partner = before.find(entry.other); partner != before.end())
                    partner->second.push_back({entry.relation, object.handle, !entry.otherIsFirst});
        });
    // Replaces the lists without keeping a copy. Whoever needs to take this back calls
    // EditRelationsBefore first.
    relationsBefore = std::move(before);
}

void CGDatabase::FindKnownRelations()
{
    // Called for the copy it keeps, not for what it returns.
    content_->EditRelationsBefore();
    content_->FindRelationsBefore();
}

// The first source that applies wins: the original version, nothing for an object entered and not
// yet accepted, the noted list while a partner's mark stands, and else the present list.
PartList<OBJRELSTC> CGDatabase::Content::KnownRelations(const MapObject& object) const
{
    if (object.original)
        return store.Find(object.original)->Parts().relations;
    if (object.flags.Has(ObjectFlag::Entered) && !object.flags.Has(ObjectFlag::Accepted))
        return {};
    const auto before = relationsBefore.find(object.handle);
    if (before != relationsBefore.end() && object.flags.HasAny(ChangedByPartner))
        return before->second;
    return object.Parts().relations;
}

// Writes to the place where KnownRelations will look, then brings the marks into line with it.
void CGDatabase::Content::KeepKnownRelations(OBJHANDLE handle, std::vector<OBJRELSTC> relations)
{
    const MapObject& object = *store.Find(handle);
    // Has to be compared before the list is moved away below.
    const bool isSame = SortedByLink(relations) == SortedByLink(object.Parts().relations);
    if (object.original)
        store.Edit(object.original).EditParts().relations = std::move(relations);
    else if (object.flags.Has(ObjectFlag::Entered) && !object.flags.Has(ObjectFlag::Accepted))
        return; // its marks tell all
    else if (isSame)
        EditRelationsBefore().erase(handle);
    else
        EditRelationsBefore()[handle] = std::move(relations);
    // The mark is needed when the lists differ: without it KnownRelations would pass over the
    // noted list and give the present one.
    if (isSame)
        store.SetFlags(handle, qv::StayInStage(object.flags, object.flags.Without(ChangedByPartner)));
    else if (!object.flags.HasAny(ChangedByPartner))
        store.SetFlags(handle, object.flags | ObjectFlag::RelationChanged);
}

std::vector<OBJRELSTC> CGDatabase::GetKnownRelations(const MapObject& object) const
{
    std::vector<OBJRELSTC> relations = content_->KnownRelations(object);
    std::erase_if(relations, [this](const OBJRELSTC& entry) { return !content_->FindLive(entry.other); });
    return relations;
}

// `before` is what was known so far, `relations` what is known from now on. A call changes the
// partners' lists, too, so AcceptExported collects the known lists of its objects before the first
// call.
void CGDatabase::SetKnownRelations(OBJHANDLE handle, std::vector<OBJRELSTC> before, std::vector<OBJRELSTC> relations)
{
    Content& content = *content_;
    const MapObject* object = content.FindLive(handle);
    if (!object)
        return;
    Operation operation = content.Begin();
    before = SortedByLink(std::move(before));
    const std::vector<OBJRELSTC> now = SortedByLink(relations);
    std::vector<OBJRELSTC> changed;
    // Links found in one list but not in both; a changed side alone does not count, as the key
    // leaves it out.
    std::ranges::set_symmetric_difference(before, now, std::back_inserter(changed), {}, LinkKey, LinkKey);
    content.KeepKnownRelations(handle, std::move(relations));
    for (const OBJRELSTC& link : changed) {
        const MapObject* partner = content.FindLive(link.other);
        if (!partner)
            continue;
        // Read anew for each link, so that it includes what earlier rounds stored.
        std::vector<OBJRELSTC> ofPartner = GetKnownRelations(*partner);
        const OBJRELSTC mirror{link.relation, handle, !link.otherIsFirst};
        std::erase_if(ofPartner, [&](const OBJRELSTC& there) { return IsSameLink(there, mirror); });
        // From B, C to C, D, both B and D come up here. D is in the new list and gets the mirrored
        // entry; B is not and just loses it. Removing first keeps the entry from standing twice.
        if (std::ranges::binary_search(now, LinkKey(link), {}, LinkKey))
            ofPartner.push_back(mirror);
        content.KeepKnownRelations(link.other, std::move(ofPartner));
    }
    operation.Commit();
}
