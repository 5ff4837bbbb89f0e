// What the largest sheets of a system are called: the ways to name the cells of a block of rows and columns.
#pragma once

#include "qvcommon/ucs/sheets/subsheets.h"

#include <span>
#include <variant>

namespace qv::sheets {

struct BlockSize
{
    int rows = 1;
    int columns = 1;
};

// The name at the beginning of a text; the cell may lie outside the block.
struct FoundCell
{
    Index index;
    std::size_t length = 0;
    // False for numbers that lie between those of two cells.
    bool exists = true;
};

// The block is one cell without a name.
struct Unnamed
{
    std::optional<std::string> Name(const BlockSize&, const Index&) const { return std::string(); }
    std::optional<FoundCell> Read(const BlockSize&, std::string_view) const { return FoundCell{}; }
};

// A name for each cell, row by row; an empty one where there is no sheet.
struct NameTable
{
    std::span<const std::string_view> names;

    std::optional<std::string> Name(const BlockSize& size, const Index& index) const;
    std::optional<FoundCell> Read(const BlockSize& size, std::string_view text) const;
};

// One number for the row and one for the column, each of a fixed number of digits.
struct NumberPair
{
    struct Number
    {
        std::string_view before;
        std::size_t digits = 0;
        int first = 0;
        int step = 0;
    };
    Number row;
    Number column;

    std::optional<std::string> Name(const BlockSize& size, const Index& index) const;
    std::optional<FoundCell> Read(const BlockSize& size, std::string_view text) const;
};

// One number for each cell.
struct RunningNumber
{
    int first = 1;
    int rowStep = 0;
    int columnStep = 1;
    std::size_t leastDigits = 1;

    std::optional<std::string> Name(const BlockSize& size, const Index& index) const;
    std::optional<FoundCell> Read(const BlockSize& size, std::string_view text) const;
};

// Units counted from the origin in the middle of the block to north or south and to east or west. Where a cell spans
// several units, the name gives the first and the last one.
struct Quadrants
{
    int units = 1;
    char east = 'E';

    std::optional<std::string> Name(const BlockSize& size, const Index& index) const;
    std::optional<FoundCell> Read(const BlockSize& size, std::string_view text) const;
};

// A letter and, behind a dash, a number.
struct LetterAndNumber
{
    enum Order
    {
        ColumnLetter, // the number counts the rows from the south
        RowLetter     // the letter counts them from the south, the number the columns from the west
    };
    std::string_view letters;
    Order order = RowLetter;

    std::optional<std::string> Name(const BlockSize& size, const Index& index) const;
    std::optional<FoundCell> Read(const BlockSize& size, std::string_view text) const;
};

using BlockNames = std::variant<Unnamed, NameTable, NumberPair, RunningNumber, Quadrants, LetterAndNumber>;

} // namespace qv::sheets
