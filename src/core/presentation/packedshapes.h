// Outlines in a few bytes each, for maps of a million objects: all numbers are steps from the last ones, and a small
// step takes one or two bytes.
#pragma once

#include "core/database/objecttypes.h"
#include "qvcommon/base/qvpoint.h"

#include <array>
#include <bit>
#include <cstdint>
#include <span>
#include <utility>
#include <vector>

namespace qv {

class PackedShapes
{
public:
    // Neighbours have their points in common, so these count from the origin of the map.
    using Place = std::array<std::int32_t, 2>; // in units
    static constexpr double Unit = 0.1;        // metres
    static Place InUnits(const CQvPoint2& place);
    static CQvPoint2 InMetres(const Place& place) { return {place[0] * Unit, place[1] * Unit}; }

    struct Shape
    {
        OBJHANDLE object;
        Place lowest{}, highest{}; // of all points
        std::span<const std::uint8_t> contours;
    };

    // Each contour has at least one point.
    void Add(OBJHANDLE object, std::span<const std::vector<Place>> contours);
    void ShrinkToFit() { bytes_.shrink_to_fit(); }

    // In the order in which they were added.
    template <typename Visit>
    void ForEach(Visit visit) const
    {
        Shape shape;
        std::uint32_t handle = 0;
        for (const std::uint8_t* next = bytes_.data(); next != bytes_.data() + bytes_.size();) {
            handle += ReadStep(next);
            shape.object = OBJHANDLE::FromValue(std::rotl(handle, kindBits));
            for (std::int32_t& coordinate : shape.lowest)
                coordinate = Moved(coordinate, ReadStep(next));
            shape.highest = shape.lowest;
            for (std::int32_t& coordinate : shape.highest)
                coordinate = Moved(coordinate, ReadNumber(next));
            const std::uint32_t length = ReadNumber(next);
            shape.contours = {next, length};
            next += length;
            visit(std::as_const(shape));
        }
    }
    // `visit(place, startsContour)`.
    template <typename Visit>
    static void ForEachPoint(const Shape& shape, Visit visit)
    {
        Place place = shape.lowest;
        const std::uint8_t* next = shape.contours.data();
        while (next != shape.contours.data() + shape.contours.size()) {
            const std::uint32_t count = ReadNumber(next);
            for (std::uint32_t i = 0; i < count; ++i) {
                for (std::int32_t& coordinate : place)
                    coordinate = Moved(coordinate, ReadStep(next));
                visit(std::as_const(place), i == 0);
            }
        }
    }

private:
    static constexpr int kindBits = 4; // of a handle; neighbours differ in the others
    static constexpr int bitsPerByte = 7;
    static constexpr std::uint8_t more = 1 << bitsPerByte;

    static std::int32_t Moved(std::int32_t from, std::uint32_t step)
    {
        return static_cast<std::int32_t>(static_cast<std::uint32_t>(from) + step);
    }
    static std::uint32_t ReadNumber(const std::uint8_t*& next)
    {
        std::uint32_t number = *next & (more - 1);
        for (int shift = bitsPerByte; *next++ & more; shift += bitsPerByte)
            number |= static_cast<std::uint32_t>(*next & (more - 1)) << shift;
        return number;
    }
    // The lowest bit is the sign.
    static std::uint32_t ReadStep(const std::uint8_t*& next)
    {
        const std::uint32_t number = ReadNumber(next);
        return number >> 1 ^ (0 - (number & 1));
    }

    static void WriteNumber(std::vector<std::uint8_t>& bytes, std::uint32_t number);
    static void WriteStep(std::vector<std::uint8_t>& bytes, std::uint32_t step);
    static void WriteSteps(std::vector<std::uint8_t>& bytes, Place& from, const Place& to);

    std::vector<std::uint8_t> bytes_;
    std::uint32_t lastHandle_ = 0;
    Place lastLowest_{};
};

} // namespace qv
