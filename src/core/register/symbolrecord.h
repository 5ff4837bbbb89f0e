// The parts of a symbol as symbol files and job files hold them: one list of fields for reading and writing.
#pragma once

#include "core/register/symbol.h"
#include "qvcommon/files/recordstream.h"

namespace qv {

template <typename Stream, typename Point>
void TransferPoint(Stream& stream, Point& point)
{
    stream.template Number<double>(point.x);
    stream.template Number<double>(point.y);
}

// Generic lambdas, because a function template cannot itself be passed as an argument to List.
inline constexpr auto transferPoint = [](auto& stream, auto& point) { TransferPoint(stream, point); };
inline constexpr auto transferContour = [](auto& stream, auto& contour) {
    // 16 bytes are the two doubles of a point, so this number must follow TransferPoint.
    stream.template List<std::uint16_t>(contour, 16, transferPoint);
};

template <typename Stream, typename Line>
void TransferLine(Stream& stream, Line& line)
{
    stream.template Number<std::uint32_t>(line.colour.value);
    stream.Width(line.width);
    transferContour(stream, line.points);
}

template <typename Stream, typename Solid>
void TransferSolid(Stream& stream, Solid& solid)
{
    stream.template Number<std::uint32_t>(solid.colour.value);
    // A contour without points is just its 2-byte count, the least that one can take.
    stream.template List<std::uint16_t>(solid.contours, 2, transferContour);
}

// The fields add up to 128 + 32 + 4 + 16 + 2 + 4 + 1 + 1 = 188 bytes, the number that
// TransferSymbol gives for its texts; both must change together.
template <typename Stream, typename Text>
void TransferText(Stream& stream, Text& text)
{
    stream.Text(text.text, 128);
    stream.Text(text.font, 32);
    stream.template Number<std::uint32_t>(text.colour.value);
    TransferPoint(stream, text.position);
    // Hundredths in 16 bits reach only to 327.67.
    stream.template Hundredths<std::int16_t>(text.height);
    stream.template Number<float>(text.angle);
    stream.template Number<std::uint8_t>(text.alignment);
    stream.template Number<std::uint8_t>(text.style);
}

} // namespace qv
