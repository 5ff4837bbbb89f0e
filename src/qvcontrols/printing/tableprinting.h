// Prints a table of any length: every page has a head with the date, the title and its number, and the titles of the
// columns. Pages break between rows. Columns that do not fit side by side follow on further pages.
#pragma once

#include "qvcommon/base/progress.h"
#include "qvcommon/base/qverror.h"

#include <QString>

#include <functional>
#include <span>
#include <vector>

class QPrinter;

namespace qv {

struct PrintedColumn
{
    QString title;
    double width = 20; // in millimetres; columns are stretched or narrowed together to fill the page
    bool right = false;
};

struct PrintedTable
{
    QString title;
    std::vector<PrintedColumn> columns;
    int rowCount = 0;
    std::function<QString(int row, int column)> text;
};

// `progress` is asked at every row; when it says no, nothing is printed.
CQvError PrintTable(QPrinter& printer, const PrintedTable& table, const ProgressFunction& progress = {});

// The columns that share pages. The first column stands in every group, so that each row can be recognised; a group
// ends with the column that crosses the limit.
std::vector<std::vector<int>> ColumnGroups(std::span<const double> widths, double limit);

} // namespace qv
