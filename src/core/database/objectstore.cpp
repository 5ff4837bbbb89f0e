/*
 * Holds a job's records in one table per kind, keeps the indexes derived from them in step, and
 * takes changes back. A change first saves the earlier state in the innermost frame, then takes
 * the old state out of the indexes, writes the record and enters the new state; this order
 * matters, as entries are found again by the old values. Closing a frame hands its saved states to
 * the outer one or reports the changes, while taking it back swaps them into the tables. Lists by
 * code are only marked and sorted out later. Bulk work builds all indexes anew on several threads.
 */
#include "core/database/objectstore.h"

#include "core/database/arcextent.h"
#include "qvcommon/base/parallel.h"
#include "qvcommon/base/startaside.h"
#include "qvcommon/text/polish.h"

#include <algorithm>
#include <cassert>
#include <future>
#include <numeric>
#include <utility>

namespace qv {

namespace {

constexpr ObjectFlags countedFlags = AnyChange;
// This limit decides both when new indexes may pay off and when saved states are handed to
// FreeAside.
constexpr std::size_t manyRecords = 10'000;

bool IsCounted(const MapObject& object)
{
    return object.IsLive() && object.flags.HasAny(countedFlags);
}

std::uint32_t HashOfText(std::string_view text)
{
    // Cut to 32 bits, so different texts can share a hash; whoever searches by it must still
    // compare the texts.
    return static_cast<std::uint32_t>(std::hash<std::string_view>()(text));
}

// Mixes the address of the code into the hash, so that equal numbers of different codes are mostly
// kept apart. Letter case does not count, in keeping with the comparison in FindByNumber.
std::uint32_t HashOfNumber(const CODESTC* code, std::string_view number)
{
    return static_cast<std::uint32_t>(qv::HashOf(HashNoCase()(number), reinterpret_cast<std::uintptr_t>(code)));
}

// Compares what the point use and the extents are made from. If a property that those indexes read
// were left out here, Replace would skip their update and leave old entries behind.
bool SameGeometry(const MapObject& a, const MapObject& b)
{
    return a.position == b.position && a.Parts().visible == b.Parts().visible &&
           a.Parts().primary == b.Parts().primary &&
           a.flags.Has(ObjectFlag::Erased) == b.flags.Has(ObjectFlag::Erased) && a.IsLive() == b.IsLive();
}

bool HasSameCode(const MapObject& a, const MapObject& b)
{
    return a.code == b.code && a.IsLive() == b.IsLive();
}

// Else another list of its code has it from now on.
bool IsListedAlike(const MapObject& a, const MapObject& b)
{
    return HasSameCode(a, b) && a.active == b.active;
}

bool HasSameKeys(const MapObject& a, const MapObject& b)
{
    // The code counts because the hash of a number contains it, and being live counts because it
    // chooses between the two identifier indexes.
    return HasSameCode(a, b) && a.flags.Has(ObjectFlag::Erased) == b.flags.Has(ObjectFlag::Erased) &&
           std::ranges::all_of(std::array<std::string_view, 3>{SystemField::Identifier, SystemField::Number,
                                                               SystemField::PreviousNumber},
                               [&](std::string_view field) { return a.ValueOf(field) == b.ValueOf(field); });
}

// Calls `visit` with the point of each vertex, and with the object.
template <typename Visit>
void ForEachUse(const MapObject& object, Visit visit)
{
    // An erased object counts as no user of its points, so a change of this flag must also pass
    // through the point use.
    if (object.flags.Has(ObjectFlag::Erased))
        return;
    // A point that stands at two vertices is visited twice, on adding as on removing, so the calls
    // balance as long as the vertices are the same.
    for (const VERTSTC& vertex : object.Parts().Vertices())
        visit(vertex.point, object.handle);
}

// Gives 0 for points, the first place in grids_. A kind below Point would wrap round to a huge
// number, which is why IndexExtent turns those away first.
std::size_t GridOf(ObjectKind kind)
{
    return static_cast<std::size_t>(kind) - static_cast<std::size_t>(ObjectKind::Point);
}

// Counts from Line, since for a point no extent is stored: its position says it all.
std::size_t ExtentsOf(ObjectKind kind)
{
    return static_cast<std::size_t>(kind) - static_cast<std::size_t>(ObjectKind::Line);
}

} // namespace

// Nothing is saved in the journal here: the new index lies at or above the sizes noted by the open
// frame, and that alone marks the record as added.
OBJHANDLE ObjectStore::Append(MapObject object)
{
    const ObjectKind kind = object.Kind();
    RecordTable& table = tables_[static_cast<std::size_t>(kind)];
    // The handle is the place in the table: with 7 records there, the new one gets index 7. It
    // must be set before indexing, because the indexes store it.
    object.handle = OBJHANDLE(kind, static_cast<std::uint32_t>(table.Size()));
    const MapObject& stored = table.Append(std::move(object));
    ListInCode(stored);
    IndexState(stored, true);
    IndexKeys(stored, true);
    IndexShape(stored, true);
    return stored.handle;
}

// Finds out first what differs, and then touches only the indexes concerned. Both states must pass
// through IndexState, once out and once in.
void ObjectStore::Replace(MapObject next)
{
    MapObject& stored = Record(next.handle);
    Save(stored);
    // These comparisons need the old record, so they must all be made before it is overwritten
    // below.
    const bool sameGeometry = SameGeometry(stored, next);
    const bool moved = stored.position != next.position;
    const bool isListedAlike = IsListedAlike(stored, next);
    // The handle is marked under the old code here and under the new one after the change, so that
    // both lists are looked at again.
    if (!isListedAlike)
        ListInCode(stored);
    // Thousands of objects may share a number, and each removal from the index looks through them.
    const bool sameKeys = HasSameKeys(stored, next);
    IndexState(stored, false);
    if (!sameKeys)
        IndexKeys(stored, false);
    if (!sameGeometry)
        IndexShape(stored, false);
    // From here on the old values are gone from the table; whatever was to be removed by them has
    // to be out by now.
    stored = std::move(next);
    if (!isListedAlike)
        ListInCode(stored);
    IndexState(stored, true);
    if (!sameKeys)
        IndexKeys(stored, true);
    if (!sameGeometry)
        IndexShape(stored, true);
    // Lines and areas take their extents from the table of points, so they can be reshaped only
    // after the new position is stored.
    if (moved && stored.Kind() == ObjectKind::Point)
        ReshapeUsers(stored.handle.Index());
}

void ObjectStore::SetFlags(OBJHANDLE handle, ObjectFlags flags)
{
    MapObject& stored = Record(handle);
    if (stored.flags == flags)
        return;
    constexpr ObjectFlags indexed = ObjectFlag::Erased | ObjectFlag::Original;
    // Erased decides whether keys and vertices are entered at all, so a change of these two bits
    // goes the full way through Replace. Other flags can only alter the count of changed objects.
    if ((stored.flags & indexed) != (flags & indexed)) {
        MapObject next = stored;
        next.flags = flags;
        Replace(std::move(next));
        return;
    }
    Save(stored);
    // Out with the old flags and in with the new: a live record that gets its first counted flag
    // subtracts 0 and then adds 1.
    changedCount_ -= IsCounted(stored);
    stored.flags = flags;
    changedCount_ += IsCounted(stored);
}

MapObject& ObjectStore::Edit(OBJHANDLE handle)
{
    MapObject& stored = Record(handle);
    // Saved before the reference is given out, because what the caller writes through it goes
    // unnoticed here.
    Save(stored);
    return stored;
}

// --- Journal

void ObjectStore::Save(const MapObject& record)
{
    // Needs an open frame; without one there is no last element to refer to.
    Frame& frame = frames_.back();
    // A record added since the frame opened has no earlier state to keep: with a size of 10, index
    // 12 is passed over. For the others try_emplace keeps the first state saved, so a second
    // change does not replace what stood there at the opening.
    if (record.handle.Index() < frame.sizes[static_cast<std::size_t>(record.handle.Kind())])
        frame.before.try_emplace(record.handle, record);
}

void ObjectStore::OpenFrame()
{
    frames_.emplace_back().sizes = GetSizes();
}

ObjectStore::Changes ObjectStore::CloseFrame()
{
    Frame frame = std::move(frames_.back());
    frames_.pop_back();
    Changes changes;
    if (!frames_.empty()) {
        Frame& outer = frames_.back();
        // What the outer frame itself saw being added needs no earlier state there. If it opened
        // with 10 records and the inner one with 15, the saved state of index 12 is dropped.
        std::erase_if(frame.before, [&outer](const auto& saved) {
            return saved.first.Index() >= outer.sizes[static_cast<std::size_t>(saved.first.Kind())];
        });
        // Where both frames saved the same record, merge keeps the state of the outer one, which
        // is the older. The swap only spares the work when there is nothing to compare with.
        if (outer.before.empty())
            outer.before.swap(frame.before);
        else
            outer.before.merge(frame.before);
        return changes;
    }
    // Sorted by whether the record was live then and is live now. One that was live at neither
    // time is not reported.
    for (const auto& [handle, before] : frame.before) {
        const bool isLive = Record(handle).IsLive();
        if (before.IsLive())
            (isLive ? changes.changed : changes.removed).push_back(handle);
        else if (isLive)
            changes.added.push_back(handle);
    }
    // Added records are not among the saved states, so they are found by the sizes noted at the
    // opening; those no longer live are left out.
    for (std::size_t kind = 1; kind < tables_.size(); ++kind)
        for (std::size_t i = frame.sizes[kind]; i < tables_[kind].Size(); ++i)
            if (tables_[kind][i].IsLive())
                changes.added.push_back(tables_[kind][i].handle);
    // The saved states come out of a hash map in no useful order, and the added ones from two
    // sources.
    for (std::vector<OBJHANDLE>* list : {&changes.added, &changes.changed, &changes.removed})
        std::ranges::sort(*list);
    // Done when the outermost frame closes, so that later readers find no list with work left.
    UpdateCodeLists();
    if (frame.before.size() > manyRecords)
        FreeAside(std::move(frame.before));
    return changes;
}

// Goes one of three ways: a store that began empty is replaced, many changes are put back and
// indexed anew, and a few are taken out of the indexes and entered again one by one.
void ObjectStore::TakeBackFrame()
{
    Frame frame = std::move(frames_.back());
    frames_.pop_back();
    if (std::ranges::max(frame.sizes) == 0) {
        // The outer frames are set aside first, since assigning an empty store would wipe them
        // out, too.
        std::vector<Frame> frames = std::move(frames_);
        *this = ObjectStore();
        frames_ = std::move(frames);
        return;
    }
    if (NeedsNewIndexes(CountSince(frame))) {
        PutBack(frame);
        BuildIndexes();
        FreeAside(std::move(frame));
        return;
    }
    // The indexes must lose the present states while these still stand in the tables, so this
    // comes before PutBack.
    for (const auto& [handle, before] : frame.before)
        IndexDifference(Record(handle), before, false);
    for (std::size_t kind = 1; kind < tables_.size(); ++kind) {
        for (std::size_t i = frame.sizes[kind]; i < tables_[kind].Size(); ++i) {
            const MapObject& added = tables_[kind][i];
            // Only marks the handle. Once the table is cut back it names no record, and
            // UpdateCodeList drops it from the lists.
            ListInCode(added);
            IndexState(added, false);
            IndexKeys(added, false);
            IndexShape(added, false);
        }
    }
    // All records first: the extent of a line follows from its points.
    PutBack(frame);
    // PutBack has swapped the states: the tables now hold the earlier ones and the map the later
    // ones, hence the other name.
    for (const auto& [handle, after] : frame.before)
        IndexDifference(Record(handle), after, true);
    // While an outer frame is open the marks stay, until a list is asked for or that frame ends.
    if (frames_.empty())
        UpdateCodeLists();
}

ObjectStore::Sizes ObjectStore::GetSizes() const
{
    Sizes sizes;
    std::ranges::transform(tables_, sizes.begin(), &RecordTable::Size);
    return sizes;
}

std::size_t ObjectStore::CountRecords() const
{
    const Sizes sizes = GetSizes();
    return std::accumulate(sizes.begin(), sizes.end(), std::size_t(0));
}

bool ObjectStore::NeedsNewIndexes(std::size_t changed) const
{
    // Both limits must be passed. With 640,000 records a 32nd is 20,000, so 20,001 changes call
    // for new indexes and 20,000 do not; below 320,000 records the fixed limit is the one that
    // counts.
    return changed > manyRecords && changed > CountRecords() / 32;
}

std::size_t ObjectStore::CountSince(const Frame& frame) const
{
    // Saved states plus added records: 5 saved, and 108 records where there were 100, make 13.
    return frame.before.size() + CountRecords() -
           std::accumulate(frame.sizes.begin(), frame.sizes.end(), std::size_t(0));
}

// Leaves the later states in the frame, and what was added: many of them take long to free.
void ObjectStore::PutBack(Frame& frame)
{
    frame.added.reserve(CountSince(frame) - frame.before.size());
    for (std::size_t kind = 1; kind < tables_.size(); ++kind) {
        // Moved out before the table is cut back, so that their contents live on in the frame.
        for (std::size_t i = frame.sizes[kind]; i < tables_[kind].Size(); ++i)
            frame.added.push_back(std::move(tables_[kind][i]));
        tables_[kind].Resize(frame.sizes[kind]);
    }
    // On all cores: each record, and each saved state, is far from the next one in memory.
    ForBlocks(frame.before.bucket_count(), 4096, [&](std::size_t begin, std::size_t end) {
        // Each bucket falls to one block and each handle stands in the map once, so no two threads
        // touch the same record. Save kept only indexes below the noted sizes, so the records are
        // still there after the cut.
        for (std::size_t bucket = begin; bucket < end; ++bucket)
            for (auto saved = frame.before.begin(bucket); saved != frame.before.end(bucket); ++saved)
                std::swap(Record(saved->first), saved->second);
    });
}

// What the other state of the record has, too, stays in the indexes.
void ObjectStore::IndexDifference(const MapObject& object, const MapObject& other, bool add)
{
    // Called once for either state, so that the lists of both codes are marked when the code
    // differs.
    if (!IsListedAlike(object, other))
        ListInCode(object);
    IndexState(object, add);
    if (!HasSameKeys(object, other))
        IndexKeys(object, add);
    // Points have no vertices, so only lines and areas go into the point use.
    if (object.Kind() >= ObjectKind::Line && !SameGeometry(object, other))
        IndexVertices(object, add);
    IndexExtent(object, add); // always: points may have moved under it
}

// --- Indexes

void ObjectStore::IndexState(const MapObject& object, bool add)
{
    // The -1 is converted to the unsigned type of the counter and wraps round, which comes out as
    // a plain subtraction.
    changedCount_ += IsCounted(object) ? (add ? 1 : -1) : 0;
    if (object.original && object.IsLive()) {
        if (add)
            liveVersions_[object.original] = object.handle;
        else
            liveVersions_.erase(object.original);
    }
}

// Calls `visit` with the index and the hash of each.
template <typename Visit>
void ObjectStore::ForEachKey(const MapObject& object, Visit visit)
{
    // These objects have no keys, so a search by identifier or number does not find them.
    if (!object.code || object.flags.Has(ObjectFlag::Erased) || object.IsVertexPoint())
        return;
    // Live objects and others go into separate indexes, so an original and its live version can
    // have the same identifier without getting in each other's way. Empty values are not entered.
    if (const std::string_view identifier = object.ValueOf(SystemField::Identifier); !identifier.empty())
        visit(object.IsLive() ? Identifier : OriginalIdentifier, HashOfText(identifier));
    if (!object.IsLive())
        return;
    for (const auto& [key, field] :
         {std::pair(Number, SystemField::Number), std::pair(PreviousNumber, SystemField::PreviousNumber)})
        if (const std::string_view number = object.ValueOf(field); !number.empty())
            visit(key, HashOfNumber(object.code, number));
}

// For removal the object must still have the values it was entered with, since the hash is worked
// out from them again.
void ObjectStore::IndexKeys(const MapObject& object, bool add)
{
    ForEachKey(object, [&](Key key, std::uint32_t hash) {
        if (add)
            keys_[key].Insert(hash, object.handle);
        else
            keys_[key].Erase(hash, object.handle);
    });
}

void ObjectStore::IndexShape(const MapObject& object, bool add)
{
    if (object.Kind() >= ObjectKind::Line)
        IndexVertices(object, add);
    IndexExtent(object, add);
}

void ObjectStore::IndexVertices(const MapObject& object, bool add)
{
    ForEachUse(object, [&](std::uint32_t point, OBJHANDLE user) {
        if (add)
            pointUse_.Add(point, user);
        else
            pointUse_.Remove(point, user);
    });
}

void ObjectStore::IndexExtent(const MapObject& object, bool add)
{
    const ObjectKind kind = object.Kind();
    if (kind < ObjectKind::Point || !object.IsLive())
        return;
    const std::uint32_t index = object.handle.Index();
    SpatialGrid& grid = grids_[GridOf(kind)];
    // The grid is asked by index alone, so removal works even when the points under the object
    // have moved already.
    if (!add) {
        grid.Erase(index);
        return;
    }
    const CQvRect extent = ShapeOf(object);
    if (kind >= ObjectKind::Line) {
        std::vector<CQvRect>& extents = extents_[ExtentsOf(kind)];
        // Indexes that are skipped by this growth get a default extent until their own turn comes.
        if (index >= extents.size())
            extents.resize(index + 1);
        extents[index] = extent;
    }
    // An object without any position goes into no grid, but for lines and areas the empty extent
    // is stored above, so ExtentOf can still read it.
    if (!extent.IsEmpty())
        grid.Insert(index, extent);
}

void ObjectStore::ReshapeUsers(std::uint32_t point)
{
    for (const OBJHANDLE user : UsersOfPoint(point)) {
        const MapObject& object = Record(user);
        // Saved also when the record stays the same: its drawn form changes, and that must be told.
        Save(object);
        // The record of the user is unchanged, but its extent follows the point: it is taken out
        // of the grid and entered with the new one. IndexExtent passes over users that are not
        // live.
        IndexExtent(object, false);
        IndexExtent(object, true);
    }
}

// Reads the positions as they stand in the table of points at this moment, so points must be in
// place before lines and areas are measured.
CQvRect ObjectStore::ShapeOf(const MapObject& object) const
{
    CQvRect extent;
    if (object.Kind() == ObjectKind::Point) {
        if (!object.position.IsNull())
            extent.Include(object.position);
        return extent;
    }
    const RecordTable& points = Table(ObjectKind::Point);
    const auto positionOf = [&points](const VERTSTC& vertex) {
        // A vertex that names no record gets a default position instead of a read past the end of
        // the table.
        return vertex.point < points.Size() ? points[vertex.point].position : CQvPoint2();
    };
    const PartsView parts = object.Parts();
    // Both lists count, so the extent covers the object in either form.
    for (const PartList<VERTSTC> list : {parts.visible, parts.primary}) {
        for (std::size_t i = 0; i < list.size(); ++i) {
            const VERTSTC& vertex = list[i];
            if (const CQvPoint2 position = positionOf(vertex); !position.IsNull())
                extent.Include(position);
            if (!vertex.flags.Has(VertexFlag::ArcStart))
                continue;
            // An arc takes three vertices in a row, and the list closes on itself: with 8 vertices
            // and a start at 7, the others are 0 and 1.
            const auto next = [&](std::size_t by) { return positionOf(list[(i + by) % list.size()]); };
            // An arc can reach beyond its points. The one through (-3, 4), (3, 4) and (4, 3)
            // passes (0, 5), higher than all three.
            extent.Include(ArcExtent(positionOf(vertex), next(1), next(2)));
        }
    }
    return extent;
}

CQvRect ObjectStore::ExtentOf(const MapObject& object) const
{
    // Compares the address as well: a changed copy carries the same handle, but its extent must
    // come from its own vertices and not from the stored value.
    const bool isStored = object.handle && object.IsLive() && Find(object.handle) == &object;
    return isStored && object.Kind() >= ObjectKind::Line ? extents_[ExtentsOf(object.Kind())][object.handle.Index()]
                                                         : ShapeOf(object);
}

std::vector<OBJHANDLE> ObjectStore::FindInWindow(ObjectKind kind, const CQvRect& window) const
{
    const RecordTable& table = Table(kind);
    std::vector<OBJHANDLE> found;
    const auto visit = [&](std::uint32_t index) {
        // The grid only tells what lies near, so the extent itself decides.
        if (ExtentOf(table[index]).Overlaps(window))
            found.push_back(table[index].handle);
    };
    if (grids_[GridOf(kind)].ForEachNear(window, visit)) {
        // The grid need not visit in table order, and repeated visits of one object must leave it
        // in the result once.
        std::ranges::sort(found);
        found.erase(std::ranges::unique(found).begin(), found.end());
        return found;
    }
    // Used when the grid does not take the search on. It may hold no record that is not live, but
    // the table does, so that is checked here; the order is right by itself.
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
            // Near is not enough: the position must be exactly the same. Visits come in no set
            // order, so the lowest handle is picked by comparison.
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
        // Of several objects with this identifier the highest handle wins. The handles are
        // compared first, which spares reading the text of those that cannot win, and the text is
        // compared because hashes can coincide.
        if ((!latest || latest->handle < handle) && object->ValueOf(SystemField::Identifier) == identifier)
            latest = object;
    };
    keys_[original ? OriginalIdentifier : Identifier].ForEach(HashOfText(identifier), visit);
    return latest;
}

