/*
 * Converts with to_chars and from_chars, which ignore the locale. The parsers share Read, which
 * moves the text behind the number it has read: the Parse functions then demand that only blanks
 * are left, the Leading functions ignore the rest. FormatFixed rounds before it writes, so that
 * to_chars does not apply a rule of its own to halves.
 */
#include "qvcommon/text/numbers.h"

#include "qvcommon/text/gmround.h"
#include "qvcommon/text/trim.h"

#include <algorithm>
#include <charconv>
#include <cmath>

namespace {

// Reads a number and returns what stands behind it; from_chars knows no plus sign.
template <typename Number>
std::optional<Number> Read(std::string_view& text)
{
    std::string_view digits = qv::TrimLeft(text);
    // "+-5" keeps its plus sign and is refused; without this test it would pass as -5.
    if (digits.starts_with('+') && !digits.starts_with("+-"))
        digits.remove_prefix(1);
    Number value{};
    const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), value);
    // Numbers out of range fail as well, and the text then stays as it was.
    if (error != std::errc())
        return std::nullopt;
    text = digits.substr(static_cast<std::size_t>(end - digits.data()));
    return value;
}

template <typename Number>
std::optional<Number> ReadWhole(std::string_view text)
{
    // Has to come first, since it shortens the text that the next line tests.
    const std::optional<Number> value = Read<Number>(text);
    return qv::TrimLeft(text).empty() ? value : std::nullopt;
}

} // namespace

std::string qv::FormatGeneral(double value, int digits)
{
    char buffer[64];
    const auto result = std::to_chars(buffer, buffer + sizeof buffer, value, std::chars_format::general, digits);
    return {buffer, result.ptr};
}

std::string qv::FormatFixed(double value, int decimals)
{
    // A double has at most 309 digits before the point.
    char buffer[400];
    // With more decimals than a double holds there is no half to round, only a last digit to spoil.
    const bool hasHalves = std::abs(value) * std::pow(10.0, decimals) < 0x1p52;
    // Two decimals are the exponent -2, so 1.005 becomes 1.01.
    const double rounded = (hasHalves ? GMRound(value, -decimals) : value) + 0.0; // turns -0 into 0
    const auto result = std::to_chars(buffer, buffer + sizeof buffer, rounded, std::chars_format::fixed, decimals);
    // The buffer has room for a sign, 309 digits, the point and 89 decimals; if more are wanted,
    // the general form may have to stand in.
    return result.ec == std::errc() ? std::string(buffer, result.ptr) : FormatGeneral(value);
}

std::string qv::FormatPadded(long long value, int width)
{
    std::string text = std::to_string(value);
    const std::size_t digits = text.size(), wanted = static_cast<std::size_t>(std::max(width, 0));
    // The zeros go behind a minus sign: -5 with width 3 gives "-05". A negative width counts as 0.
    if (digits < wanted)
        text.insert(value < 0 ? 1 : 0, wanted - digits, '0');
    return text;
}

std::string qv::WithoutLastZeros(std::string number)
{
    // Without a point the zeros belong to the value, as in "500".
    if (number.find('.') != std::string::npos)
        number.erase(number.find_last_not_of('0') + 1);
    if (number.ends_with('.'))
        number.pop_back();
    return number;
}

std::optional<double> qv::ParseReal(std::string_view text)
{
    const std::optional<double> value = ReadWhole<double>(text);
    // from_chars also accepts "inf" and "nan", which are no numbers for the callers.
    return value && std::isfinite(*value) ? value : std::nullopt;
}

std::optional<long long> qv::ParseInteger(std::string_view text)
{
    return ReadWhole<long long>(text);
}

std::string qv::WithPoint(std::string_view number)
{
    std::string text(number);
    std::ranges::replace(text, ',', '.');
    return text;
}

double qv::LeadingReal(std::string_view text)
{
    const double value = Read<double>(text).value_or(0);
    return std::isfinite(value) ? value : 0;
}

long long qv::LeadingInteger(std::string_view text)
{
    return Read<long long>(text).value_or(0);
}
