// Taking a whole job at once, and binding it to another register.
#include "core/database/blocksymbols.h"
#include "core/database/gdatabasecontent.h"
#include "core/database/objectset.h"
#include "core/database/partspacker.h"
#include "core/database/unknownvalues.h"
#include "core/register/coderegister.h"
#include "qvcommon/base/parallel.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"

#include <algorithm>
#include <mutex>

namespace {

using Tables = qv::ObjectStore::Tables;

MapObject* FindIn(Tables& tables, OBJHANDLE handle)
{
    // Kind and index are both checked against the tables, so a handle that a file made up gives
    // nullptr instead of a read past the end.
    const auto kind = static_cast<std::size_t>(handle.Kind());
    return kind < tables.size() && handle.Index() < tables[kind].Size() ? &tables[kind][handle.Index()] : nullptr;
}

// GatherFromRecords and BlockOf both divide by this; they must use the same size, or a lookup
// lands in the wrong place.
constexpr std::size_t blockSize = 8192;

// On all cores. `visit` gets the record and a place for what it found; gives the places, in the order of the tables.
template <typename Found, typename Visit>
std::vector<Found> GatherFromRecords(Tables& tables, Visit visit)
{
    std::vector<Found> all;
    for (qv::RecordTable& table : tables) {
        // The places of a table begin where those of the table before it end.
        const std::size_t first = all.size();
        // Rounded up: 10000 records take (10000 + 8191) / 8192 = 2 places, an empty table takes
        // none. The resize comes before the blocks start, so the references handed to `visit` hold
        // while they run.
        all.resize(first + (table.Size() + blockSize - 1) / blockSize);
        // A block writes to its own place alone, which is why no lock is needed. The place is
        // found by begin / blockSize, so blocks have to start at multiples of blockSize.
        qv::ForBlocks(table.Size(), blockSize, [&](std::size_t begin, std::size_t end) {
            for (std::size_t i = begin; i < end; ++i)
                visit(table[i], all[first + begin / blockSize]);
        });
    }
    return all;
}

// Which of those places holds what was found in the record.
std::size_t BlockOf(const Tables& tables, OBJHANDLE handle)
{
    // Repeats the count of GatherFromRecords, so the tables must have the same sizes as then. With
    // 10000 records in the tables of lower kinds, all in one table, index 9000 gives 9000 / 8192 =
    // 1, plus 2 places before it: place 3.
    std::size_t block = handle.Index() / blockSize;
    for (std::size_t kind = 0; kind < static_cast<std::size_t>(handle.Kind()); ++kind)
        block += (tables[kind].Size() + blockSize - 1) / blockSize;
    return block;
}

// In the order of the tables.
template <typename IsWanted>
std::vector<MapObject*> FindRecords(Tables& tables, IsWanted isWanted)
{
    // `isWanted` runs on several threads at once and must not change anything shared.
    const auto found =
        GatherFromRecords<std::vector<MapObject*>>(tables, [&](MapObject& object, std::vector<MapObject*>& ofBlock) {
            if (isWanted(object))
                ofBlock.push_back(&object);
        });
    // Joining the lists by block keeps the order of the tables, whichever thread was done first.
    // The pointers lead into the tables and hold as long as no records are added there.
    std::vector<MapObject*> all;
    for (const std::vector<MapObject*>& ofBlock : found)
        all.insert(all.end(), ofBlock.begin(), ofBlock.end());
    return all;
}

// A vertex without a point would be a hole in every later computation.
CQvError CheckVertices(Tables& tables)
{
    // A vertex names its point by index in this table, so an index equal to the size is already
    // out of range.
    const std::size_t points = tables[static_cast<std::size_t>(ObjectKind::Point)].Size();
    // The message reads the name of the object's code; Load therefore turns away records of kind
    // None before it calls this.
    const auto errors = GatherFromRecords<CQvError>(tables, [points](const MapObject& object, CQvError& error) {
        for (const VERTSTC& vertex : object.Parts().Vertices())
            if (vertex.point >= points)
                error = CQvError("Obiekt nie ma wszystkich wierzchołków!"_pl, object.code->name);
    });
    // The first place with an error wins, so the same file gives the same message however the
    // threads ran.
    const auto first = std::ranges::find_if(errors, &CQvError::IsError);
    return first == errors.end() ? CQvError() : *first;
}

// Without its original version an object only cannot go back.
void DropLostOriginals(Tables& tables)
{
    qv::ObjectSet taken;
    // This loop runs on one thread in the order of the tables: when two live objects name the same
    // original, the earlier one keeps it and the later one loses its link.
    for (MapObject* object : FindRecords(tables, [](const MapObject& one) { return bool(one.original); })) {
        const MapObject* original = FindIn(tables, object->original);
        // An original has to be of the same kind and marked as one, and the object itself must not
        // be an original, so versions don't form chains.
        const bool isOriginal = original && object->original.Kind() == object->Kind() &&
                                original->flags.Has(ObjectFlag::Original) && !object->flags.Has(ObjectFlag::Original);
        // Going back to an erased one, or to one that another object went back to, would lose the object.
        if (!isOriginal ||
            (object->IsLive() && (original->flags.Has(ObjectFlag::Erased) || !taken.Insert(object->original))))
            object->original = {};
    }
}

// One side's view of a relation. Both sides give the same relation, first and second, and differ
// in the owner alone; so the other side's entry can be looked up by exchanging the owner.
struct Link
{
    const RELATIONSTC* relation;
    OBJHANDLE first, second;
    OBJHANDLE owner; // whose list holds it

