// The road of an object from a file into the job, for all formats. It reads once through.
//
// Before it: the reader of the format (sorta/sortareader.cpp for .pqv and .stq, batch/batchreader.cpp for .wsd) splits
// the file into objects, versions from before a change first, then points, and says what they mean for this job: its
// ImportPolicy has the road (a new job, anybody's data, a colleague of the same job, the centre) and what the format
// can tell. All steps share an ImportRun, and write down what comes of an object in its Arrival (importarrival.h).
//
//   Store      looks for the job's own version of it. Where there is none, AddNew stores it
//   Meet       both have it. Where the file tells nothing new (importnews.h), KeepOurs leaves that as it is
//   TakeNews   finds the points that it stands on. From there on it matters whose version it is:
//                MeetColleague (importcolleague.cpp) puts what he changed together with what the surveyor changed:
//                  commonversion.h finds what both began with, JoinWork (core/editing/reconciliation.h) decides part
//                  by part whose counts
//                MeetCentre (importcentre.cpp) leaves the surveyor's work, and takes everything else from the centre,
//                  also where a colleague's file hands that on
//   StoreOver  (importreplacement.cpp) puts the result in the place of the job's version
//   Finish     (importfinish.cpp) all objects are there. From their arrivals it ties them (importedties.h), tells what
//              only now can be told, stores the versions to go back to, and marks what differs from the centre
//
// After it: for objects of the centre sorta/updatesteps.h has the last word, with what Finish gives.
//
// New objects wait outside of the job until something needs them there, and go into it all at once: see importtarget.h.
#pragma once

#include "core/editing/versionmerge.h"
#include "core/editing/vertexlists.h"
#include "core/exchange/importedties.h"
#include "core/exchange/importvertices.h"
#include "core/exchange/pointtwins.h"

#include <map>

namespace qv {

class OperationHost;
struct ColleaguesVersion;

struct ImportOutcome
{
    ReadingReport report;
    bool isComplete = true; // no object of the file is missing now
    // What the centre sent, and of that, where the surveyor chose otherwise than he had handed in.
    std::vector<OBJHANDLE> received, chosenAgain;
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
    // An object that cannot be taken is logged and left out; an error ends the import. Points go first: a line is left
    // out, or stands on a plain vertex, where its point comes later.
    CQvError Store(ImportedObject&& imported);
    // `found`: the objects of the file. Without this call the database takes everything back.
    Result<ImportOutcome> Finish(std::size_t found);
    // For readers with rules of their own. It knows of the waiting objects, too; the database itself only after
    // TakeWaiting.
    const ImportTarget& Job() const { return run_.target; }
    CQvError TakeWaiting();

private:
    // --- The road of what the job has already
    CQvError Meet(const MapObject& stored, ImportedObject&& imported, Arrival& arrival);
    void KeepOurs(const MapObject& stored, ImportedObject&& imported, Arrival& arrival);
    void NoteOurs(const MapObject& stored, const ImportedObject& imported, Arrival& arrival);
    CQvError TakeNews(const MapObject& stored, ImportedObject& imported, Arrival& arrival);
    CQvError MeetColleague(const MapObject& stored, ImportedObject& imported, Arrival& arrival);
    CQvError JoinWithColleague(const MapObject& current, const ColleaguesVersion& theirs, ImportedObject& imported,
                               Arrival& arrival);
    CQvError MeetCentre(const MapObject& stored, ImportedObject& imported, Arrival& arrival);

    // --- In the place of an object that the job has already
    CQvError StoreOver(const MapObject& stored, ImportedObject& imported, Arrival& arrival);
    CQvError ReplaceOtherKind(const MapObject& stored, ImportedObject& imported, Arrival& arrival);

    // --- New objects
    const MapObject* FindStored(const MapObject& object);
    CQvError AddNew(ImportedObject& imported, Arrival& arrival);
    bool IsDeletedByCentre(const MapObject& object);
    CQvError StoreNew(ImportedObject& imported, Arrival& arrival);
    void DropSecondPosition(MapObject& point);

    // --- Shapes
    CQvError FindVertices(ImportedObject& imported);
    bool NormalizesWaiting() const;
    VertexPositions PositionsInJob() const;

    // --- What cannot come
    // An error ends the import.
    CQvError Reject(const ImportedObject& imported, const CQvError& error);
    void LeaveOut(const ImportedObject& imported, const CQvError& error);
    void LeaveOut(std::string_view reason);
    void LeaveOutDeleted();

    // --- When all are there
    CQvError TieRelations();
    void EraseUnneededPoints();
    void TellOfOthersWork();
    ImportOutcome SumUp(std::size_t found);

    std::optional<CGDatabase::Untracked> untracked_; // where nothing that comes is a change
    ImportRun run_;
    ImportVertices vertices_{run_};
    ImportedTies ties_{run_};
    PointTwins twins_{run_.target};
    // Of an update: points that the centre has made lines or areas of. Other lines still stand on them until their own
    // new versions have come.
    std::vector<ImportedObject> noLongerPoints_;
    // New or changed, and the format says nothing of their relations: they may lack some.
    std::vector<OBJHANDLE> withoutRelations_;
    VersionMerge::Turn meetings_;
    std::map<std::string, std::size_t> droppedPositions_; // second ones, by their system
    ReasonCounts refusals_;
    bool areAllWaiting_ = true; // the objects of the file, so that their ties can wait with them
};

} // namespace qv
