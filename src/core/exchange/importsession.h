// The road of an object from a file into the job. It reads once through:
//
//   Store        finds the job's own version of it: none, and it is new (AddNew)
//   Meet         both have it. Nothing in it is news: the job keeps its own (KeepOurs)
//   TakeNews     finds the points that it stands on, and hands it on by who made it:
//     MeetColleague   importcolleague.cpp: what he changed comes together with what the surveyor changed
//     MeetCentre      importcentre.cpp: the surveyor's work stays, everything else is as the centre says
//   Finish       when all are there: ties, what only then can be told or go, versions to go back to, marks
//
// Up to Finish each object has one record, see importarrival.h, and Finish looks at nothing else. What both sides began
// with is found in commonversion.h, which parts come from whom is decided in core/editing/reconciliation.h.
#pragma once

#include "core/editing/versionmerge.h"
#include "core/editing/vertexlists.h"
#include "core/exchange/erasedelsewhere.h"
#include "core/exchange/importedties.h"
#include "core/exchange/importvertices.h"
#include "core/exchange/pointtwins.h"

#include <map>

namespace qv {

class OperationHost;

struct ImportOutcome
{
    ReadingReport report;
    bool isComplete = true; // no object of the file is missing now
    // What the centre sent. Of that, where the surveyor chose otherwise than he had handed in, and what it did not take
    // although it accepted the stage.
    std::vector<OBJHANDLE> received, chosenAgain, untaken;
};

class ImportSession
{
public:
    ImportSession(CGDatabase& database, ImportPolicy policy, OperationHost& host, ReadingLog& log);
    ImportSession(const ImportSession&) = delete;
    ImportSession& operator=(const ImportSession&) = delete;

    void Expect(std::size_t objects);
    // How many of them the surveyor changed, too, and the centre sends anew.
    void ExpectMeetings(std::size_t objects) { meetings_.count = objects; }
    // An object that cannot be taken is logged and left out; an error ends the import. Points go first.
    CQvError Store(ImportedObject&& imported);
    // `found`: the objects of the file. Without this call the database takes everything back.
    Result<ImportOutcome> Finish(std::size_t found);
    // For readers with rules of their own. What the job itself must answer comes after TakeWaiting.
    const ImportTarget& Job() const { return run_.target; }
    CQvError TakeWaiting();

private:
    // --- What cannot come
    // An error ends the import.
    CQvError Reject(const ImportedObject& imported, const CQvError& error);
    void LeaveOut(std::string_view reason);
    void EraseUnwantedPoints();

    // --- New objects
    const MapObject* FindStored(const MapObject& object);
    // Its vertices are found then.
    CQvError Prepare(ImportedObject& imported);
    bool NormalizesLater() const;
    VertexPositions PositionsInJob() const;
    void DropSecondPosition(MapObject& point);
    CQvError AddNew(ImportedObject& imported, Arrival& arrival);
    CQvError StoreNew(ImportedObject& imported, Arrival& arrival);

    // --- Objects that the job has already
    CQvError Meet(const MapObject& stored, ImportedObject&& imported, Arrival& arrival);
    void KeepOurs(const MapObject& stored, ImportedObject&& imported, Arrival& arrival);
    CQvError TakeNews(const MapObject& stored, ImportedObject& imported, Arrival& arrival);
    CQvError MeetCentre(const MapObject& stored, ImportedObject& imported, Arrival& arrival);
    CQvError MeetColleague(const MapObject& stored, ImportedObject& imported, Arrival& arrival);
    CQvError JoinWithColleague(const MapObject& current, const MapObject* common, ImportedObject& imported,
                               Arrival& arrival);
    CQvError StoreOver(const MapObject& stored, ImportedObject& imported, Arrival& arrival);
    CQvError ReplaceOtherKind(const MapObject& stored, ImportedObject& imported, Arrival& arrival);

    // --- When all are there
    CQvError TieRelations();
    void TellOfOthersWork();
    ImportOutcome Sum(std::size_t found, const std::vector<OBJHANDLE>& untakenNew);

    std::optional<CGDatabase::Untracked> untracked_;
    ImportRun run_;
    ImportVertices vertices_{run_};
    ImportedTies ties_{run_};
    PointTwins twins_{run_.target};
    // Of an update: lines still stand on them until their own new versions have come.
    std::vector<ImportedObject> formerPoints_;
    std::optional<ErasedElsewhere> erased_; // unless the file is the job, or its newer state
    // New or changed, and the format says nothing of their relations: they may lack some.
    std::vector<OBJHANDLE> withoutRelations_;
    VersionMerge::Turn meetings_;
    std::map<std::string, std::size_t> droppedPositions_; // second ones, by their system
    ReasonCounts refusals_;
    bool isPartInJob_ = false; // of the objects of the file
};

} // namespace qv