    // Compares the members in the order they are declared; sorting and the binary search in
    // CompleteRelations both rest on it.
    friend auto operator<=>(const Link&, const Link&) = default;
};

// Older files may hold a relation on one side only, or to an object that is gone.
void CompleteRelations(Tables& tables)
{
    // Blocks run at once, so a visit edits its own object's list and asks of others just whether
    // they live, which nothing here changes.
    auto found = GatherFromRecords<std::vector<Link>>(tables, [&](MapObject& object, std::vector<Link>& links) {
        if (!object.IsLive() || object.Parts().relations.empty())
            return;
        // An entry is lost when it has no relation, leads outside the tables or to an erased
        // object, or ties the object to itself.
        const auto isLost = [&](const OBJRELSTC& entry) {
            const MapObject* other = FindIn(tables, entry.other);
            return !entry.relation || !other || !other->IsLive() || other == &object;
        };
        // Looks first, so that parts with nothing to remove are not opened for editing.
        if (std::ranges::any_of(object.Parts().relations, isLost))
            std::erase_if(object.EditParts().relations, isLost);
        DropRepeatedRelations(object);
        // If A lists B with otherIsFirst set, the link is (B, A) owned by A. B's own entry for A
        // has the mark unset and gives (B, A) owned by B.
        for (const OBJRELSTC& entry : object.Parts().relations)
            links.push_back({entry.relation, entry.otherIsFirst ? entry.other : object.handle,
                             entry.otherIsFirst ? object.handle : entry.other, object.handle});
    });
    // Blocks of one: the number that comes in as the begin is the place itself.
    const auto forEachBlock = [&found](auto work) {
        qv::ForBlocks(found.size(), 1, [&](std::size_t block, std::size_t) { work(found[block]); });
    };
    // Has to be finished for all places before the next pass, which searches in the lists of other
    // blocks.
    forEachBlock([](std::vector<Link>& links) { std::ranges::sort(links); });
    // The other side of each link, where that is missing.
    std::mutex guard;
    std::vector<Link> missing;
    forEachBlock([&](const std::vector<Link>& links) {
        for (const Link& link : links) {
            const OBJHANDLE other = link.owner == link.first ? link.second : link.first;
            const Link mirror{link.relation, link.first, link.second, other};
            // The other object's links were noted in the place of its own block, so that one list
            // is enough to search.
            if (std::ranges::binary_search(found[BlockOf(tables, other)], mirror))
                continue;
            // `missing` is shared by the threads, while the lists in `found` are merely read by
            // now.
            const std::lock_guard lock(guard);
            missing.push_back(mirror);
        }
    });
    // Threads add in no fixed order; sorting makes the order of the new entries independent of it.
    std::ranges::sort(missing);
    // On one thread, since several links may go to the same object. FindIn gives an object here,
    // because links to lost ones were dropped above.
    for (const Link& link : missing) {
        // The owner is now the side that lacked the entry. If it is first, the other one is second
        // and otherIsFirst stays unset.
        const bool ownerIsFirst = link.owner == link.first;
        FindIn(tables, link.owner)
            ->EditParts()
            .relations.push_back({link.relation, ownerIsFirst ? link.second : link.first, !ownerIsFirst});
    }
}

// Files of the centre name no original versions: the common identifier ties them to their live objects.
void LinkOriginals(Tables& tables)
{
    // The keys are views of the identifiers inside the records. They hold because the loop below
    // changes nothing but the link to the original.
    std::unordered_map<std::string_view, OBJHANDLE> originals;
    std::vector<OBJHANDLE> linked;
    for (const MapObject* object : FindRecords(
             tables, [](const MapObject& one) { return one.original || one.flags.Has(ObjectFlag::Original); })) {
        // Of several unerased originals with one identifier, the last in the order of the tables
        // is kept.
        if (object->flags.Has(ObjectFlag::Original) && !object->flags.Has(ObjectFlag::Erased))
            if (const std::string_view identifier = object->ValueOf(SystemField::Identifier); !identifier.empty())
                originals[identifier] = object->handle;
        if (object->original)
            linked.push_back(object->original);
    }
    if (originals.empty())
        return;
    // Sorted for the binary search below, which leaves out originals that another object already
    // names.
    std::ranges::sort(linked);
    for (MapObject* object : FindRecords(tables, [&](const MapObject& one) {
             return one.IsLive() && !one.original && originals.contains(one.ValueOf(SystemField::Identifier));
         })) {
        // The search above let through only identifiers that are in the map, so this adds no empty
        // entry.
        const OBJHANDLE original = originals[object->ValueOf(SystemField::Identifier)];
        if (original.Kind() == object->Kind() && !std::ranges::binary_search(linked, original))
            object->original = original;
    }
}

} // namespace

