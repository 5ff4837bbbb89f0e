// The field book as a table of the day's report.
#pragma once

#include "core/fieldbook/observation.h"
#include "qvcommon/report/qvreport.h"

#include <string_view>

namespace qv {

// Title, format and the head of the table.
void BeginFieldBookReport(CQvReport& report, std::string_view formatName);
// `decimals`: of coordinates.
void AddReportRow(CQvReport& report, const REGISTERDATA_STC& record, int decimals);

// A number with that many decimals; any other text as it is.
std::string CoordinateText(std::string_view text, int decimals);
// Without the zeros behind the fourth decimal, which some formats fill up.
std::string_view ReadingText(std::string_view text);

} // namespace qv
