// Finds gaps and overlaps in a mosaic of areas, parcels say: every edge inside belongs to exactly two of them.
#pragma once

#include "core/database/gdatabase.h"

#include <span>
#include <vector>

namespace qv {

struct DoubtfulEdge
{
    QvPoints3 line; // arcs as short chords
    int areas = 1;  // that have the edge; never 2
};

// In the order in which the edges are found. Areas that are listed twice count once.
std::vector<DoubtfulEdge> CheckStructure(const CGDatabase& database, std::span<const OBJHANDLE> areas);

} // namespace qv
