// Takes observations and points of other files into a network.
#pragma once

#include "core/fieldbook/observation.h"
#include "core/network/networkfile.h"

namespace qv {

// Stations with their sightings, one row for each point; lengths are made horizontal. Remarks of the model name means.
NetworkImport AddFieldBookObservations(NetworkModel& model, const Observations& records, const ConflictQuestion& ask);

enum class ImportedPoints
{
    Fixed,
    Approximate
};
NetworkImport AddPoints(NetworkModel& model, const Observations& records, ImportedPoints kind,
                        const ConflictQuestion& ask);

} // namespace qv
