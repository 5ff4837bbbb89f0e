/*
 * Reads tie points from text and writes them in the same form. Each line is cut into six fields,
 * the fields become numbers, and a line that gives no point is reported by its number if it seems
 * to hold values.
 */
#include "core/transformation/tiepoints.h"

#include "qvcommon/files/linereader.h"
#include "qvcommon/files/unfinishedline.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/trim.h"

#include <algorithm>
#include <array>
#include <optional>

namespace qv {

namespace {

// The order of the columns in a line; the values index the texts and the numbers alike.
enum Field
{
    Xp,
    Yp,
    Hp,
    Xw,
    Yw,
    Hw,
    FieldCount
};

using Fields = std::array<std::string, FieldCount>;

Fields Split(std::string_view line, std::string_view separators)
{
    Fields fields;
    for (std::string& field : fields) {
        const std::size_t end = std::min(line.find_first_of(separators), line.size());
        field = WithPoint(Trim(line.substr(0, end)));
        // A line that ends early leaves the remaining fields empty, and text beyond the sixth is
        // dropped.
        line.remove_prefix(std::min(end + 1, line.size()));
    }
    return fields;
}

std::optional<TiePoint> PointOf(const Fields& fields)
{
    std::array<std::optional<double>, FieldCount> numbers;
    std::ranges::transform(fields, numbers.begin(), ParseReal);
    const auto isGiven = [&](Field field) { return numbers[field].has_value(); };
    // An empty Hp means an unset height, but an unreadable one refuses the whole line.
    if (!isGiven(Xp) || !isGiven(Yp) || !isGiven(Xw) || !isGiven(Yw) || (!isGiven(Hp) && !fields[Hp].empty()))
        return {};
    return TiePoint{{*numbers[Xp], *numbers[Yp], numbers[Hp].value_or(NotSet)},
                    {*numbers[Xw], *numbers[Yw], numbers[Hw].value_or(NotSet)}};
}

// Commas among tabs that separate would otherwise cut each coordinate in two, and the halves may pass for a point.
std::optional<TiePoint> ParseTiePoint(std::string_view line)
{
    // Yw is 4, the number of tabs before the last required column. With four tabs, "1,5" stays one
    // field; with fewer, it is cut into "1" and "5".
    const bool isOfTabs = std::ranges::count(line, '\t') >= Yw;
    return PointOf(Split(line, isOfTabs ? "\t" : ",\t"));
}

// Keeps blank lines and headings without digits from being reported.
bool HoldsValues(std::string_view line)
{
    return line.find_first_of(",\t") != line.npos && line.find_first_of("0123456789") != line.npos;
}

} // namespace

TiePointFile ReadTiePoints(std::string_view text)
{
    TiePointFile read;
    LineReader lines(text);
    // A line reaching into the unfinished end is not parsed, since a number cut short could still
    // pass for a whole one.
    const std::size_t whole = text.size() - UnfinishedPoint(text).size();
    for (std::string_view line; lines.Next(line);)
        if (const auto point = lines.Position() <= whole ? ParseTiePoint(Trim(line)) : std::nullopt)
            read.points.push_back(*point);
        else if (HoldsValues(line))
            read.unreadable.push_back(lines.LineNumber());
    return read;
}

std::string FormatTiePoints(std::span<const TiePoint> points)
{
    std::string text;
    for (const auto& [primary, secondary, data] : points) {
        const double numbers[] = {primary.x, primary.y, primary.z, secondary.x, secondary.y, secondary.z};
        for (const double& number : numbers) {
            // The address tells the first number, so the loop must run by reference.
            text += &number == numbers ? "" : ", ";
            // An unset height leaves an empty place between commas, which reads back as unset.
            text += IsSet(number) ? FormatFixed(number, 6) : std::string();
        }
        text += '\n';
    }
    return text;
}

} // namespace qv
