// Taking a whole job at once, and binding it to another register.
#include "core/database/blocksymbols.h"
#include "core/database/gdatabasecontent.h"
#include "core/register/coderegister.h"
#include "qvcommon/base/parallel.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"

#include <algorithm>
#include <unordered_set>
#include <utility>

namespace {

using Tables = std::array<qv::RecordTable, 5>;

MapObject* FindIn(Tables& tables, OBJHANDLE handle)
{
    const auto kind = static_cast<std::size_t>(handle.Kind());
    return kind < tables.size() && handle.Index() < tables[kind].Size() ? &tables[kind][handle.Index()] : nullptr;
}

// On all cores. `visit` gets the record and a place for what it found; gives the places, in the order of the tables.
template <typename Found, typename Visit>
std::vector<Found> GatherFromRecords(Tables& tables, Visit visit)
{
    constexpr std::size_t blockSize = 8192;
    std::vector<Found> all;
    for (qv::RecordTable& table : tables) {
        const std::size_t first = all.size();
        all.resize(first + (table.Size() + blockSize - 1) / blockSize);
        qv::ForBlocks(table.Size(), blockSize, [&](std::size_t begin, std::size_t end) {
            for (std::size_t i = begin; i < end; ++i)
                visit(table[i], all[first + begin / blockSize]);
        });
    }
    return all;
}

template <typename Visit>
void ForEachRecord(Tables& tables, Visit visit)
{
    for (qv::RecordTable& table : tables)
        for (std::size_t i = 0; i < table.Size(); ++i)
            visit(table[i]);
}

// A vertex without a point would be a hole in every later computation.
CQvError CheckVertices(Tables& tables)
{
    const std::size_t points = tables[static_cast<std::size_t>(ObjectKind::Point)].Size();
    const auto errors = GatherFromRecords<CQvError>(tables, [points](const MapObject& object, CQvError& error) {
        for (const std::vector<VERTSTC>* list : {&object.Parts().visible, &object.Parts().primary})
            if (std::ranges::any_of(*list, [points](const VERTSTC& vertex) { return vertex.point >= points; }))
                error = CQvError("Obiekt nie ma wszystkich wierzchołków!"_pl, object.code->name);
    });
    const auto first = std::ranges::find_if(errors, &CQvError::IsError);
    return first == errors.end() ? CQvError() : *first;
}

// Without its original version an object only cannot go back.
void DropLostOriginals(Tables& tables)
{
    std::unordered_set<OBJHANDLE> taken;
    ForEachRecord(tables, [&](MapObject& object) {
        if (!object.original)
            return;
        const MapObject* original = FindIn(tables, object.original);
        const bool isOriginal = original && object.original.Kind() == object.Kind() &&
                                original->flags.Has(ObjectFlag::Original) && !object.flags.Has(ObjectFlag::Original);
        // Going back to an erased one, or to one that another object went back to, would lose the object.
        if (!isOriginal ||
            (object.IsLive() && (original->flags.Has(ObjectFlag::Erased) || !taken.insert(object.original).second)))
            object.original = {};
    });
}

struct Link
{
    const RELATIONSTC* relation;
    OBJHANDLE first, second;
    OBJHANDLE owner; // whose list holds it

    friend auto operator<=>(const Link&, const Link&) = default;
};

// Older files may hold a relation on one side only, or to an object that is gone.
void CompleteRelations(Tables& tables)
{
    const auto found = GatherFromRecords<std::vector<Link>>(tables, [&](MapObject& object, std::vector<Link>& links) {
        if (!object.IsLive() || object.Parts().relations.empty())
            return;
        std::erase_if(object.EditParts().relations, [&](const OBJRELSTC& entry) {
            const MapObject* other = FindIn(tables, entry.other);
            return !entry.relation || !other || !other->IsLive() || other == &object;
        });
        DropRepeatedRelations(object.EditParts().relations);
        for (const OBJRELSTC& entry : object.Parts().relations)
            links.push_back({entry.relation, entry.otherIsFirst ? entry.other : object.handle,
                             entry.otherIsFirst ? object.handle : entry.other, object.handle});
    });
    std::vector<Link> links;
    for (const std::vector<Link>& ofBlock : found)
        links.insert(links.end(), ofBlock.begin(), ofBlock.end());
    std::ranges::sort(links);
    for (std::size_t i = 0; i < links.size(); ++i) {
        const Link& link = links[i];
        const bool ownerIsFirst = link.owner == link.first;
        const OBJHANDLE other = ownerIsFirst ? link.second : link.first;
        const Link mirror{link.relation, link.first, link.second, other};
        if (!std::ranges::binary_search(links, mirror))
            FindIn(tables, other)->EditParts().relations.push_back({link.relation, link.owner, ownerIsFirst});
    }
}

// Files of the centre name no original versions: the common identifier ties them to their live objects.
void LinkOriginals(Tables& tables)
{
    std::unordered_map<std::string_view, OBJHANDLE> originals;
    std::vector<OBJHANDLE> linked;
    ForEachRecord(tables, [&](const MapObject& object) {
        if (object.flags.Has(ObjectFlag::Original) && !object.flags.Has(ObjectFlag::Erased))
            if (const std::string_view identifier = object.ValueOf("_identifier"); !identifier.empty())
                originals[identifier] = object.handle;
        if (object.original)
            linked.push_back(object.original);
    });
    if (originals.empty())
        return;
    std::ranges::sort(linked);
    ForEachRecord(tables, [&](MapObject& object) {
        if (!object.IsLive() || object.original || object.Parts().attributes.empty())
            return;
        const auto found = originals.find(object.ValueOf("_identifier"));
        if (found != originals.end() && found->second.Kind() == object.Kind() &&
            !std::ranges::binary_search(linked, found->second))
            object.original = found->second;
    });
}

void IdentifyNewObjects(const CGDatabase& database, Tables& tables)
{
    const auto nameless =
        GatherFromRecords<std::vector<MapObject*>>(tables, [](MapObject& object, std::vector<MapObject*>& found) {
            if (object.IsLive() && !object.IsVertexPoint() && !object.original && object.ValueOf("_identifier").empty())
                found.push_back(&object);
        });
    for (const std::vector<MapObject*>& ofBlock : nameless)
        for (MapObject* object : ofBlock)
            AssignNewIdentifier(database, *object);
}

} // namespace