void CGDatabase::Content::TakeTables(Tables tables)
{
    // Whoever wrote the file may have measured otherwise, had no fields for it, or left gaps between repetitions.
    CompleteRecords(job.ucs, tables, {}, Complete);
    // The new store is filled completely before TakeStore lets it replace the present one.
    qv::ObjectStore next;
    next.Load(std::move(tables));
    TakeStore(std::move(next));
}

void CGDatabase::Content::TakeStore(qv::ObjectStore next)
{
    // The order matters: the former relations are worked out from the new store, and listeners are
    // told last, when both are in place.
    store.GiveWayTo(std::move(next));
    FindRelationsBefore();
    ChangeNotice notice;
    notice.everything = true;
    Notify(notice);
}

CQvError CGDatabase::Load(JobData job, std::vector<MapObject> objects)
{
    Tables tables;
    qv::AppendByKind(tables, std::move(objects));
    // Must come first: later steps read the code of a record without asking whether there is one.
    if (tables[static_cast<std::size_t>(ObjectKind::None)].Size() > 0)
        return CQvError("Obiekt bez kodu!"_pl).SetErrFileAndLine();
    if (CQvError error = CheckVertices(tables); error.IsError())
        return error.SetErrFileAndLine();
    // Comes before LinkOriginals, so an object that loses a wrong link here can still find its
    // original by the identifier.
    DropLostOriginals(tables);
    CompleteRelations(tables);
    LinkOriginals(tables);
    // Up to here nothing in the content was touched, so a refused job leaves the present one as it
    // was.
    content_->changedSince = std::exchange(job.changedSince, {});
    // The job goes in before the tables, because TakeTables reads its `ucs`.
    content_->job = std::move(job);
    content_->TakeTables(std::move(tables));
    return {};
}

