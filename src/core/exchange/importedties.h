// Ties the objects of a file when all of them are there. What the surveyor tied or untied stays so; of a colleague's
// file that tells what he began with, only what he changed comes. "Known" are the ties that the centre told last.
#pragma once

#include "core/exchange/importrun.h"

namespace qv {

class ImportedTies
{
public:
    explicit ImportedTies(ImportRun& run) : run_(run) {}

    // Of all that has arrived. `partners` gets the objects at the other end that the file did not change itself.
    CQvError Tie(std::vector<OBJHANDLE>& partners);
    // The same for one object.
    std::vector<OBJHANDLE> AddRelations(MapObject& object, const std::vector<ImportedRelation>& relations) const;

private:
    bool LeadsToSource(const OBJRELSTC& relation) const;
    // Nothing when the other object or the relation is unknown, or when the register forbids it.
    std::optional<OBJRELSTC> FindRelation(const MapObject& object, const ImportedRelation& wanted) const;
    CQvError TieAsInFile(const Arrival& arrival, std::vector<OBJHANDLE>& untouched);
    bool IsInFile(const MapObject& object, const OBJRELSTC& tie) const;
    std::vector<OBJRELSTC> FindReceivedRelations(const MapObject& object,
                                                 const std::vector<ImportedRelation>& relations) const;
    bool TellsFormerTies(const Arrival& arrival) const;
    std::vector<ImportedRelation> FindFormerTies(const Arrival& arrival) const;
    std::vector<OBJRELSTC> WithTheirChanges(std::vector<OBJRELSTC> relations, const MapObject& object,
                                            const Arrival& arrival);
    std::vector<OBJRELSTC> WithNewPartners(std::vector<OBJRELSTC> relations, const MapObject& object,
                                           const std::vector<ImportedRelation>& told) const;
    void KeepTakenBack(const Arrival& arrival, const MapObject& stored, const std::vector<OBJRELSTC>& known,
                       std::vector<OBJRELSTC>& received);
    void TellOfReturnedTies(const Arrival& arrival, const MapObject& stored, const std::vector<OBJRELSTC>& relations);
    std::vector<OBJRELSTC> FindColleaguesRelations(const Arrival& arrival, const MapObject& stored,
                                                   const std::vector<OBJRELSTC>& known);
    std::vector<OBJRELSTC> KnownBeforeStage(std::vector<OBJRELSTC> accepted,
                                            const std::vector<OBJRELSTC>& received) const;
    CQvError Reconcile(const Arrival& arrival, const MapObject& stored);

    ImportRun& run_;
};

// The addresses of a place and a street come from the addresses themselves, which an update may not hold.
bool IsRelationReplacedOnUpdate(std::string_view code, std::string_view relation);

} // namespace qv
