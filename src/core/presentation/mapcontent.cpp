/*
 * Keeps what is needed to show a map and finds it when asked. Fill sorts the objects into squares
 * by their reach; Query then opens the squares near a window, makes the drawing lists still
 * missing and returns them in drawing order, while QueryOverview packs whole squares into
 * simplified parts. Presentations and labels arranged for this map are kept apart from the places,
 * which can be forgotten without them. Update and UpdateCodes drop or derive again what a change
 * touched and return the area to redraw. Long work can run in timed steps, which are repeated
 * until they give a result.
 */
#include "core/presentation/mapcontent.h"

#include "core/database/takenback.h"
#include "core/presentation/drawkeys.h"
#include "core/presentation/itemextent.h"
#include "core/presentation/labels.h"
#include "core/presentation/objectdrawing.h"
#include "core/presentation/objectlists.h"
#include "core/register/presentation.h"
#include "qvcommon/base/parallel.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <chrono>
#include <map>
#include <optional>
#include <set>
#include <utility>

namespace qv {

namespace {

// Changing so many one by one would take longer than looking at all anew.
constexpr std::size_t manyObjects = 20'000;

// The time begins with the first work: however long it took to find what is missing, each step does some of it.
ProgressFunction ForOneStep()
{
    // Other programs may keep the processors busy, and the window waits for this.
    static constexpr std::chrono::milliseconds longest(30);
    using Clock = std::chrono::steady_clock;
    // The deadline lives in the function object, so each call of ForOneStep allows a fresh 30 ms;
    // the progress value passed in is not used.
    return [end = std::optional<Clock::time_point>()](double) mutable {
        if (!end)
            end = Clock::now() + longest;
        return Clock::now() < *end;
    };
}

// Does not depend on the options of the map; those are asked by IsShown. Null is allowed, as for a
// handle whose object is gone.
bool MayBeShown(const MapObject* object)
{
    return object && object->code && !object->IsVertexPoint() && object->Kind() != ObjectKind::Info &&
           !object->flags.Has(ObjectFlag::Erased);
}

struct ArrangedLabel
{
    std::string key; // of the definition, which goes with its scale
    OBJDESCSTC label;
};

// Labels stay where they were put, and away when they were taken off, but with the texts that they have now.
std::vector<OBJDESCSTC> Arrange(const std::vector<OBJDESCSTC>& derived, const std::vector<ArrangedLabel>& arranged)
{
    std::vector<OBJDESCSTC> labels;
    // Labels are matched by number and placement key. Derived labels without an arranged one are
    // left out, which is how a label taken off stays away, and an arranged one that the code no
    // longer derives is dropped.
    for (const auto& [key, label] : arranged) {
        const auto now = std::ranges::find_if(derived, [&](const OBJDESCSTC& one) {
            return one.number == label.number && PlacementKey(*one.definition) == key;
        });
        if (now == derived.end())
            continue;
        OBJDESCSTC& one = labels.emplace_back(label);
        one.definition = now->definition;
        one.text = now->text;
    }
    return labels;
}

} // namespace

struct MapContent::Content
{
    Content(const CGDatabase& theDatabase, std::shared_ptr<const TextMeasure> theMeasure)
        : database(theDatabase), look{theDatabase, std::move(theMeasure), {}, {}, {}, {}}
    {
    }

    const CGDatabase& database;
    MapLook look;
    MapSquares squares;
    // Refers to `look` and `squares`, so it must be declared after both, and a Content must stay
    // where it was made.
    ObjectLists lists{look, squares};
    // Indexed by square number, so it must be resized whenever the squares grow.
    std::vector<std::shared_ptr<const OverviewPart>> parts; // by square; null: to be packed
    bool isProvisional = false;                             // what is known was found while a change was open
    std::size_t takenBack = 0;                              // how many changes were by then
    DrawingContent drawing;
    // Atomic because ReachOf raises it from several threads. It only grows until the next Reset.
    std::atomic<double> widestOwnPen = 0;
    std::optional<CQvRect> whole; // of everything, until something changes
    // Labels for this map only, by scale.
    std::map<int, std::map<OBJHANDLE, std::vector<ArrangedLabel>>> arranged;
    const CGCodeRegister* codes = nullptr; // for which they were arranged

