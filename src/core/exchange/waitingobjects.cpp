/*
 * Keeps new objects in one table for each kind, with handles that continue the numbering of the
 * job's tables. Add assigns the handle and enters the object in the indexes for identifiers and
 * point positions; shapes of lines and areas are entered separately by NoteShape and asked for by
 * HasSame. Entries stay in place until TakeAll empties the tables, because a handle is nothing but
 * a kind and a place counted from the job's size.
 */
#include "core/exchange/waitingobjects.h"

#include "core/database/relationlinks.h"
#include "qvcommon/base/parallel.h"

#include <algorithm>
#include <iterator>

qv::WaitingObjects::WaitingObjects(const CGDatabase& job)
{
    // With 500 points in the job, the first waiting point gets index 500 and PlaceOf turns that
    // back into 0.
    for (const ObjectKind kind : {ObjectKind::Info, ObjectKind::Point, ObjectKind::Line, ObjectKind::Area})
        sizesOfJob_[static_cast<std::size_t>(kind)] = job.TableSize(kind);
}

const MapObject* qv::WaitingObjects::GetLiveObject(OBJHANDLE handle) const
{
    // Holds comes first, as PlaceOf would wrap around below zero for an object of the job. The
    // comparison with the table size covers handles that are still kept after TakeAll.
    if (!Holds(handle) || PlaceOf(handle) >= Table(handle.Kind()).size())
        return nullptr;
    const MapObject& object = Table(handle.Kind())[PlaceOf(handle)];
    return object.IsLive() ? &object : nullptr;
}

const MapObject* qv::WaitingObjects::FindByIdentifier(std::string_view identifier) const
{
    const OBJHANDLE* found = identifiers_.Find(identifiers_.HashOf(identifier), [&](OBJHANDLE handle) {
        const MapObject* object = GetLiveObject(handle);
        return object && object->ValueOf(SystemField::Identifier) == identifier;
    });
    return found ? GetLiveObject(*found) : nullptr;
}

OBJHANDLE qv::WaitingObjects::Add(MapObject object)
{
    const ObjectKind kind = object.Kind();
    std::vector<MapObject>& table = Table(kind);
    const std::size_t index = sizesOfJob_[static_cast<std::size_t>(kind)] + table.size();
    object.handle = OBJHANDLE(kind, static_cast<std::uint32_t>(index));
    // Each point is entered in the order of the table, so an index from places_ is also its place
    // there.
    if (kind == ObjectKind::Point)
        places_.Add(object.position);
    // The identifier is a view into the object, so it must be used before the object is moved into
    // the table.
    if (const std::string_view identifier = object.ValueOf(SystemField::Identifier); !identifier.empty())
        identifiers_.Insert(identifiers_.HashOf(identifier), object.handle);
    return table.emplace_back(std::move(object)).handle;
}

std::uint32_t qv::WaitingObjects::HashOfShape(const MapObject& object)
{
    const PartList<VERTSTC> vertices = object.Parts().visible;
    // Only the first vertex goes into the hash; lines that start at the same point meet there and
    // AreDuplicates decides. Without vertices the code number is used, its top bit set to keep it
    // apart from ordinary point indexes: 7 becomes 0x80000007.
    const std::uint32_t first =
        vertices.empty() ? static_cast<std::uint32_t>(object.code->number) | 0x80000000 : vertices.front().point;
    return FlatHash<OBJHANDLE>::Shorten(HashOf(first)); // neighbours in the table of points far from each other
}

bool qv::WaitingObjects::HasSame(const MapObject& object) const
{
    const auto isSame = [&](OBJHANDLE handle) { return AreDuplicates(Table(handle.Kind())[PlaceOf(handle)], object); };
    return object.Kind() >= ObjectKind::Line && shapes_.Find(HashOfShape(object), isSame);
}

void qv::WaitingObjects::NoteShape(OBJHANDLE object)
{
    // The entry stays under the hash of the present first vertex, so the shape should be final by
    // now.
    if (object.Kind() >= ObjectKind::Line)
        shapes_.Insert(HashOfShape(Record(object)), object);
}

void qv::WaitingObjects::ErasePoint(OBJHANDLE point)
{
    // Taking the record out of the table would shift all later points and make their handles
    // wrong.
    Record(point).flags |= ObjectFlag::Erased;
    places_.Erase(static_cast<std::uint32_t>(PlaceOf(point)));
}

void qv::WaitingObjects::ChangeRelations(OBJHANDLE handle, const std::function<void(MapObject&)>& change)
{
    MapObject& object = Record(handle);
    const std::vector<OBJRELSTC> before = object.Parts().relations;
    change(object);
    // A relation of the object to itself is dropped before the comparison, or the loop below would
    // add its reverse to the same object.
    if (std::ranges::find(object.Parts().relations, handle, &OBJRELSTC::other) != object.Parts().relations.end())
        std::erase_if(object.EditParts().relations, [&](const OBJRELSTC& entry) { return entry.other == handle; });
    const std::vector<OBJRELSTC> after = SortedByLink(object.Parts().relations);
    std::vector<OBJRELSTC> added;
    // Both lists must be sorted by the same key for this. With A before and A and B after, only B
    // is left; relations that were taken away are not passed on to the other end.
    std::ranges::set_difference(after, SortedByLink(before), std::back_inserter(added), {}, LinkKey, LinkKey);
    // The other end must be waiting here as well, since Record finds nothing else. Seen from there
    // the roles are swapped, hence the negation.
    for (const OBJRELSTC& entry : added)
        Record(entry.other).EditParts().relations.push_back({entry.relation, handle, !entry.otherIsFirst});
}

bool qv::WaitingObjects::PrepareAll(const Preparation& prepare, const std::function<bool()>& goesOn)
{
    constexpr std::size_t blockSize = 1024;
    // Lines are finished before areas begin, and a stop among the lines leaves the areas
    // untouched. An empty table counts as done.
    return std::ranges::all_of(std::array{ObjectKind::Line, ObjectKind::Area}, [&](ObjectKind kind) {
        std::vector<MapObject>& table = Table(kind);
        const auto prepareBlock = [&](std::size_t begin, std::size_t end) {
            std::ranges::for_each(std::span(table).subspan(begin, end - begin), prepare);
        };
        return table.empty() || ForBlocks(table.size(), blockSize, prepareBlock, [&](double) { return goesOn(); });
    });
}

std::vector<MapObject> qv::WaitingObjects::TakeAll()
{
    std::size_t count = 0;
    for (const std::vector<MapObject>& table : tables_)
        count += table.size();
    std::vector<MapObject> objects;
    objects.reserve(count);
    // Going through the kinds in order, and through each table as it was filled, keeps the
    // sequence that the handles were given in.
    for (std::vector<MapObject>& table : tables_)
        std::ranges::move(std::exchange(table, {}), std::back_inserter(objects));
    return objects;
}
