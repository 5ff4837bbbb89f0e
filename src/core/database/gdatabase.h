// The object database: every map object of the open job, with the indexes that keep look-ups fast, the original
// versions of changed objects, and one notice for each finished change.
//
// Records are read in place and changed only through the operations below. Every operation is a transaction of
// its own unless one is open; then it joins that one. Nothing here shows a window.
#pragma once

#include "core/database/jobdata.h"
#include "core/database/jobdrawing.h"
#include "core/database/mapobject.h"
#include "qvcommon/base/progress.h"
#include "qvcommon/base/qverror.h"
#include "qvcommon/base/result.h"
#include "qvcommon/geometry/qvrect.h"

#include <functional>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <typeinfo>
#include <unordered_map>
#include <vector>

class CGCodeRegister;
namespace qv {
struct JobBasis;
}

enum class OBJSEL : std::uint8_t
{
    Info = 1,
    Points = 2,
    Lines = 3,
    Areas = 4,
    LinesAndAreas = 5,
    All = 6
};

constexpr bool Selects(OBJSEL selector, ObjectKind kind)
{
    return selector == OBJSEL::All || static_cast<int>(selector) == static_cast<int>(kind) ||
           (selector == OBJSEL::LinesAndAreas && kind >= ObjectKind::Line);
}

// What one transaction did; each object stands once, in table order.
struct ChangeNotice
{
    std::vector<OBJHANDLE> added;
    std::vector<OBJHANDLE> changed;
    std::vector<OBJHANDLE> removed; // no longer live
    bool everything = false;        // a job was opened or closed: the lists are empty then
    bool jobData = false;
    bool onlyDrafts = false; // see CollectDraftPoints: nothing that would have to be saved
};

// How AddObject treats an object that the store would rather not take.
struct AddMode
{
    bool refuseDuplicates = false; // a line or area that stands there already
    bool checkPosition = false;    // a point that CheckObjectCoordinates refuses
};

// Which "_modification_date" a changed object gets. A file tells with it which of two versions is the newer one.
enum class ChangeDate : std::uint8_t
{
    Now,
    AsGiven
};

class CGDatabase
{
public:
    using Listener = std::function<void(const ChangeNotice&)>;
    // Gives an object the name that messages call it by.
    using Namer = std::function<std::string(const MapObject& object)>;
    // Gives a removed object the place and number of the job, by which one of the centres files removals.
    using RemovalStamp = std::function<MapObject(MapObject object)>;

    // An open transaction; it is taken back at its end unless it was committed. What an inner one did becomes
    // part of the outer one, and only the outermost tells the listeners.
    class Transaction
    {
    public:
        explicit Transaction(CGDatabase& database);
        ~Transaction();
        Transaction(const Transaction&) = delete;
        Transaction& operator=(const Transaction&) = delete;
        void Commit();

    private:
        CGDatabase& database_;
        bool committed_ = false;
    };

    // While one is there, changes leave no change flags and no original versions: for what the centre sends.
    class Untracked
    {
    public:
        explicit Untracked(CGDatabase& database);
        ~Untracked() { End(); }
        Untracked(const Untracked&) = delete;
        Untracked& operator=(const Untracked&) = delete;
        void End();

    private:
        CGDatabase* database_;
    };

    // The register stays the caller's; it must live until another one takes its place.
    explicit CGDatabase(const CGCodeRegister& codeRegister, DatabaseSettings settings = {});
    ~CGDatabase();
    CGDatabase(const CGDatabase&) = delete;
    CGDatabase& operator=(const CGDatabase&) = delete;

    // Somebody is in the middle of a change, which may still be taken back.
    bool IsInTransaction() const;

    const CGCodeRegister& GetRegister() const;
    // Binds every object to the codes of another register by name. Fails without a change when one is missing.
    CQvError SetRegister(const CGCodeRegister& codeRegister);
    const DatabaseSettings& GetSettings() const;
    void SetSettings(const DatabaseSettings& settings);

