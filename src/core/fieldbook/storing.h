// Measured points become objects of the map.
#pragma once

#include "core/database/gdatabase.h"
#include "core/fieldbook/observation.h"

namespace qv {

struct CodeCheck
{
    CQvError error;                  // points that could be stored have no code, or one that the job does not know
    std::vector<std::size_t> faulty; // the places of all of them in the list
};
CodeCheck CheckMeasuredCodes(const CGDatabase& database, const Observations& records);

// Whether the map has a point already in the place of one that the list would add.
bool HasSimilarPoints(const CGDatabase& database, const Observations& records);

struct FieldBookStoring
{
    std::string jobNumber = {};
    bool skipSimilar = false; // add no point where the map has one
};

struct StoredFieldBook
{
    std::vector<std::size_t> stored;    // places in the list
    std::vector<std::size_t> completed; // further sightings that gave a point of the list a height
    struct Refusal
    {
        std::size_t record;
        CQvError error;
    };
    std::vector<Refusal> refused;
    std::vector<std::size_t> shortened; // stored without number or height, which the code has no field for
};

// As one change of the job. Points that the map has from this list follow what was computed since. Who sights a point
// of the list once more only adds a height that it lacks; another height is refused, and so is a number that comes
// again elsewhere in its precinct: it may be a second point.
StoredFieldBook StoreMeasuredPoints(CGDatabase& database, Observations& records, const FieldBookStoring& storing);

} // namespace qv
