/*
 * Turns the row and column of a cell into the beginning of a sheet name and back, in several ways
 * of naming. Each Name has a Read that must undo it. Read looks at the start of the text and
 * returns how many characters it used, so that the caller can go on with the rest. Rows count from
 * the north, and a cell that was read may lie outside the block, so its index has to be checked
 * before use.
 */
#include "qvcommon/ucs/sheets/blocknames.h"

#include "qvcommon/text/numbers.h"

#include <cstdlib>

namespace qv::sheets {

namespace {

// No number in the name of a sheet is longer.
constexpr std::size_t mostDigits = 4;

// A count away from the middle of the block, which lies between -1 and 0; `ahead` is north or east.
std::string UnitName(int steps, int units, char ahead, char behind)
{
    // There is no unit 0: step 0 begins at 1 ahead and step -1 at 1 behind. With 4 units, step 1
    // gives N5-8 and step -2 gives S5-8.
    const int first = (steps >= 0 ? steps : -1 - steps) * units + 1;
    std::string name = (steps >= 0 ? ahead : behind) + std::to_string(first);
    return units == 1 ? name : name + "-" + std::to_string(first + units - 1);
}

std::optional<FoundNumber> ReadUnit(std::string_view text, int units, char ahead, char behind)
{
    if (!text.starts_with(ahead) && !text.starts_with(behind))
        return std::nullopt;
    const auto first = ReadDigits(text.substr(1), 1, mostDigits);
    // The number has to be the first of a cell: with 4 units, 5 passes because 4 % 4 is 0, while 6
    // is refused.
    if (!first || first->value == 0 || (first->value - 1) % units != 0)
        return std::nullopt;
    std::size_t length = 1 + first->length;
    if (units > 1) {
        // The last number must fit the first one, so with 4 units N5 has to go on with -8.
        const std::string last = "-" + std::to_string(first->value + units - 1);
        if (!text.substr(length).starts_with(last))
            return std::nullopt;
        length += last.size();
    }
    const int steps = (first->value - 1) / units;
    return FoundNumber{text.front() == ahead ? steps : -1 - steps, length};
}

} // namespace

std::optional<std::string> NameTable::Name(const BlockSize& size, const Index& index) const
{
    // Nothing checks the index here, so it must lie inside the block.
    const std::string_view name = names[static_cast<std::size_t>(index.row * size.columns + index.column)];
    return name.empty() ? std::nullopt : std::optional(std::string(name));
}

std::optional<FoundCell> NameTable::Read(const BlockSize& size, std::string_view text) const
{
    // Some names begin others, like I and II: the longest one is meant.
    std::size_t longest = 0, at = 0;
    // Empty names are passed over, because their size 0 is not above `longest`.
    for (std::size_t i = 0; i < names.size(); ++i)
        if (names[i].size() > longest && text.starts_with(names[i])) {
            longest = names[i].size();
            at = i;
        }
    if (longest == 0)
        return std::nullopt;
    const int place = static_cast<int>(at);
    // Undoes row * columns + column: with 4 columns, place 9 is row 2, column 1.
    return FoundCell{{place / size.columns, place % size.columns}, longest};
}

std::optional<std::string> NumberPair::Name(const BlockSize&, const Index& index) const
{
    const auto text = [](const Number& number, int at) {
        return std::string(number.before) +
               FormatPadded(number.first + at * number.step, static_cast<int>(number.digits));
    };
    return text(row, index.row) + text(column, index.column);
}

std::optional<FoundCell> NumberPair::Read(const BlockSize&, std::string_view text) const
{
    FoundCell cell;
    // Each call starts where the last one stopped, so the row has to be read before the column.
    const auto read = [&](const Number& number) -> std::optional<int> {
        const std::string_view rest = text.substr(cell.length);
        if (!rest.starts_with(number.before))
            return std::nullopt;
        const auto digits = ReadDigits(rest.substr(number.before.size()), number.digits, number.digits);
        if (!digits)
            return std::nullopt;
        const int distance = digits->value - number.first;
        // With first 95 and step -5, 80 is row 3, but 82 leaves a remainder and is marked as not
        // existing. The step must be set, as its default of 0 cannot divide.
        cell.exists = cell.exists && distance % number.step == 0;
        cell.length += number.before.size() + digits->length;
        return distance / number.step;
    };
    const auto rowAt = read(row);
    const auto columnAt = rowAt ? read(column) : std::nullopt;
    if (!columnAt)
        return std::nullopt;
    cell.index = {*rowAt, *columnAt};
    return cell;
}

std::optional<std::string> RunningNumber::Name(const BlockSize&, const Index& index) const
{
    return std::to_string(first + index.row * rowStep + index.column * columnStep);
}

std::optional<FoundCell> RunningNumber::Read(const BlockSize&, std::string_view text) const
{
    const auto number = ReadDigits(text, leastDigits, mostDigits);
    if (!number)
        return std::nullopt;
    // The sign of columnStep makes the distance positive, so both steps need the same sign and
    // columnStep must be 1 or -1. With 1584, -50 and -1, the number 1481 is 103 steps away: row 2,
    // column 3.
    const int steps = (number->value - first) * (columnStep < 0 ? -1 : 1);
    const int perRow = std::abs(rowStep);
    return FoundCell{{steps / perRow, steps % perRow}, number->length};
}

std::optional<std::string> Quadrants::Name(const BlockSize& size, const Index& index) const
{
    // With 4000 rows, row 1999 is N1 and row 2000 is S1. The halving needs even numbers of rows
    // and columns.
    return UnitName(size.rows / 2 - 1 - index.row, units, 'N', 'S') +
           UnitName(index.column - size.columns / 2, units, east, 'W');
}

std::optional<FoundCell> Quadrants::Read(const BlockSize& size, std::string_view text) const
{
    const auto north = ReadUnit(text, units, 'N', 'S');
    const auto right = north ? ReadUnit(text.substr(north->length), units, east, 'W') : std::nullopt;
    if (!right)
        return std::nullopt;
    return FoundCell{{size.rows / 2 - 1 - north->value, size.columns / 2 + right->value},
                     north->length + right->length};
}

std::optional<std::string> LetterAndNumber::Name(const BlockSize& size, const Index& index) const
{
    const int fromSouth = size.rows - 1 - index.row;
    // With 4 rows and the letters ABCD, row 3, column 1 becomes A-2 under RowLetter.
    const auto [letter, number] =
        order == RowLetter ? std::pair(fromSouth, index.column) : std::pair(index.column, fromSouth);
    return letters[static_cast<std::size_t>(letter)] + ("-" + std::to_string(number + 1));
}

std::optional<FoundCell> LetterAndNumber::Read(const BlockSize& size, std::string_view text) const
{
    // The check for an empty text has to come first, since front() needs a character.
    const std::size_t letter = text.empty() ? std::string_view::npos : letters.find(text.front());
    if (letter == std::string_view::npos || !text.substr(1).starts_with('-'))
        return std::nullopt;
    const auto number = ReadDigits(text.substr(2), 1, mostDigits);
    if (!number || number->value == 0)
        return std::nullopt;
    const int letterAt = static_cast<int>(letter), numberAt = number->value - 1;
    const Index index =
        order == RowLetter ? Index{size.rows - 1 - letterAt, numberAt} : Index{size.rows - 1 - numberAt, letterAt};
    return FoundCell{index, 2 + number->length};
}

} // namespace qv::sheets
