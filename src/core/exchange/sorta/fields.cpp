/*
 * Converts between the comma-separated fields of a record and numbers, texts and points.
 * FieldReader holds the unread rest of the text and each read shortens it from the front, so
 * fields must be asked for in their order. FieldWriter appends to a line that the caller owns. An
 * empty measure is NotSet on both sides.
 */
#include "core/exchange/sorta/fields.h"

#include "core/database/place.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/trim.h"

#include <algorithm>
#include <charconv>
#include <climits>
#include <cmath>

std::string_view qv::FieldReader::Next()
{
    // Without a further comma the field is all that remains, and later calls give empty fields:
    // "a,,b" reads as a, empty, b, then empty for good.
    const std::size_t end = std::min(rest_.find(','), rest_.size());
    const std::string_view field = rest_.substr(0, end);
    rest_.remove_prefix(std::min(end + 1, rest_.size()));
    return field;
}

std::string qv::FieldReader::NextQuoted()
{
    const std::string_view quoted = TrimLeft(rest_, " ");
    if (!quoted.starts_with('"'))
        return std::string(Next());
    std::string text;
    std::size_t at = 1;
    for (; at < quoted.size(); ++at) {
        // A doubled quote stands for one: "a ""b""" gives a "b". Without a closing quote the text
        // runs to the end of the record.
        if (quoted[at] == '"' && !quoted.substr(at + 1).starts_with('"'))
            break;
        at += quoted[at] == '"';
        text += quoted[at];
    }
    // The rest starts at the closing quote, and Next drops it with whatever stands before the next
    // comma.
    rest_ = quoted.substr(std::min(at, quoted.size()));
    Next();
    return text;
}

void qv::FieldReader::Measure(double& value)
{
    const std::string_view field = Next();
    value = field.empty() ? NotSet : LeadingReal(field);
    if (!std::isfinite(value) || !IsSet(value))
        value = NotSet;
}

void qv::FieldReader::Real(double& value)
{
    Measure(value);
    value = IsSet(value) ? value : 0;
}

void qv::FieldReader::Position(CQvPoint2& position)
{
    Measure(position.x);
    Measure(position.y);
    if (!IsOnEarth(position))
        position.SetNull();
}

void qv::FieldReader::Grads(double& value)
{
    Measure(value);
    // Scaling NotSet would turn it into an ordinary number.
    if (IsSet(value))
        value *= RadiansPerGrad;
}

void qv::FieldReader::GradsOrZero(double& value)
{
    Real(value);
    value *= RadiansPerGrad;
}

std::size_t qv::FieldReader::CountLeft() const
{
    // Commas inside quotes count too.
    return rest_.empty() ? 0 : static_cast<std::size_t>(std::ranges::count(rest_, ',')) + 1;
}

int qv::FieldReader::NextInteger(int otherwise)
{
    // Clamped before the cast, so a number too large for int becomes INT_MAX instead of wrapping.
    const std::string_view field = Next();
    return field.empty() ? otherwise : static_cast<int>(std::clamp<long long>(LeadingInteger(field), INT_MIN, INT_MAX));
}

void qv::AppendNumber(std::string& line, double value)
{
    // Fifteen significant digits hide the noise of binary fractions: 0.1 + 0.2 is written as 0.3.
    constexpr int digits = 15;
    char buffer[32];
    line.append(buffer, std::to_chars(buffer, std::end(buffer), value, std::chars_format::general, digits).ptr);
}

void qv::AppendOnLine(std::string& line, std::string_view text)
{
    const std::size_t start = line.size();
    line += text;
    // The length 3 is given because the zero character would otherwise end the set. Only the
    // appended part is changed, not what the line held before.
    if (text.find_first_of(std::string_view("\r\n\0", 3)) != std::string_view::npos)
        std::replace_if(
            line.begin() + static_cast<std::ptrdiff_t>(start), line.end(),
            [](char c) { return c == '\r' || c == '\n' || c == '\0'; }, ' ');
}

void qv::FieldWriter::Text(std::string_view value, std::size_t)
{
    line_ += ',';
    AppendOnLine(line_, value);
    // The text is appended even so; once false, the flag stays false for this writer.
    isValid_ &= value.find(',') == std::string_view::npos;
}

void qv::FieldWriter::Quoted(std::string_view value, std::size_t)
{
    line_ += ",\"";
    for (const char character : value) {
        line_ += character == '\r' || character == '\n' || character == '\0' ? ' ' : character;
        // Doubles the quote, which NextQuoted undoes.
        if (character == '"')
            line_ += character;
    }
    line_ += '"';
}

void qv::FieldWriter::Measure(double value)
{
    line_ += ',';
    if (IsSet(value))
        AppendNumber(line_, value);
}

void qv::FieldWriter::Integer(long long value, int)
{
    line_ += ',';
    line_ += std::to_string(value);
}

void qv::FieldWriter::OptionalInteger(long long value)
{
    if (value != 0)
        Integer(value);
    else
        Skip();
}

void qv::FieldWriter::Fixed(double value)
{
    constexpr int decimals = 6;
    line_ += ',';
    if (IsSet(value))
        line_ += FormatFixed(value, decimals);
}
