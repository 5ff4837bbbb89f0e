// Where the objects of the map lie: squares of ground, each with the objects that begin in it. An object stands in a
// square that is as large as itself or larger, so a place is found by looking at the extents of some thousand squares.
#pragma once

#include "core/database/gdatabase.h"
#include "qvcommon/base/parallel.h"

#include <array>
#include <cstdint>
#include <functional>
#include <limits>
#include <unordered_map>
#include <vector>

namespace qv {

struct MapSquare
{
    CQvRect extent;                 // of all objects that were ever in it, with their labels
    std::vector<OBJHANDLE> objects; // in table order
};

class MapSquares
{
public:
    static constexpr std::uint32_t None = std::numeric_limits<std::uint32_t>::max();

    // The room that an object may need. `home` decides on the square; `whole` may lie anywhere.
    struct Reach
    {
        CQvRect home;
        CQvRect whole;
    };
    using ReachOf = std::function<Reach(const MapObject& object)>;

    // All objects that the map may ever show, on all cores. False when `goesOn` stopped it: the next call continues, as
    // long as nothing changed in the database.
    bool Fill(const CGDatabase& database, const ReachOf& reachOf, const ProgressFunction& goesOn);
    bool IsFilled() const { return isFilled_; }

    std::uint32_t Insert(OBJHANDLE object, const Reach& reach);
    void Erase(OBJHANDLE object);
    // Something of it lies farther away than was told.
    void Widen(std::uint32_t square, const CQvRect& extent) { squares_[square].extent.Include(extent); }

    std::uint32_t SquareOf(OBJHANDLE object) const;
    std::size_t Size() const { return squares_.size(); }
    const MapSquare& operator[](std::size_t square) const { return squares_[square]; }
    std::vector<std::uint32_t> Near(const CQvRect& window) const;
    // Those that reach farthest in each direction.
    std::vector<std::uint32_t> Outermost() const;

private:
    // What was found in one part of the tables. Neighbours in a table mostly lie in the same square.
    struct Run
    {
        std::uint64_t key;
        CQvRect extent;
        std::size_t end; // in `objects`
        std::uint32_t square = None;
        std::size_t place = 0; // of its first object in the square
    };
    struct Block
    {
        std::vector<OBJHANDLE> objects;
        std::vector<Run> runs;
        bool isDone = false;
    };

    std::uint32_t SquareAt(std::uint64_t key);
    std::uint32_t& PlaceOf(OBJHANDLE object) { return places_[std::size_t(object.Kind())][object.Index()]; }
    void TakeBlocks(const CGDatabase& database);

    std::vector<MapSquare> squares_;
    std::unordered_map<std::uint64_t, std::uint32_t> byKey_;
    std::array<std::vector<std::uint32_t>, 5> places_; // by kind and index of the object
    std::uint64_t lastKey_ = 0;
    std::uint32_t last_ = None;
    std::vector<Block> blocks_;
    bool isFilled_ = false;
};

} // namespace qv
