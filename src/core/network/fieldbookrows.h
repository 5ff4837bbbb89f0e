// What a field book holds for a network. Instruments sight a point in both telescope positions and once more at the end
// of a round, and measure a side from both its ends: the network gets one value, the mean.
#pragma once

#include "core/fieldbook/observation.h"
#include "core/network/observations.h"

#include <string>
#include <vector>

namespace qv {

struct FieldBookRow
{
    DIRECTIONDATA_STC row;
    std::size_t record = 0; // the first one that names the point at this station
};

struct FieldBookRows
{
    std::vector<FieldBookRow> rows;
    std::vector<NetworkRemark> averaged; // observations that became one, and by how much they differed
    std::size_t withoutNumber = 0;       // sights that could not be taken
};

// Values that differ by more than three times their usual mean errors, and by more than the book's own spread explains,
// stay apart, each in its own row. A station that was set up again, or turned its circle, stands there once, with what
// was seen from all its setups.
FieldBookRows RowsOfFieldBook(const Observations& records);

} // namespace qv
