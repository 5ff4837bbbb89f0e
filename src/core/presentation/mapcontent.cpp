#include "core/presentation/mapcontent.h"

#include "core/database/spatialgrid.h"
#include "core/presentation/drawingreach.h"
#include "core/presentation/itemextent.h"
#include "core/presentation/objectdrawing.h"
#include "core/presentation/symbols.h"
#include "core/register/presentation.h"
#include "qvcommon/base/parallel.h"

#include <algorithm>
#include <array>
#include <limits>
#include <optional>
#include <set>
#include <unordered_map>

namespace qv {

namespace {

constexpr std::uint32_t None = 0xFFFFFFFF;
// Cells of 128 metres: about as large as an object with the room that its labels may need.
constexpr int FinestLevel = 7;
constexpr std::size_t ObjectsPerBlock = 256;

// Changed objects in their colours lie above all others.
constexpr std::int32_t AboveAll = 0x100000;
// Areas that hide the ground lie below everything.
constexpr std::int32_t BelowAll = -0x100000;
// Points without a symbol are found most easily on top.
constexpr std::int32_t WithoutSymbol = 32767;

std::int32_t OrderOf(const CGDatabase& database, const MapObject& object)
{
    const CodePresentation& presentation = object.code->presentation;
    if (object.Kind() == ObjectKind::Area && object.code->flags.Has(CodeFlag::Blanking))
        return BelowAll;
    if (object.Kind() != ObjectKind::Point)
        return presentation.drawingOrder;
    const std::vector<OBJSYMBSTC> symbols = BuildCodePresentation(database, object);
    return symbols.empty() || !symbols.front().drawn ? WithoutSymbol
                                                     : presentation.drawingOrder + symbols.front().primitive->parameter;
}

DrawKey KeyOf(const CGDatabase& database, const MapObject& object, const MapOptions& options)
{
    const bool isOriginal = object.flags.Has(ObjectFlag::Original);
    const DrawKind kind = object.Kind() == ObjectKind::Point  ? (isOriginal ? DrawKind::OriginalPoint : DrawKind::Point)
                          : object.Kind() == ObjectKind::Line ? (isOriginal ? DrawKind::OriginalLine : DrawKind::Line)
                                                              : (isOriginal ? DrawKind::OriginalArea : DrawKind::Area);
    const std::int32_t above = ChangeColour(object, options) ? AboveAll : 0;
    return {OrderOf(database, object) + above, kind, object.handle};
}

// A changed area is coloured above everything, but hides only what it always hid.
DrawKey BlankingKey(const CGDatabase& database, OBJHANDLE area)
{
    return {OrderOf(database, *database.GetObjectByHandle(area)) - 1, DrawKind::Blanking, area};
}

struct Entry
{
    DrawKey key;
    CQvRect reach; // of its list, or the room that the list may take while it is not made
    std::shared_ptr<const DisplayList> list;
};

} // namespace

struct MapContent::Content
{
    Content(const CGDatabase& theDatabase, std::shared_ptr<const TextMeasure> theMeasure)
        : database(theDatabase), measure(std::move(theMeasure))
    {
    }

    const CGDatabase& database;
    std::shared_ptr<const TextMeasure> measure;
    MapOptions options;

    std::vector<Entry> entries;
    std::vector<std::uint32_t> free;
    std::array<std::vector<std::uint32_t>, 5> places; // in `entries`, by kind and index of the object
    SpatialGrid grid{FinestLevel, false};
    OverviewSquares overview;
    DrawingReach reach;
    std::optional<CQvRect> whole; // of everything, until something changes

    std::unordered_map<OBJHANDLE, std::unique_ptr<ObjectPresentation>> presentations;
    std::set<OBJHANDLE> withTemporaryLabels;
    DrawingContent drawing;
    double widestOwnPen = 0; // of the forms that objects brought with them

