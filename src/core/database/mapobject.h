// One record of the object database: a value. To edit an object, copy it, change the copy and hand it back to
// the database. Names, labels, symbols and colours are derived elsewhere and never stored here.
//
// A county job holds a million plain vertex points: they keep code, position and flags, and no further parts.
#pragma once

#include "core/database/objecttypes.h"
#include "core/database/packedparts.h"

#include <optional>
#include <span>
#include <string_view>
#include <vector>

// Single entries of an object's values; field names are compared without case.
std::optional<ATTRVALSTC> FindEntry(const ValueList& values, std::string_view field, std::uint32_t occurrence = 0);
// An empty text takes the entry away.
void SetEntry(std::vector<ATTRVALSTC>& values, const FIELDDEFSTC& field, qv::PooledText value,
              std::uint32_t occurrence = 0, qv::PooledText description = {});

class MapObject;
// Lines or areas with the same code, vertices and numbers: one of them is enough. What was removed is no second one.
bool AreDuplicates(const MapObject& a, const MapObject& b);

class MapObject
{
public:
    MapObject() = default;
    explicit MapObject(const CODESTC& objectCode, const CQvPoint2& place = {}) : code(&objectCode), position(place) {}

    const CODESTC* code = nullptr; // none: an empty slot
    OBJHANDLE handle;              // none: not stored
    OBJHANDLE original;            // the hidden copy from before the first change
    ObjectFlags flags;
    bool active = true; // false: removed, but kept so that the centre hears of it
    CQvPoint2 position; // of point-like objects

    ObjectKind Kind() const { return code ? CodeTypeToKind(code->type) : ObjectKind::None; }
    bool IsLive() const { return code && !flags.HasAny(ObjectFlag::Erased | ObjectFlag::Original); }
    bool IsVertexPoint() const { return code && code->type == CodeType::Vertex; }

    // Reading an object without further parts gives empty lists; writing makes them.
    PartsView Parts() const { return parts_.View(); }
    ObjectParts& EditParts();
    // As a job keeps the parts of its objects until they are edited: with the least room.
    void SetPackedParts(const ObjectParts& parts, qv::PartsPacker& packer);
    void PackParts(qv::PartsPacker& packer);
    // `edit` is called for every vertex of both lists.
    template <typename Edit>
    void EditVertices(Edit edit)
    {
        if (TopologyVertices().empty())
            return;
        for (std::vector<VERTSTC>* list : {&EditParts().visible, &EditParts().primary})
            std::ranges::for_each(*list, edit);
    }

    // The stored text of a field, empty without one.
    std::string_view ValueOf(std::string_view field) const;

    // The vertices that tie the object to its neighbours: the primary ones when there are any.
    std::span<const VERTSTC> TopologyVertices() const;
    // The vertices that the map draws.
    std::span<const VERTSTC> DrawnVertices() const;
    // The vertices that area and length are measured on.
    std::span<const VERTSTC> MeasuredVertices() const;

private:
    qv::HeldParts parts_;
};
