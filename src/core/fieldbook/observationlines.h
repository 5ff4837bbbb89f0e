// The list of a field book as text, one line for each observation, so that what was typed into it can be kept.
#pragma once

#include "core/fieldbook/observation.h"

#include <string>
#include <string_view>

namespace qv {

std::string WriteObservationLines(const Observations& records);
// Passes over lines that are none.
Observations ReadObservationLines(std::string_view text);

} // namespace qv