    void Reset();
    // Those that were made are derived anew.
    void DropLists();
    void Fill(std::span<const std::uint32_t> indexes);
    void MakeLists(std::span<const std::uint32_t> indexes);
    std::uint32_t PlaceOf(OBJHANDLE object) const;
    std::uint32_t Take(OBJHANDLE object);
    CQvRect Remove(OBJHANDLE object);
    std::vector<OBJHANDLE> Affected(const ChangeNotice& notice) const;
    // Gives the part of the map that looks different now.
    CQvRect DeriveAnew(const std::vector<OBJHANDLE>& objects);
    std::vector<OBJHANDLE> ObjectsOf(std::span<const CODESTC* const> codes) const;
    void ArrangeAgain(OBJHANDLE object, const std::vector<OBJDESCSTC>& labels);
    CQvRect FindWholeExtent();
    OverviewPart PackSquare(std::span<const std::uint32_t> indexes) const;
};

// --- Entries

std::uint32_t MapContent::Content::PlaceOf(OBJHANDLE object) const
{
    const auto& ofKind = places[static_cast<std::size_t>(object.Kind())];
    return object.Index() < ofKind.size() ? ofKind[object.Index()] : None;
}

std::uint32_t MapContent::Content::Take(OBJHANDLE object)
{
    std::uint32_t place = static_cast<std::uint32_t>(entries.size());
    if (free.empty()) {
        entries.emplace_back();
    } else {
        place = free.back();
        free.pop_back();
    }
    auto& ofKind = places[static_cast<std::size_t>(object.Kind())];
    if (object.Index() >= ofKind.size())
        ofKind.resize(object.Index() + 1, None);
    ofKind[object.Index()] = place;
    entries[place].key.object = object;
    return place;
}

CQvRect MapContent::Content::Remove(OBJHANDLE object)
{
    const std::uint32_t place = PlaceOf(object);
    if (place == None)
        return {};
    const CQvRect extent = entries[place].reach;
    whole.reset();
    grid.Erase(place);
    overview.Erase(place);
    entries[place] = {};
    free.push_back(place);
    places[static_cast<std::size_t>(object.Kind())][object.Index()] = None;
    return extent;
}

void MapContent::Content::Fill(std::span<const std::uint32_t> indexes)
{
    whole.reset();
    ForBlocks(indexes.size(), ObjectsPerBlock, [&](std::size_t first, std::size_t last) {
        for (std::size_t i = first; i < last; ++i) {
            Entry& entry = entries[indexes[i]];
            const MapObject& object = *database.GetObjectByHandle(entry.key.object);
            entry.key = KeyOf(database, object, options);
            entry.reach = reach.Of(database, object);
        }
    });
    std::vector<std::uint32_t> withOwnForm; // which may lie anywhere
    for (const std::uint32_t index : indexes) {
        grid.Insert(index, entries[index].reach);
        overview.Insert(index, entries[index].reach);
        if (database.GetObjectByHandle(entries[index].key.object)->Parts().ownPrimitives)
            withOwnForm.push_back(index);
    }
    MakeLists(withOwnForm);
    for (const std::uint32_t index : withOwnForm)
        widestOwnPen = std::max(widestOwnPen, WidestPenOf(entries[index].list->body));
}

void MapContent::Content::MakeLists(std::span<const std::uint32_t> indexes)
{
    ForBlocks(indexes.size(), ObjectsPerBlock, [&](std::size_t first, std::size_t last) {
        const auto symbols = std::make_shared<SymbolCopies>();
        for (std::size_t i = first; i < last; ++i) {
            Entry& entry = entries[indexes[i]];
            const MapObject& object = *database.GetObjectByHandle(entry.key.object);
            const auto known = presentations.find(entry.key.object);
            entry.list = std::make_shared<const DisplayList>(DrawObject(
                database, object, known == presentations.end() ? BuildPresentation(database, object) : *known->second,
                options, *measure, symbols));
        }
    });
    for (const std::uint32_t index : indexes) {
        Entry& entry = entries[index];
        CQvRect both = entry.reach;
        both.Include(entry.list->extent);
        if (both != entry.reach) {
            grid.Erase(index);
            grid.Insert(index, both);
        }
        entry.reach = entry.list->extent;
    }
}

void MapContent::Content::Reset()
{
    entries.clear();
    free.clear();
    places = {};
    grid = SpatialGrid(FinestLevel, false);
    overview = {};
    presentations.clear();
    withTemporaryLabels.clear();
    drawing = {};
    widestOwnPen = 0;
    reach = DrawingReach(database, *measure);

    entries.reserve(database.CountObjects(OBJSEL::All));
    std::vector<std::uint32_t> all;
    database.ForEachObject(
        OBJSEL::All,
        [&](const MapObject& object) {
            if (IsShown(object, options))
                all.push_back(Take(object.handle));
        },
        options.colourChanges);
    grid.Reserve(all.size());
    Fill(all);
}

void MapContent::Content::DropLists()
{
    presentations.clear();
    withTemporaryLabels.clear();
    std::vector<std::uint32_t> made;
    for (std::uint32_t index = 0; index < entries.size(); ++index)
        if (entries[index].list) {
            entries[index].list = nullptr;
            grid.Erase(index);
            overview.Erase(index);
            made.push_back(index);
        }
    Fill(made);
}

// Other objects may quote the changed ones in their labels.
std::vector<OBJHANDLE> MapContent::Content::Affected(const ChangeNotice& notice) const
{
    std::vector<OBJHANDLE> affected;
    for (const std::vector<OBJHANDLE>* list : {&notice.added, &notice.changed, &notice.removed})
        for (const OBJHANDLE handle : *list) {
            affected.push_back(handle);
            const MapObject* object = database.GetObjectByHandle(handle);
            if (!object)
                continue;
            if (object->original)
                affected.push_back(object->original);
            for (const OBJRELSTC& relation : object->Parts().relations)
                affected.push_back(relation.other);
        }
    std::ranges::sort(affected);
    affected.erase(std::ranges::unique(affected).begin(), affected.end());
    return affected;
}

CQvRect MapContent::Content::DeriveAnew(const std::vector<OBJHANDLE>& objects)
{
    CQvRect part;
    std::vector<std::uint32_t> indexes;
    for (const OBJHANDLE handle : objects) {
        part.Include(Remove(handle));
        presentations.erase(handle);
        withTemporaryLabels.erase(handle);
        const MapObject* object = database.GetObjectByHandle(handle);
        if (object && IsShown(*object, options))
            indexes.push_back(Take(handle));
    }
    Fill(indexes);
    // Those of a whole county lie out of sight mostly, and are made when they are asked for.
    constexpr std::size_t manyObjects = 10'000;
    if (indexes.size() < manyObjects)
        MakeLists(indexes);
    for (const std::uint32_t index : indexes)
        part.Include(entries[index].reach);
    return part;
}

std::vector<OBJHANDLE> MapContent::Content::ObjectsOf(std::span<const CODESTC* const> codes) const
{
    std::vector<OBJHANDLE> objects;
    for (const CODESTC* code : codes)
        for (const OBJHANDLE handle : database.GetObjectsOfCode(*code)) {
            objects.push_back(handle);
            if (const OBJHANDLE original = database.GetObjectByHandle(handle)->original)
                objects.push_back(original);
        }
    return objects;
}

// With the texts that the labels have now.
void MapContent::Content::ArrangeAgain(OBJHANDLE object, const std::vector<OBJDESCSTC>& labels)
{
    const std::uint32_t place = PlaceOf(object);
    if (place == None)
        return;
    auto presentation =
        std::make_unique<ObjectPresentation>(BuildPresentation(database, *database.GetObjectByHandle(object)));
    for (OBJDESCSTC& label : presentation->labels) {
        const auto arranged = std::ranges::find_if(labels, [&](const OBJDESCSTC& old) {
            return old.definition == label.definition && old.number == label.number;
        });
        if (arranged == labels.end())
            continue;
        label.position = arranged->position;
        label.angle = arranged->angle;
        label.leader = arranged->leader;
        label.horizontalAlignment = arranged->horizontalAlignment;
        label.verticalAlignment = arranged->verticalAlignment;
    }
    presentations[object] = std::move(presentation);
    withTemporaryLabels.insert(object);
    whole.reset();
    entries[place].list = nullptr;
    MakeLists(std::array{place});
}

CQvRect MapContent::Content::FindWholeExtent()
{
    CQvRect all;
    for (const Entry& entry : entries)
        if (entry.list)
            all.Include(entry.list->extent);
        else if (entry.key.object)
            all.Include(database.GetExtent(*database.GetObjectByHandle(entry.key.object)));
    // Labels may stand out at the edges only.
    std::vector<std::uint32_t> doubtful;
    for (std::uint32_t index = 0; index < entries.size(); ++index) {
        const Entry& entry = entries[index];
        CQvRect both = all;
        both.Include(entry.reach);
        if (entry.key.object && !entry.list && both != all)
            doubtful.push_back(index);
    }
    MakeLists(doubtful);
    for (const std::uint32_t index : doubtful)
        all.Include(entries[index].reach);
    return all;
}

OverviewPart MapContent::Content::PackSquare(std::span<const std::uint32_t> indexes) const
{
    OverviewPartMaker maker;
    const auto symbols = std::make_shared<SymbolCopies>();
    for (const std::uint32_t index : indexes) {
        const DrawKey& key = entries[index].key;
        const MapObject& object = *database.GetObjectByHandle(key.object);
        const ObjectPresentation presentation = BuildOutlinePresentation(database, object);
        if (object.Kind() == ObjectKind::Point)
            maker.AddDot(key, object.position, ChangeColour(object, options).value_or(presentation.colour));
        else
            maker.Add(key, key.order - 1, DrawOutlines(database, object, presentation, options, *measure, symbols));
    }
    return maker.Take();
}

// --- MapContent

MapContent::MapContent(const CGDatabase& database, std::shared_ptr<const TextMeasure> measure)
    : content_(std::make_unique<Content>(database, std::move(measure)))
{
    content_->Reset();
}

MapContent::~MapContent() = default;

void MapContent::SetOptions(const MapOptions& options)
{
    if (content_->options == options)
        return;
    MapOptions onlyLabels = content_->options;
    onlyLabels.pointNames = options.pointNames;
    onlyLabels.pointNameHeight = options.pointNameHeight;
    onlyLabels.pointCoordinates = options.pointCoordinates;
    content_->options = options;
    if (onlyLabels == options)
        content_->DropLists();
    else
        content_->Reset();
}

void MapContent::SetTextMeasure(std::shared_ptr<const TextMeasure> measure)
{
    if (content_->measure == measure)
        return;
    content_->measure = std::move(measure);
    content_->Reset();
}

void MapContent::Reset()
{
    content_->Reset();
}

CQvRect MapContent::Update(const ChangeNotice& notice)
{
    Content& content = *content_;
    if (notice.everything) {
        CQvRect before = GetWholeExtent();
        content.Reset();
        before.Include(GetWholeExtent());
        return before;
    }
    return content.DeriveAnew(content.Affected(notice));
}

CQvRect MapContent::UpdateCodes(std::span<const CODESTC* const> codes)
{
    const std::vector<OBJHANDLE> objects = content_->ObjectsOf(codes);
    std::vector<std::pair<OBJHANDLE, std::vector<OBJDESCSTC>>> arranged;
    for (const OBJHANDLE object : objects)
        if (content_->withTemporaryLabels.contains(object))
            arranged.emplace_back(object, GetPresentation(object).labels);
    CQvRect part = content_->DeriveAnew(objects);
    for (const auto& [object, labels] : arranged) {
        content_->ArrangeAgain(object, labels);
        if (const auto list = GetList(object))
            part.Include(list->extent);
    }
    return part;
}

CQvRect MapContent::SetTemporaryLabels(OBJHANDLE object, std::vector<OBJDESCSTC> labels)
{
    const std::uint32_t place = content_->PlaceOf(object);
    if (place == None)
        return {};
    static_cast<void>(GetPresentation(object));
    content_->presentations[object]->labels = std::move(labels);
    content_->withTemporaryLabels.insert(object);
    content_->whole.reset();
    CQvRect part = content_->entries[place].reach;
    content_->MakeLists(std::array{place});
    part.Include(content_->entries[place].reach);
    return part;
}

CQvRect MapContent::DropTemporaryLabels()
{
    return content_->DeriveAnew({content_->withTemporaryLabels.begin(), content_->withTemporaryLabels.end()});
}

bool MapContent::HasTemporaryLabels() const
{
    return !content_->withTemporaryLabels.empty();
}

std::vector<DrawnObject> MapContent::Query(const CQvRect& window) const
{
    return *Query(window, std::numeric_limits<std::size_t>::max());
}

std::optional<std::vector<DrawnObject>> MapContent::Query(const CQvRect& window, std::size_t mostNew) const
{
    Content& content = *content_;
    std::vector<std::uint32_t> found;
    std::vector<bool> isFound(content.entries.size()); // the grid names an object once for each of its cells
    const auto visit = [&](std::uint32_t index) {
        if (isFound[index] || !content.entries[index].reach.Overlaps(window))
            return;
        isFound[index] = true;
        found.push_back(index);
    };
    if (!content.grid.ForEachNear(window, visit))
        for (std::uint32_t index = 0; index < content.entries.size(); ++index)
            visit(index);

    std::vector<std::uint32_t> missing;
    std::ranges::copy_if(found, std::back_inserter(missing),
                         [&](std::uint32_t index) { return !content.entries[index].list; });
    content.MakeLists(std::span(missing).first(std::min(missing.size(), mostNew)));
    if (missing.size() > mostNew)
        return {};

    std::vector<std::pair<DrawKey, std::uint32_t>> order;
    order.reserve(found.size());
    for (const std::uint32_t index : found) {
        const Entry& entry = content.entries[index];
        if (!entry.reach.Overlaps(window))
            continue;
        order.emplace_back(entry.key, index);
        if (!entry.list->blanking.empty())
            order.emplace_back(BlankingKey(content.database, entry.key.object), index);
    }
    std::ranges::sort(order);
    std::vector<DrawnObject> objects;
    objects.reserve(order.size());
    for (const auto& [key, index] : order)
        objects.push_back({key, content.entries[index].list});
    return objects;
}

std::optional<Overview> MapContent::QueryOverview(const CQvRect& window, std::size_t mostNew) const
{
    return content_->overview.Query(
        window, mostNew, [this](std::span<const std::uint32_t> indexes) { return content_->PackSquare(indexes); });
}

double MapContent::GetTallestLabel() const
{
    const double ground = GroundPerMillimetre(content_->database.GetJob().mapScale);
    const MapOptions& options = content_->options;
    return std::max(content_->reach.GetTallestLabel(), options.pointNames ? options.pointNameHeight * ground : 0);
}

CQvRect MapContent::GetWholeExtent() const
{
    if (!content_->whole)
        content_->whole = content_->FindWholeExtent();
    return *content_->whole;
}

std::shared_ptr<const DisplayList> MapContent::GetList(OBJHANDLE object) const
{
    const std::uint32_t place = content_->PlaceOf(object);
    if (place == None)
        return nullptr;
    if (!content_->entries[place].list)
        content_->MakeLists(std::array{place});
    return content_->entries[place].list;
}

const ObjectPresentation& MapContent::GetPresentation(OBJHANDLE object) const
{
    std::unique_ptr<ObjectPresentation>& presentation = content_->presentations[object];
    if (!presentation) {
        const MapObject* found = content_->database.GetObjectByHandle(object);
        presentation = std::make_unique<ObjectPresentation>(found ? BuildPresentation(content_->database, *found)
                                                                  : ObjectPresentation());
    }
    return *presentation;
}

const DrawingContent& MapContent::GetDrawing() const
{
    content_->drawing.Update(content_->database, *content_->measure);
    return content_->drawing;
}

double MapContent::GetWidestPen() const
{
    return std::max({content_->reach.GetWidestPen(), content_->widestOwnPen, GetDrawing().GetWidestPen()});
}

} // namespace qv
