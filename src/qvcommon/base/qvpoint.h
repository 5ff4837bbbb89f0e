// The points of the whole system: x is north, y is east, in metres.
#pragma once

#include "qvcommon/base/flags.h"

#include <cmath>
#include <cstdint>
#include <vector>

namespace qv {

// Stands for "not set" inside points; test it with IsSet.
inline constexpr double NotSet = 1e30;

constexpr bool IsSet(double coordinate) { return coordinate < NotSet; }

} // namespace qv

enum class VertexFlag : std::uint16_t {
    Gap = 0x01,          // no line from this vertex to the next one
    ArcStart = 0x02,     // a three-point arc begins here
    OnArc = 0x04,        // computed when an arc became a polyline
    OuterContour = 0x08, // a further outer contour begins here
    Hole = 0x10,         // a hole begins here
    FirstEdge = 0x20,    // first marked edge of an outline
    SecondEdge = 0x40,   // second marked edge
};
QV_FLAG_OPERATORS(VertexFlag)
using VertexFlags = qv::Flags<VertexFlag>;

inline constexpr VertexFlags ContourStart = VertexFlag::OuterContour | VertexFlag::Hole;

struct CQvPoint2
{
    double x = qv::NotSet;
    double y = qv::NotSet;

    constexpr bool IsNull() const { return !qv::IsSet(x) || !qv::IsSet(y); }
    constexpr void SetNull() { x = y = qv::NotSet; }
    friend constexpr bool operator==(const CQvPoint2&, const CQvPoint2&) = default;
};

struct CQvPoint3 : CQvPoint2
{
    double z = qv::NotSet;
    VertexFlags flags;

    constexpr CQvPoint3() = default;
    constexpr CQvPoint3(double north, double east, VertexFlags vertexFlags = {})
        : CQvPoint2{north, east}, flags(vertexFlags)
    {
    }
    constexpr CQvPoint3(double north, double east, double height, VertexFlags vertexFlags = {})
        : CQvPoint2{north, east}, z(height), flags(vertexFlags)
    {
    }
    explicit constexpr CQvPoint3(const CQvPoint2& point) : CQvPoint2(point) {}

    // The flags stay.
    constexpr void SetNull() { x = y = z = qv::NotSet; }
    bool EqualsXY(const CQvPoint2& other, double tolerance) const
    {
        return std::abs(x - other.x) <= tolerance && std::abs(y - other.y) <= tolerance;
    }
    friend constexpr bool operator==(const CQvPoint3&, const CQvPoint3&) = default;
};

using QvPoints2 = std::vector<CQvPoint2>;
// One line, or one area with all its contours, told apart by OuterContour and Hole.
using QvPoints3 = std::vector<CQvPoint3>;
