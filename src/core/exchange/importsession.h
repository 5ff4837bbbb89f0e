// Brings objects that a text file describes into the database: finds the points that their vertices mean, meets
// what the job already holds, and ties relations when all objects are there.
//
// Readers of all formats hand over the same neutral record. Where an object meets the one that the job has already, one
// of three roads leads on, see importroads.cpp.
#pragma once

#include "core/database/decisions.h"
#include "core/database/gdatabase.h"
#include "core/editing/versionmerge.h"
#include "core/editing/vertexlists.h"
#include "core/exchange/erasedelsewhere.h"
#include "core/exchange/importednames.h"
#include "core/exchange/importpolicy.h"
#include "core/exchange/importtarget.h"
#include "core/exchange/jobfiles.h"
#include "core/exchange/pointtwins.h"
#include "core/exchange/readinglog.h"

#include <cstddef>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace qv {

class OperationHost;

// Texts of these records belong to the file and must outlive the session.
struct ImportedVertex
{
    std::string_view point; // the file's name of the point object; empty for a plain vertex
    CQvPoint2 position;
    double height = NotSet;
    VertexFlags flags;
    std::uint32_t fileBits = 0; // for messages
    OBJHANDLE known = {};       // the point itself, when the reader found it by the rules of its format
};

struct ImportedRelation
{
    std::string_view other; // the file's name of the related object, or the nil reason
    std::string_view name;
    std::optional<bool> otherIsFirst;      // not said: the side that the register allows
    NILREASON nilReason = NILREASON::None; // set: there is no related object
    bool isUnknown = false;                // the code set lacks it
};

struct ImportedObject
{
    MapObject object;      // without vertices and relations
    std::string_view name; // by which the file refers to it
    std::size_t line = 0;
    std::vector<ImportedVertex> visible, primary;
    std::vector<ImportedRelation> relations;
    std::vector<CQvError> warnings; // the object is good nevertheless
    CQvError error;
    bool isUnwanted = false;      // the register leaves such objects out on purpose
    bool isOnOtherPoints = false; // than the file names: these are gone here, and others lie in their places
};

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
    const ImportTarget& Job() const { return target_; }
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

