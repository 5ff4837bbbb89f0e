// The relations of an edited object: which ones it may give, to whom, and why one is missing.
#pragma once

#include "core/editing/objectedit.h"

#include <span>
#include <string>
#include <vector>

namespace qv {

class RelationEdit
{
public:
    explicit RelationEdit(ObjectEdit& edit) : edit_(edit) {}

    // Those that the object may give, by name.
    std::vector<const RELATIONSTC*> Offered() const;
    // With this partner, or with any.
    bool Applies(const RELATIONSTC& relation, OBJHANDLE partner = {}) const;
    bool TakesReason(const RELATIONSTC& relation) const;
    // Also when the relation no longer holds: it would keep the object from being stored.
    bool MayRemove(const OBJRELSTC& entry) const;
    // The relation and what the partner is in it.
    std::string LabelOf(const RELATIONSTC& relation) const;
    std::string LabelOf(const OBJRELSTC& entry) const;
    std::vector<int> PartnerCodes(const RELATIONSTC& relation) const;

    // Partners that are tied already, removed ones, the object itself, and those that the relation does not allow, are
    // left out.
    // Gives how many came.
    std::size_t Add(const RELATIONSTC& relation, std::span<const OBJHANDLE> partners);
    // In place of partners; these go.
    void SetReason(const RELATIONSTC& relation, NILREASON reason);

    // Entries of the object's lists, by index. Those that the relation does not fit stay as they are.
    void Retie(std::span<const std::size_t> relations, std::span<const std::size_t> reasons,
               const RELATIONSTC& relation);
    void Remove(std::span<const std::size_t> relations, std::span<const std::size_t> reasons);
    void ChangeReason(std::span<const std::size_t> reasons, NILREASON reason);

private:
    // The sides on which the object may stand; its partner stands on the other one.
    struct Sides
    {
        bool first = false;
        bool second = false;
    };
    Sides SidesOf(const RELATIONSTC& relation, OBJHANDLE partner) const;
    std::string Label(const RELATIONSTC& relation, bool isSecond) const;

    ObjectEdit& edit_;
};

} // namespace qv
