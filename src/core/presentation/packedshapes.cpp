/*
 * Writes the byte stream that ForEach and ForEachPoint read back. Add appends one shape: the steps
 * of its handle and lowest corner from the previous shape, its extent, then the length and the
 * bytes of its contours. As the last handle and corner are kept between calls, shapes can be read
 * only from the first one on.
 */
#include "core/presentation/packedshapes.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace qv {

namespace {

// May be larger than a coordinate itself, and is right all the same when it is added again.
std::uint32_t StepBetween(std::int32_t from, std::int32_t to)
{
    return static_cast<std::uint32_t>(to) - static_cast<std::uint32_t>(from);
}

} // namespace

// Seven bits a byte, lowest first, with the top bit set while more follow: 300 becomes 172, 2.
// Zero still takes one byte.
void PackedShapes::WriteNumber(std::vector<std::uint8_t>& bytes, std::uint32_t number)
{
    for (; number >= more; number >>= bitsPerByte)
        bytes.push_back(static_cast<std::uint8_t>(number | more));
    bytes.push_back(static_cast<std::uint8_t>(number));
}

// Moves the sign to the lowest bit, so that small negative steps stay short: 1 becomes 2, and -3
// becomes 5.
void PackedShapes::WriteStep(std::vector<std::uint8_t>& bytes, std::uint32_t step)
{
    WriteNumber(bytes, step << 1 ^ (0 - (step >> 31)));
}

void PackedShapes::WriteSteps(std::vector<std::uint8_t>& bytes, Place& from, const Place& to)
{
    for (const std::size_t axis : {0, 1})
        WriteStep(bytes, StepBetween(from[axis], to[axis]));
    from = to;
}

// Even the farthest place that a job may hold fits in.
PackedShapes::Place PackedShapes::InUnits(const CQvPoint2& place)
{
    const auto inUnits = [](double coordinate) { return static_cast<std::int32_t>(std::lround(coordinate / Unit)); };
    return {inUnits(place.x), inUnits(place.y)};
}

void PackedShapes::Add(OBJHANDLE object, std::span<const std::vector<Place>> contours)
{
    Place lowest = contours.front().front(), highest = lowest;
    for (const std::vector<Place>& contour : contours)
        for (const Place& place : contour)
            for (const std::size_t axis : {0, 1}) {
                lowest[axis] = std::min(lowest[axis], place[axis]);
                highest[axis] = std::max(highest[axis], place[axis]);
            }
    // Moves the kind to the top bits, so that neighbours of one kind differ by small steps.
    const std::uint32_t handle = std::rotr(object.Value(), kindBits);
    WriteStep(bytes_, handle - std::exchange(lastHandle_, handle));
    WriteSteps(bytes_, lastLowest_, lowest);
    for (const std::size_t axis : {0, 1})
        WriteNumber(bytes_, StepBetween(lowest[axis], highest[axis]));

    // Packed apart, as the length goes before the bytes.
    std::vector<std::uint8_t> packed;
    if (lowest != highest) // else the place says it all
        for (const std::vector<Place>& contour : contours) {
            WriteNumber(packed, static_cast<std::uint32_t>(contour.size()));
            for (const Place& place : contour)
                WriteSteps(packed, lowest, place);
        }
    WriteNumber(bytes_, static_cast<std::uint32_t>(packed.size()));
    bytes_.insert(bytes_.end(), packed.begin(), packed.end());
}

} // namespace qv