void CGDatabase::Content::TakeTables(Tables tables)
{
    store.Load(std::move(tables));
    FindRelationsBefore();
    // Whoever wrote the file may have measured otherwise, had no fields for it, or left gaps between repetitions.
    store.UpdateAll([this](MapObject& object) {
        if (!object.code || object.flags.Has(ObjectFlag::Erased) || object.IsVertexPoint())
            return;
        const std::size_t valuesBefore = object.Parts().attributes.size();
        Refresh(object);
        if (object.Parts().attributes.size() > valuesBefore)
            object.EditParts().attributes.shrink_to_fit();
    });
}

CQvError CGDatabase::Load(JobData job, std::vector<MapObject> objects)
{
    Tables tables;
    for (MapObject& object : std::exchange(objects, {})) { // their memory is needed for the indexes
        const ObjectKind kind = object.Kind();
        if (kind == ObjectKind::None)
            return CQvError("Obiekt bez kodu!"_pl).SetErrFileAndLine();
        qv::RecordTable& table = tables[static_cast<std::size_t>(kind)];
        object.handle = OBJHANDLE(kind, static_cast<std::uint32_t>(table.Size()));
        object.flags = Content::Settled(object.flags);
        table.Append(std::move(object));
    }
    if (CQvError error = CheckVertices(tables); error.IsError())
        return error.SetErrFileAndLine();
    DropLostOriginals(tables);
    CompleteRelations(tables);
    LinkOriginals(tables);
    IdentifyNewObjects(*this, tables);
    content_->job = std::move(job);
    content_->TakeTables(std::move(tables));
    ChangeNotice notice;
    notice.everything = true;
    content_->Notify(notice);
    return {};
}

// --- Another register

namespace {

// A copy of the object with everything from another register, or the name that is missing there.
qv::Result<MapObject> Bound(const MapObject& object, const CGCodeRegister& codeRegister)
{
    const auto missing = [&object](const std::string& name) {
        return CQvError(qv::Format("Kod '%s': w nowym rejestrze brak '%s'."_pl, object.code->name, name));
    };
    MapObject bound = object;
    bound.code = codeRegister.GetCodeByName(object.code->name);
    if (!bound.code || bound.code->type != object.code->type)
        return missing(object.code->name);
    const ObjectParts& parts = object.Parts();
    if (parts.attributes.empty() && parts.relations.empty() && parts.nilReasons.empty())
        return bound;
    const auto bindField = [&](const FIELDDEFSTC*& field) {
        return (field = codeRegister.GetCodeFieldDef(field->name, bound.code)) != nullptr;
    };
    const auto bindRelation = [&](const RELATIONSTC*& relation) {
        return (relation = codeRegister.GetRelation(relation->name)) != nullptr;
    };
    for (ATTRVALSTC& value : bound.EditParts().attributes)
        if (const std::string& name = value.field->name; !bindField(value.field))
            return missing(name);
    for (OBJRELSTC& entry : bound.EditParts().relations)
        if (const std::string& name = entry.relation->name; !bindRelation(entry.relation))
            return missing(name);
    for (NILREASONSTC& reason : bound.EditParts().nilReasons)
        if (const std::string& name = reason.field ? reason.field->name : reason.relation->name;
            !(reason.field ? bindField(reason.field) : bindRelation(reason.relation)))
            return missing(name);
    return bound;
}

} // namespace

CQvError CGDatabase::SetRegister(const CGCodeRegister& codeRegister)
{
    Tables tables;
    for (std::size_t kind = 1; kind < tables.size(); ++kind) {
        const qv::RecordTable& table = content_->store.Table(static_cast<ObjectKind>(kind));
        for (std::size_t i = 0; i < table.Size(); ++i) {
            qv::Result<MapObject> bound = Bound(table[i], codeRegister);
            if (bound.IsError())
                return bound.error.SetErrFileAndLine();
            tables[kind].Append(std::move(bound.value));
        }
    }
    qv::MoveBlocksTo(codeRegister, content_->drawing);
    content_->codeRegister = &codeRegister;
    content_->TakeTables(std::move(tables));
    ChangeNotice notice;
    notice.everything = true;
    content_->Notify(notice);
    return {};
}
