// Brings objects that a text file describes into the database: finds the points that their vertices mean, meets
// what the job already holds, and ties relations when all objects are there.
//
// Where an object meets the one that the job has already, importcolleague.cpp or importcentre.cpp leads on.
#pragma once

#include "core/database/decisions.h"
#include "core/editing/versionmerge.h"
#include "core/editing/vertexlists.h"
#include "core/exchange/erasedelsewhere.h"
#include "core/exchange/importedties.h"
#include "core/exchange/importvertices.h"
#include "core/exchange/jobfiles.h"
#include "core/exchange/pointtwins.h"

#include <map>

namespace qv {

class OperationHost;

void KeepHiddenNumbers(MapObject& next, const MapObject& stored);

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
    CQvError Store(ImportedObject&& imported) { return Store(std::move(imported), false); }
    // Without this call the database takes everything back.
    CQvError Finish();
    // For readers with rules of their own. What the job itself must answer comes after TakeWaiting.
    const ImportTarget& Job() const { return run_.target; }
    CQvError TakeWaiting();

    // `found`: the objects of the file.
    ReadingReport Report(std::size_t found) const;
    // False when an object of the file is missing now.
    bool TookAll() const { return tookAll_; }
    // --- Of an update, and of other files of the centre where they meet the surveyor's work
    // What is new or was changed without asking the surveyor.
    const std::vector<OBJHANDLE>& Changed() const { return changed_; }
    const std::vector<OBJHANDLE>& Received() const { return received_; }
    // Where he chose otherwise than he had handed in.
    const std::vector<OBJHANDLE>& ChosenAgain() const { return chosenAgain_; }
    // What he had handed in, and the centre did not take although it accepted the stage.
    const std::vector<OBJHANDLE>& Untaken() const { return untaken_; }

private:
    CQvError Store(ImportedObject&& imported, bool isLast);
    const MapObject* FindStored(const MapObject& object);
    // Its vertices are found then.
    CQvError Prepare(ImportedObject& imported);
    bool NormalizesLater() const;
    VertexPositions PositionsInJob() const;
    const MapObject* FindTwin(const MapObject& point);
    void DropSecondPosition(MapObject& point);
    CQvError StoreNew(ImportedObject& imported, bool isReplacement);
    void EraseUnwantedPoints();
    // A file with objects of this job lacks parts of what its objects have.
    bool LacksParts() const { return !run_.policy.format.hasRelations && (alreadyThere_ > 0 || !run_.joined.empty()); }
    void TellOfMissingParts();
    void KeepWhatFormatLacks(MapObject& next, const MapObject& stored) const;
    CQvError StoreOver(const MapObject& stored, ImportedObject& imported);
    CQvError CommitWithDrawing(MapObject next);
    CQvError ReplaceOtherKind(const MapObject& stored, ImportedObject& imported);
    // An error ends the import.
    CQvError Reject(const ImportedObject& imported, const CQvError& error);
    void LeaveOut(std::string_view reason);
    void Lose();

    void FindUntakenNew();
    CQvError TieRelations();
    // What other surveyors did to objects that were edited later here.
    void TellOlderWork();
    void TellOfWorkGivenUpThere();
    void LoseOriginal(const ImportedObject& original, const CQvError& error);
    CQvError StoreOriginals();

    // --- Objects that the job has already
    CQvError Meet(const MapObject& stored, ImportedObject&& imported, bool isLast);
    // Nothing in it is new to the job.
    bool IsKnown(const MapObject& received, const MapObject& stored) const;
    ImportRoad RoadOf(const MapObject& object) const;
    void KeepStored(const MapObject& stored, ImportedObject&& imported);
    CQvError MeetColleague(const MapObject& stored, ImportedObject& imported);
    std::optional<ImportedObject> FormerVersion(const MapObject& received);
    ObjectFlags ChangesOf(const MapObject& received) const;
    CQvError JoinWithColleague(const MapObject& current, const MapObject* before, ImportedObject& imported);
    void TellOfJoinedWork(const MapObject& current, const MapObject* before, const MapObject& joined, bool isAsked,
                          bool isOnOtherPoints);
    void NoteDecision(const MapObject& received, const MapObject* before, const MapObject& now);
    void NoteGivenUp(const ObjectTexts& given, const ObjectTexts& before, const MapObject& now);
    void KeepAsDecided(const MapObject& object);
    void TellOfReplacedValues(const MapObject& current, const MapObject& joined);
    void TellOfWorkTakenBack(const MapObject& current, const MapObject& received);
    CQvError MeetCentre(const MapObject& stored, ImportedObject& imported);

    std::optional<CGDatabase::Untracked> untracked_;
    ImportRun run_;
    ImportVertices vertices_{run_};
    ImportedTies ties_{run_};
    PointTwins twins_{run_.target};
    std::vector<ImportedObject> older_; // of colleagues, where the job has a newer version
    // Of an update: lines still stand on them until their own new versions have come.
    std::vector<ImportedObject> formerPoints_;
    std::optional<ErasedElsewhere> erased_; // unless the file is the job, or its newer state
    // New or changed, and the format says nothing of their relations: they may lack some.
    std::vector<OBJHANDLE> withoutRelations_;
    // Lines that can go back, and neighbours with them: the file does not tell which vertices were moved.
    std::vector<OBJHANDLE> withOriginals_;
    std::vector<OBJHANDLE> changed_, received_, chosenAgain_, untaken_;
    VersionMerge::Turn meetings_;
    std::size_t alreadyThere_ = 0;
    std::size_t lostOriginals_ = 0;
    std::map<std::string, std::size_t> droppedPositions_; // second ones, by their system
    ReasonCounts refusals_;
    std::vector<std::string> olderWork_;
    bool tookAll_ = true;
    bool isPartInJob_ = false; // of the objects of the file
};

} // namespace qv
