// Which cells of a column a filter lets pass.
#pragma once

#include "qvcommon/base/qvdatetime.h"

#include <functional>
#include <limits>
#include <string>
#include <string_view>
#include <vector>

// What a column holds, and so how it can be filtered.
enum class ColumnType
{
    None = 0, // no filter
    YesNo = 1,
    Number = 2,
    Date = 3,
    Text = 4,
    Values = 5, // chosen out of those that occur
    Filled = 6  // whether there is anything at all; only the program sets such filters
};

struct ColumnFilter
{
    bool active = false;
    bool onlyEmpty = false;
    bool yes = false;
    // A limit that is not set lets everything pass on its side.
    double minimum = std::numeric_limits<double>::lowest();
    double maximum = std::numeric_limits<double>::max();
    CQvDateTime earliest = {};
    CQvDateTime latest = {};
    std::string pattern = {};
    bool wildcards = false; // "_" for one letter, "%" for any number of them
    std::vector<std::string> values = {};
};

namespace qv {

using CellTest = std::function<bool(std::string_view)>;

// The test is made once and then asked for each cell, without blanks around its text.
CellTest MakeTest(ColumnType type, const ColumnFilter& filter);

} // namespace qv
