#include "core/exchange/pqf/renumbering.h"

#include "qvcommon/base/parallel.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <iterator>
#include <span>

namespace {

constexpr std::size_t ObjectsPerBlock = 8192;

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

bool HasAllPoints(const std::vector<VERTSTC>& vertices, const NewHandles& points)
{
    return std::ranges::all_of(vertices, [&points](const VERTSTC& vertex) {
        return static_cast<bool>(points.Find({ObjectKind::Point, vertex.point}));
    });
}

template <typename IsSound>
void LeaveOutUnsound(std::vector<MapObject>& objects, std::vector<MapObject>& leftOut, IsSound isSound)
{
    const auto unsound = std::stable_partition(std::ranges::find_if_not(objects, isSound), objects.end(), isSound);
    std::move(unsound, objects.end(), std::back_inserter(leftOut));
    objects.erase(unsound, objects.end());
}

void RenumberParts(ObjectParts& parts, const NewHandles& handles)
{
    for (std::vector<VERTSTC>* vertices : {&parts.visible, &parts.primary})
        for (VERTSTC& vertex : *vertices)
            vertex.point = handles.Find({ObjectKind::Point, vertex.point}).Index();
    for (OBJRELSTC& entry : parts.relations)
        entry.other = handles.Find(entry.other);
    std::erase_if(parts.relations, [](const OBJRELSTC& entry) { return !entry.other; });
}

} // namespace

std::vector<MapObject> qv::RenumberObjects(std::vector<MapObject>& objects)
{
    std::vector<MapObject> leftOut;
    const std::size_t inFile = objects.size();
    std::erase_if(objects, [](const MapObject& object) { return !object.code; });
    LeaveOutUnsound(objects, leftOut, [](const MapObject& object) { return object.Kind() == object.handle.Kind(); });
    NewHandles points(inFile);
    for (const MapObject& object : objects)
        if (object.Kind() == ObjectKind::Point)
            points.Add(object.handle);
    const auto isWhole = [&points](const MapObject& object) {
        return HasAllPoints(object.Parts().visible, points) && HasAllPoints(object.Parts().primary, points);
    };
    std::atomic<bool> areWhole = true;
    ForBlocks(objects.size(), ObjectsPerBlock, [&](std::size_t first, std::size_t last) {
        if (!std::all_of(objects.begin() + std::ptrdiff_t(first), objects.begin() + std::ptrdiff_t(last), isWhole))
            areWhole = false;
    });
    if (!areWhole)
        LeaveOutUnsound(objects, leftOut, isWhole);

    NewHandles handles(inFile);
    for (const MapObject& object : objects)
        handles.Add(object.handle);
    ForBlocks(objects.size(), ObjectsPerBlock, [&](std::size_t first, std::size_t last) {
        for (MapObject& object : std::span(objects).subspan(first, last - first)) {
            object.handle = handles.Find(object.handle);
            object.original = handles.Find(object.original);
            const ObjectParts& parts = object.Parts();
            if (!parts.visible.empty() || !parts.primary.empty() || !parts.relations.empty())
                RenumberParts(object.EditParts(), handles);
        }
    });
    return leftOut;
}
