/*
 * Edits the relations of one object and its reasons for having none, and tells which of these
 * changes are open to it. SidesOf finds the sides of a relation on which the object may stand; the
 * offers, the partner codes and the checks before a change rest on its answer. Changes go through
 * ObjectEdit::Change. Partners and a reason for the same relation exclude each other, so a change
 * that brings one takes away the other.
 */
#include "core/editing/relationedit.h"

#include "core/register/coderegister.h"

#include <algorithm>
#include <unordered_set>

namespace {

// Codes are compared by address, so both must come from the same register. Null, which SidesOf
// passes for a partner that is not there, matches no real code.
bool Holds(const std::vector<const CODESTC*>& codes, const CODESTC* code)
{
    return std::ranges::find(codes, code) != codes.end();
}

// Localities have tens of thousands of entries, so these go through the list once.
template <typename Entry, typename Goes>
void EraseAt(std::vector<Entry>& entries, std::span<const std::size_t> indexes, Goes mayGo)
{
    // All indexes are marked before anything goes, since erasing shifts the entries behind. An
    // index given twice does no harm, and one past the end is ignored.
    std::vector<bool> goes(entries.size());
    for (const std::size_t index : indexes)
        if (index < entries.size())
            goes[index] = mayGo(entries[index]);
    std::size_t index = 0;
    std::erase_if(entries, [&](const Entry&) { return goes[index++]; });
}

struct EntryHash
{
    // What is hashed here has to count in the comparison of entries too, or equal entries could
    // land in different buckets and both stay.
    std::size_t operator()(const OBJRELSTC& entry) const
    {
        return qv::HashOf(entry.other.Value(), reinterpret_cast<std::uintptr_t>(entry.relation), entry.otherIsFirst);
    }
};
using EntrySet = std::unordered_set<OBJRELSTC, EntryHash>;

} // namespace

// An empty partner leaves the object's own code to decide. With A among the first codes and B
// among the second, A with partner B gives first, B with partner A gives second; a code in both
// lists can give both. Exemptions count for the edited object's side alone, so an exempt code can
// still be the partner.
qv::RelationEdit::Sides qv::RelationEdit::SidesOf(const RELATIONSTC& relation, OBJHANDLE partner) const
{
    const CODESTC* code = edit_.Object().code;
    const MapObject* other = edit_.Database().GetLiveObject(partner);
    const CODESTC* otherCode = other ? other->code : nullptr;
    using Flag = RELATIONSTC::Flag;
    return {Holds(relation.firstCodes, code) && !relation.Has(Flag::FirstExempt) &&
                (!partner || Holds(relation.secondCodes, otherCode)),
            Holds(relation.secondCodes, code) && !relation.Has(Flag::SecondExempt) &&
                (!partner || Holds(relation.firstCodes, otherCode))};
}

bool qv::RelationEdit::Applies(const RELATIONSTC& relation, OBJHANDLE partner) const
{
    const Sides sides = SidesOf(relation, partner);
    return sides.first || sides.second;
}

std::vector<const RELATIONSTC*> qv::RelationEdit::Offered() const
{
    std::vector<const RELATIONSTC*> relations =
        edit_.Database().GetRegister().GetCodeRelations(*edit_.Object().code, CGCodeRegister::Side::Either);
    std::erase_if(relations, [this](const RELATIONSTC* relation) { return !Applies(*relation); });
    return relations;
}

bool qv::RelationEdit::TakesReason(const RELATIONSTC& relation) const
{
    return Applies(relation) && CGCodeRegister::CanHaveNilReason(*edit_.Object().code, relation);
}

// An entry is held back only where Applies refuses it while the register still allows the two
// codes, as can happen on an exempt side. Without a relation or a live partner it may go at once,
// so both pointers are set below.
bool qv::RelationEdit::MayRemove(const OBJRELSTC& entry) const
{
    const MapObject* partner = edit_.Database().GetLiveObject(entry.other);
    if (!entry.relation || !partner || Applies(*entry.relation, entry.other))
        return true;
    const CODESTC &own = *edit_.Object().code, &other = *partner->code;
    return !edit_.Database().GetRegister().IsRelationAllowed(entry.otherIsFirst ? other : own,
                                                             entry.otherIsFirst ? own : other, *entry.relation);
}

// Names the partner's part: secondName where the partner stands first, thirdName where it stands
// second.
std::string qv::RelationEdit::Label(const RELATIONSTC& relation, bool isSecond) const
{
    return relation.name + " - " + (isSecond ? relation.secondName : relation.thirdName);
}

std::string qv::RelationEdit::LabelOf(const RELATIONSTC& relation) const
{
    return Label(relation, !Holds(relation.firstCodes, edit_.Object().code));
}

std::string qv::RelationEdit::LabelOf(const OBJRELSTC& entry) const
{
    return entry.relation ? Label(*entry.relation, entry.otherIsFirst) : std::string();
}

