// What all steps of one import share: where the objects of a file go, what became of them so far, and what the surveyor
// hears of it.
#pragma once

#include "core/exchange/formerversions.h"
#include "core/exchange/importarrival.h"
#include "core/exchange/importednames.h"
#include "core/exchange/importpolicy.h"
#include "core/exchange/importtarget.h"
#include "core/exchange/jobfiles.h"
#include "core/exchange/readinglog.h"

#include <set>
#include <unordered_map>

namespace qv {

class OperationHost;

struct ImportRun
{
    bool IsUpdate() const { return policy.road == ImportRoad::Centre; }
    // What somebody else made of the job, or has of his own.
    bool IsOfOthers() const { return !IsUpdate() && policy.road != ImportRoad::NewJob; }
    // The version from before the first change here; the object itself, where there was none.
    const MapObject& BeforeChanges(const MapObject& stored) const;
    // Whatever the next objects and the last steps have to know of it.
    void Note(Arrival&& arrival);
    // They are stored: the indexes of the job need the memory.
    void ForgetTies();
    CQvError CheckRight(const MapObject& object, CodeRight right) const;
    // Asked at each object, it tells the host of some. False when the user wants to stop.
    bool GoesOn(std::size_t done, std::size_t all);

    std::string NameOf(const MapObject& object) const;
    // He should look at the object.
    void Tell(std::string_view what, const MapObject& object);
    // `common`: from before the surveyor's changes; what he left as it was there he does not miss.
    void TellOfReplacedValues(const MapObject& before, const MapObject& now, const MapObject* common);

    CGDatabase& database;
    ImportPolicy policy;
    OperationHost& host;
    ReadingLog& log;
    ImportTarget target{database, !policy.TakesAsItIs()};
    ImportedNames names;
    std::vector<Arrival> arrivals;     // in the order of the file
    bool isComplete = true;            // no object of the file is missing
    FormerVersions former;             // what objects of the file were made from, as far as it tells
    std::set<OBJHANDLE> deletedPoints; // by the centre, and back only for lines that may stand on them
    std::unordered_map<OBJHANDLE, CQvPoint2> movedPoints; // by the file: where they lay before
    // The work of others came to these, or stands on them: their marks follow when all objects are there.
    std::vector<OBJHANDLE> touched;
    std::set<OBJHANDLE> toCheck; // the log tells the surveyor to look at them
    ReadingReport report;
};

} // namespace qv
