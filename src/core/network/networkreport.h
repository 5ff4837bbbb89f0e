// The report of a computed network, in tables.
#pragma once

#include "core/network/networkcomputation.h"
#include "qvcommon/report/qvreport.h"

namespace qv {

// Adds the tables to a report whose heading is there already.
void ReportNetwork(CQvReport& report, const NetworkModel& model, const NetworkResults& results);

// The point that lies least surely, as "Maksymalny błąd położenia = ..."; empty before an adjustment.
std::string LargestErrorText(const NetworkModel& model);

} // namespace qv
