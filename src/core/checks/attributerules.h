// Checks the attribute values of one object against the fields of its code and the rules of the utility networks.
#pragma once

#include "core/database/faults.h"
#include "core/database/gdatabase.h"

namespace qv {

// Codes of the findings, as the reports of the analysis carry them.
enum AttributeFinding
{
    WrongValue = faults::WrongValue,
    MissingValue = faults::MissingValue,
    ElevationsSwapped = 237, // lower and upper elevation
    ElevationsMissing = 238,
};

} // namespace qv

// A wrong or missing value is an error, which ends the check; what only the sister program demands of the data comes
// as one warning with all its texts.
CQvError CheckObjectAttributes(const CGDatabase& database, const MapObject& object);
