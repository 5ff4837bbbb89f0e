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

namespace qv {

class OperationHost;

struct ImportRun
{
    bool IsUpdate() const { return policy.road == ImportRoad::Centre; }
    // What somebody else made of the job, or has of his own.
    bool IsOfOthers() const { return !IsUpdate() && policy.road != ImportRoad::NewJob; }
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
    void TellOfReplacedValues(const MapObject& before, const MapObject& now);

    CGDatabase& database;
    ImportPolicy policy;
    OperationHost& host;
    ReadingLog& log;
    ImportTarget target{database, !policy.TakesAsItIs()};
    ImportedNames names;
    std::vector<Arrival> arrivals; // in the order of the file
    bool isComplete = true;        // no object of the file is missing
    FormerVersions former;
    std::set<OBJHANDLE> unwantedPoints; // erased here once, but others may stand on them
    std::vector<OBJHANDLE> joined;      // the work of others came to them
    std::set<OBJHANDLE> named;          // in the log, for the surveyor to look at
    std::set<OBJHANDLE> accepted;       // until this update; some of these the centre did not take
    ReadingReport report;
};

} // namespace qv
