// Known coordinates for stations and reference points that lack them.
#pragma once

#include "core/database/gdatabase.h"
#include "core/fieldbook/mapdifferences.h"
#include "core/fieldbook/observation.h"

namespace qv {

struct Completion
{
    std::size_t completed = 0;
    std::vector<std::size_t> awaited;   // not known, but measured from other stations: the computation finds them
    std::vector<std::size_t> missing;   // records that still lack coordinates
    std::vector<std::size_t> ambiguous; // those of them whose number stands for several places
    std::vector<std::size_t> confirmed; // of several places took the only one that fits the measured lengths
    // Those of them whose number only points of other codes have: which ones.
    struct Namesakes
    {
        std::size_t record;
        std::string codes;
    };
    std::vector<Namesakes> namesakes;
    // Records that took the map's place, though a computed point of the same number lies elsewhere.
    std::vector<std::size_t> elsewhere;
    std::vector<MapDifference> differences; // coordinates that stay, though the map has others
};

// From another record of the same point that was typed or read, else from the map. Recorders know many stations and
// reference points only by their number: that is enough for a control point, where it stands for a single place.
Completion CompleteCoordinates(const CGDatabase& database, Observations& records);

// Stations that nobody knows, but that see known points: a resection gives their places.
std::vector<std::size_t> FindFreeStations(const CGDatabase& database, const Observations& records);

} // namespace qv
