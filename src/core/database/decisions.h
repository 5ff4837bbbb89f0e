// What the surveyor has given up of an object, his own change that he took back or another surveyor's that he declined.
// Others may have it already and go on with it: it does not come again with their files, whatever else these bring.
//
// The job keeps two kinds of lines:
//   "date identifier"           a whole version that he has compared with his own
//   "identifier part checksum"  what a part of the object said
#pragma once

#include "core/database/mapobject.h"

#include <map>
#include <set>
#include <string>
#include <string_view>
#include <vector>

class CGDatabase;
struct JobData;

namespace qv {

// What an object says, by part. A part that is missing says nothing.
using ObjectTexts = std::map<std::string, std::string>;
ObjectTexts DescribeParts(const CGDatabase& database, const MapObject& object);

// `before` had them otherwise, and so has the job from now on.
void GiveUp(JobData& job, std::string_view identifier, const ObjectTexts& given, const ObjectTexts& before,
            const ObjectTexts& now);

// The lines for what an edit brought back to how the original version has it. Relations and labels are compared apart.
std::vector<std::string> FindTakenBack(const CGDatabase& database, const MapObject& before, const MapObject& original,
                                       const MapObject& now);

// Where `theirs` still has what the surveyor gave up, it is no news: `common`, the version that both began with, gets
// it, too, since both had it once. False: there is nothing of that.
bool CountGivenUpAsCommon(const CGDatabase& database, MapObject& common, const MapObject& ours,
                          const MapObject& theirs);
// They may have gone on with that shape.
bool HasGivenUpShape(const JobData& job, const MapObject& object);
bool IsTieGivenUp(const CGDatabase& database, const MapObject& object, const OBJRELSTC& tie, bool isTied);

// For other surveyors: what the objects still lack.
std::set<std::string> CollectGivenUp(const CGDatabase& database);
// What others gave up, and these objects still have.
std::vector<OBJHANDLE> FindWhatOthersGaveUp(const CGDatabase& database, const std::set<std::string>& decisions);

void DecideOn(JobData& job, const MapObject& version);
bool IsDecided(const JobData& job, const MapObject& version);

} // namespace qv
