// The lists that make up a map object, as somebody edits them and as everybody reads them.
#pragma once

#include "core/database/objecttypes.h"
#include "core/database/ownprimitives.h"
#include "core/database/valuelist.h"

#include <algorithm>
#include <array>
#include <memory>
#include <ranges>
#include <span>
#include <vector>

struct ObjectParts
{
    std::vector<VERTSTC> visible; // the geometry as shown
    std::vector<VERTSTC> primary; // the primary outline, when the object has one of its own
    std::vector<ATTRVALSTC> attributes;
    std::vector<OBJRELSTC> relations;
    std::vector<NILREASONSTC> nilReasons;
    std::vector<DESCPLACESTC> descriptionPlacements;
    std::vector<SYMBPLACESTC> symbolPlacements;
    std::shared_ptr<const CPrimObjContainer> ownPrimitives; // shared by the copies of an object, never changed
};

// A list to read, wherever it stands. Whoever wants to change it, or to keep it while the object changes, makes a
// vector of it.
template <typename Entry>
class PartList : public std::span<const Entry>
{
public:
    using const_iterator = typename std::span<const Entry>::iterator;

    PartList() = default;
    PartList(const Entry* entries, std::size_t count) : std::span<const Entry>(entries, count) {}
    PartList(const std::vector<Entry>& list) : PartList(list.data(), list.size()) {}
    PartList(std::vector<Entry>&& list) = delete; // would be gone
    operator std::vector<Entry>() const { return {this->begin(), this->end()}; }
    friend bool operator==(PartList a, PartList b) { return std::ranges::equal(a, b); }
};

template <typename Entry>
inline constexpr bool std::ranges::enable_borrowed_range<PartList<Entry>> = true;

template <typename Parts, typename Visit>
void ForEachList(Parts& parts, Visit visit)
{
    visit(parts.visible);
    visit(parts.primary);
    visit(parts.attributes);
    visit(parts.relations);
    visit(parts.nilReasons);
    visit(parts.descriptionPlacements);
    visit(parts.symbolPlacements);
}

// The lists of ObjectParts to read: valid until the object is edited or gone.
struct PartsView
{
    PartList<VERTSTC> visible;
    PartList<VERTSTC> primary;
    ValueList attributes;
    PartList<OBJRELSTC> relations;
    PartList<NILREASONSTC> nilReasons;
    PartList<DESCPLACESTC> descriptionPlacements;
    PartList<SYMBPLACESTC> symbolPlacements;
    const std::shared_ptr<const CPrimObjContainer>& ownPrimitives = NoPrimitives;

    // Those of both outlines.
    auto Vertices() const { return std::array{visible, primary} | std::views::join; }

    static inline const std::shared_ptr<const CPrimObjContainer> NoPrimitives;
};
