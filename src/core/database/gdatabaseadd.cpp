// How objects enter a job. One that is drawn, a million from a file, and all of them when a job is opened get the same.
#include "core/database/gdatabasecontent.h"
#include "core/database/geometry.h"
#include "core/database/groupoccurrences.h"
#include "core/database/partspacker.h"
#include "core/database/positioncheck.h"
#include "core/register/coderegister.h"
#include "qvcommon/base/parallel.h"
#include "qvcommon/text/polish.h"

#include <QUuid>

#include <algorithm>

using Tables = qv::ObjectStore::Tables;

// --- What an object gets

void SetFieldText(const qv::JobBasis& job, MapObject& object, std::string_view field, std::string_view text)
{
    // An equal value leaves before EditParts, so the object's parts stay untouched and no text
    // goes to the pool.
    if (object.ValueOf(field) == text)
        return;
    if (const FIELDDEFSTC* definition = job.codes.GetCodeFieldDef(field, object.code))
        SetEntry(object.EditParts().attributes, *definition, job.texts.Add(text));
}

// Works only from the basis and the object. That lets CompleteRecords run it on records that are
// in no store yet, with points from its own tables.
void CGDatabase::Content::Complete(const qv::JobBasis& basis, MapObject& object)
{
    object.flags = Settled(object.flags);
    if (object.IsVertexPoint())
        return;
    // The centre does not know an object without one, so it counts as entered here.
    if (object.IsLive() && !object.original && object.ValueOf(SystemField::Identifier).empty()) {
        SetFieldText(basis, object, SystemField::Identifier,
                     qv::ToUpper(QUuid::createUuid().toString(QUuid::Id128).toStdString()));
        // Settled has run above, before Entered was set, so Graphic is taken off directly here.
        object.flags = object.flags.Without(ObjectFlag::Graphic) | ObjectFlag::Entered;
    }
    CompactGroupOccurrences(object);
    RefreshMeasures(basis, object);
    DropContradictedNilReasons(object);
}

void CGDatabase::Content::CompleteNew(const qv::JobBasis& basis, MapObject& object, qv::PooledText now)
{
    // Only empty dates are filled, so an object that brings its dates from a file keeps them. A
    // code without the field gets no entry.
    for (const std::string_view date : {SystemField::CreationDate, SystemField::ModificationDate})
        if (!object.IsVertexPoint() && object.ValueOf(date).empty())
            if (const FIELDDEFSTC* field = basis.codes.GetCodeFieldDef(date, object.code))
                SetEntry(object.EditParts().attributes, *field, now);
    Complete(basis, object);
}

// --- One

bool CGDatabase::Content::HasDuplicate(const MapObject& object) const
{
    // A vertex narrows the search: an object with visible vertices is compared with the users of
    // its first one's point. Without vertices, the objects of the same code and active state are
    // tried. Kinds below Line count as no duplicates.
    const auto isSame = [&](OBJHANDLE other) { return AreDuplicates(*store.Find(other), object); };
    const PartList<VERTSTC> vertices = object.Parts().visible;
    if (object.Kind() < ObjectKind::Line)
        return false;
    return vertices.empty() ? std::ranges::any_of(store.ObjectsOfCode(*object.code, object.active), isSame)
                            : std::ranges::any_of(store.UsersOfPoint(vertices.front().point), isSame);
}

// An original version may have come before its object.
OBJHANDLE CGDatabase::Content::FindFreeOriginal(const MapObject& object) const
{
    const std::string_view identifier = object.ValueOf(SystemField::Identifier);
    const MapObject* original = identifier.empty() ? nullptr : store.FindByIdentifier(identifier, true);
    // A version that a live object already names is taken. One of another kind with the same
    // identifier does not fit either.
    const bool isFree = original && original->Kind() == object.Kind() && !store.LiveVersionOf(original->handle);
    return isFree ? original->handle : OBJHANDLE();
}

bool CGDatabase::Admit(MapObject& object, AddMode mode) const
{
    // The tests come before the first assignment, so a refused object keeps its handle and flags.
    // An admitted one loses the handle and marks of its former life.
    const Content& content = *content_;
    if (object.Kind() == ObjectKind::None || (mode.checkPosition && CheckObjectCoordinates(*this, object).IsError()) ||
        (mode.refuseDuplicates && content.HasDuplicate(object)))
        return false;
    object.handle = {};
    object.original = content.FindFreeOriginal(object);
    object.flags.Set(ObjectFlag::Erased | ObjectFlag::Original, false);
    if (!object.IsVertexPoint())
        object.flags |= content.ChangeMark();
    return true;
}

