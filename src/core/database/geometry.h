// The shape of an object as points, and what is measured on it.
#pragma once

#include "core/database/gdatabase.h"
#include "core/database/jobbasis.h"
#include "qvcommon/base/result.h"
#include "qvcommon/geometry/angles.h"

#include <optional>
#include <span>
#include <vector>

// Which form of a line with two marked edges is meant.
enum class EdgeMode
{
    Outline, // both edges
    Axis,    // the line between them
};

// Arcs become chords that turn by at most `arcStep` radians; 0 keeps the arc marks.
QvPoints3 VerticesToPolyline(const qv::JobBasis& job, std::span<const VERTSTC> vertices, ObjectKind kind,
                             double arcStep, EdgeMode mode = EdgeMode::Outline);
QvPoints3 BuildArcPolyline(std::span<const CQvPoint3> vertices, ObjectKind kind, double arcStep,
                           EdgeMode mode = EdgeMode::Outline);
// The visible geometry with coarse arcs, as labels need it; a point gives its place.
QvPoints3 GetObjectPolyline(const CGDatabase& database, const MapObject& object, EdgeMode mode = EdgeMode::Outline);
// Every contour of both vertex lists.
std::vector<QvPoints2> GetObjectOutline(const CGDatabase& database, const MapObject& object,
                                        double arcStep = 5 * qv::Degree);

struct Measure
{
    double value = 0;
    double correction = 0; // of the projection; value minus correction holds on the ground
};
Measure GetObjectArea(const qv::JobBasis& job, const MapObject& area);
// Of a line that is drawn as an outline with two edges.
Measure GetOutlineArea(const qv::JobBasis& job, const MapObject& line);
// Of an area: the length of all its boundaries.
Measure GetObjectLength(const qv::JobBasis& job, const MapObject& object);
// Between two places of the job, as a tape would measure it.
double GetGroundDistance(const qv::JobBasis& job, const CQvPoint2& from, const CQvPoint2& to);

// Where a label of the object belongs, and the direction of a line there.
struct LabelPoint
{
    CQvPoint2 position;
    double angle = qv::NotSet;
};
LabelPoint GetLabelPoint(const CGDatabase& database, const MapObject& object);

// The vertex points at both ends of the visible segment nearest to a place.
struct NearestSegment
{
    OBJHANDLE from, to;
};
std::optional<NearestSegment> FindNearestSegment(const CGDatabase& database, const MapObject& object,
                                                 const CQvPoint2& place, double maximumDistance);

// Two points of the job may stand in one place. False when one of them is gone.
bool ArePointsAtSamePosition(const CGDatabase& database, const VERTSTC& a, const VERTSTC& b);

// Lines and areas that stand on a point, or that share vertices: one with an object of the same kind, two between a
// line and an area. Also those that the surveyor has removed: they hold their points as long as they are in the job.
std::vector<OBJHANDLE> FindConnectedObjects(const CGDatabase& database, const MapObject& object);

// Writes lengths and areas, and the map sheet of a point, into the fields that the object's code has for them.
void RefreshMeasures(const qv::JobBasis& job, MapObject& object);

// By how much the area of a parcel may differ from an earlier one, from the accuracy classes of its boundary points.
qv::Result<double> GetDpMaxAreaObj(const CGDatabase& database, const MapObject& area);