    // For what needs no more of the job.
    operator qv::JobBasis() const;
    qv::TextPool& Texts() const;
    const JobData& GetJob() const;
    void SetJob(JobData job); // notifies
    // The same in place, for what changes with each of many objects.
    void EditJob(const std::function<void(JobData&)>& edit);
    // What part of the map is shown is no change of the job.
    void KeepView(JobView view);
    // Earlier states of the rasters, which no file keeps.
    void ForgetRasterHistory();
    JobDrawing& Drawing();
    const JobDrawing& Drawing() const;
    // Of the current map scale, as placements and own primitives name it.
    std::string_view GetScaleName() const;
    void SetNamer(Namer namer); // none: the number of the object
    void SetRemovalStamp(RemovalStamp stamp);
    // Called after every transaction, in the order in which they were added.
    void AddListener(Listener listener) const;
    // Something that is derived from the objects and worth keeping: made as Data(database) when first asked for, and
    // gone with the database. A listener keeps it current.
    template <typename Data>
    Data& GetDerived() const;

    // --- Look-ups. Null or empty for what is not there.
    const MapObject* GetObjectByHandle(OBJHANDLE handle) const; // erased and original ones too
    const MapObject* GetLiveObject(OBJHANDLE handle) const;     // all but erased ones
    const MapObject* GetVertexPoint(const VERTSTC& vertex) const;
    const MapObject* FindByIdentifier(std::string_view identifier, bool original = false) const;
    // Of an original version; any other object is its own.
    const MapObject* GetLiveVersion(const MapObject& object) const;
    std::size_t TableSize(ObjectKind kind) const; // slots, erased ones included
    std::size_t CountChangedObjects() const;
    CQvRect GetExtent(const MapObject& object) const; // of its geometry, without labels and symbols
    CQvRect GetWholeExtent() const;
    CQvRect GetObjectsExtent() const; // without removed objects and hidden codes

    // --- What is there. What the surveyor has removed stays in the job until the centre hears of it, and comes only
    // by the same names of WithRemoved().
    std::size_t CountObjects(OBJSEL selector, bool withVertexPoints = false) const;
    // In table order; `visit` may return false to stop.
    template <typename Visit>
    void ForEachObject(OBJSEL selector, Visit visit) const;
    std::span<const OBJHANDLE> GetObjectsOfCode(const CODESTC& code) const; // in table order
    // With this value in "_number" or, on request, in "NRI"; in any case of letters.
    std::vector<OBJHANDLE> FindByNumber(const CODESTC& code, std::string_view number,
                                        bool previousNumber = false) const;
    std::vector<OBJHANDLE> FindInExtent(const CQvRect& window, OBJSEL selector = OBJSEL::All) const;
    std::vector<OBJHANDLE> FindPointsNear(const CQvPoint2& position, double tolerance) const; // lowest index first
    // Lines, then areas, that stand on the point.
    std::vector<OBJHANDLE> FindObjectsOnPoint(OBJHANDLE point, OBJSEL selector = OBJSEL::LinesAndAreas,
                                              CodeRights rights = {}) const;
    std::vector<OBJHANDLE> FindObjectsOnSegment(OBJHANDLE a, OBJHANDLE b, OBJSEL selector = OBJSEL::LinesAndAreas,
                                                CodeRights rights = {}) const;

    // For whatever has to tell of removals or could take them back: files, packages, updates, former states.
    class SearchWithRemoved;
    SearchWithRemoved WithRemoved() const;

