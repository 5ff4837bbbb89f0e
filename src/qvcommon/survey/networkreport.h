// The text report of a network adjustment.
#pragma once

#include "qvcommon/survey/networkadjustment.h"

#include <string>
#include <string_view>

namespace qv {

std::string AdjustmentReportHead(std::string_view title);
// Everything behind the iterations. `given` has the points as they were before the adjustment.
std::string AdjustmentReportTables(const QvNetwork& given, const QvNetworkAdjustment& result, int decimals);

} // namespace qv