std::vector<OBJHANDLE> ObjectStore::FindByNumber(const CODESTC& code, std::string_view number,
                                                 bool previousNumber) const
{
    std::vector<OBJHANDLE> found;
    const auto visit = [&](OBJHANDLE handle) {
        const MapObject* object = Find(handle);
        // Code and number are both checked again, since another pair may have the same hash.
        if (object->code == &code &&
            EqualNoCase(object->ValueOf(previousNumber ? SystemField::PreviousNumber : SystemField::Number), number))
            found.push_back(handle);
    };
    keys_[previousNumber ? PreviousNumber : Number].ForEach(HashOfNumber(&code, number), visit);
    std::ranges::sort(found);
    return found;
}

OBJHANDLE ObjectStore::LiveVersionOf(OBJHANDLE original) const
{
    const auto found = liveVersions_.find(original);
    return found == liveVersions_.end() ? OBJHANDLE() : found->second;
}

std::span<const OBJHANDLE> ObjectStore::ObjectsOfCode(const CODESTC& code, bool active) const
{
    const auto found = codeLists_.find(&code);
    if (found == codeLists_.end())
        return {};
    // Only an open transaction leaves something to do here; between them any thread may read.
    if (!found->second.touched.empty())
        UpdateCodeList(code, found->second);
    // The span looks into the list itself, so it must not be used after the list has been updated
    // again.
    return active ? found->second.present : found->second.removed;
}

