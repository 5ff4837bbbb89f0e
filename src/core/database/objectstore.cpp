#include "core/database/objectstore.h"

#include "core/database/arcextent.h"
#include "qvcommon/base/parallel.h"
#include "qvcommon/text/polish.h"

#include <algorithm>
#include <cassert>
#include <future>

namespace qv {

namespace {

constexpr ObjectFlags CountedFlags = AnyChange;

bool IsCounted(const MapObject& object)
{
    return object.IsLive() && object.flags.HasAny(CountedFlags);
}

std::uint32_t HashOfText(std::string_view text)
{
    return static_cast<std::uint32_t>(std::hash<std::string_view>()(text));
}

// Empty for a record that nobody looks for.
std::string_view IndexedIdentifier(const MapObject& object)
{
    return !object.code || object.flags.Has(ObjectFlag::Erased) || object.IsVertexPoint()
               ? std::string_view()
               : object.ValueOf("_identifier");
}

std::uint32_t HashOfNumber(const CODESTC* code, std::string_view number)
{
    const std::size_t hash = HashNoCase()(number) ^ reinterpret_cast<std::uintptr_t>(code) * 0x9E3779B97F4A7C15ULL;
    return static_cast<std::uint32_t>(hash ^ hash >> 32);
}

bool SameGeometry(const MapObject& a, const MapObject& b)
{
    return a.position == b.position && a.Parts().visible == b.Parts().visible &&
           a.Parts().primary == b.Parts().primary &&
           a.flags.Has(ObjectFlag::Erased) == b.flags.Has(ObjectFlag::Erased) && a.IsLive() == b.IsLive();
}

bool HasSameTexts(const MapObject& a, const MapObject& b)
{
    return a.flags.Has(ObjectFlag::Erased) == b.flags.Has(ObjectFlag::Erased) &&
           std::ranges::all_of(std::array<std::string_view, 3>{"_identifier", "_number", "NRI"},
                               [&](std::string_view field) { return a.ValueOf(field) == b.ValueOf(field); });
}

std::size_t GridOf(ObjectKind kind)
{
    return static_cast<std::size_t>(kind) - static_cast<std::size_t>(ObjectKind::Point);
}

std::size_t ExtentsOf(ObjectKind kind)
{
    return static_cast<std::size_t>(kind) - static_cast<std::size_t>(ObjectKind::Line);
}

} // namespace

OBJHANDLE ObjectStore::Append(MapObject object)
{
    const ObjectKind kind = object.Kind();
    RecordTable& table = tables_[static_cast<std::size_t>(kind)];
    object.handle = OBJHANDLE(kind, static_cast<std::uint32_t>(table.Size()));
    const MapObject& stored = table.Append(std::move(object));
    ListInCode(stored);
    IndexState(stored, true);
    IndexTexts(stored, true);
    IndexShape(stored, true);
    return stored.handle;
}

void ObjectStore::Replace(MapObject next)
{
    MapObject& stored = Record(next.handle);
    Save(stored);
    const bool sameGeometry = SameGeometry(stored, next);
    const bool moved = stored.position != next.position;
    const bool sameCode = stored.code == next.code && stored.IsLive() == next.IsLive();
    if (!sameCode)
        ListInCode(stored);
    // Thousands of objects may share a number, and each removal from the index looks through them.
    const bool sameTexts = sameCode && HasSameTexts(stored, next);
    IndexState(stored, false);
    if (!sameTexts)
        IndexTexts(stored, false);
    if (!sameGeometry)
        IndexShape(stored, false);
    stored = std::move(next);
    if (!sameCode)
        ListInCode(stored);
    IndexState(stored, true);
    if (!sameTexts)
        IndexTexts(stored, true);
    if (!sameGeometry)
        IndexShape(stored, true);
    if (moved && stored.Kind() == ObjectKind::Point)
        ReshapeUsers(stored.handle.Index());
}

void ObjectStore::SetFlags(OBJHANDLE handle, ObjectFlags flags)
{
    MapObject& stored = Record(handle);
    if (stored.flags == flags)
        return;
    constexpr ObjectFlags indexed = ObjectFlag::Erased | ObjectFlag::Original;
    if ((stored.flags & indexed) != (flags & indexed)) {
        MapObject next = stored;
        next.flags = flags;
        Replace(std::move(next));
        return;
    }
    Save(stored);
    changedCount_ -= IsCounted(stored);
    stored.flags = flags;
    changedCount_ += IsCounted(stored);
}

MapObject& ObjectStore::Edit(OBJHANDLE handle)
{
    MapObject& stored = Record(handle);
    Save(stored);
    return stored;
}

// --- Journal

void ObjectStore::Save(const MapObject& record)
{
    Frame& frame = frames_.back();
    if (record.handle.Index() < frame.sizes[static_cast<std::size_t>(record.handle.Kind())])
        frame.before.try_emplace(record.handle, record);
}

void ObjectStore::OpenFrame()
{
    Frame& frame = frames_.emplace_back();
    std::ranges::transform(tables_, frame.sizes.begin(), &RecordTable::Size);
}

ObjectStore::Changes ObjectStore::CloseFrame()
{
    Frame frame = std::move(frames_.back());
    frames_.pop_back();
    Changes changes;
    if (!frames_.empty()) {
        Frame& outer = frames_.back();
        std::erase_if(frame.before, [&outer](const auto& saved) {
            return saved.first.Index() >= outer.sizes[static_cast<std::size_t>(saved.first.Kind())];
        });
        if (outer.before.empty())
            outer.before.swap(frame.before);
        else
            outer.before.merge(frame.before);
        return changes;
    }
    for (const auto& [handle, before] : frame.before) {
        const bool isLive = Record(handle).IsLive();
        if (before.IsLive())
            (isLive ? changes.changed : changes.removed).push_back(handle);
        else if (isLive)
            changes.added.push_back(handle);
    }
    for (std::size_t kind = 1; kind < tables_.size(); ++kind)
        for (std::size_t i = frame.sizes[kind]; i < tables_[kind].Size(); ++i)
            if (tables_[kind][i].IsLive())
                changes.added.push_back(tables_[kind][i].handle);
    for (std::vector<OBJHANDLE>* list : {&changes.added, &changes.changed, &changes.removed})
        std::ranges::sort(*list);
    UpdateCodeLists();
    return changes;
}

void ObjectStore::TakeBackFrame()
{
    Frame frame = std::move(frames_.back());
    frames_.pop_back();
    const auto unindex = [this](const MapObject& object) {
        ListInCode(object);
        IndexState(object, false);
        IndexTexts(object, false);
        IndexShape(object, false);
    };
    for (const auto& [handle, before] : frame.before)
        unindex(Record(handle));
    for (std::size_t kind = 1; kind < tables_.size(); ++kind) {
        for (std::size_t i = frame.sizes[kind]; i < tables_[kind].Size(); ++i)
            unindex(tables_[kind][i]);
        tables_[kind].Truncate(frame.sizes[kind]);
    }
    // All records first: the extent of a line follows from its points.
    for (auto& [handle, before] : frame.before)
        Record(handle) = std::move(before);
    for (const auto& [handle, before] : frame.before) {
        ListInCode(Record(handle));
        IndexState(Record(handle), true);
        IndexTexts(Record(handle), true);
        IndexShape(Record(handle), true);
    }
    if (frames_.empty())
        UpdateCodeLists();
}

// --- Indexes

void ObjectStore::IndexState(const MapObject& object, bool add)
{
    changedCount_ += IsCounted(object) ? (add ? 1 : -1) : 0;
    if (object.original && object.IsLive()) {
        if (add)
            liveVersions_[object.original] = object.handle;
        else
            liveVersions_.erase(object.original);
    }
}

void ObjectStore::IndexTexts(const MapObject& object, bool add)
{
    IndexIdentifier(object, add);
    IndexNumbers(object, add);
}

void ObjectStore::IndexIdentifier(const MapObject& object, bool add)
{
    const std::string_view identifier = IndexedIdentifier(object);
    if (identifier.empty())
        return;
    HandleHash& index = IdentifiersLike(object);
    if (add)
        index.Insert(HashOfText(identifier), object.handle);
    else
        index.Erase(HashOfText(identifier), object.handle);
}

HandleHash& ObjectStore::IdentifiersLike(const MapObject& object)
{
    return object.flags.Has(ObjectFlag::Original) ? originalIdentifiers_ : identifiers_;
}

// Finding the texts takes most of the time, and any thread can do that.
void ObjectStore::IndexAllIdentifiers()
{
    struct Entry
    {
        const MapObject* object;
        std::uint32_t hash;
    };
    constexpr std::size_t blockSize = 8192;
    for (const RecordTable& table : tables_) {
        std::vector<std::vector<Entry>> found((table.Size() + blockSize - 1) / blockSize);
        ForBlocks(table.Size(), blockSize, [&](std::size_t begin, std::size_t end) {
            for (std::size_t i = begin; i < end; ++i)
                if (const std::string_view identifier = IndexedIdentifier(table[i]); !identifier.empty())
                    found[begin / blockSize].push_back({&table[i], HashOfText(identifier)});
        });
        for (const std::vector<Entry>& ofBlock : found)
            for (const Entry& entry : ofBlock)
                IdentifiersLike(*entry.object).Insert(entry.hash, entry.object->handle);
    }
}

void ObjectStore::IndexNumbers(const MapObject& object, bool add)
{
    if (!object.IsLive() || object.Parts().attributes.empty())
        return;
    const auto index = [&](HandleHash& numbers, std::string_view number) {
        if (number.empty())
            return;
        const std::uint32_t hash = HashOfNumber(object.code, number);
        if (add)
            numbers.Insert(hash, object.handle);
        else
            numbers.Erase(hash, object.handle);
    };
    index(numbers_, object.ValueOf("_number"));
    index(previousNumbers_, object.ValueOf("NRI"));
}

void ObjectStore::IndexShape(const MapObject& object, bool add)
{
    if (object.Kind() >= ObjectKind::Line)
        IndexVertices(object, add);
    IndexExtent(object, add);
}

void ObjectStore::IndexVertices(const MapObject& object, bool add)
{
    if (object.flags.Has(ObjectFlag::Erased))
        return;
    for (const std::vector<VERTSTC>* list : {&object.Parts().visible, &object.Parts().primary}) {
        for (const VERTSTC& vertex : *list) {
            if (add)
                pointUse_.Add(vertex.point, object.handle);
            else
                pointUse_.Remove(vertex.point, object.handle);
        }
    }
}

void ObjectStore::IndexExtent(const MapObject& object, bool add)
{
    const ObjectKind kind = object.Kind();
    if (kind < ObjectKind::Point || !object.IsLive())
        return;
    const std::uint32_t index = object.handle.Index();
    SpatialGrid& grid = grids_[GridOf(kind)];
    if (!add) {
        grid.Erase(index);
        return;
    }
    const CQvRect extent = ShapeOf(object);
    if (kind >= ObjectKind::Line) {
        std::vector<CQvRect>& extents = extents_[ExtentsOf(kind)];
        if (index >= extents.size())
            extents.resize(index + 1);
        extents[index] = extent;
    }
    if (!extent.IsEmpty())
        grid.Insert(index, extent);
}

void ObjectStore::ReshapeUsers(std::uint32_t point)
{
    for (const OBJHANDLE user : UsersOfPoint(point)) {
        const MapObject& object = Record(user);
        // Saved also when the record stays the same: its drawn form changes, and that must be told.
        Save(object);
        IndexExtent(object, false);
        IndexExtent(object, true);
    }
}

CQvRect ObjectStore::ShapeOf(const MapObject& object) const
{
    CQvRect extent;
    if (object.Kind() == ObjectKind::Point) {
        if (!object.position.IsNull())
            extent.Include(object.position);
        return extent;
    }
    const RecordTable& points = Table(ObjectKind::Point);
    for (const std::vector<VERTSTC>* list : {&object.Parts().visible, &object.Parts().primary}) {
        const auto positionAt = [&](std::size_t i) {
            const std::uint32_t point = (*list)[i % list->size()].point;
            return point < points.Size() ? points[point].position : CQvPoint2();
        };
        for (std::size_t i = 0; i < list->size(); ++i) {
            if (const CQvPoint2 position = positionAt(i); !position.IsNull())
                extent.Include(position);
            if ((*list)[i].flags.Has(VertexFlag::ArcStart))
                extent.Include(ArcExtent(positionAt(i), positionAt(i + 1), positionAt(i + 2)));
        }
    }
    return extent;
}

CQvRect ObjectStore::ExtentOf(const MapObject& object) const
{
    const bool isStored = object.handle && object.IsLive() && Find(object.handle) == &object;
    return isStored && object.Kind() >= ObjectKind::Line ? extents_[ExtentsOf(object.Kind())][object.handle.Index()]
                                                         : ShapeOf(object);
}

std::vector<OBJHANDLE> ObjectStore::FindInWindow(ObjectKind kind, const CQvRect& window) const
{
    const RecordTable& table = Table(kind);
    std::vector<OBJHANDLE> found;
    const auto visit = [&](std::uint32_t index) {
        if (ExtentOf(table[index]).Overlaps(window))
            found.push_back(table[index].handle);
    };
    if (grids_[GridOf(kind)].ForEachNear(window, visit)) {
        std::ranges::sort(found);
        found.erase(std::ranges::unique(found).begin(), found.end());
        return found;
    }
    for (std::size_t i = 0; i < table.Size(); ++i)
        if (table[i].IsLive())
            visit(static_cast<std::uint32_t>(i));
    return found;
}

const MapObject* ObjectStore::FindPoint(const CODESTC& code, const CQvPoint2& position, bool active) const
{
    const RecordTable& points = Table(ObjectKind::Point);
    const MapObject* lowest = nullptr;
    grids_[GridOf(ObjectKind::Point)].ForEachNear(
        {position.x, position.y, position.x, position.y}, [&](std::uint32_t index) {
            const MapObject& point = points[index];
            if (point.code == &code && point.position == position && point.active == active &&
                (!lowest || point.handle < lowest->handle))
                lowest = &point;
        });
    return lowest;
}

const MapObject* ObjectStore::FindByIdentifier(std::string_view identifier, bool original) const
{
    const MapObject* latest = nullptr;
    const auto visit = [&](OBJHANDLE handle) {
        const MapObject* object = Find(handle);
        if ((!latest || latest->handle < handle) && object->ValueOf("_identifier") == identifier)
            latest = object;
    };
    (original ? originalIdentifiers_ : identifiers_).ForEach(HashOfText(identifier), visit);
    return latest;
}

std::vector<OBJHANDLE> ObjectStore::FindByNumber(const CODESTC& code, std::string_view number,
                                                 bool previousNumber) const
{
    std::vector<OBJHANDLE> found;
    const auto visit = [&](OBJHANDLE handle) {
        const MapObject* object = Find(handle);
        if (object->code == &code && EqualNoCase(object->ValueOf(previousNumber ? "NRI" : "_number"), number))
            found.push_back(handle);
    };
    (previousNumber ? previousNumbers_ : numbers_).ForEach(HashOfNumber(&code, number), visit);
    std::ranges::sort(found);
    return found;
}

OBJHANDLE ObjectStore::LiveVersionOf(OBJHANDLE original) const
{
    const auto found = liveVersions_.find(original);
    return found == liveVersions_.end() ? OBJHANDLE() : found->second;
}

std::span<const OBJHANDLE> ObjectStore::ObjectsOfCode(const CODESTC& code) const
{
    const auto found = codeLists_.find(&code);
    if (found == codeLists_.end())
        return {};
    // Only an open transaction leaves something to do here; between them any thread may read.
    if (!found->second.touched.empty())
        UpdateCodeList(code, found->second);
    return found->second.handles;
}

void ObjectStore::ListInCode(const MapObject& object)
{
    std::vector<OBJHANDLE>& touched = codeLists_[object.code].touched;
    if (touched.empty())
        touchedCodes_.push_back(object.code);
    touched.push_back(object.handle);
}

void ObjectStore::UpdateCodeLists()
{
    for (const CODESTC* code : touchedCodes_)
        UpdateCodeList(*code, codeLists_[code]);
    touchedCodes_.clear();
}

void ObjectStore::UpdateCodeList(const CODESTC& code, CodeList& list) const
{
    std::vector<OBJHANDLE>& handles = list.handles;
    const auto belongs = [&](OBJHANDLE handle) {
        const MapObject* object = Find(handle);
        return object && object->code == &code && object->IsLive();
    };
    std::ranges::sort(list.touched);
    list.touched.erase(std::ranges::unique(list.touched).begin(), list.touched.end());
    // A few handles are moved in or out; many at once are merged, so that a large import stays linear.
    if (list.touched.size() > 16) {
        std::vector<OBJHANDLE> others, present;
        std::ranges::set_difference(handles, list.touched, std::back_inserter(others));
        std::ranges::copy_if(list.touched, std::back_inserter(present), belongs);
        handles.clear();
        std::ranges::merge(others, present, std::back_inserter(handles));
        list.touched.clear();
        return;
    }
    for (const OBJHANDLE handle : list.touched) {
        const auto place = std::ranges::lower_bound(handles, handle);
        const bool isListed = place != handles.end() && *place == handle;
        if (belongs(handle) && !isListed)
            handles.insert(place, handle);
        else if (!belongs(handle) && isListed)
            handles.erase(place);
    }
    list.touched.clear();
}

// --- Loading

void ObjectStore::Load(std::array<RecordTable, 5> tables)
{
    assert(!IsFrameOpen());
    *this = ObjectStore();
    tables_ = std::move(tables);
    const auto forEach = [this](ObjectKind from, auto visit) {
        for (std::size_t kind = static_cast<std::size_t>(from); kind < tables_.size(); ++kind)
            for (std::size_t i = 0; i < tables_[kind].Size(); ++i)
                if (tables_[kind][i].code)
                    visit(tables_[kind][i]);
    };
    const auto forEachOfKind = [this](ObjectKind kind, auto visit) {
        RecordTable& table = tables_[static_cast<std::size_t>(kind)];
        for (std::size_t i = 0; i < table.Size(); ++i)
            if (table[i].code)
                visit(table[i]);
    };

    std::vector<std::future<void>> work;
    const auto run = [&work](auto task) { work.push_back(std::async(std::launch::async, task)); };
    for (const ObjectKind kind : {ObjectKind::Point, ObjectKind::Line, ObjectKind::Area}) {
        run([this, kind, forEachOfKind] {
            grids_[GridOf(kind)].Reserve(Table(kind).Size());
            if (kind >= ObjectKind::Line)
                extents_[ExtentsOf(kind)].resize(Table(kind).Size());
            forEachOfKind(kind, [this](const MapObject& object) { IndexExtent(object, true); });
        });
    }
    run([this, forEach] {
        pointUse_.Reserve(Table(ObjectKind::Point).Size(), Table(ObjectKind::Point).Size() * 2);
        forEach(ObjectKind::Line, [this](const MapObject& object) { IndexVertices(object, true); });
    });
    run([this] { IndexAllIdentifiers(); });
    run([this, forEach] {
        forEach(ObjectKind::Info, [this](const MapObject& object) { IndexNumbers(object, true); });
    });
    forEach(ObjectKind::Info, [this](const MapObject& object) {
        changedCount_ += IsCounted(object);
        if (object.original && object.IsLive())
            liveVersions_[object.original] = object.handle;
        if (object.IsLive())
            codeLists_[object.code].handles.push_back(object.handle);
    });
    for (std::future<void>& task : work)
        task.get();
}

void ObjectStore::UpdateAll(const std::function<void(MapObject&)>& update)
{
    assert(!IsFrameOpen());
    constexpr std::size_t blockSize = 4096;
    for (RecordTable& table : tables_)
        ForBlocks(table.Size(), blockSize, [&](std::size_t begin, std::size_t end) {
            for (std::size_t i = begin; i < end; ++i)
                update(table[i]);
        });
}

} // namespace qv
