// Measured points become objects of the map.
#pragma once

#include "core/checks/twinpoints.h"
#include "core/database/gdatabase.h"
#include "core/editing/correctedpoints.h"
#include "core/fieldbook/observation.h"

#include <optional>

namespace qv {

struct CodeCheck
{
    CQvError error;                  // points that could be stored have no code, or one that the job does not know
    std::vector<std::size_t> faulty; // the places of all of them in the list
};
CodeCheck CheckMeasuredCodes(const CGDatabase& database, const Observations& records);

// Tells anew which records the map has: a computation moves them, and a list that was kept may come to another state of
// the job.
void RenewStored(const CGDatabase& database, Observations& records);

// The points to store that the map has already, though not from this list. Those that complete one are no question.
struct PointsOfMap
{
    struct Height
    {
        std::string number;
        double there, measured;
    };
    TwinPoints similar;
    std::vector<Height> corrected; // the map has another height; of a manhole only where the surveyor names which
    std::vector<MisplacedPoint> misplaced; // of this job: a station may have been corrected
};
// `areMoved`: he wants the misplaced ones in their new places. Then they are neither misplaced nor similar.
PointsOfMap FindPointsOfMap(const CGDatabase& database, const Observations& records, bool areMoved = false);

struct FieldBookStoring
{
    std::string jobNumber = {};
    bool skipSimilar = false;    // leave out points that the map has already
    bool replaceHeights = false; // those that were found to be corrected
    bool movePoints = false;     // those that were found to be misplaced, with what stands on them
};

struct StoredFieldBook
{
    std::vector<std::size_t> stored;    // places in the list
    std::vector<std::size_t> completed; // gave a point of the map a height that it lacked
    std::vector<std::size_t> skipped;   // left out: similar points of the map
    struct Refusal
    {
        std::size_t record;
        CQvError error;
    };
    std::vector<Refusal> refused;
    std::vector<std::size_t> shortened; // stored without number or height, which the code has no field for
};

// As one change of the job. Records that the map has are passed over, and points that were stored with another place or
// height follow; the stored ones are marked. Who sights a point of this code, number and place once more, of this list
// or of an earlier one, only adds a height that it lacks. Another height is refused unless it is to be replaced, and so
// is a number that comes again elsewhere in its precinct: it may be a second point.
StoredFieldBook StoreMeasuredPoints(CGDatabase& database, Observations& records, const FieldBookStoring& storing);

} // namespace qv
