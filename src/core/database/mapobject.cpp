/*
 * Reads and edits the parts of an object, which lie packed to save room or unpacked for editing.
 * Reading goes through the view from Parts() in both cases; EditParts unpacks at the first call,
 * and PackParts brings the object back to the small form where that can hold it. Which of the two
 * vertex lists counts for ties, drawing and measuring is decided here as well.
 */
#include "core/database/mapobject.h"

#include "qvcommon/text/polish.h"

#include <algorithm>

namespace {

// True for the entry of the field and of the repetition of its group.
auto IsEntryOf(std::string_view field, std::uint32_t occurrence)
{
    return [field, occurrence](const ATTRVALSTC& value) {
        // Nearly always written alike; folding letters takes several times longer.
        const std::string& name = value.field->name;
        return value.occurrence == occurrence && name.size() == field.size() &&
               (name == field || qv::EqualNoCase(name, field));
    };
}

} // namespace

std::optional<ATTRVALSTC> FindEntry(const ValueList& values, std::string_view field, std::uint32_t occurrence)
{
    const auto isWanted = IsEntryOf(field, occurrence);
    for (std::size_t place = 0; place < values.size(); ++place)
        if (const ATTRVALSTC entry = values[place]; isWanted(entry))
            return entry;
    return std::nullopt;
}

// A found entry is replaced where it stands, description included, so a call without a description
// clears the old one. The entry keeps the address of the field, which must outlive the list.
void SetEntry(std::vector<ATTRVALSTC>& values, const FIELDDEFSTC& field, qv::PooledText value, std::uint32_t occurrence,
              qv::PooledText description)
{
    const auto found = std::ranges::find_if(values, IsEntryOf(field.name, occurrence));
    const ATTRVALSTC entry{&field, value, description, occurrence};
    if (value.IsEmpty()) {
        if (found != values.end())
            values.erase(found);
    } else if (found != values.end()) {
        *found = entry;
    } else {
        values.push_back(entry);
    }
}

ObjectParts& MapObject::EditParts()
{
    if (!parts_.Own()) {
        // The view looks into the old form, which is given up only after the new parts are copied
        // from it. Callers must fetch views taken earlier again.
        const PartsView packed = Parts();
        parts_ =
            qv::HeldParts(new ObjectParts{packed.visible, packed.primary, packed.attributes, packed.relations,
                                          packed.nilReasons, packed.descriptionPlacements, packed.symbolPlacements});
    }
    return *parts_.Own();
}

void MapObject::SetPackedParts(const ObjectParts& parts, qv::PartsPacker& packer)
{
    if (qv::PackedParts::CanHold(parts))
        parts_ = qv::HeldParts(qv::PackedParts::Write(parts, packer));
    else
        EditParts() = parts;
}

void MapObject::PackParts(qv::PartsPacker& packer)
{
    if (const ObjectParts* own = parts_.Own(); own && qv::PackedParts::CanHold(*own))
        SetPackedParts(*own, packer);
}

std::string_view MapObject::ValueOf(std::string_view field) const
{
    const auto entry = FindEntry(Parts().attributes, field);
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
    // An area with 3 primary vertices is measured on the visible ones, with 4 on the primary ones.
    // The visible list is the fallback, however short it is.
    const std::size_t fewest = Kind() == ObjectKind::Area ? 4 : 2;
    return parts.primary.size() >= fewest ? parts.primary : parts.visible;
}

// Position and primary vertices are not compared, so this is for lines and areas only: two points
// of one code without vertices and numbers would match wherever they lie. Empty slots never match,
// as they are not live.
bool AreDuplicates(const MapObject& a, const MapObject& b)
{
    return a.IsLive() && b.IsLive() && a.active == b.active && a.code == b.code &&
           a.Parts().visible == b.Parts().visible &&
           qv::EqualNoCase(a.ValueOf(SystemField::Number), b.ValueOf(SystemField::Number)) &&
           qv::EqualNoCase(a.ValueOf(SystemField::PreviousNumber), b.ValueOf(SystemField::PreviousNumber));
}
