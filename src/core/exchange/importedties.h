// Ties the objects of a file when all of them are there. What the surveyor tied or untied stays so; of a colleague's
// file that tells what he began with, only what he changed comes.
#pragma once

#include "core/exchange/importrun.h"

namespace qv {

enum class TiedBy
{
    File, // the object is new: it has what the file says
    Colleague,
    SameVersion,    // the job has it already, maybe from a file that held no ties
    OlderColleague, // the job's version is younger
    Centre,
    CentreBefore // the surveyor handed it in, and the centre did not take it
};

struct OpenTies
{
    OBJHANDLE owner;
    TiedBy by = TiedBy::File;
    bool isReplaced = false; // it still has the relations of the version that it replaced
    std::vector<ImportedRelation> relations;
    bool mayHaveOldTies = false; // a colleague was the last, and may have gone back to them
    std::string_view name = {};  // by which the file knows the owner, where it tells what he began with
};

class ImportedTies
{
public:
    explicit ImportedTies(ImportRun& run) : run_(run) {}

    void Add(OpenTies ties) { open_.push_back(std::move(ties)); }
    // `partners` gets the objects at the other end that the file did not change itself.
    CQvError Tie(std::vector<OBJHANDLE>& partners);
    // The same for one object.
    std::vector<OBJHANDLE> AddRelations(MapObject& object, const std::vector<ImportedRelation>& relations) const;

private:
    bool LeadsToSource(const OBJRELSTC& relation) const;
    // Nothing when the other object or the relation is unknown, or when the register forbids it.
    std::optional<OBJRELSTC> FindRelation(const MapObject& object, const ImportedRelation& wanted) const;
    CQvError TieAsInFile(const OpenTies& open, std::vector<OBJHANDLE>& untouched);
    bool IsInFile(const MapObject& object, const OBJRELSTC& tie) const;
    std::vector<OBJRELSTC> FindReceivedRelations(const MapObject& object,
                                                 const std::vector<ImportedRelation>& relations) const;
    bool TellsFormerTies(const OpenTies& open) const;
    std::vector<ImportedRelation> FindFormerTies(const OpenTies& open) const;
    std::vector<OBJRELSTC> WithTheirChanges(std::vector<OBJRELSTC> relations, const MapObject& object,
                                            const OpenTies& open);
    std::vector<OBJRELSTC> WithNewPartners(std::vector<OBJRELSTC> relations, const MapObject& object,
                                           const std::vector<ImportedRelation>& told) const;
    void KeepTakenBack(const OpenTies& open, const MapObject& stored, const std::vector<OBJRELSTC>& known,
                       std::vector<OBJRELSTC>& received);
    void TellOfReturnedTies(const OpenTies& open, const MapObject& stored, const std::vector<OBJRELSTC>& relations);
    std::vector<OBJRELSTC> KnownBeforeStage(std::vector<OBJRELSTC> accepted,
                                            const std::vector<OBJRELSTC>& received) const;
    CQvError Reconcile(const OpenTies& open, const MapObject& stored);

    ImportRun& run_;
    std::vector<OpenTies> open_;
};

// The addresses of a place and a street come from the addresses themselves, which an update may not hold.
bool IsRelationReplacedOnUpdate(std::string_view code, std::string_view relation);

} // namespace qv