// --- Another register

namespace {

// A copy of the object with everything from another register, or the name that is missing there.
qv::Result<MapObject> Bound(const MapObject& object, const CGCodeRegister& codeRegister, qv::TextPool& texts)
{
    const auto missing = [&object](const std::string& name) {
        return CQvError(qv::Format("Kod '%s': w nowym rejestrze brak '%s'."_pl, object.code->name, name));
    };
    MapObject bound = object;
    // The name alone is not enough: a code of another type counts as missing, so a record stays in
    // the table of its kind.
    bound.code = codeRegister.GetCodeByName(object.code->name);
    if (!bound.code || bound.code->type != object.code->type)
        return missing(object.code->name);
    const PartsView parts = object.Parts();
    if (parts.attributes.empty() && parts.relations.empty() && parts.nilReasons.empty())
        return bound;
    // Replaces the pointer in place. A field known to the old register must exist for the new
    // code, otherwise the pointer becomes null and the binding fails; an unknown one is taken by
    // name.
    const auto bindField = [&](const FIELDDEFSTC*& field) {
        field = field->isUnknown ? &codeRegister.GetUnknownField(field->name)
                                 : codeRegister.GetCodeFieldDef(field->name, bound.code);
        return field != nullptr;
    };
    // A relation that was unknown takes the new register's own definition if there is one now, and
    // stays unknown otherwise. Name and mark are read first, since the pointer is overwritten.
    const auto bindRelation = [&](const RELATIONSTC*& relation) {
        const bool isUnknown = relation->isUnknown;
        const std::string& name = relation->name;
        relation = codeRegister.GetRelation(name);
        if (!relation && isUnknown)
            relation = &codeRegister.GetUnknownRelation(name);
        return relation != nullptr;
    };
    // The name is taken before the binding, which may leave the pointer null; it belongs to the
    // old register's definition, which must still exist.
    for (ATTRVALSTC& value : bound.EditParts().attributes)
        if (const std::string& name = value.field->name; !bindField(value.field))
            return missing(name);
    for (OBJRELSTC& entry : bound.EditParts().relations)
        if (const std::string& name = entry.relation->name; !bindRelation(entry.relation))
            return missing(name);
    // A reason belongs to a field or, where that is null, to a relation.
    for (NILREASONSTC& reason : bound.EditParts().nilReasons)
        if (const std::string& name = reason.field ? reason.field->name : reason.relation->name;
            !(reason.field ? bindField(reason.field) : bindRelation(reason.relation)))
            return missing(name);
    qv::SettleUnknownValues(codeRegister, *bound.code, bound.EditParts(),
                            [&texts](std::string_view text) { return texts.Add(text); });
    return bound;
}

} // namespace

CQvError CGDatabase::SetRegister(const CGCodeRegister& codeRegister)
{
    // The records are bound aside, so one missing name returns before the store, the drawing or
    // the register is changed.
    Tables tables;
    for (std::size_t kind = 1; kind < tables.size(); ++kind) {
        const qv::RecordTable& table = content_->store.Table(static_cast<ObjectKind>(kind));
        // Erased records are taken along, too: a handle is a kind and an index, so links between
        // objects hold only if no place is skipped.
        for (std::size_t i = 0; i < table.Size(); ++i) {
            qv::Result<MapObject> bound = Bound(table[i], codeRegister, Texts());
            if (bound.IsError())
                return bound.error.SetErrFileAndLine();
            tables[kind].Append(std::move(bound.value));
        }
    }
    qv::MoveBlocksTo(codeRegister, content_->drawing);
    // Kept by address, as are the definitions in the records, so the register must outlive its use
    // here. It is set before TakeTables, whose notice makes listeners read the content.
    content_->codeRegister = &codeRegister;
    content_->TakeTables(std::move(tables));
    return {};
}
