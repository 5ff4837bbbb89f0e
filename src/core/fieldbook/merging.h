// Field books tell of one point in several lines, and of its coordinates only once.
#pragma once

#include "core/fieldbook/observation.h"

namespace qv {

// Joins neighbouring records of one point that complete each other, and gives coordinates to all records of the points
// that have them anywhere in the list.
Observations MergeRecords(Observations records);

} // namespace qv
