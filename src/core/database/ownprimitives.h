// The drawn form that an object brings with it from a file or a drawing, for each map scale. Numbers whose
// meaning nobody here needs are kept as they came, since files carry them on.
#pragma once

#include "core/database/textpool.h"
#include "qvcommon/base/colour.h"
#include "qvcommon/base/qvpoint.h"

#include <array>
#include <cstdint>
#include <vector>

enum class PrimitiveKind : std::uint8_t
{
    Point = 1,
    Block = 2,
    Polyline = 3,
    Polyline4 = 4,
    BulgedPolyline = 5,
    Arc = 6,
    Circle = 7,
    Text = 8,
    Hatch = 9,
    Polyline10 = 10,
    Polyline11 = 11,
    Spline = 12,
};

struct CPrimObjHeader
{
    qv::PooledText scaleName;
    qv::PooledText layer;
    qv::Colour colour = qv::InheritedColour;
    qv::PooledText lineType; // empty or "BYLAYER": solid
    PrimitiveKind kind = PrimitiveKind::Polyline;
    double width = -1; // negative: that of the code
    double style = 0;
    std::int32_t style2 = 0;
};

struct CPrimObjVertex
{
    double x = 0, y = 0, z = 0;
};

struct CPrimObjPolyVertex : CPrimObjVertex
{
    double kept1 = 0, kept2 = 0;
    double bulge = 0; // of the segment to the next vertex
};

struct CPrimObjPoint : CPrimObjHeader
{
    CPrimObjVertex position;
};

struct CPrimObjArc : CPrimObjHeader
{
    double radius = 0;
    CPrimObjVertex centre;
    double startAngle = 0, endAngle = 0; // radians; a circle ignores them
};

struct CPrimObjPolyline : CPrimObjHeader
{
    std::vector<CPrimObjPolyVertex> vertices;
};

struct CPrimObjSpline : CPrimObjHeader
{
    std::int32_t kept1 = 0;
    double kept2 = 0;
    std::vector<CPrimObjVertex> controls;
};

struct CPrimObjText : CPrimObjHeader
{
    double angle = 0, height = 0, x = 0, y = 0;
    std::array<double, 3> kept{};
    qv::PooledText textStyle;
    std::uint8_t justification = 1; // 1 to 12
    qv::PooledText text;
};

struct CPrimObjBlkAttr
{
    qv::PooledText tag, value, name;
    std::array<double, 5> kept{};
    std::int32_t kept6 = 0;
};

struct CPrimObjBlock : CPrimObjHeader
{
    qv::PooledText block;
    double angle = 0, x = 0, y = 0, kept1 = 0, scaleX = 1, scaleY = 1, kept2 = 0;
    std::vector<CPrimObjBlkAttr> attributes;
};

struct CPrimObjHatch : CPrimObjHeader
{
    qv::PooledText pattern;
    std::array<double, 4> kept{};
    std::vector<CPrimObjPolyVertex> outline;
};

struct CPrimObjContainer
{
    std::vector<CPrimObjArc> arcs;
    std::vector<CPrimObjBlock> blocks;
    std::vector<CPrimObjHatch> hatches;
    std::vector<CPrimObjPolyline> polylines;
    std::vector<CPrimObjPoint> points;
    std::vector<CPrimObjText> texts;
    std::vector<CPrimObjSpline> splines;
};

// As vertices; bulges become arcs of three points.
QvPoints3 PolylinePrimToPoints(const CPrimObjPolyline& polyline);
// Control points, or the smooth curve itself for the kind Spline.
QvPoints3 SplinePrimToPoints(const CPrimObjSpline& spline);
