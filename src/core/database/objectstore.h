// The records of a job with all their indexes, and the journal that takes changes back. It keeps every index
// right at every change, but knows no rules: those stand in CGDatabase.
#pragma once

#include "core/database/handlehash.h"
#include "core/database/pointuse.h"
#include "core/database/recordtable.h"
#include "core/database/spatialgrid.h"
#include "qvcommon/geometry/qvrect.h"

#include <array>
#include <functional>
#include <span>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace qv {

class ObjectStore
{
public:
    const RecordTable& Table(ObjectKind kind) const { return tables_[static_cast<std::size_t>(kind)]; }
    // Null for a handle that names no record.
    const MapObject* Find(OBJHANDLE handle) const
    {
        const auto kind = static_cast<std::size_t>(handle.Kind());
        return kind < tables_.size() && handle.Index() < tables_[kind].Size() ? &tables_[kind][handle.Index()]
                                                                              : nullptr;
    }

    // --- Changes; a frame must be open.
    OBJHANDLE Append(MapObject object);
    // Puts `next` in the place of the record whose handle it carries.
    void Replace(MapObject next);
    void SetFlags(OBJHANDLE handle, ObjectFlags flags);
    // For what no index covers: relations, nil reasons, placements. Alone it tells that the object looks different.
    MapObject& Edit(OBJHANDLE handle);

    // --- Journal. Frames nest; an inner one that is taken back leaves the outer one as it was.
    struct Changes
    {
        std::vector<OBJHANDLE> added, changed, removed;
    };
    bool IsFrameOpen() const { return !frames_.empty(); }
    void OpenFrame();
    // What happened since, in table order; empty while an outer frame is open.
    Changes CloseFrame();
    void TakeBackFrame();

    using Tables = std::array<RecordTable, 5>;
    using Sizes = std::array<std::size_t, 5>;
    // Takes all records at once and builds the indexes on all cores. Every vertex must name a point. No frame may be
    // open.
    void Load(Tables tables);

    // --- Much that is new at once: another store loads it on another thread, and takes the place of this one.
    // Meanwhile this one can be read, but must not change. Behind shared tables more records can stand.
    Tables ShareTables() const;
    void GiveWayTo(ObjectStore next);
    Sizes GetSizes() const;
    // Whether new indexes for all records cost less than putting so many into those that are there.
    bool NeedsNewIndexes(std::size_t changed) const;

    // --- Indexes
    std::size_t CountChanged() const { return changedCount_; }
    const MapObject* FindByIdentifier(std::string_view identifier, bool original) const;
    // Live objects of the code with this value in "_number" (or "NRI"), in any case of letters.
    std::vector<OBJHANDLE> FindByNumber(const CODESTC& code, std::string_view number, bool previousNumber) const;
    OBJHANDLE LiveVersionOf(OBJHANDLE original) const;
    // Live ones, in table order: those that are there, or those that were removed.
    std::span<const OBJHANDLE> ObjectsOfCode(const CODESTC& code, bool active) const;
    // All users that are not erased, originals included.
    std::vector<OBJHANDLE> UsersOfPoint(std::uint32_t point) const { return pointUse_.UsersOf(point); }
    bool IsPointUsed(std::uint32_t point) const { return pointUse_.IsUsed(point); }
    CQvRect ExtentOf(const MapObject& object) const;
    // Live objects of one kind whose extent meets the window, in table order.
    std::vector<OBJHANDLE> FindInWindow(ObjectKind kind, const CQvRect& window) const;
    // The lowest index of those that are active, or of those that were removed.
    const MapObject* FindPoint(const CODESTC& code, const CQvPoint2& position, bool active) const;

private:
    // What objects are found by, besides their place.
    enum Key : std::size_t
    {
        Identifier,
        OriginalIdentifier,
        Number,
        PreviousNumber,
        KeyCount
    };
    struct Frame
    {
        Sizes sizes;
        std::unordered_map<OBJHANDLE, MapObject> before;
        std::vector<MapObject> added; // once they are taken back
    };
    struct CodeList
    {
        std::vector<OBJHANDLE> present, removed;
        std::vector<OBJHANDLE> touched; // came or went
    };
    struct Listing;

    MapObject& Record(OBJHANDLE handle) { return tables_[static_cast<std::size_t>(handle.Kind())][handle.Index()]; }
    void Save(const MapObject& record);
    std::size_t CountRecords() const;
    std::size_t CountSince(const Frame& frame) const;
    void PutBack(Frame& frame);
    void IndexDifference(const MapObject& object, const MapObject& other, bool add);
    void IndexState(const MapObject& object, bool add);
    template <typename Visit>
    static void ForEachKey(const MapObject& object, Visit visit);
    void IndexKeys(const MapObject& object, bool add);
    void ListInCode(const MapObject& object);
    void IndexShape(const MapObject& object, bool add);
    void IndexVertices(const MapObject& object, bool add);
    void IndexExtent(const MapObject& object, bool add);
    void ReshapeUsers(std::uint32_t point);
    CQvRect ShapeOf(const MapObject& object) const;
    void UpdateCodeList(const CODESTC& code, CodeList& list) const;
    template <typename Belongs>
    static void UpdateHandles(std::vector<OBJHANDLE>& handles, std::span<const OBJHANDLE> touched, Belongs belongs);
    void UpdateCodeLists();
    void BuildIndexes();
    void BuildLists();
    void BuildPointUse();
    void BuildGrid(ObjectKind kind);

    Tables tables_;
    std::vector<Frame> frames_;

    std::size_t changedCount_ = 0;
    std::array<HandleHash, KeyCount> keys_;
    PointUse pointUse_;
    // By kind: points, lines, areas.
    std::array<SpatialGrid, 3> grids_{SpatialGrid(3, true), SpatialGrid(4, false), SpatialGrid(4, false)};
    std::array<std::vector<CQvRect>, 2> extents_;           // of lines and areas
    std::unordered_map<OBJHANDLE, OBJHANDLE> liveVersions_; // by original
    mutable std::unordered_map<const CODESTC*, CodeList> codeLists_;
    std::vector<const CODESTC*> touchedCodes_;
};

// Puts them behind the records that are there: each gets the next handle of its kind.
void AppendByKind(ObjectStore::Tables& tables, std::vector<MapObject> objects);

} // namespace qv
