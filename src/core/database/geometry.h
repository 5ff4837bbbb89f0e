// The shape of an object as points, and what is measured on it.
#pragma once

#include "core/database/mapobject.h"
#include "qvcommon/base/qvpoint.h"

#include <span>
#include <vector>

class CGDatabase;

namespace qv {
inline constexpr double Degree = 0.017453292519943295;
}

// Which form of a line with two marked edges is meant.
enum class EdgeMode
{
    Outline, // both edges
    Axis,    // the line between them
};

// Arcs become chords that turn by at most `arcStep` radians; 0 keeps the arc marks.
QvPoints3 VerticesToPolyline(const CGDatabase& database, std::span<const VERTSTC> vertices, ObjectKind kind,
                             double arcStep, EdgeMode mode = EdgeMode::Outline);
QvPoints3 BuildArcPolyline(std::span<const CQvPoint3> vertices, ObjectKind kind, double arcStep,
                           EdgeMode mode = EdgeMode::Outline);

struct Measure
{
    double value = 0;
    double correction = 0; // of the projection; value minus correction holds on the ground
};
Measure GetObjectArea(const CGDatabase& database, const MapObject& area);
Measure GetObjectLength(const CGDatabase& database, const MapObject& line);

// Where a label of the object belongs, and the direction of a line there.
struct LabelPoint
{
    CQvPoint2 position;
    double angle = qv::NotSet;
};
LabelPoint GetLabelPoint(const CGDatabase& database, const MapObject& object);