void ObjectStore::ListInCode(const MapObject& object)
{
    std::vector<OBJHANDLE>& touched = codeLists_[object.code].touched;
    // A code is noted with its first mark. If a reader has brought the list up to date meanwhile,
    // the code may be noted twice; the second update then finds no marks and does nothing.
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
    // UpdateHandles needs the marks in order and without repeats, and one change can mark a handle
    // twice, as when only its active state differs.
    std::ranges::sort(list.touched);
    list.touched.erase(std::ranges::unique(list.touched).begin(), list.touched.end());
    // Asks the record as it is now, not what the change was. A handle whose record was taken back
    // is in neither list.
    const auto isIn = [&](OBJHANDLE handle, bool active) {
        const MapObject* object = Find(handle);
        return object && object->code == &code && object->IsLive() && object->active == active;
    };
    UpdateHandles(list.present, list.touched, [&](OBJHANDLE handle) { return isIn(handle, true); });
    UpdateHandles(list.removed, list.touched, [&](OBJHANDLE handle) { return isIn(handle, false); });
    list.touched.clear();
}

template <typename Belongs>
void ObjectStore::UpdateHandles(std::vector<OBJHANDLE>& handles, std::span<const OBJHANDLE> touched, Belongs belongs)
{
    // A few handles are moved in or out; many at once are merged, so that a large import stays linear. What stands
    // before them stays as it is: mostly they are the newest ones.
    if (touched.size() > 16) {
        // Only the part from the lowest marked handle on is built anew.
        const auto first = std::ranges::lower_bound(handles, touched.front());
        std::vector<OBJHANDLE> others, belonging;
        // All marked handles leave that part first, and those that belong come back by the merge.
        // In small: from 2, 5, 9 with 5 and 7 marked and only 7 belonging, 5 and 9 become 9, and
        // the result is 2, 7, 9.
        std::set_difference(first, handles.end(), touched.begin(), touched.end(), std::back_inserter(others));
        std::ranges::copy_if(touched, std::back_inserter(belonging), belongs);
        handles.erase(first, handles.end());
        std::ranges::merge(others, belonging, std::back_inserter(handles));
        return;
    }
    for (const OBJHANDLE handle : touched) {
        const auto place = std::ranges::lower_bound(handles, handle);
        const bool isListed = place != handles.end() && *place == handle;
        if (belongs(handle) && !isListed)
            handles.insert(place, handle);
        else if (!belongs(handle) && isListed)
            handles.erase(place);
    }
}

