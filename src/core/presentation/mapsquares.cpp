/*
 * Sorts objects into squares of several sizes, each found by a key of level and cell. Fill gathers
 * blocks of the tables in parallel without touching shared lists, then TakeBlocks numbers the
 * squares on one thread and copies the handles in parallel. Afterwards Insert and Erase follow
 * single changes, and `places_` leads from an object back to its square. Squares are never removed
 * and their extents only grow, so their numbers stay valid, but Near may also name a square whose
 * remaining objects lie elsewhere.
 */
#include "core/presentation/mapsquares.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace qv {

namespace {

// Metres, as a power of two. Larger objects lie in squares that are as large as they are.
constexpr int finestLevel = 8;
constexpr int coarsestLevel = 40;

constexpr std::size_t recordsPerBlock = 8192;
constexpr std::array drawnKinds = {ObjectKind::Point, ObjectKind::Line, ObjectKind::Area};

// Level and place of the square in which the lowest corner lies.
std::uint64_t KeyOf(const CQvRect& extent)
{
    // An extent 300 m wide does not fit level 8 (256 m), so it gets level 9 (512 m); with minX =
    // 1000 its cell is floor(1000 / 512) = 1. Anything larger than level 40 stays at that level.
    const double size = std::max(extent.maxX - extent.minX, extent.maxY - extent.minY);
    int level = finestLevel;
    while (level < coarsestLevel && std::ldexp(1.0, level) < size)
        ++level;
    constexpr int bits = 28;
    const auto cell = [level](double coordinate) {
        // Rounding down keeps -1 and 0 apart, where a plain cast would put both sides of the
        // origin into cell 0. The mask cuts negative numbers to 28 bits, so that they cannot spill
        // into the other parts of the key.
        const auto number = static_cast<std::int64_t>(std::floor(std::ldexp(coordinate, -level)));
        return static_cast<std::uint64_t>(number) & ((std::uint64_t(1) << bits) - 1);
    };
    return static_cast<std::uint64_t>(level) << 2 * bits | cell(extent.minX) << bits | cell(extent.minY);
}

} // namespace

bool MapSquares::Fill(const CGDatabase& database, const ReachOf& reachOf, const ProgressFunction& goesOn)
{
    struct Part
    {
        ObjectKind kind;
        std::uint32_t first, end;
    };
    std::vector<Part> parts;
    for (const ObjectKind kind : drawnKinds)
        for (std::size_t first = 0; first < database.TableSize(kind); first += recordsPerBlock)
            parts.push_back({kind, static_cast<std::uint32_t>(first),
                             static_cast<std::uint32_t>(std::min(first + recordsPerBlock, database.TableSize(kind)))});
    // Blocks finished before a stop stay as they are and are skipped below. This holds only while
    // the tables keep their sizes and contents, since a block is known by its number alone.
    blocks_.resize(parts.size());
    const auto gather = [&](std::size_t number, std::size_t) {
        Block& block = blocks_[number];
        if (block.isDone)
            return;
        const Part& part = parts[number];
        for (std::uint32_t i = part.first; i < part.end; ++i) {
            const MapObject& object = *database.GetObjectByHandle(OBJHANDLE(part.kind, i));
            if (!object.code || object.IsVertexPoint() || object.flags.Has(ObjectFlag::Erased))
                continue;
            const auto [home, whole] = reachOf(object);
            if (home.IsEmpty())
                continue;
            const std::uint64_t key = KeyOf(home);
            // Only a change of key starts a run, so one square may have several runs in a block.
            // `end` counts objects from the start of the block; a run begins where the one before
            // it ends.
            if (block.runs.empty() || block.runs.back().key != key)
                block.runs.push_back({key, {}, 0, None, 0});
            block.objects.push_back(object.handle);
            block.runs.back().end = block.objects.size();
            block.runs.back().extent.Include(whole);
        }
        block.isDone = true;
    };
    if (!ForBlocks(parts.size(), 1, gather, goesOn))
        return false;
    TakeBlocks(database);
    return true;
}

