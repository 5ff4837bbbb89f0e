#include "core/database/mapobject.h"

MapObject::MapObject(const MapObject& other)
    : code(other.code), handle(other.handle), original(other.original), flags(other.flags), active(other.active),
      position(other.position), parts_(other.parts_ ? std::make_unique<ObjectParts>(*other.parts_) : nullptr)
{
}

MapObject& MapObject::operator=(const MapObject& other)
{
    if (this != &other)
        *this = MapObject(other);
    return *this;
}

const ObjectParts& MapObject::Parts() const
{
    static const ObjectParts none;
    return parts_ ? *parts_ : none;
}

ObjectParts& MapObject::EditParts()
{
    if (!parts_)
        parts_ = std::make_unique<ObjectParts>();
    return *parts_;
}

std::span<const VERTSTC> MapObject::TopologyVertices() const
{
    const ObjectParts& parts = Parts();
    return parts.primary.empty() ? parts.visible : parts.primary;
}

std::span<const VERTSTC> MapObject::DrawnVertices() const
{
    const ObjectParts& parts = Parts();
    const bool directional = code && code->flags.Has(CodeFlag::Directional);
    return directional && !parts.primary.empty() ? parts.primary : parts.visible;
}

std::span<const VERTSTC> MapObject::MeasuredVertices() const
{
    const ObjectParts& parts = Parts();
    const std::size_t fewest = Kind() == ObjectKind::Area ? 4 : 2;
    return parts.primary.size() >= fewest ? parts.primary : parts.visible;
}
