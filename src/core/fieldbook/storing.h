// Measured points become objects of the map.
#pragma once

#include "core/database/gdatabase.h"
#include "core/fieldbook/observation.h"

#include <optional>

namespace qv {

struct CodeCheck
{
    CQvError error;                  // points that could be stored have no code, or one that the job does not know
    std::vector<std::size_t> faulty; // the places of all of them in the list
};
CodeCheck CheckMeasuredCodes(const CGDatabase& database, const Observations& records);

// The numbers of points that would lie where the map has some already.
std::vector<std::string> FindSimilarPoints(const CGDatabase& database, const Observations& records);

struct FieldBookStoring
{
    std::string jobNumber = {};
    bool skipSimilar = false; // leave out points where an object lies already
};

struct StoredFieldBook
{
    std::vector<std::size_t> stored; // places in the list
    struct Refusal
    {
        std::size_t record;
        CQvError error;
    };
    std::vector<Refusal> refused;
    std::vector<std::size_t> shortened; // stored without number or height, which the code has no field for
};

// As one change of the job. Records already marked as stored, and further sightings of a point with a number, are
// passed over; the stored ones are marked. A number that comes again in another place is refused: it may be a second
// point.
StoredFieldBook StoreMeasuredPoints(CGDatabase& database, Observations& records, const FieldBookStoring& storing);

} // namespace qv
