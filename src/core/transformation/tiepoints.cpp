#include "core/transformation/tiepoints.h"

#include "qvcommon/files/linereader.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/trim.h"

#include <algorithm>
#include <array>
#include <optional>

namespace qv {

namespace {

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

std::array<std::string_view, FieldCount> Split(std::string_view line)
{
    std::array<std::string_view, FieldCount> fields;
    for (std::string_view& field : fields) {
        const std::size_t end = std::min(line.find_first_of(",\t"), line.size());
        field = Trim(line.substr(0, end));
        line.remove_prefix(std::min(end + 1, line.size()));
    }
    return fields;
}

std::optional<TiePoint> ParseTiePoint(std::string_view line)
{
    const auto fields = Split(Trim(line));
    std::array<std::optional<double>, FieldCount> numbers;
    std::ranges::transform(fields, numbers.begin(), ParseReal);
    const auto isGiven = [&](Field field) { return numbers[field].has_value(); };
    if (!isGiven(Xp) || !isGiven(Yp) || !isGiven(Xw) || !isGiven(Yw) || (!isGiven(Hp) && !fields[Hp].empty()))
        return {};
    return TiePoint{{*numbers[Xp], *numbers[Yp], numbers[Hp].value_or(NotSet)},
                    {*numbers[Xw], *numbers[Yw], numbers[Hw].value_or(NotSet)}};
}

} // namespace

std::vector<TiePoint> ReadTiePoints(std::string_view text)
{
    std::vector<TiePoint> points;
    LineReader lines(text);
    for (std::string_view line; lines.Next(line);)
        if (const auto point = ParseTiePoint(line))
            points.push_back(*point);
    return points;
}

std::string FormatTiePoints(std::span<const TiePoint> points)
{
    std::string text;
    for (const auto& [primary, secondary, data] : points) {
        const double numbers[] = {primary.x, primary.y, primary.z, secondary.x, secondary.y, secondary.z};
        for (const double& number : numbers) {
            text += &number == numbers ? "" : ", ";
            text += IsSet(number) ? FormatFixed(number, 6) : std::string();
        }
        text += '\n';
    }
    return text;
}

} // namespace qv
