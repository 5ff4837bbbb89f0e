/*
 * Keeps the display lists of objects, grouped by the squares of the map. A square starts closed;
 * Open gives each of its shown objects an entry with a key and an expected reach, Make draws the
 * lists of chosen entries, and Trim closes squares that were not used for long. Remove and Add
 * follow a changed object without listing its square anew. contents_ runs parallel to squares_ by
 * index, and count_ has to equal the number of entries whose list is set, because Trim decides by
 * it.
 */
#include "core/presentation/objectlists.h"

#include "core/presentation/drawkeys.h"
#include "core/presentation/objectdrawing.h"
#include "qvcommon/base/parallel.h"

#include <algorithm>
#include <array>
#include <utility>

namespace qv {

namespace {

constexpr std::size_t objectsPerBlock = 256;
constexpr std::size_t squaresPerBlock = 16;
// Several views full of them.
constexpr std::size_t mostLists = 200'000;
constexpr std::size_t mostAtOnce = 20'000;

} // namespace

void ObjectLists::Drop()
{
    constexpr std::size_t manyContents = 1'000;
    if (contents_.size() > manyContents)
        FreeAside(std::exchange(contents_, {}));
    // Emptied before the resize, or old squares would stay open with entries of the former look.
    contents_.clear();
    contents_.resize(squares_.Size());
    count_ = 0;
}

void ObjectLists::Trim()
{
    if (count_ <= mostLists)
        return;
    std::vector<std::pair<std::uint64_t, std::uint32_t>> oldest;
    for (std::uint32_t i = 0; i < contents_.size(); ++i)
        // Whoever asked last may still be waiting for the rest, and would wait for ever if that went again meanwhile.
        if (!contents_[i].entries.empty() && contents_[i].lastUse != uses_)
            oldest.emplace_back(contents_[i].lastUse, i);
    std::ranges::sort(oldest);
    // Not all at once, which the user would notice.
    const std::size_t enough = std::max(count_, mostLists + mostAtOnce) - mostAtOnce;
    // With 250,000 lists, enough is 230,000; with 205,000 it is 200,000. The last square goes as a
    // whole, so the count may end somewhat lower.
    std::size_t last = 0;
    for (; last < oldest.size() && count_ > enough; ++last)
        count_ -= static_cast<std::size_t>(std::ranges::count_if(
            contents_[oldest[last].second].entries, [](const Entry& entry) { return entry.list != nullptr; }));
    // An empty Content is also a closed one, so the next Open lists the objects of the square
    // again.
    ForBlocks(last, squaresPerBlock, [&](std::size_t begin, std::size_t end) {
        for (std::size_t i = begin; i < end; ++i)
            contents_[oldest[i].second] = {};
    });
}

// Each call is one use, and its number marks the squares that Trim has to leave alone. The squares
// must differ: a closed one named twice would be filled twice.
bool ObjectLists::Open(std::span<const std::uint32_t> squares, const ProgressFunction& goesOn)
{
    contents_.resize(squares_.Size());
    ++uses_;
    std::vector<std::uint32_t> missing;
    for (const std::uint32_t square : squares) {
        contents_[square].lastUse = uses_;
        if (!contents_[square].isOpen)
            missing.push_back(square);
    }
    // Each block fills one Content of its own, so the threads need no lock. After a stop, squares
    // not reached stay closed and count as missing next time.
    return missing.empty() || ForBlocks(
                                  missing.size(), 1, [&](std::size_t i, std::size_t) { OpenOne(missing[i]); }, goesOn);
}

void ObjectLists::OpenOne(std::uint32_t square)
{
    Content& content = contents_[square];
    for (const OBJHANDLE handle : squares_[square].objects) {
        const MapObject* object = look_.database.GetObjectByHandle(handle);
        if (!object || !IsShown(*object, look_.options))
            continue;
        // What lies anywhere has widened the square, and is found by that until its list tells its place.
        const bool liesAnywhere = object->Parts().ownPrimitives || look_.withTemporaryLabels.contains(handle);
        content.entries.push_back({KeyOf(look_.database, *object, look_.options),
                                   liesAnywhere ? squares_[square].extent : look_.reach.Of(look_.database, *object),
                                   {}});
    }
    content.isOpen = true;
}

// A binary search, so entries must stay sorted by handle: OpenOne keeps the order of the square's
// objects, and Add inserts at the place found here. Without an entry for the object this gives the
// next higher handle or the end, so callers compare the handle.
std::vector<ObjectLists::Entry>::iterator ObjectLists::PlaceIn(std::vector<Entry>& entries, OBJHANDLE object) const
{
    return std::ranges::lower_bound(entries, object, {}, [](const Entry& entry) { return entry.key.object; });
}

std::optional<ObjectLists::Place> ObjectLists::Find(OBJHANDLE object)
{
    const std::uint32_t square = squares_.SquareOf(object);
    if (square == MapSquares::None)
        return {};
    Open(std::array{square});
    std::vector<Entry>& entries = contents_[square].entries;
    const auto found = PlaceIn(entries, object);
    if (found == entries.end() || found->key.object != object)
        return {};
    return Place{square, static_cast<std::uint32_t>(found - entries.begin())};
}

bool ObjectLists::Make(std::span<const Place> places, const ProgressFunction& goesOn)
{
    const auto countLists = [&] {
        return std::ranges::count_if(places, [this](const Place& one) { return !!At(one).list; });
    };
    // Counted before and after, since some places may have a list already and a stop leaves some
    // without: if three of ten had one, a full run adds seven.
    const auto before = countLists();
    const bool isDone = ForBlocks(
        places.size(), objectsPerBlock,
        [&](std::size_t first, std::size_t last) {
            const auto symbols = std::make_shared<SymbolCopies>();
            for (const Place& place : places.subspan(first, last - first))
                MakeOne(contents_[place.square].entries[place.index], symbols);
        },
        goesOn);
    count_ += static_cast<std::size_t>(countLists() - before);
    // Done after the blocks, on the calling thread, because places may share a square.
    for (const Place& place : places)
        squares_.Widen(place.square, At(place).reach);
    return isDone;
}

void ObjectLists::MakeOne(Entry& entry, const std::shared_ptr<SymbolCopies>& symbols) const
{
    const CGDatabase& database = look_.database;
    const MapObject* object = database.GetObjectByHandle(entry.key.object);
    const auto known = look_.presentations.find(entry.key.object);
    DisplayList list;
    if (object)
        list = DrawObject(database, *object,
                          known == look_.presentations.end() ? BuildPresentation(database, *object) : *known->second,
                          look_.options, *look_.measure, symbols);
    // An object that is gone gets an empty list rather than none, so its entry counts as made.
    entry.list = std::make_shared<const DisplayList>(std::move(list));
    entry.reach = entry.list->extent;
}

CQvRect ObjectLists::Remove(OBJHANDLE object, std::uint32_t square)
{
    if (square >= contents_.size() || !contents_[square].isOpen)
        return squares_[square].extent;
    std::vector<Entry>& entries = contents_[square].entries;
    const auto found = PlaceIn(entries, object);
    if (found == entries.end() || found->key.object != object)
        return {};
    const CQvRect extent = found->reach;
    count_ -= found->list != nullptr;
    entries.erase(found);
    return extent;
}

bool ObjectLists::Add(const MapObject& object, std::uint32_t square, const CQvRect& reach)
{
    contents_.resize(squares_.Size());
    Content& content = contents_[square];
    // The object must be in squares_ before this call, so a count of one means itself alone.
    if (squares_[square].objects.size() == 1)
        content.isOpen = true; // nobody else is there
    // A closed square gets no entry here, as OpenOne will find the object through squares_.
    if (content.isOpen && IsShown(object, look_.options))
        content.entries.insert(PlaceIn(content.entries, object.handle),
                               {KeyOf(look_.database, object, look_.options), reach, {}});
    return content.isOpen;
}

} // namespace qv
