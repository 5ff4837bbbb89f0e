// What the database consists of, and the steps that its operations share.
#pragma once

#include "core/database/gdatabase.h"
#include "core/database/jobbasis.h"
#include "core/database/objectstore.h"
#include "core/database/textpool.h"

#include <cmath>
#include <map>
#include <optional>
#include <typeindex>
#include <unordered_set>

// An operation is a transaction of its own, or a part of the open one. It checks everything before its first
// change, so inside an open one it needs no way back.
class Operation
{
public:
    Operation(CGDatabase& database, bool isTransactionOpen)
    {
        if (!isTransactionOpen)
            transaction_.emplace(database);
    }
    void Commit()
    {
        if (transaction_)
            transaction_->Commit();
    }

private:
    std::optional<CGDatabase::Transaction> transaction_;
};

// A shorter way does not count as a move: neighbours and original versions stay out of it.
inline bool IsMoved(const CQvPoint2& from, const CQvPoint2& to)
{
    constexpr double SmallestMove = 0.001;
    return std::abs(from.x - to.x) >= SmallestMove || std::abs(from.y - to.y) >= SmallestMove;
}

// For values that the program keeps itself: they need no test, and a code that lacks the field goes without.
void SetFieldText(const qv::JobBasis& job, MapObject& object, std::string_view field, std::string_view text);
// The first entry of each link stays.
void DropRepeatedRelations(MapObject& object);

inline constexpr ObjectFlags ChangedByPartner = ObjectFlag::RelationChanged | ObjectFlag::RelationChangedExported;

struct CGDatabase::Content
{
    Content(CGDatabase& database, const CGCodeRegister& theRegister, const DatabaseSettings& theSettings)
        : owner(database), codeRegister(&theRegister), settings(theSettings)
    {
    }

    CGDatabase& owner;
    const CGCodeRegister* codeRegister;
    DatabaseSettings settings;
    mutable qv::TextPool texts;
    JobData job;
    JobDrawing drawing;
    Namer namer;
    RemovalStamp removalStamp;
    std::vector<Listener> listeners;
    std::map<std::type_index, std::shared_ptr<void>> derived;
    int untracked = 0; // how many scopes are there
    bool TracksChanges() const { return untracked == 0; }
    qv::ObjectStore store;
    using RelationLists = std::unordered_map<OBJHANDLE, std::vector<OBJRELSTC>>;
    struct Level
    {
        std::optional<JobData> jobBefore; // when the transaction changed it
        std::size_t drawingBefore = 0;
        std::optional<RelationLists> relationsBefore; // likewise
    };
    std::vector<Level> levels; // one for each open transaction
    // The relations of objects from before the first edit of a partner changed them. Such an edit makes no original
    // version; one that is made later needs them.
    RelationLists relationsBefore; // change it through EditRelationsBefore
    std::unordered_set<OBJHANDLE> draftPoints;
    // Of objects that the centre has not answered. One that is missing may be changed in any part, so nobody has to
    // take back what a failed transaction notes here.
    ChangedParts changedSince;

    // Inside an operation. What changes with each of many objects must not copy all that the job knows each time.
    JobData& EditJob();

    Operation Begin() { return Operation(owner, store.IsFrameOpen()); }
    const MapObject* FindLive(OBJHANDLE handle) const;
    void Notify(const ChangeNotice& notice) const;
    bool ConcernsOnlyDrafts(const ChangeNotice& notice) const;

    qv::PooledText Now() const { return texts.Add(CQvDateTime::GetCurrentDateTime()); }
    void SetNow(MapObject& object, std::string_view field);
    // Whatever is changed, removed or restored here gets its date and the marks for the centre.
    void MarkChange(MapObject& object);
    void NoteChangedParts(const MapObject& before, const MapObject& now);
    void ForgetChangedParts(const MapObject& object);
    // Others may have got the value, and their files would bring it again.
    void NoteTakenBack(const MapObject& before, const MapObject& now);

    ObjectFlags ChangeMark() const;
    ObjectFlags RelationMark() const;
    static ObjectFlags Settled(ObjectFlags flags);
    void ChangeFlags(const MapObject& object, ObjectFlags clear, ObjectFlags set);
    void AddFlags(OBJHANDLE handle, ObjectFlags flags);