void MapSquares::TakeBlocks(const CGDatabase& database)
{
    for (const ObjectKind kind : drawnKinds)
        places_[std::size_t(kind)].assign(database.TableSize(kind), None);
    std::vector<std::size_t> counts;
    for (Block& block : blocks_) {
        // Reserves a range in its square for each run. If two blocks have 3 and 2 objects for the
        // same new square, their runs get places 0 and 3 and the list gets length 5. Walking the
        // blocks in order also keeps each list in table order, which the binary searches in Insert
        // and Erase need.
        std::size_t begin = 0;
        for (Run& run : block.runs) {
            run.square = SquareAt(run.key);
            counts.resize(squares_.size());
            run.place = counts[run.square];
            counts[run.square] += run.end - std::exchange(begin, run.end);
            squares_[run.square].extent.Include(run.extent);
        }
    }
    for (std::size_t i = 0; i < counts.size(); ++i)
        squares_[i].objects.resize(counts[i]);
    // No lock is needed: the ranges of the runs do not overlap, each object has its own entry in
    // `places_`, and the lists already have their final length.
    ForBlocks(blocks_.size(), 1, [&](std::size_t number, std::size_t) {
        const Block& block = blocks_[number];
        std::size_t next = 0;
        for (const Run& run : block.runs)
            for (std::size_t place = run.place; next < run.end; ++next, ++place) {
                squares_[run.square].objects[place] = block.objects[next];
                PlaceOf(block.objects[next]) = run.square;
            }
    });
    blocks_ = {};
    isFilled_ = true;
}

std::uint32_t MapSquares::SquareAt(std::uint64_t key)
{
    // Neighbours often ask for the same key, so the last answer saves a lookup. A new key is given
    // the current size as its number, which is why the square must be appended at once.
    if (last_ == None || key != lastKey_) {
        const auto [place, isNew] = byKey_.try_emplace(key, static_cast<std::uint32_t>(squares_.size()));
        if (isNew)
            squares_.emplace_back();
        lastKey_ = key;
        last_ = place->second;
    }
    return last_;
}

// Does not look for an earlier place. An object that moved must be erased first, or its handle
// stays in the old list while `places_` knows only the new square.
std::uint32_t MapSquares::Insert(OBJHANDLE object, const Reach& reach)
{
    if (reach.home.IsEmpty())
        return None;
    const std::uint32_t place = SquareAt(KeyOf(reach.home));
    std::vector<std::uint32_t>& ofKind = places_[std::size_t(object.Kind())];
    // Objects made after Fill may have indices beyond the table; the gap is filled with None.
    if (object.Index() >= ofKind.size())
        ofKind.resize(object.Index() + 1, None);
    PlaceOf(object) = place;
    MapSquare& square = squares_[place];
    square.extent.Include(reach.whole);
    square.objects.insert(std::ranges::lower_bound(square.objects, object), object);
    return place;
}

// Does nothing for an object that is in no square. The extent of the square is left as it was,
// because shrinking it would mean measuring all the others again.
void MapSquares::Erase(OBJHANDLE object)
{
    const std::uint32_t place = SquareOf(object);
    if (place == None)
        return;
    std::vector<OBJHANDLE>& objects = squares_[place].objects;
    objects.erase(std::ranges::lower_bound(objects, object));
    PlaceOf(object) = None;
}

std::uint32_t MapSquares::SquareOf(OBJHANDLE object) const
{
    const std::vector<std::uint32_t>& ofKind = places_[std::size_t(object.Kind())];
    return object.Index() < ofKind.size() ? ofKind[object.Index()] : None;
}

std::vector<std::uint32_t> MapSquares::Near(const CQvRect& window) const
{
    std::vector<std::uint32_t> near;
    for (std::uint32_t i = 0; i < squares_.size(); ++i)
        if (squares_[i].extent.Overlaps(window))
            near.push_back(i);
    return near;
}

std::vector<std::uint32_t> MapSquares::Outermost() const
{
    if (squares_.empty())
        return {};
    // The sign turns a search for the smallest edge into one for the largest: minX = -500 counts
    // as 500. One square may win in several directions and is then given more than once.
    const auto farthest = [this](double CQvRect::*edge, double direction) {
        const auto distance = [&](const MapSquare& square) { return square.extent.*edge * direction; };
        return static_cast<std::uint32_t>(std::ranges::max_element(squares_, {}, distance) - squares_.begin());
    };
    return {farthest(&CQvRect::minX, -1), farthest(&CQvRect::minY, -1), farthest(&CQvRect::maxX, 1),
            farthest(&CQvRect::maxY, 1)};
}

} // namespace qv
