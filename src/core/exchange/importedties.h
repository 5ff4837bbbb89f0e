// Ties the objects of a file when all of them are there. What the surveyor tied or untied stays so; of a colleague's
// file that tells what he began with, only what he changed comes. "Known" are the ties that the centre told last.
#pragma once

#include "core/exchange/importrun.h"
#include "qvcommon/base/result.h"

#include <set>

namespace qv {

class ImportedTies
{
public:
    explicit ImportedTies(ImportRun& run) : run_(run) {}

    // All that has arrived. Gives the objects at the other ends that the file did not change itself.
    Result<std::vector<OBJHANDLE>> Tie();
    // The same for one object.
    std::vector<OBJHANDLE> AddRelations(MapObject& object, const std::vector<ImportedRelation>& relations) const;

private:
    Result<std::vector<OBJHANDLE>> TieAsInFile(const Arrival& arrival);

    // --- Ties of both sides
    CQvError Reconcile(const Arrival& arrival, const MapObject& stored);

    // --- What a colleague tied or cut
    std::vector<OBJRELSTC> FindColleaguesRelations(const Arrival& arrival, const MapObject& stored,
                                                   const std::vector<OBJRELSTC>& known);
    std::vector<ImportedRelation> FindFormerTies(const Arrival& arrival) const;
    bool TellsFormerTies(const Arrival& arrival) const;
    std::vector<OBJRELSTC> WithTheirChanges(std::vector<OBJRELSTC> relations, const MapObject& object,
                                            const Arrival& arrival);
    std::vector<OBJRELSTC> WithNewPartners(std::vector<OBJRELSTC> relations, const MapObject& object,
                                           const std::vector<ImportedRelation>& told) const;
    void KeepTakenBack(const Arrival& arrival, const MapObject& stored, const std::vector<OBJRELSTC>& known,
                       std::vector<OBJRELSTC>& received);
    void NoteUntouched(const std::vector<OBJRELSTC>& relations);
    bool HasMarksOfSurveyor(const MapObject& object) const;
    void TellOfReturnedTies(const Arrival& arrival, const MapObject& stored, const std::vector<OBJRELSTC>& relations);

    // --- What the file says of an object
    std::vector<OBJRELSTC> FindReceivedRelations(const MapObject& object,
                                                 const std::vector<ImportedRelation>& relations) const;
    // Whether it says if the object has this tie.
    bool FileTellsOf(const MapObject& object, const OBJRELSTC& tie) const;
    bool LeadsToSource(const OBJRELSTC& relation) const;
    // Nothing when the other object or the relation is unknown, or when the register forbids it.
    std::optional<OBJRELSTC> FindRelation(const MapObject& object, const ImportedRelation& wanted) const;

    ImportRun& run_;
    std::set<OBJHANDLE> untouched_; // no ties of theirs were changed before this import
};

// The addresses of a place and a street come from the addresses themselves, which an update may not hold.
bool IsRelationReplacedOnUpdate(std::string_view code, std::string_view relation);

} // namespace qv
