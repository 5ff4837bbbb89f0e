// What a file has brought for one object of the job. Where the job has a version of its own, the two are compared once,
// and what comes of it is written down here; the steps that follow when all objects are there read only this. Most new
// objects need no record: there is nothing to compare, and nothing waits for them.
#pragma once

#include "core/exchange/importedobject.h"

#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

namespace qv {

// What the job has of an object now, but for its ties.
enum class Taken : std::uint8_t
{
    Nothing,     // it was refused, or had come with this file already
    New,         // all as the file says
    Theirs,      // what the file says, together with what only the surveyor has changed
    Ours,        // as before: the file has nothing that is new to the job
    OursIsNewer, // as before: the file has an older version
    // --- From the centre
    AsHandedIn, // it gave back what it got
    Chosen,     // both changed the object, and the surveyor was asked
    ChosenAgain // likewise, after he had handed in his own
};

// Whose ties meet those of the job when all objects are there.
enum class TiedBy : std::uint8_t
{
    Nobody, // they stay as they are
    File,   // the object is new: it has what the file says
    Colleague,
    SameVersion,    // the job has it already, maybe from a file that held no ties
    OlderColleague, // the job's version is younger, and the format has no marks
    Centre
};

struct Arrival
{
    OBJHANDLE object;
    Taken taken = Taken::Nothing;
    TiedBy tiedBy = TiedBy::Nobody;
    bool isOfCentre = false; // what the centre has now; else somebody's work
    bool isReplaced = false; // it still has the ties of the version that was there before
    std::string_view name;   // in the file
    // A colleague: his marks tell of changed ties, and his is not the older version.
    bool mayHaveTiedLast = false;
    std::vector<ImportedRelation> ties;
    // A colleague's version from before the surveyor's last change. He hears what his own lacks of it.
    std::unique_ptr<const ImportedObject> older;

    bool IsAwaited() const { return tiedBy != TiedBy::Nobody || isOfCentre || older; }
};

} // namespace qv