    void Reset();
    bool IsFilled();
    // Finds out where the objects lie; false when it was stopped.
    bool Fill(const ProgressFunction& goesOn = {});
    void ForgetPlaces();
    MapSquares::Reach ReachOf(const MapObject& object);
    std::optional<ObjectLists::Place> Find(OBJHANDLE object);

    CQvRect Remove(OBJHANDLE object);
    std::vector<OBJHANDLE> Affected(const ChangeNotice& notice) const;
    // Gives the part of the map that looks different now.
    CQvRect DeriveAnew(const std::vector<OBJHANDLE>& objects);
    std::vector<OBJHANDLE> ObjectsOf(std::span<const CODESTC* const> codes) const;
    std::map<OBJHANDLE, std::vector<ArrangedLabel>>& ArrangedNow() { return arranged[database.GetJob().mapScale]; }
    void ArrangeAgain(OBJHANDLE object);
    void ForgetArranged(const ChangeNotice& notice);
    // Of the shown objects in some squares, without labels.
    CQvRect GroundOf(const std::vector<std::uint32_t>& some) const;
    CQvRect FindWholeExtent();
    std::optional<std::vector<DrawnObject>> Query(const CQvRect& window, const ProgressFunction& goesOn);
    OverviewPart PackSquare(std::span<const OBJHANDLE> objects) const;
};

// --- Where objects lie

void MapContent::Content::Reset()
{
    ForgetPlaces();
    look.presentations.clear();
    look.withTemporaryLabels.clear();
    look.reach = DrawingReach(database, *look.measure);
    drawing.Drop();
    widestOwnPen = 0;
    if (codes != &database.GetRegister()) {
        codes = &database.GetRegister();
        arranged.clear();
    }
    // The presentations were emptied above, so those with arranged labels are built again at once.
    // ArrangeAgain only reads the map that is walked here.
    for (const auto& [object, labels] : ArrangedNow())
        ArrangeAgain(object);
}

// Forgets where objects lie and the lists and parts made from that, but keeps presentations,
// options and arranged labels. With more than 1,000 parts the old contents go to FreeAside.
void MapContent::Content::ForgetPlaces()
{
    constexpr std::size_t manyParts = 1'000;
    if (parts.size() > manyParts) {
        FreeAside(std::exchange(parts, {}));
        FreeAside(std::exchange(squares, {}));
    }
    squares = {};
    lists.Drop();
    parts.clear();
    whole.reset();
    isProvisional = false;
}

// More than a question: places found during an open change are forgotten once that change is over
// or one was taken back since. If the count was 4 at the time of filling and is 5 now, everything
// must be found anew.
bool MapContent::Content::IsFilled()
{
    // An open change may be taken back, and the next one begun, and nobody tells of that.
    if (isProvisional && (!database.IsInTransaction() || database.GetDerived<TakenBackChanges>().count != takenBack))
        ForgetPlaces();
    return squares.IsFilled();
}

bool MapContent::Content::Fill(const ProgressFunction& goesOn)
{
    if (IsFilled())
        return true;
    // Filling may take several steps. The state is noted at the first step made during an open
    // change and then kept, so that a change taken back between two steps is noticed, too.
    if (!isProvisional) {
        isProvisional = database.IsInTransaction();
        takenBack = database.GetDerived<TakenBackChanges>().count;
    }
    if (!squares.Fill(
            database, [this](const MapObject& object) { return ReachOf(object); }, goesOn))
        return false;
    parts.resize(squares.Size());
    return true;
}

// Called on several threads at once.
MapSquares::Reach MapContent::Content::ReachOf(const MapObject& object)
{
    const CQvRect usual = look.reach.Of(database, object);
    // Threads share `look` here, so it is only read: `contains` and `at` insert nothing, as
    // operator[] would. `at` relies on each object in `withTemporaryLabels` having a presentation.
    const bool isArranged = look.withTemporaryLabels.contains(object.handle);
    if (!object.Parts().ownPrimitives && !isArranged)
        return {usual, usual};
    // Its own form may lie anywhere, and so may labels that somebody moved.
    const DisplayList list = DrawObject(
        database, object, isArranged ? *look.presentations.at(object.handle) : BuildPresentation(database, object),
        look.options, *look.measure, std::make_shared<SymbolCopies>());
    const double pen = WidestPenOf(list.body);
    // Raises the shared maximum without a lock. A failed exchange loads the present value into
    // `widest`: with 0.3 stored and a pen of 0.5, a thread that finds 0.6 put there meanwhile
    // stops without writing.
    for (double widest = widestOwnPen; widest < pen && !widestOwnPen.compare_exchange_weak(widest, pen);) {
    }
    CQvRect both = usual;
    both.Include(list.extent);
    return {usual, both};
}

std::optional<ObjectLists::Place> MapContent::Content::Find(OBJHANDLE object)
{
    Fill();
    return lists.Find(object);
}

// --- Changes

CQvRect MapContent::Content::Remove(OBJHANDLE object)
{
    // The square must be asked for before the object is erased from it. The result is what the
    // object covered, empty when it lay in no square.
    const std::uint32_t square = squares.SquareOf(object);
    if (square == MapSquares::None)
        return {};
    squares.Erase(object);
    parts[square] = nullptr;
    return lists.Remove(object, square);
}

// Other objects may quote the changed ones in their labels.
std::vector<OBJHANDLE> MapContent::Content::Affected(const ChangeNotice& notice) const
{
    std::vector<OBJHANDLE> affected;
    for (const std::vector<OBJHANDLE>* list : {&notice.added, &notice.changed, &notice.removed})
        for (const OBJHANDLE handle : *list) {
            // Listed even when no object is found any more, as the place where it stood must be
            // redrawn.
            affected.push_back(handle);
            const MapObject* object = database.GetObjectByHandle(handle);
            if (!object)
                continue;
            if (object->original)
                affected.push_back(object->original);
            for (const OBJRELSTC& relation : object->Parts().relations)
                affected.push_back(relation.other);
        }
    // Several lists and relations may name the same object, which is to be derived once. `unique`
    // returns the leftover range, so its begin is the new end: 3, 7, 7 becomes 3, 7.
    std::ranges::sort(affected);
    affected.erase(std::ranges::unique(affected).begin(), affected.end());
    return affected;
}

// Takes the objects out of their squares and puts them back as they are now. The result covers
// both their former and their present look, or Everywhere when the places were not known.
CQvRect MapContent::Content::DeriveAnew(const std::vector<OBJHANDLE>& objects)
{
    if (objects.empty())
        return {};
    // This comes first because ReachOf below must not meet old presentations. Objects that still
    // have arranged labels get theirs back at once.
    for (const OBJHANDLE handle : objects) {
        look.presentations.erase(handle);
        look.withTemporaryLabels.erase(handle);
        if (ArrangedNow().contains(handle))
            ArrangeAgain(handle);
    }
    if (!IsFilled()) {
        // What is known so far is of before the change. Found again when the map is asked for, and then in steps.
        ForgetPlaces();
        return Everywhere;
    }
    whole.reset();
    CQvRect part;
    for (const OBJHANDLE handle : objects)
        part.Include(Remove(handle));
    std::vector<OBJHANDLE> seen;
    for (const OBJHANDLE handle : objects) {
        const MapObject* object = database.GetObjectByHandle(handle);
        if (!MayBeShown(object))
            continue;
        const MapSquares::Reach reach = ReachOf(*object);
        const std::uint32_t square = squares.Insert(handle, reach);
        if (square == MapSquares::None)
            continue;
        parts.resize(squares.Size());
        parts[square] = nullptr;
        // When the lists take the object, its reach is read after Make below; otherwise the one
        // found here stands in for it.
        if (lists.Add(*object, square, reach.whole))
            seen.push_back(handle);
        else if (IsShown(*object, look.options))
            part.Include(reach.whole);
    }
    std::vector<ObjectLists::Place> places;
    for (const OBJHANDLE handle : seen)
        if (const auto place = lists.Find(handle))
            places.push_back(*place);
    lists.Make(places);
    for (const ObjectLists::Place& place : places)
        part.Include(lists.At(place).reach);
    return part;
}

std::vector<OBJHANDLE> MapContent::Content::ObjectsOf(std::span<const CODESTC* const> codes) const
{
    std::vector<OBJHANDLE> objects;
    for (const CODESTC* code : codes)
        for (const OBJHANDLE handle : database.WithRemoved().GetObjectsOfCode(*code)) {
            objects.push_back(handle);
            if (const OBJHANDLE original = database.GetObjectByHandle(handle)->original)
                objects.push_back(original);
        }
    return objects;
}

// The object must exist and have arranged labels for the present scale, or `at` throws. Its
// presentation and its entry in `withTemporaryLabels` are set together, on which ReachOf relies.
void MapContent::Content::ArrangeAgain(OBJHANDLE object)
{
    auto presentation =
        std::make_unique<ObjectPresentation>(BuildPresentation(database, *database.GetObjectByHandle(object)));
    presentation->labels = Arrange(presentation->labels, ArrangedNow().at(object));
    look.presentations[object] = std::move(presentation);
    look.withTemporaryLabels.insert(object);
}

// In the other scales, too: there they would come back around an object that is another one now. Whatever is only tied
// to it keeps its labels where they were put.
void MapContent::Content::ForgetArranged(const ChangeNotice& notice)
{
    for (auto& [scale, labels] : arranged)
        for (const std::vector<OBJHANDLE>* list : {&notice.added, &notice.changed, &notice.removed})
            for (const OBJHANDLE object : *list)
                labels.erase(object);
}

CQvRect MapContent::Content::GroundOf(const std::vector<std::uint32_t>& some) const
{
    std::vector<CQvRect> grounds(some.size());
    // Each block writes to its own element, so the threads need no lock; the results are joined
    // afterwards.
    ForBlocks(some.size(), 1, [&](std::size_t i, std::size_t) {
        for (const OBJHANDLE handle : squares[some[i]].objects)
            if (const MapObject* object = database.GetObjectByHandle(handle); object && IsShown(*object, look.options))
                grounds[i].Include(database.GetExtent(*object));
    });
    CQvRect all;
    for (const CQvRect& ground : grounds)
        all.Include(ground);
    return all;
}

// Finds the extent of what is shown without drawing everything: each stage looks only at what
// would still enlarge the result. With 100 as the right edge so far, a square ending at 90 is
// passed over; one ending at 104 is opened, and its entries that reach beyond 100 are drawn to
// learn how far they really go.
CQvRect MapContent::Content::FindWholeExtent()
{
    Fill();
    CQvRect all;
    const auto standsOut = [&all](const CQvRect& extent) {
        CQvRect both = all;
        both.Include(extent);
        return both != all;
    };
    const auto findOuter = [&] {
        std::vector<std::uint32_t> outer;
        for (std::uint32_t i = 0; i < squares.Size(); ++i)
            if (standsOut(squares[i].extent))
                outer.push_back(i);
        return outer;
    };
    // What reaches farthest covers nearly everything, so that few others need a look.
    all = GroundOf(squares.Outermost());
    all.Include(GroundOf(findOuter()));
    // Labels may stand out at the edges only.
    const std::vector<std::uint32_t> outer = findOuter();
    lists.Open(outer);
    std::vector<ObjectLists::Place> doubtful;
    for (const std::uint32_t square : outer)
        for (std::uint32_t i = 0; i < lists.EntriesOf(square).size(); ++i)
            if (standsOut(lists.EntriesOf(square)[i].reach))
                doubtful.push_back({square, i});
    lists.Make(doubtful);
    for (const ObjectLists::Place& place : doubtful)
        all.Include(lists.At(place).reach);
    return all;
}

// Runs on several threads at once. It builds its own presentations instead of using
// GetPresentation, which adds to the shared store.
OverviewPart MapContent::Content::PackSquare(std::span<const OBJHANDLE> objects) const
{
    OverviewPartMaker maker;
    const auto symbols = std::make_shared<SymbolCopies>();
    for (const OBJHANDLE handle : objects) {
        const MapObject* found = database.GetObjectByHandle(handle);
        if (!found || !IsShown(*found, look.options))
            continue;
        const MapObject& object = *found;
        const DrawKey key = KeyOf(database, object, look.options);
        const ObjectPresentation presentation = BuildOutlinePresentation(database, object);
        if (object.Kind() == ObjectKind::Point)
            maker.AddDot(key, object.position, GetChangeColor(object, look.options).value_or(presentation.colour));
        else
            maker.Add(key, key.order - 1,
                      DrawOutlines(database, object, presentation, look.options, *look.measure, symbols));
    }
    return maker.Take();
}

// Gives nothing when `goesOn` stops it at any stage. What was found so far is kept, so a repeated
// call gets further.
std::optional<std::vector<DrawnObject>> MapContent::Content::Query(const CQvRect& window,
                                                                   const ProgressFunction& goesOn)
{
    if (!Fill(goesOn))
        return {};
    // Trimmed before an entry is looked at, as pointers to entries are held until the end.
    lists.Trim();
    const std::vector<std::uint32_t> near = squares.Near(window);
    if (!lists.Open(near, goesOn))
        return {};
    std::vector<ObjectLists::Place> found, missing;
    for (const std::uint32_t square : near) {
        const std::span<const ObjectLists::Entry> entries = lists.EntriesOf(square);
        for (std::uint32_t i = 0; i < entries.size(); ++i)
            if (entries[i].reach.Overlaps(window)) {
                found.push_back({square, i});
                if (!entries[i].list)
                    missing.push_back({square, i});
            }
    }
    if (!lists.Make(missing, goesOn))
        return {};

    std::vector<std::pair<DrawKey, const ObjectLists::Entry*>> order;
    order.reserve(found.size());
    for (const ObjectLists::Place& place : found) {
        const ObjectLists::Entry& entry = lists.At(place);
        // Until its list was made, an entry had only an estimated reach, so the overlap is tested
        // again with that of the drawing.
        if (!entry.reach.Overlaps(window))
            continue;
        order.emplace_back(entry.key, &entry);
        const MapObject* object = database.GetObjectByHandle(entry.key.object);
        // Such an object stands in the order twice with the same list: under its own key and under
        // that of its blanking.
        if (object && !entry.list->blanking.empty())
            order.emplace_back(BlankingKey(database, *object), &entry);
    }
    std::ranges::sort(order);
    std::vector<DrawnObject> objects;
    objects.reserve(order.size());
    for (const auto& [key, entry] : order)
        objects.push_back({key, entry->list});
    return objects;
}

// --- MapContent

MapContent::MapContent(const CGDatabase& database, std::shared_ptr<const TextMeasure> measure)
    : content_(std::make_unique<Content>(database, std::move(measure)))
{
    content_->Reset();
}

MapContent::~MapContent()
{
    // Beside the window.
    content_->ForgetPlaces();
    content_->drawing.Drop();
}

// To be called until it gives true. The drawing gets its turn only when all places are known.
bool MapContent::MakeReady() const
{
    const ProgressFunction goesOn = ForOneStep();
    return content_->Fill(goesOn) && content_->drawing.Update(content_->database, *content_->look.measure, goesOn);
}

void MapContent::SetOptions(const MapOptions& options)
{
    MapLook& look = content_->look;
    if (look.options == options)
        return;
    // The old options with the new label settings. If they equal the new ones, nothing but labels
    // changed and the packed overview parts can stay, as when only the point names are switched
    // on.
    MapOptions onlyLabels = look.options;
    onlyLabels.pointNames = options.pointNames;
    onlyLabels.pointNameHeight = options.pointNameHeight;
    onlyLabels.pointCoordinates = options.pointCoordinates;
    look.options = options;
    content_->whole.reset();
    content_->lists.Drop();
    if (onlyLabels != options)
        std::ranges::fill(content_->parts, nullptr);
}

void MapContent::SetTextMeasure(std::shared_ptr<const TextMeasure> measure)
{
    if (content_->look.measure == measure)
        return;
    content_->look.measure = std::move(measure);
    content_->Reset();
}

void MapContent::Reset()
{
    content_->Reset();
}

// There are three ways: all anew, forgetting the places when many objects changed, or deriving the
// affected ones again. A sum of 20,000 still takes the last way, 20,001 no longer.
CQvRect MapContent::Update(const ChangeNotice& notice)
{
    Content& content = *content_;
    if (notice.everything) {
        // Noted before Reset empties the squares. Only when there was nothing before is the map
        // filled here, to see whether there is something now.
        const bool hadObjects = content.squares.Size() > 0;
        content.arranged.clear();
        content.Reset();
        return hadObjects || !GetWholeExtent().IsEmpty() ? Everywhere : CQvRect();
    }
    // Must come before DeriveAnew, which would otherwise put the arranged labels of changed
    // objects back.
    content.ForgetArranged(notice);
    if (notice.added.size() + notice.changed.size() + notice.removed.size() > manyObjects) {
        for (const std::vector<OBJHANDLE>* list : {&notice.added, &notice.changed, &notice.removed})
            for (const OBJHANDLE object : *list) {
                content.look.presentations.erase(object);
                content.look.withTemporaryLabels.erase(object);
            }
        // Found again when the map is asked for, and then in steps.
        content.ForgetPlaces();
        return Everywhere;
    }
    return content.DeriveAnew(content.Affected(notice));
}

CQvRect MapContent::UpdateCodes(std::span<const CODESTC* const> codes)
{
    Content& content = *content_;
    const auto hasSuchCode = [&](OBJHANDLE object) {
        return std::ranges::find(codes, content.database.GetObjectByHandle(object)->code) != codes.end();
    };
    std::size_t count = 0;
    for (const CODESTC* code : codes)
        count += content.database.WithRemoved().CountObjectsOfCode(*code);
    if (count <= manyObjects)
        return content.DeriveAnew(content.ObjectsOf(codes));
    // The objects stay in their squares; the presentations of these codes, all lists and all
    // packed parts are dropped.
    std::erase_if(content.look.presentations, [&](const auto& one) { return hasSuchCode(one.first); });
    content.whole.reset();
    content.lists.Drop();
    std::ranges::fill(content.parts, nullptr);
    // Only after the presentations were erased, or these would go with them.
    for (const auto& [object, labels] : content.ArrangedNow())
        if (hasSuchCode(object))
            content.ArrangeAgain(object);
    return Everywhere;
}

// Stores the labels twice: by key for this scale, so that they can be put back when the
// presentation is built anew, and in the presentation for drawing now. Gives an empty area for an
// object that has no place on the map.
CQvRect MapContent::SetTemporaryLabels(OBJHANDLE object, std::vector<OBJDESCSTC> labels)
{
    const std::optional<ObjectLists::Place> place = content_->Find(object);
    if (!place)
        return {};
    std::vector<ArrangedLabel>& arranged = content_->ArrangedNow()[object];
    arranged.clear();
    for (const OBJDESCSTC& label : labels)
        arranged.push_back({std::string(PlacementKey(*label.definition)), label});
    // Called for its effect: it creates the presentation that the next line needs.
    static_cast<void>(GetPresentation(object));
    content_->look.presentations[object]->labels = std::move(labels);
    content_->look.withTemporaryLabels.insert(object);
    content_->whole.reset();
    // Taken before the new list is made, so that the former place of the labels is redrawn, too.
    CQvRect part = content_->lists.At(*place).reach;
    content_->lists.Make(std::array{*place});
    part.Include(content_->lists.At(*place).reach);
    return part;
}

CQvRect MapContent::DropTemporaryLabels()
{
    // Cleared in all scales, and first, as DeriveAnew would put the labels back. The handles are
    // copied below because DeriveAnew erases from that very set.
    content_->arranged.clear();
    const std::set<OBJHANDLE>& objects = content_->look.withTemporaryLabels;
    return content_->DeriveAnew({objects.begin(), objects.end()});
}

bool MapContent::HasTemporaryLabels() const
{
    return !content_->look.withTemporaryLabels.empty();
}

std::map<OBJHANDLE, std::vector<OBJDESCSTC>> MapContent::GetTemporaryLabels() const
{
    std::map<OBJHANDLE, std::vector<OBJDESCSTC>> labels;
    for (const OBJHANDLE object : content_->look.withTemporaryLabels)
        labels[object] = GetPresentation(object).labels;
    return labels;
}

std::vector<DrawnObject> MapContent::Query(const CQvRect& window) const
{
    return *content_->Query(window, {});
}

std::optional<std::vector<DrawnObject>> MapContent::QueryStep(const CQvRect& window) const
{
    return content_->Query(window, ForOneStep());
}

std::optional<Overview> MapContent::QueryOverview(const CQvRect& window, std::size_t mostNew) const
{
    Content& content = *content_;
    if (!content.Fill(ForOneStep()))
        return {};
    const std::vector<std::uint32_t> squares = content.squares.Near(window);
    std::vector<std::uint32_t> missing;
    std::size_t count = 0;
    bool isComplete = true;
    for (const std::uint32_t square : squares) {
        if (content.parts[square])
            continue;
        // The limit counts objects already taken on. With 1,000 allowed and squares of 600, two
        // are packed, as 0 and 600 are below it, and the third waits, so this call gives nothing
        // yet.
        isComplete = count < mostNew;
        if (!isComplete)
            break;
        missing.push_back(square);
        count += content.squares[square].objects.size();
    }
    // Each square has its own element of `parts`, which is not resized meanwhile, so threads may
    // write side by side.
    const auto pack = [&](std::size_t i, std::size_t) {
        const std::uint32_t square = missing[i];
        content.parts[square] =
            std::make_shared<const OverviewPart>(content.PackSquare(content.squares[square].objects));
    };
    constexpr std::size_t packedAtOnce = 10'000;
    // Up to 10,000 objects are packed without a time limit. Squares finished before a stop keep
    // their parts for the next call.
    if (!ForBlocks(missing.size(), 1, pack, count > packedAtOnce ? ForOneStep() : ProgressFunction()) || !isComplete)
        return {};
    Overview overview;
    for (const std::uint32_t square : squares)
        if (!content.parts[square]->layers.empty())
            overview.push_back(content.parts[square]);
    return overview;
}

double MapContent::GetTallestLabel() const
{
    const double ground = GroundPerMillimetre(content_->database.GetJob().mapScale);
    const MapOptions& options = content_->look.options;
    return std::max(content_->look.reach.GetTallestLabel(), options.pointNames ? options.pointNameHeight * ground : 0);
}

CQvRect MapContent::GetWholeExtent() const
{
    if (!content_->whole)
        content_->whole = content_->FindWholeExtent();
    return *content_->whole;
}

std::shared_ptr<const DisplayList> MapContent::GetList(OBJHANDLE object) const
{
    // Trimmed first, so that the list found or made below is not dropped again before it is
    // returned.
    content_->lists.Trim();
    const std::optional<ObjectLists::Place> place = content_->Find(object);
    if (!place)
        return nullptr;
    if (!content_->lists.At(*place).list)
        content_->lists.Make(std::array{*place});
    return content_->lists.At(*place).list;
}

// Built on first use and kept; an unknown handle gets an empty one. The reference holds until the
// presentation is erased or replaced, as after a change of the object. Not for several threads at
// once, since it may add to the shared map.
const ObjectPresentation& MapContent::GetPresentation(OBJHANDLE object) const
{
    std::unique_ptr<ObjectPresentation>& presentation = content_->look.presentations[object];
    if (!presentation) {
        const MapObject* found = content_->database.GetObjectByHandle(object);
        presentation = std::make_unique<ObjectPresentation>(found ? BuildPresentation(content_->database, *found)
                                                                  : ObjectPresentation());
    }
    return *presentation;
}

const DrawingContent& MapContent::GetDrawing() const
{
    content_->drawing.Update(content_->database, *content_->look.measure);
    return content_->drawing;
}

double MapContent::GetWidestPen() const
{
    // Objects with forms of their own raise `widestOwnPen` while places are found, so the map must
    // be filled first.
    content_->Fill();
    return std::max({content_->look.reach.GetWidestPen(), content_->widestOwnPen.load(), GetDrawing().GetWidestPen()});
}

} // namespace qv