    // --- Changes
    // Stores a copy and gives its handle; a plain vertex point that stands there already is used again.
    // No handle: refused, see AddMode; or a vertex names no point of the job.
    OBJHANDLE AddObject(MapObject object, AddMode mode = {});
    // Many new ones at once, on all cores. Each gets the next handle of its kind, and they may name each other by it;
    // relations stand on both sides already. Nothing is refused or used again. `goesOn` is asked meanwhile: false ends
    // it without a change.
    bool AddObjects(std::vector<MapObject> objects, const std::function<bool()>& goesOn);
    // For those who gather new objects for AddObjects, maybe with the points that they stand on: false refuses one,
    // else it gets its marks, and the original version that waits for it.
    bool Admit(MapObject& object, AddMode mode) const;
    // An original version that a file brings along. It stays as it is, and is tied to the live object, which may
    // come later, by their common identifier.
    OBJHANDLE AddOriginalVersion(MapObject original);
    // Files have no records for plain vertices. Where the live version of an object stands on another one than its
    // original version, that is the same one, moved: neighbours on it go back together.
    void LinkMovedVertices(std::span<const OBJHANDLE> objects);
    // `user`: the code of the object that stands on it, where one is known.
    OBJHANDLE AddVertexPoint(const CQvPoint2& position, AddMode mode = {}, const CODESTC* user = nullptr);
    // The plain vertex points that `edit` adds belong to an edit that is not finished: while only such points come and
    // go, the job counts as unchanged. Gives them.
    std::vector<OBJHANDLE> CollectDraftPoints(const std::function<void()>& edit);
    // The edit is over: those that nothing stands on go, the others are points like any other.
    void SettleDraftPoints(std::span<const OBJHANDLE> points);
    // A point that would stay for good, and unseen, if it were saved and the edit then given up.
    bool IsUnusedDraft(OBJHANDLE point) const;
    // Writes an edited copy back over the object it was made from, keeping the original version. Without tracking a
    // date stays as it is.
    CQvError CommitObjectChange(MapObject edited, ChangeDate date = ChangeDate::Now);
    // Labels and symbols of the object stand elsewhere from now on; its data stay as they are. Without `isMarked` the
    // centre does not hear of it.
    CQvError CommitPlacements(OBJHANDLE object, std::vector<DESCPLACESTC> labels, std::vector<SYMBPLACESTC> symbols,
                              bool isMarked = true);
    CQvError MovePoint(OBJHANDLE point, const CQvPoint2& position);
    // Lines and areas on the point stand on a plain vertex point at the same place from now on, so that the point
    // can go without them.
    void ReleasePoint(OBJHANDLE point);
    CQvError RemoveObject(OBJHANDLE handle);  // stays, marked as removed, for the centre
    CQvError RestoreObject(OBJHANDLE handle); // takes the removal back
    CQvError EraseObject(OBJHANDLE handle, bool withVertexPoints = true);
    // Only when it is a plain vertex point that no line or area uses, not even in its original version.
    bool EraseUnusedVertexPoint(OBJHANDLE point);
    // Everything that goes back together with the object when its changes are dropped; empty when it has none.
    std::vector<OBJHANDLE> CollectRevertSet(OBJHANDLE handle) const;
    // The objects keep their handles.
    CQvError RevertObjects(std::span<const OBJHANDLE> objects);
    void SetObjectFlags(OBJHANDLE handle, ObjectFlags clear, ObjectFlags set);
    // After an export: changed becomes exported for all objects, or back.
    void SetAllObjectsFlags(ObjectFlags clear, ObjectFlags set);

    // --- What the centre has
    // `received` is its newest version of the object and from now on the one to go back to; `merged` is what the job
    // has. The marks of changes stay until SettleMarks.
    CQvError StoreReceived(OBJHANDLE current, MapObject merged, const MapObject& received);
    // Where an object differs from the version that the centre has.
    struct Differences
    {
        bool data = false;
        bool drawing = false; // labels or symbols
        bool relations = false;
        // The centre may still accept what was handed in: going back on that is a change.
        bool isUnanswered = false;
    };
    // What differs is marked, also as exported if it was; what does not is no change, and has nothing to go back to.
    void SettleMarks(OBJHANDLE object, Differences differences);
    // The relations of a live object as the centre told them last, without what was tied or untied here.
    std::vector<OBJRELSTC> GetKnownRelations(const MapObject& object) const;
    // After a file brought objects together with their original versions, one by one.
    void FindKnownRelations();
    // The relations that the object has are stored already; `before` is what the centre had told until then. The other
    // objects of these relations know of them, too.
    void SetKnownRelations(OBJHANDLE object, std::vector<OBJRELSTC> before, std::vector<OBJRELSTC> relations);
    // The centre has taken all that it was handed: later changes count from there.
    void AcceptExported();
    // After it was handed in, until it is handed in again. True where nobody knows.
    bool MayBeChangedSince(const MapObject& object, std::string_view part) const;
    ChangedParts CollectChangedSince() const;
    // No update has shown since what the centre made of it.
    bool IsAccepted(const MapObject& object) const;

    CodeRights GetObjectRights(const MapObject& object) const;
    // Made here or brought by somebody else: the centre has never accepted it.
    bool IsOfThisJob(const MapObject& object) const;
    std::string GetObjectName(const MapObject& object) const; // see SetNamer
    // Live, and active with all of `rights` when any are asked for.
    CQvError CheckObjectRights(const MapObject& object, CodeRights rights) const;
    CQvError CheckRemoveObject(const MapObject& object) const;
    CQvError CheckEraseObject(const MapObject& object, bool checkRights) const;
    CQvError CheckRestoreObject(const MapObject& object) const;

