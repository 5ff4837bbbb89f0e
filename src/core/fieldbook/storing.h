// Measured points become objects of the map.
#pragma once

#include "core/database/gdatabase.h"
#include "core/fieldbook/observation.h"

#include <optional>

namespace qv {

// An error when a point that could be stored has no code, or one that the job does not know.
CQvError CheckMeasuredCodes(const CGDatabase& database, const Observations& records);

// Whether objects lie already where some of the points would.
bool AreThereSimilarPoints(const CGDatabase& database, const Observations& records);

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

// As one change of the job. Records already marked as stored, and further ones of a point with a number, are passed
// over; the stored ones are marked.
StoredFieldBook StoreMeasuredPoints(CGDatabase& database, Observations& records, const FieldBookStoring& storing);

} // namespace qv