    // What follows from the rest of the object: an identifier, measures, entries and marks that fit each other.
    static void Complete(const qv::JobBasis& basis, MapObject& object);
    // The same, and the dates of an object that is new to the job.
    static void CompleteNew(const qv::JobBasis& basis, MapObject& object, qv::PooledText now);
    // Every record behind `from` that is not erased, on all cores.
    using Completion = std::function<void(const qv::JobBasis& basis, MapObject& object)>;
    void CompleteRecords(const CQvUcs& ucs, qv::ObjectStore::Tables& tables, const qv::ObjectStore::Sizes& from,
                         const Completion& complete) const;
    bool HasDuplicate(const MapObject& object) const;
    OBJHANDLE FindFreeOriginal(const MapObject& object) const;

    CQvError CheckVertices(const MapObject& object) const;

    bool NeedsOriginal(const MapObject& object) const;
    // The object as it is now, to be kept while it changes.
    MapObject MakeVersionBefore(const MapObject& object) const;
    void MakeOriginal(OBJHANDLE handle);
    bool MaySeeItMoved(const MapObject& user, std::uint32_t vertex, const CQvPoint2& from) const;
    void ForgetFormerPlaces(const MapObject& object);
    bool LinkMovedVertex(OBJHANDLE original, OBJHANDLE now, OBJHANDLE before);
    void ReplaceVertex(OBJHANDLE user, std::uint32_t from, std::uint32_t to);
    // Before the point moves: whoever stands on it gets an original version, and all of these name the point's own
    // original, which stays.
    void KeepOriginalsInPlace(const MapObject& point);
    void MarkMovedUsers(const MapObject& point);
    void RefreshUsers(const MapObject& point, std::span<const OBJHANDLE> except = {});
    // After the job got another coordinate system; in the open transaction.
    void MeasureAgain();
    // For a whole new state of the job.
    void TakeTables(qv::ObjectStore::Tables tables);
    void TakeStore(qv::ObjectStore next);
    // Every line, area and point object has an original version then. All count as changed by an `isChange`, else only
    // those that had none before.
    qv::ObjectStore::Tables CopyForRewriting(bool isChange) const;

    void FindRelationsBefore();
    RelationLists& EditRelationsBefore();
    void EditPartner(OBJHANDLE partner, const OBJRELSTC& entry, bool add);
    // As the centre told them last; entries to objects that are gone may still be there.
    PartList<OBJRELSTC> KnownRelations(const MapObject& object) const;
    void KeepKnownRelations(OBJHANDLE handle, std::vector<OBJRELSTC> relations);
    // The object was changed by partners only, and that was taken back before anybody heard of it.
    bool HasFormerRelations(const MapObject& object) const;
    // Drops entries that cannot stand: to objects that are not live, to itself, twice the same.
    void DropInvalidRelations(MapObject& object) const;
    // Brings the partners' lists from the object's old relations to its new ones; true when there was a difference.
    bool UpdatePartners(OBJHANDLE object, const std::vector<OBJRELSTC>& before, const std::vector<OBJRELSTC>& after);

    // The centre never had it.
    bool IsOfThisJob(const MapObject& object) const;
    CodeRights HeldRights(const MapObject& object) const;
    void SetActive(OBJHANDLE handle, bool active);
    void RestoreVertex(OBJHANDLE vertex);
    std::size_t CountUsers(const MapObject& point, bool withOriginals) const;
    bool EraseIfUnused(OBJHANDLE vertexPoint);
    void MarkErased(OBJHANDLE handle);
    // The live points behind the vertices of an object and of its original version.
    std::vector<OBJHANDLE> PointsOf(const MapObject& object) const;
    std::vector<OBJHANDLE> CollectTogether(std::vector<OBJHANDLE> open) const;
    void PutBackOriginal(OBJHANDLE handle);
    void DropLostRelations(OBJHANDLE handle);
    void JoinVertices(OBJHANDLE vertex);
    // The live object needs its hidden copy no more.
    void DropOriginal(OBJHANDLE original, OBJHANDLE live);
    // The version that the object can go back to is another one from now on.
    void SetOriginal(OBJHANDLE handle, MapObject version);
    // The object is as the centre has it, and so are its plain vertices.
    void ForgetOriginal(OBJHANDLE handle);
    void SettleVertices(const MapObject& object);
    CQvError StoreInstead(OBJHANDLE current, MapObject merged, const MapObject& received);
};