    // While on, changes count as exported already.
    void SetExportState(bool on);
    bool GetExportState() const;

    // --- Whole jobs; not inside a transaction
    // Takes records as a file holds them: the position in `objects` of each kind becomes the index. Fails without a
    // change when a vertex names no point. All indexes are built once at the end, in parallel.
    CQvError Load(JobData job, std::vector<MapObject> objects);
    // Gives the whole job another state; its objects count as changed, in another coordinate system only those that had
    // no change before, undated. `edit` is called on several threads at once, for original versions, too, and may
    // refuse; gives those that it refused, and then nothing has changed.
    qv::Result<std::vector<OBJHANDLE>> Rewrite(JobData job, const std::function<bool(MapObject&)>& edit,
                                               const qv::ProgressFunction& progress = {});

private:
    struct Content;

    std::shared_ptr<void>& DerivedPlace(const std::type_info& type) const;
    const MapObject* Slot(ObjectKind kind, std::size_t index) const;
    bool HasRights(const MapObject& object, CodeRights rights) const;
    CQvError Refusal(int text, const MapObject& object, std::size_t users = 0) const;

    std::unique_ptr<Content> content_;
};

// Everything but what was erased for good.
class CGDatabase::SearchWithRemoved
{
public:
    std::size_t CountObjects(OBJSEL selector, bool withVertexPoints = false) const;
    template <typename Visit>
    void ForEachObject(OBJSEL selector, Visit visit, bool withOriginals = false) const;
    std::vector<OBJHANDLE> GetObjectsOfCode(const CODESTC& code) const;
    std::size_t CountObjectsOfCode(const CODESTC& code) const;
    std::vector<OBJHANDLE> FindByNumber(const CODESTC& code, std::string_view number,
                                        bool previousNumber = false) const;
    std::vector<OBJHANDLE> FindInExtent(const CQvRect& window, OBJSEL selector = OBJSEL::All) const;
    std::vector<OBJHANDLE> FindPointsNear(const CQvPoint2& position, double tolerance) const;
    std::vector<OBJHANDLE> FindObjectsOnPoint(OBJHANDLE point, OBJSEL selector = OBJSEL::LinesAndAreas,
                                              CodeRights rights = {}, bool withOriginals = false) const;
    std::vector<OBJHANDLE> FindObjectsOnSegment(OBJHANDLE a, OBJHANDLE b, OBJSEL selector = OBJSEL::LinesAndAreas,
                                                CodeRights rights = {}) const;

private:
    friend CGDatabase;
    explicit SearchWithRemoved(const CGDatabase& database) : database_(database) {}

    const CGDatabase& database_;
};

inline CGDatabase::SearchWithRemoved CGDatabase::WithRemoved() const
{
    return SearchWithRemoved(*this);
}

template <typename Data>
Data& CGDatabase::GetDerived() const
{
    std::shared_ptr<void>& place = DerivedPlace(typeid(Data));
    if (!place)
        place = std::make_shared<Data>(*this);
    return *static_cast<Data*>(place.get());
}

template <typename Visit>
void CGDatabase::ForEachObject(OBJSEL selector, Visit visit) const
{
    WithRemoved().ForEachObject(selector, [&visit](const MapObject& object) {
        if constexpr (std::is_same_v<std::invoke_result_t<Visit, const MapObject&>, bool>)
            return !object.active || visit(object);
        else if (object.active)
            visit(object);
    });
}

template <typename Visit>
void CGDatabase::SearchWithRemoved::ForEachObject(OBJSEL selector, Visit visit, bool withOriginals) const
{
    for (const ObjectKind kind : {ObjectKind::Info, ObjectKind::Point, ObjectKind::Line, ObjectKind::Area}) {
        if (!Selects(selector, kind))
            continue;
        for (std::size_t i = 0; i < database_.TableSize(kind); ++i) {
            const MapObject* object = database_.Slot(kind, i);
            if (!object->code || object->flags.Has(ObjectFlag::Erased) ||
                (!withOriginals && object->flags.Has(ObjectFlag::Original)))
                continue;
            if constexpr (std::is_same_v<std::invoke_result_t<Visit, const MapObject&>, bool>) {
                if (!visit(*object))
                    return;
            } else {
                visit(*object);
            }
        }
    }
}