OBJHANDLE CGDatabase::AddObject(MapObject object, AddMode mode)
{
    Content& content = *content_;
    // Both tests stand before Begin, so a refusal gives an empty handle and leaves the store
    // alone.
    if (!Admit(object, mode) || content.CheckVertices(object).IsError())
        return {};
    // A line on a removed point could not be handed in.
    if (object.IsVertexPoint())
        if (const MapObject* there = content.store.FindPoint(*object.code, object.position, object.active))
            return there->handle;

    // Relations that cannot stand go first; an object that loses its last one here gets no
    // relation mark.
    content.DropInvalidRelations(object);
    if (!object.Parts().relations.empty())
        object.flags |= content.RelationMark();
    Content::CompleteNew(*this, object, content.Now());

    Operation operation = content.Begin();
    // Partners need the new handle, so they are updated after Append. The empty list stands for
    // the relations before, which makes each one count as added. They are read from the store
    // because the object was moved away.
    const OBJHANDLE handle = content.store.Append(std::move(object));
    content.UpdatePartners(handle, {}, content.store.Find(handle)->Parts().relations);
    operation.Commit();
    return handle;
}

OBJHANDLE CGDatabase::AddVertexPoint(const CQvPoint2& position, AddMode mode, const CODESTC* user)
{
    const CGCodeRegister& codes = *content_->codeRegister;
    // The vertex code depends on the user's code where one is given; without a vertex code the
    // result is an empty handle.
    const CODESTC* code = user ? codes.GetVertexPointCode(*user) : codes.GetVertexPointCode();
    return code ? AddObject(MapObject(*code, position), mode) : OBJHANDLE();
}

// --- Many

void CGDatabase::Content::CompleteRecords(const CQvUcs& ucs, Tables& tables, const qv::ObjectStore::Sizes& from,
                                          const Completion& complete) const
{
    // The points come from the given tables, not from the store, since new lines may stand on
    // points that are new themselves.
    const qv::JobBasis basis{ucs, *codeRegister, tables[static_cast<std::size_t>(ObjectKind::Point)], texts};
    // Each kind waits for the one before: lines are measured on their points.
    for (std::size_t kind = 0; kind < tables.size(); ++kind) {
        qv::RecordTable& table = tables[kind];
        // Blocks count from the first new record. With from[kind] at 100 and a table of 350, 250
        // records are shared out, and begin 0 means record 100.
        qv::ForBlocks(table.Size() - from[kind], qv::RecordTable::BlockSize, [&](std::size_t begin, std::size_t end) {
            // Each block has its own room and packer, so blocks that run at the same time share
            // neither.
            qv::Arena::Room room(texts.Memory());
            qv::PartsPacker packer(room);
            for (std::size_t i = from[kind] + begin; i < from[kind] + end; ++i) {
                // Erased records and those without a code are not completed, but their parts are
                // packed like the others.
                if (table[i].code && !table[i].flags.Has(ObjectFlag::Erased))
                    complete(basis, table[i]);
                table[i].PackParts(packer);
            }
        });
    }
}

bool CGDatabase::AddObjects(std::vector<MapObject> objects, const std::function<bool()>& goesOn)
{
    Content& content = *content_;
    const auto complete = [now = content.Now()](const qv::JobBasis& basis, MapObject& object) {
        Content::CompleteNew(basis, object, now);
    };
    // The short way appends straight into the store. Neither way runs the tests of Admit or
    // updates partners as AddObject does.
    if (!content.store.NeedsNewIndexes(objects.size())) {
        Operation operation = content.Begin();
        for (MapObject& object : objects) {
            complete(*this, object);
            content.store.Append(std::move(object));
        }
        operation.Commit();
        return true;
    }
    // Windows show the job meanwhile. So the objects go into a second store, which has the same records before them.
    qv::ObjectStore larger;
    const auto add = [&] {
        Tables tables = content.store.ShareTables();
        qv::AppendByKind(tables, std::move(objects));
        // The job's store still has its old sizes here, so only the records behind them are
        // completed.
        content.CompleteRecords(content.job.ucs, tables, content.store.GetSizes(), complete);
        larger.Load(std::move(tables));
    };
    // Until GiveWayTo the job keeps its own store; when RunAside gives false, the larger one is
    // simply dropped.
    if (!qv::RunAside(add, goesOn))
        return false;
    Operation operation = content.Begin();
    content.store.GiveWayTo(std::move(larger));
    operation.Commit();
    return true;
}
