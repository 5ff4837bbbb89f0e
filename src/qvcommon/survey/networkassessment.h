// The words in which the user hears what the approximate coordinates tell about gross errors.
#pragma once

#include "qvcommon/survey/approximatecoordinates.h"

#include <string>

namespace qv {

std::string AssessNetwork(const QvNetwork& network, const QvApproximateCoordinates& result);

} // namespace qv
