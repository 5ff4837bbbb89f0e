// Turns objects into a report: a list of chosen fields, in one table or in a table for each object.
#pragma once

#include "core/operationhost.h"
#include "core/reports/listfields.h"
#include "qvcommon/report/qvreport.h"

namespace qv {

struct ListReportOptions
{
    std::string name;
    bool isSingleTable = true;
    int separatorInterval = 0;    // a line above every n-th object; 0: none
    bool hasColumnLegend = false; // columns are numbered and explained above the table
};

// `head` stands above everything. Fails only when the user stops it.
CQvError WriteListReport(CQvReport& report, const CGDatabase& database, std::span<const OBJHANDLE> objects,
                         const std::vector<CReportFld>& columns, const ListReportOptions& options,
                         std::string_view head, OperationHost& host);

} // namespace qv
