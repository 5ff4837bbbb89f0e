// Sorts the rows of a list by the texts of their cells. Every text is asked for once, and those of a further column
// only for rows that the columns before it leave equal.
#pragma once

#include <functional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// How a column is sorted.
enum class SortAs
{
    Nothing, // it cannot be
    Text,    // names, and numbers of parcels and points: 2, 10, 10/2, 10/10
    Value    // by the number at the beginning; cells without one come first
};

namespace qv {

// The number that a cell shows, with a decimal point or a comma; 0 without one.
double CellValue(std::string_view text);

struct SortColumn
{
    // Used when there is a comparison for the column; it answers below, at or above 0 for two data rows.
    std::function<int(int, int)> compare = {};
    SortAs as = SortAs::Text;
    std::function<std::string(int)> text = {};
    bool descending = false;
};

// Rows that are equal in every column keep the order of the data, in the direction of the first column.
void SortRows(std::vector<int>& dataRows, std::span<const SortColumn> columns);

// A key for texts whose plain byte order is that of CmpNumber.
void AppendNumberKey(std::string& keys, std::string_view text);

} // namespace qv
