// Recorders call the reading of their vertical circle "vertical angle", and most of them count it from the zenith.
#pragma once

#include "core/fieldbook/observation.h"

namespace qv {

// Finds out what the readings of a whole file are, and says so in every record.
void RecogniseZenithAngles(Observations& records);

} // namespace qv
