#include "core/database/mapobject.h"

#include "qvcommon/text/polish.h"

#include <algorithm>

const ATTRVALSTC* FindEntry(std::span<const ATTRVALSTC> values, std::string_view field, std::uint32_t occurrence)
{
    const auto entry = std::ranges::find_if(values, [&](const ATTRVALSTC& value) {
        // Nearly always written alike; folding letters takes several times longer.
        const std::string& name = value.field->name;
        return value.occurrence == occurrence && name.size() == field.size() &&
               (name == field || qv::EqualNoCase(name, field));
    });
    return entry == values.end() ? nullptr : &*entry;
}

void SetEntry(std::vector<ATTRVALSTC>& values, const FIELDDEFSTC& field, qv::PooledText value, std::uint32_t occurrence,
              qv::PooledText description)
{
    const ATTRVALSTC* found = FindEntry(values, field.name, occurrence);
    const auto place = found ? values.begin() + (found - values.data()) : values.end();
    const ATTRVALSTC entry{&field, value, description, occurrence};
    if (value.IsEmpty()) {
        if (found)
            values.erase(place);
    } else if (found) {
        *place = entry;
    } else {
        values.push_back(entry);
    }
}

ObjectParts& MapObject::EditParts()
{
    if (!parts_.Own()) {
        const PartsView packed = Parts();
        parts_ =
            qv::HeldParts(new ObjectParts{packed.visible, packed.primary, packed.attributes, packed.relations,
                                          packed.nilReasons, packed.descriptionPlacements, packed.symbolPlacements});
    }
    return *parts_.Own();
}

void MapObject::SetPackedParts(const ObjectParts& parts, qv::Arena::Room& room)
{
    if (qv::PackedParts::CanHold(parts))
        parts_ = qv::HeldParts(qv::PackedParts::Write(parts, room));
    else
        EditParts() = parts;
}

void MapObject::PackParts(qv::Arena::Room& room)
{
    if (const ObjectParts* own = parts_.Own(); own && qv::PackedParts::CanHold(*own))
        SetPackedParts(*own, room);
}

std::string_view MapObject::ValueOf(std::string_view field) const
{
    const ATTRVALSTC* entry = FindEntry(Parts().attributes, field);
    return entry ? entry->value.View() : std::string_view();
}

std::span<const VERTSTC> MapObject::TopologyVertices() const
{
    const PartsView parts = Parts();
    return parts.primary.empty() ? parts.visible : parts.primary;
}

std::span<const VERTSTC> MapObject::DrawnVertices() const
{
    const PartsView parts = Parts();
    const bool directional = code && code->flags.Has(CodeFlag::Directional);
    return directional && !parts.primary.empty() ? parts.primary : parts.visible;
}

std::span<const VERTSTC> MapObject::MeasuredVertices() const
{
    const PartsView parts = Parts();
    const std::size_t fewest = Kind() == ObjectKind::Area ? 4 : 2;
    return parts.primary.size() >= fewest ? parts.primary : parts.visible;
}
