#include "core/exchange/waitingobjects.h"

#include "core/database/relationlinks.h"
#include "qvcommon/base/parallel.h"
#include "qvcommon/text/polish.h"

#include <algorithm>
#include <iterator>

const MapObject* qv::WaitingObjects::GetLiveObject(OBJHANDLE handle) const
{
    const auto kind = static_cast<std::size_t>(handle.Kind());
    if (kind >= tables_.size() || handle.Index() >= tables_[kind].size())
        return nullptr;
    const MapObject& object = tables_[kind][handle.Index()];
    return object.IsLive() ? &object : nullptr;
}

const MapObject* qv::WaitingObjects::FindByIdentifier(std::string_view identifier) const
{
    const OBJHANDLE* found = identifiers_.Find(identifiers_.HashOf(identifier), [&](OBJHANDLE handle) {
        const MapObject* object = GetLiveObject(handle);
        return object && object->ValueOf("_identifier") == identifier;
    });
    return found ? GetLiveObject(*found) : nullptr;
}

qv::WaitingObjects::Added qv::WaitingObjects::Add(MapObject object)
{
    const ObjectKind kind = object.Kind();
    if (object.IsVertexPoint()) {
        OBJHANDLE there;
        ForEachPointNear(object.position, 0, [&](const MapObject& point) {
            if (point.code == object.code && point.active == object.active && (!there || point.handle < there))
                there = point.handle;
        });
        if (there)
            return {there, false};
    }
    std::vector<MapObject>& table = Table(kind);
    object.handle = OBJHANDLE(kind, static_cast<std::uint32_t>(table.size()));
    object.original = {};
    if (kind == ObjectKind::Point)
        places_.Add(object.position);
    if (const std::string_view identifier = object.ValueOf("_identifier"); !identifier.empty())
        identifiers_.Insert(identifiers_.HashOf(identifier), object.handle);
    return {table.emplace_back(std::move(object)).handle, true};
}

std::uint32_t qv::WaitingObjects::HashOfShape(const MapObject& object)
{
    const PartList<VERTSTC> vertices = object.Parts().visible;
    const std::uint32_t first =
        vertices.empty() ? static_cast<std::uint32_t>(object.code->number) | 0x80000000 : vertices.front().point;
    return std::max(1u, first * 0x9E3779B1); // neighbours in the table of points far from each other
}

bool qv::WaitingObjects::HasSame(const MapObject& object) const
{
    const auto isSame = [&](OBJHANDLE handle) {
        const MapObject* other = GetLiveObject(handle);
        return other && other->code == object.code && other->Parts().visible == object.Parts().visible &&
               EqualNoCase(other->ValueOf("_number"), object.ValueOf("_number")) &&
               EqualNoCase(other->ValueOf("NRI"), object.ValueOf("NRI"));
    };
    return object.Kind() >= ObjectKind::Line && shapes_.Find(HashOfShape(object), isSame);
}

void qv::WaitingObjects::NoteShape(OBJHANDLE object)
{
    if (object.Kind() >= ObjectKind::Line)
        shapes_.Insert(HashOfShape(Record(object)), object);
}

void qv::WaitingObjects::ErasePoint(OBJHANDLE point)
{
    Record(point).flags |= ObjectFlag::Erased;
    places_.Erase(point.Index());
}

void qv::WaitingObjects::ChangeRelations(OBJHANDLE handle, const std::function<void(MapObject&)>& change)
{
    MapObject& object = Record(handle);
    const std::vector<OBJRELSTC> before = object.Parts().relations;
    change(object);
    const std::vector<OBJRELSTC> after = SortedByLink(object.Parts().relations);
    std::vector<OBJRELSTC> added;
    std::ranges::set_difference(after, SortedByLink(before), std::back_inserter(added), {}, LinkKey, LinkKey);
    for (const OBJRELSTC& entry : added)
        if (entry.other != handle)
            Record(entry.other).EditParts().relations.push_back({entry.relation, handle, !entry.otherIsFirst});
}

void qv::WaitingObjects::CompleteAll(const Completion& complete)
{
    constexpr std::size_t blockSize = 1024;
    const VertexPositions positionOf = [this](const VERTSTC& vertex) {
        const MapObject* point = GetLiveObject(OBJHANDLE(ObjectKind::Point, vertex.point));
        return point ? point->position : CQvPoint2();
    };
    for (std::vector<MapObject>& table : tables_)
        ForBlocks(table.size(), blockSize, [&](std::size_t begin, std::size_t end) {
            for (std::size_t i = begin; i < end; ++i)
                if (table[i].IsLive() && !table[i].IsVertexPoint())
                    complete(table[i], positionOf);
        });
}

std::vector<MapObject> qv::WaitingObjects::TakeAll()
{
    std::size_t count = 0;
    for (const std::vector<MapObject>& table : tables_)
        count += table.size();
    std::vector<MapObject> objects;
    objects.reserve(count);
    for (std::vector<MapObject>& table : tables_)
        std::ranges::move(std::exchange(table, {}), std::back_inserter(objects));
    *this = {};
    return objects;
}
