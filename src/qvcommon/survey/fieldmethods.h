// New points from what was measured in the field: polar method, intersection of two lengths, offsets from a line.
// Directions and vertical angles are grads, as the instrument shows them.
#pragma once

#include "qvcommon/base/qvpoint.h"
#include "qvcommon/ucs/qvucs.h"

#include <optional>

struct QvPolarMeasurement
{
    enum class Distance
    {
        Slope,
        Horizontal
    };
    enum class VerticalAngle
    {
        Zenith,
        Elevation
    };
    enum class HeightFrom
    {
        Angle,     // with the heights of instrument and target
        Difference // measured between the two points
    };

    double referenceDirection = 0;
    double direction = 0;
    double distance = 0;
    Distance distanceKind = Distance::Slope;
    HeightFrom heightFrom = HeightFrom::Angle;
    VerticalAngle angleKind = VerticalAngle::Zenith;
    double verticalAngle = qv::NotSet;
    double instrumentHeight = qv::NotSet;
    double targetHeight = qv::NotSet;
    double heightDifference = qv::NotSet;
};

// The height is not set when the station or the measurement gives none. Nothing for a slope distance whose vertical
// angle is missing: ask for it. Nothing either for one that is shorter than the height difference.
std::optional<CQvPoint3> QvPoleMethod(const CQvPoint3& station, const CQvPoint2& reference,
                                      const QvPolarMeasurement& measured, const CQvUcs& ucs);

enum class QvSide
{
    Left = -1,
    Right = 1
};

// The point at two distances from `from` and `to`, on one side of the direction between them. Nothing when the circles
// do not meet.
std::optional<CQvPoint2> QvIncisionMethod(const CQvPoint2& from, const CQvPoint2& to, double distanceFrom,
                                          double distanceTo, QvSide side);

// A tape along a line between two known points, and what it showed at both.
struct QvMeasuringLine
{
    CQvPoint2 start;
    CQvPoint2 end;
    double startReading = 0;
    double endReading = 0;
};

// The offset is positive to the right of the line. The tape's error is spread along the line. Nothing when both
// readings are equal.
std::optional<CQvPoint2> QvMeansureRectangularMethod(const QvMeasuringLine& line, double reading, double offset);
