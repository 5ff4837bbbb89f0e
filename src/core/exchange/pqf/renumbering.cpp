/*
 * Counts the objects of each kind anew from zero, in the order of the list, and turns the
 * references between them into the new numbers. Objects that cannot stay are taken out first, in
 * two rounds, because a number may only be given to what remains. The table of numbers is filled
 * in one go; the checks and the rewriting then run over blocks of objects and only read it.
 */
#include "core/exchange/pqf/renumbering.h"

#include "qvcommon/base/parallel.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <iterator>
#include <span>

namespace {

constexpr std::size_t objectsPerBlock = 8192;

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
        // The table grows only as far as the numbers seen, and the bound above keeps a damaged
        // number from asking for a huge one. Points 0, 4 and 7 among ten objects become 0, 1 and
        // 2; the gaps stay missing.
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

bool HasAllPoints(PartList<VERTSTC> vertices, const NewHandles& points)
{
    return std::ranges::all_of(vertices, [&points](const VERTSTC& vertex) {
        return static_cast<bool>(points.Find({ObjectKind::Point, vertex.point}));
    });
}

template <typename IsSound>
void LeaveOutUnsound(std::vector<MapObject>& objects, std::vector<MapObject>& leftOut, IsSound isSound)
{
    // Starts at the first unsound object, as those in front of it need not move. The order is kept
    // on both sides, since the new numbers follow it.
    const auto unsound = std::stable_partition(std::ranges::find_if_not(objects, isSound), objects.end(), isSound);
    std::move(unsound, objects.end(), std::back_inserter(leftOut));
    objects.erase(unsound, objects.end());
}

// In a sound file nothing has to.
bool MustRenumber(const PartsView& parts, const NewHandles& handles)
{
    const auto isOther = [&handles](const VERTSTC& vertex) {
        return handles.Find({ObjectKind::Point, vertex.point}).Index() != vertex.point;
    };
    return std::ranges::any_of(parts.visible, isOther) || std::ranges::any_of(parts.primary, isOther) ||
           std::ranges::any_of(parts.relations, [&handles](const OBJRELSTC& entry) {
               return !entry.other || handles.Find(entry.other) != entry.other;
           });
}

void RenumberParts(MapObject& object, const NewHandles& handles)
{
    // Each vertex has a new point here, because objects that lack one have been left out before.
    // Relations have no such check: one to an absent object becomes empty and is erased below.
    object.EditVertices([&handles](VERTSTC& vertex) {
        vertex.point = handles.Find({ObjectKind::Point, vertex.point}).Index();
    });
    std::vector<OBJRELSTC>& relations = object.EditParts().relations;
    for (OBJRELSTC& entry : relations)
        entry.other = handles.Find(entry.other);
    std::erase_if(relations, [](const OBJRELSTC& entry) { return !entry.other; });
}

} // namespace

std::vector<MapObject> qv::RenumberObjects(std::vector<MapObject>& objects)
{
    std::vector<MapObject> leftOut;
    // Taken before anything is left out: the numbers in the file still run up to this count when
    // the list has become shorter.
    const std::size_t inFile = objects.size();
    const auto areAll = [&objects](auto isSound) {
        std::atomic<bool> areSound = true;
        // A block only ever clears the flag, so it doesn't matter in which order the blocks
        // finish.
        ForBlocks(objects.size(), objectsPerBlock, [&](std::size_t first, std::size_t last) {
            if (!std::ranges::all_of(std::span(objects).subspan(first, last - first), isSound))
                areSound = false;
        });
        return areSound.load();
    };
    const auto number = [&] {
        NewHandles handles(inFile);
        for (const MapObject& object : objects)
            handles.Add(object.handle);
        return handles;
    };
    const auto isKnown = [](const MapObject& object) { return object.code && object.Kind() == object.handle.Kind(); };
    if (!areAll(isKnown)) {
        std::erase_if(objects, [](const MapObject& object) { return !object.code; });
        LeaveOutUnsound(objects, leftOut, isKnown);
    }
    NewHandles handles = number();
    const auto isWhole = [&handles](const MapObject& object) {
        return HasAllPoints(object.Parts().visible, handles) && HasAllPoints(object.Parts().primary, handles);
    };
    if (!areAll(isWhole)) {
        LeaveOutUnsound(objects, leftOut, isWhole);
        // Each object left out shifts the numbers of its kind behind it, so the count starts
        // again.
        handles = number();
    }
    ForBlocks(objects.size(), objectsPerBlock, [&](std::size_t first, std::size_t last) {
        for (MapObject& object : std::span(objects).subspan(first, last - first)) {
            object.handle = handles.Find(object.handle);
            object.original = handles.Find(object.original);
            if (MustRenumber(object.Parts(), handles))
                RenumberParts(object, handles);
        }
    });
    return leftOut;
}