// --- Loading

// What one thread found in a block of records.
struct ObjectStore::Listing
{
    std::size_t changedCount = 0;
    std::array<std::vector<HandleHash::Entry>, KeyCount> keys;
    std::vector<std::pair<OBJHANDLE, OBJHANDLE>> liveVersions;
    std::unordered_map<const CODESTC*, CodeList> codeLists;

    void Add(const MapObject& object)
    {
        // Comes before the check below, because objects that are not live have an identifier to
        // enter, too.
        ForEachKey(object, [&](Key key, std::uint32_t hash) { keys[key].push_back({hash, object.handle}); });
        if (!object.IsLive())
            return;
        changedCount += IsCounted(object);
        CodeList& ofCode = codeLists[object.code];
        (object.active ? ofCode.present : ofCode.removed).push_back(object.handle);
        if (object.original)
            liveVersions.emplace_back(object.original, object.handle);
    }
};

void ObjectStore::Load(Tables tables)
{
    assert(!IsFrameOpen());
    *this = ObjectStore();
    tables_ = std::move(tables);
    BuildIndexes();
}

ObjectStore::Tables ObjectStore::ShareTables() const
{
    Tables tables;
    std::ranges::transform(tables_, tables.begin(), &RecordTable::Share);
    return tables;
}

void ObjectStore::GiveWayTo(ObjectStore next)
{
    // The open frames move over, so they can still be closed or taken back. Their sizes and
    // handles must therefore fit the tables of the new store.
    next.frames_ = std::move(frames_);
    FreeAside(std::exchange(*this, std::move(next)));
}