private:
    enum class TiedBy
    {
        File, // the object is new: it has what the file says
        Colleague,
        SameVersion,    // the job has it already, maybe from a file that held no ties
        OlderColleague, // the job's version is younger
        Centre
    };

    struct OpenRelations
    {
        OBJHANDLE owner;
        TiedBy by = TiedBy::File;
        bool isReplaced = false; // it still has the relations of the version that it replaced
        std::vector<ImportedRelation> relations;
        bool mayHaveOldTies = false; // a colleague was the last, and may have gone back to them
        std::string_view name = {};  // by which the file knows the owner, where it tells what he began with
    };

    struct NamedPoint
    {
        OBJHANDLE handle;
        bool liesElsewhere = false;
    };

    bool IsUpdate() const { return policy_.road == ImportRoad::Centre; }
    // What somebody else made of the job, or has of his own.
    bool IsOfOthers() const { return !IsUpdate() && policy_.road != ImportRoad::NewJob; }

    CQvError Store(ImportedObject&& imported, bool isLast);
    const MapObject* FindStored(const MapObject& object);
    // Its vertices are found then.
    CQvError Prepare(ImportedObject& imported);
    CQvError ResolveVertices(ImportedObject& imported);
    Result<VERTSTC> ResolveVertex(const ImportedVertex& vertex, const CODESTC& user, bool allowsVertexPoints);
    NamedPoint FindNamedPoint(const ImportedVertex& vertex, const CODESTC& user) const;
    OBJHANDLE FindPointAt(const ImportedVertex& vertex, const CODESTC& user, bool allowsVertexPoints) const;
    const CODESTC* ChooseVertexCode(const ImportedVertex& vertex, const CODESTC& user);
    Result<VERTSTC> MakePoint(const ImportedVertex& vertex, const CODESTC& code);

    bool NormalizesLater() const;
    VertexPositions PositionsInJob() const;
    const MapObject* FindTwin(const MapObject& point);
    CQvError StoreNew(ImportedObject& imported, bool isReplacement);
    void EraseUnwantedPoints();
    // A file with objects of this job lacks parts of what its objects have.
    bool LacksParts() const { return !policy_.format.hasRelations && (alreadyThere_ > 0 || !joined_.empty()); }
    void TellOfMissingParts();
    void KeepWhatFormatLacks(MapObject& next, const MapObject& stored) const;
    CQvError StoreOver(const MapObject& stored, ImportedObject& imported);
    CQvError CommitWithDrawing(MapObject next);
    CQvError ReplaceOtherKind(const MapObject& stored, ImportedObject& imported);
    // An error ends the import.
    std::string NameOf(const MapObject& object) const;
    CQvError Reject(const ImportedObject& imported, const CQvError& error);
    void LeaveOut(std::string_view reason);
    void Lose();
    CQvError CheckRight(const MapObject& object, CodeRight right) const;

    bool LeadsToSource(const OBJRELSTC& relation) const;
    // Nothing when the other object or the relation is unknown, or when the register forbids it.
    std::optional<OBJRELSTC> FindRelation(const MapObject& object, const ImportedRelation& wanted) const;
    // Gives the objects at the other end that the file did not change itself.
    std::vector<OBJHANDLE> AddRelations(MapObject& object, const std::vector<ImportedRelation>& relations) const;
    // Asked at each object, it tells the host of some. False when the user wants to stop.
    bool GoesOn(std::size_t done, std::size_t all);
    CQvError TieAsInFile(const OpenRelations& open, std::vector<OBJHANDLE>& untouched);
    CQvError TieRelations();
    // What other surveyors did to objects that were edited later here.
    void TellOlderWork();
    void LoseOriginal(const ImportedObject& original, const CQvError& error);
    CQvError StoreOriginals();

    // --- Objects that the job has already, see importroads.cpp
    CQvError Meet(const MapObject& stored, ImportedObject&& imported, bool isLast);
    ImportRoad RoadOf(const MapObject& object) const;
    bool IsKnown(const MapObject& received, const MapObject& stored) const;
    void KeepStored(const MapObject& stored, ImportedObject&& imported);
    std::optional<ImportedObject> FormerVersion(const MapObject& received);
    ObjectFlags ChangesOf(const MapObject& received) const;
    void Tell(std::string_view what, const MapObject& object);
    CQvError MeetColleague(const MapObject& stored, ImportedObject& imported);
    CQvError JoinWithColleague(const MapObject& current, const MapObject* before, ImportedObject& imported);
    void NoteGivenUp(const ObjectTexts& given, const ObjectTexts& before, const MapObject& now);
    void TellOfWorkGivenUpThere();
    void NoteDecision(const MapObject& received, const MapObject* before, const MapObject& now);
    void KeepAsDecided(const MapObject& object);
    void TellOfReplacedValues(const MapObject& current, const MapObject& joined);
    void TellOfWorkTakenBack(const MapObject& current, const MapObject& received);
    CQvError MeetCentre(const MapObject& stored, ImportedObject& imported);
    bool IsInFile(const MapObject& object, const OBJRELSTC& tie) const;
    std::vector<OBJRELSTC> FindReceivedRelations(const MapObject& object,
                                                 const std::vector<ImportedRelation>& relations) const;
    bool TellsFormerTies(const OpenRelations& open) const;
    std::vector<ImportedRelation> FindFormerTies(const OpenRelations& open) const;
    std::vector<OBJRELSTC> WithTheirChanges(std::vector<OBJRELSTC> relations, const MapObject& object,
                                            const OpenRelations& open);
    std::vector<OBJRELSTC> WithNewPartners(std::vector<OBJRELSTC> relations, const MapObject& object,
                                           const std::vector<ImportedRelation>& told) const;
    void KeepTakenBack(const OpenRelations& open, const MapObject& stored, const std::vector<OBJRELSTC>& known,
                       std::vector<OBJRELSTC>& received);
    void TellOfReturnedTies(const OpenRelations& open, const MapObject& stored,
                            const std::vector<OBJRELSTC>& relations);
    CQvError ReconcileRelations(const OpenRelations& open, const MapObject& stored);

    CGDatabase& database_;
    ImportPolicy policy_;
    std::optional<CGDatabase::Untracked> untracked_;
    OperationHost& host_;
    ReadingLog& log_;
    ImportTarget target_;
    PointTwins twins_;
    ImportedNames known_;
    std::vector<OpenRelations> openRelations_;
    std::vector<ImportedObject> originals_; // their relations lead to objects that may come later
    std::unordered_map<std::string_view, std::size_t> formerVersions_;                          // these, by identifier
    std::unordered_multimap<std::string_view, std::pair<std::size_t, std::size_t>> formerTies_; // by the other object
    std::vector<ImportedObject> older_; // of colleagues, where the job has a newer version
    // Of an update: lines still stand on them until their own new versions have come.
    std::vector<ImportedObject> formerPoints_;
    std::optional<ErasedElsewhere> erased_; // unless the file is the job, or its newer state
    std::vector<OBJHANDLE> unwantedPoints_; // erased here once, but others may stand on them
    std::set<OBJHANDLE> named_;             // in the log, for the surveyor to look at
    // New or changed, and the format says nothing of their relations: they may lack some.
    std::vector<OBJHANDLE> withoutRelations_;
    std::vector<OBJHANDLE> joined_; // a colleague's work came to them
    // Lines that can go back, and neighbours with them: the file does not tell which vertices were moved.
    std::vector<OBJHANDLE> withOriginals_;
    std::vector<OBJHANDLE> madePoints_; // plain ones, for the object that is being stored
    std::optional<bool> makesPoints_;   // the user's answer
    std::vector<OBJHANDLE> changed_, received_, chosenAgain_;
    VersionMerge::Turn meetings_;
    std::size_t loaded_ = 0;
    std::size_t alreadyThere_ = 0;
    std::size_t lostOriginals_ = 0;
    ReasonCounts refusals_;
    std::vector<std::string> olderWork_;
    bool tookAll_ = true;
    bool isPartInJob_ = false; // of the objects of the file
};

} // namespace qv
