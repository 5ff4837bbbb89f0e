// The display lists of the objects near the places that somebody looked at. Those that were not needed for the longest
// time go again: they are quickly made, and take a kilobyte each.
#pragma once

#include "core/presentation/displaylist.h"
#include "core/presentation/drawingreach.h"
#include "core/presentation/mapoptions.h"
#include "core/presentation/mapsquares.h"
#include "core/presentation/objectpresentation.h"
#include "core/presentation/symbolcopies.h"

#include <memory>
#include <optional>
#include <set>
#include <span>
#include <unordered_map>
#include <vector>

namespace qv {

// What decides on the looks of all objects.
struct MapLook
{
    const CGDatabase& database;
    std::shared_ptr<const TextMeasure> measure;
    MapOptions options;
    DrawingReach reach;
    std::unordered_map<OBJHANDLE, std::unique_ptr<ObjectPresentation>> presentations; // that somebody asked for
    std::set<OBJHANDLE> withTemporaryLabels;                                          // in their presentations
};

class ObjectLists
{
public:
    // A shown object.
    struct Entry
    {
        DrawKey key;
        CQvRect reach; // of its list, or the room that the list may take while it is not made
        std::shared_ptr<const DisplayList> list;
    };
    struct Place
    {
        std::uint32_t square;
        std::uint32_t index;
    };

    ObjectLists(const MapLook& look, MapSquares& squares) : look_(look), squares_(squares) {}

    void Drop();
    void Trim();

    // Valid until something is dropped, trimmed, added or removed.
    std::span<const Entry> EntriesOf(std::uint32_t square) const { return contents_[square].entries; }
    const Entry& At(const Place& place) const { return contents_[place.square].entries[place.index]; }
    // Finds out which objects of these squares are shown, on all cores. False when `goesOn` stopped it: some of them
    // are open then.
    bool Open(std::span<const std::uint32_t> squares, const ProgressFunction& goesOn = {});
    std::optional<Place> Find(OBJHANDLE object);
    // On all cores, also when there are some already. False when `goesOn` stopped it: some are made then.
    bool Make(std::span<const Place> places, const ProgressFunction& goesOn = {});

    // The object belongs to the square no more. Gives where it was drawn, or more than that when nobody had looked.
    CQvRect Remove(OBJHANDLE object, std::uint32_t square);
    // The object came to the square. False when nobody has looked there.
    bool Add(const MapObject& object, std::uint32_t square, const CQvRect& reach);

private:
    struct Content
    {
        std::vector<Entry> entries; // in table order
        bool isOpen = false;
        std::uint64_t lastUse = 0;
    };

    void OpenOne(std::uint32_t square);
    void MakeOne(Entry& entry, const std::shared_ptr<SymbolCopies>& symbols) const;
    std::vector<Entry>::iterator PlaceIn(std::vector<Entry>& entries, OBJHANDLE object) const;

    const MapLook& look_;
    MapSquares& squares_;
    std::vector<Content> contents_; // by square
    std::size_t count_ = 0;
    std::uint64_t uses_ = 0;
};

} // namespace qv