void ObjectStore::BuildIndexes()
{
    // Side by side, so that none waits while another one takes memory or joins what its threads found.
    std::vector<std::future<void>> work;
    // The tasks only read the tables, and each writes members of its own: lists and keys, the
    // point use, or the grid and extents of one kind. So they need no locks, but the tables must
    // not change until all are done.
    work.push_back(StartAside([this] { BuildLists(); }));
    work.push_back(StartAside([this] { BuildPointUse(); }));
    for (const ObjectKind kind : {ObjectKind::Point, ObjectKind::Line, ObjectKind::Area})
        work.push_back(StartAside([this, kind] { BuildGrid(kind); }));
    for (std::future<void>& task : work)
        task.get();
}

// Everything that asks for no more than the record itself.
void ObjectStore::BuildLists()
{
    changedCount_ = 0;
    FreeAside(std::pair(std::exchange(liveVersions_, {}), std::exchange(codeLists_, {})));
    // The lists are made from the records themselves, so earlier marks have no meaning any more.
    touchedCodes_.clear();
    constexpr std::size_t blockSize = 8192;
    std::vector<Listing> listings;
    for (const RecordTable& table : tables_) {
        const std::size_t first = listings.size();
        // Rounded up: 20,000 records take 3 listings. They are made before the threads start, so
        // that each block fills its own without moving the others.
        listings.resize(first + (table.Size() + blockSize - 1) / blockSize);
        ForBlocks(table.Size(), blockSize, [&](std::size_t begin, std::size_t end) {
            for (std::size_t i = begin; i < end; ++i)
                listings[first + begin / blockSize].Add(table[i]);
        });
    }
    // Each task takes the entries of one key out of all listings, so no two of them touch the same
    // vector.
    ForBlocks(KeyCount, 1, [&](std::size_t key, std::size_t) {
        std::vector<std::vector<HandleHash::Entry>> entries;
        for (Listing& listing : listings)
            entries.push_back(std::move(listing.keys[key]));
        keys_[key].Build(entries);
    });
    // Joined in the order of tables and blocks, so the handles of a code come out in table order,
    // as the binary search in UpdateHandles requires.
    for (const Listing& listing : listings) {
        changedCount_ += listing.changedCount;
        for (const auto& [original, live] : listing.liveVersions)
            liveVersions_[original] = live;
        for (const auto& [code, found] : listing.codeLists) {
            CodeList& list = codeLists_[code];
            list.present.insert(list.present.end(), found.present.begin(), found.present.end());
            list.removed.insert(list.removed.end(), found.removed.begin(), found.removed.end());
        }
    }
}