std::vector<int> qv::RelationEdit::PartnerCodes(const RELATIONSTC& relation) const
{
    const Sides sides = SidesOf(relation, {});
    std::vector<int> numbers;
    const auto add = [&](const std::vector<const CODESTC*>& codes) {
        for (const CODESTC* code : codes)
            if (std::ranges::find(numbers, code->number) == numbers.end())
                numbers.push_back(code->number);
    };
    // An object that may stand on both sides gets the codes of both lists, each number once.
    if (sides.first)
        add(relation.secondCodes);
    if (sides.second)
        add(relation.firstCodes);
    return numbers;
}

std::size_t qv::RelationEdit::Add(const RELATIONSTC& relation, std::span<const OBJHANDLE> partners)
{
    std::size_t added = 0;
    edit_.Change(EditedPart::Relations, [&](MapObject& object) {
        ObjectParts& parts = object.EditParts();
        // The set starts with the entries that are there and takes in each new one, so a partner
        // given twice is tied once.
        EntrySet known(parts.relations.begin(), parts.relations.end());
        for (const OBJHANDLE partner : partners) {
            // A handle whose object is gone gives no side. That is tested first, because the next
            // test reads the partner itself.
            const Sides sides = SidesOf(relation, partner);
            // Where both sides fit, the object stands first.
            const OBJRELSTC entry{&relation, partner, !sides.first};
            if ((!sides.first && !sides.second) || !edit_.Database().GetLiveObject(partner)->active ||
                partner == object.handle || !known.insert(entry).second)
                continue;
            parts.relations.push_back(entry);
            ++added;
        }
        // If all partners were left out, the reason for having none stays.
        if (added > 0)
            std::erase_if(parts.nilReasons, [&](const NILREASONSTC& entry) { return entry.relation == &relation; });
    });
    return added;
}

void qv::RelationEdit::SetReason(const RELATIONSTC& relation, NILREASON reason)
{
    edit_.Change(EditedPart::Relations, [&](MapObject& object) {
        ObjectParts& parts = object.EditParts();
        // The old reason goes as well, so that one is left. Whether the relation takes a reason is
        // not tested here; TakesReason tells.
        std::erase_if(parts.nilReasons, [&](const NILREASONSTC& entry) { return entry.relation == &relation; });
        std::erase_if(parts.relations, [&](const OBJRELSTC& entry) { return entry.relation == &relation; });
        parts.nilReasons.push_back({nullptr, &relation, 0, reason});
    });
}

void qv::RelationEdit::Retie(std::span<const std::size_t> relations, std::span<const std::size_t> reasons,
                             const RELATIONSTC& relation)
{
    edit_.Change(EditedPart::Relations, [&](MapObject& object) {
        ObjectParts& parts = object.EditParts();
        // The indexes count in the lists as they were handed in and must lie within them, so
        // nothing is erased until all are used.
        for (const std::size_t index : relations) {
            OBJRELSTC& entry = parts.relations[index];
            const Sides sides = SidesOf(relation, entry.other);
            if (sides.first || sides.second)
                entry = {&relation, entry.other, !sides.first};
        }
        // Retying can make entries equal: if a partner was tied by A and by B, and A becomes B,
        // the first of the two stays.
        EntrySet known;
        std::erase_if(parts.relations, [&known](const OBJRELSTC& entry) { return !known.insert(entry).second; });
        for (const std::size_t index : reasons)
            if (TakesReason(relation))
                parts.nilReasons[index].relation = &relation;
        // Partners and a reason for having none exclude each other, and one reason is enough.
        const bool hasPartners =
            std::ranges::find(parts.relations, &relation, &OBJRELSTC::relation) != parts.relations.end();
        // Only a reason for this relation uses up the flag. Of three such reasons the first stays
        // without partners, and none with them.
        bool isFirst = true;
        std::erase_if(parts.nilReasons, [&](const NILREASONSTC& entry) {
            return entry.relation == &relation && (hasPartners || !std::exchange(isFirst, false));
        });
    });
}

void qv::RelationEdit::Remove(std::span<const std::size_t> relations, std::span<const std::size_t> reasons)
{
    edit_.Change(EditedPart::Relations, [&](MapObject& object) {
        ObjectParts& parts = object.EditParts();
        EraseAt(parts.relations, relations, [&](const OBJRELSTC& entry) { return MayRemove(entry); });
        EraseAt(parts.nilReasons, reasons,
                [&](const NILREASONSTC& entry) { return entry.relation && Applies(*entry.relation); });
    });
}

void qv::RelationEdit::ChangeReason(std::span<const std::size_t> reasons, NILREASON reason)
{
    edit_.Change(EditedPart::Relations, [&](MapObject& object) {
        for (const std::size_t index : reasons)
            if (NILREASONSTC& entry = object.EditParts().nilReasons[index]; entry.relation && Applies(*entry.relation))
                entry.reason = reason;
    });
}
