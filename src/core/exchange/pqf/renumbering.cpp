#include "core/exchange/pqf/renumbering.h"

#include <algorithm>
#include <array>

namespace {

// The new number of every object by its number in the file.
class NewHandles
{
public:
    explicit NewHandles(std::size_t count) : most_(count) {}

    void Add(OBJHANDLE inFile)
    {
        const auto kind = static_cast<std::size_t>(inFile.Kind());
        // A sound file numbers its objects without gaps, so anything beyond their number is damage.
        if (kind >= indexes_.size() || inFile.Index() >= most_)
            return;
        if (inFile.Index() >= indexes_[kind].size())
            indexes_[kind].resize(inFile.Index() + 1, missing);
        indexes_[kind][inFile.Index()] = counts_[kind]++;
    }
    OBJHANDLE Find(OBJHANDLE inFile) const
    {
        const auto kind = static_cast<std::size_t>(inFile.Kind());
        if (kind >= indexes_.size() || inFile.Index() >= indexes_[kind].size() ||
            indexes_[kind][inFile.Index()] == missing)
            return {};
        return {inFile.Kind(), indexes_[kind][inFile.Index()]};
    }

private:
    static constexpr std::uint32_t missing = 0xFFFFFFFF;
    std::size_t most_;
    std::array<std::vector<std::uint32_t>, 5> indexes_;
    std::array<std::uint32_t, 5> counts_{};
};

bool RenumberVertices(std::vector<VERTSTC>& vertices, const NewHandles& points)
{
    return std::ranges::all_of(vertices, [&points](VERTSTC& vertex) {
        const OBJHANDLE point = points.Find({ObjectKind::Point, vertex.point});
        vertex.point = point.Index();
        return static_cast<bool>(point);
    });
}

} // namespace

bool qv::RenumberObjects(std::vector<MapObject>& objects)
{
    const std::size_t before = objects.size();
    std::erase_if(objects,
                  [](const MapObject& object) { return object.Kind() != object.handle.Kind() || !object.code; });
    NewHandles points(before);
    for (const MapObject& object : objects)
        if (object.Kind() == ObjectKind::Point)
            points.Add(object.handle);
    std::erase_if(objects, [&points](MapObject& object) {
        if (object.Parts().visible.empty() && object.Parts().primary.empty())
            return false;
        ObjectParts& parts = object.EditParts();
        return !RenumberVertices(parts.visible, points) || !RenumberVertices(parts.primary, points);
    });

    NewHandles handles(before);
    for (const MapObject& object : objects)
        handles.Add(object.handle);
    for (MapObject& object : objects) {
        object.handle = handles.Find(object.handle);
        object.original = handles.Find(object.original);
        if (object.Parts().relations.empty())
            continue;
        std::vector<OBJRELSTC>& relations = object.EditParts().relations;
        for (OBJRELSTC& entry : relations)
            entry.other = handles.Find(entry.other);
        std::erase_if(relations, [](const OBJRELSTC& entry) { return !entry.other; });
    }
    return objects.size() == before;
}