void ObjectStore::BuildPointUse()
{
    pointUse_.Build(Table(ObjectKind::Point).Size(), [this](const auto& visit) {
        constexpr std::size_t blockSize = 4096;
        for (const ObjectKind kind : {ObjectKind::Line, ObjectKind::Area}) {
            const RecordTable& table = Table(kind);
            ForBlocks(table.Size(), blockSize, [&](std::size_t begin, std::size_t end) {
                for (std::size_t i = begin; i < end; ++i)
                    ForEachUse(table[i], visit);
            });
        }
    });
}

void ObjectStore::BuildGrid(ObjectKind kind)
{
    const RecordTable& table = Table(kind);
    std::vector<CQvRect>* extents = kind >= ObjectKind::Line ? &extents_[ExtentsOf(kind)] : nullptr;
    // Given its full size beforehand, so that each call below only writes its own element.
    if (extents)
        extents->resize(table.Size());
    grids_[GridOf(kind)].Build(table.Size(), [&](std::uint32_t index) {
        // Records that are not live get an empty extent, just as IndexExtent leaves them out.
        const CQvRect extent = table[index].IsLive() ? ShapeOf(table[index]) : CQvRect();
        if (extents)
            (*extents)[index] = extent;
        return extent;
    });
}

// Sorts by kind on several threads and keeps the given order within a kind: the first pass counts,
// the sums give each block its own range in every table, and the second pass fills the ranges.
void AppendByKind(ObjectStore::Tables& tables, std::vector<MapObject> objects)
{
    constexpr std::size_t blockSize = 8192;
    // One more than the full blocks, for the rest: 20,000 objects give 3. When nothing is left
    // over, the last one stays at zero and does no harm.
    std::vector<std::array<std::size_t, 5>> ends(objects.size() / blockSize + 1); // of every block, by kind
    ForBlocks(objects.size(), blockSize, [&](std::size_t begin, std::size_t end) {
        for (std::size_t i = begin; i < end; ++i)
            ++ends[begin / blockSize][static_cast<std::size_t>(objects[i].Kind())];
    });
    for (std::size_t kind = 0; kind < tables.size(); ++kind) {
        std::size_t count = tables[kind].Size();
        // Turns counts into end positions: with 10 records in the table and blocks of 3, 0 and 2,
        // the ends are 13, 13 and 15.
        for (auto& ofBlock : ends)
            ofBlock[kind] = count += ofBlock[kind];
        // All places must exist before the threads move objects into them.
        tables[kind].Resize(count);
    }
    ForBlocks(objects.size(), blockSize, [&](std::size_t begin, std::size_t end) {
        std::array<std::size_t, 5> next = ends[begin / blockSize];
        // Goes backwards because the ends are known: a block with 3 objects and the end 13 fills
        // 12, 11 and 10, which keeps their order.
        for (std::size_t i = end; i-- > begin;) {
            const ObjectKind kind = objects[i].Kind();
            const std::size_t index = --next[static_cast<std::size_t>(kind)];
            MapObject& record = tables[static_cast<std::size_t>(kind)][index];
            record = std::move(objects[i]);
            // Set after the move, which would otherwise overwrite it with the handle the object
            // came with.
            record.handle = OBJHANDLE(kind, static_cast<std::uint32_t>(index));
        }
    });
}

} // namespace qv
