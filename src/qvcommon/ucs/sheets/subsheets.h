// How a map sheet is cut into smaller ones and what these are called. All systems do it in the same way; they differ in
// the number of parts and in the signs of the name, which a pattern shows by example: it names the last, the lower
// right sheet. "-025d" cuts a sheet into 25, numbered from 01, and each of these into the quarters a, b, c and d.
#pragma once

#include "qvcommon/base/qvpoint.h"

#include <optional>
#include <string>
#include <string_view>

namespace qv::sheets {

// A sheet or the area that is cut into sheets; in metres, or in arc-seconds where sheets follow the parallels.
struct Cell
{
    double north = 0;
    double west = 0;
    double height = 0;
    double width = 0;
};

// Rows count from the north, columns from the west.
struct Index
{
    int row = 0;
    int column = 0;
};

// How many sheets of the pattern lie along each side of the sheet that it cuts.
int PartsAlongSide(std::string_view pattern);

// What the pattern adds to the name of `cell` for the sheet that holds the place, which lies in the cell and on no
// sheet line. Nothing when that sheet has no name.
std::optional<std::string> SubSheetName(std::string_view pattern, Cell cell, const CQvPoint2& place);

struct ReadSheet
{
    Cell cell;
    // False for a name of the right form whose numbers no sheet has.
    bool exists = true;
};

// Nothing when the text has another form.
std::optional<ReadSheet> ReadSubSheet(std::string_view pattern, const Cell& cell, std::string_view text);

// A number at the beginning of a text.
struct FoundNumber
{
    int value = 0;
    std::size_t length = 0;
};
// Nothing when there are fewer digits than `minimum`; further ones than `maximum` belong to what follows.
std::optional<FoundNumber> ReadDigits(std::string_view text, std::size_t minimum, std::size_t maximum);

} // namespace qv::sheets
