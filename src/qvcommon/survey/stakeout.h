// What a surveyor sets on the instrument or reads on the tape to mark known points on the ground: the inverse of
// fieldmethods.h.
#pragma once

#include "qvcommon/base/qvpoint.h"
#include "qvcommon/base/result.h"

#include <span>

// One row of a stake-out list. What the values mean depends on the method.
struct CQvOppositePoint
{
    enum class Kind
    {
        Start = 1,     // station, or start of the measuring line
        Reference = 2, // point sighted to orient the instrument, or end of the measuring line
        New = 3        // to be marked
    };

    Kind kind = Kind::New;
    int object = -1; // the caller's own
    CQvPoint3 point;
    // Polar method: distance from the station. Offsets: reading of the tape; given for start and end.
    double distance = qv::NotSet;
    // Polar method: reading of the circle in grads, given for references. Offsets: offset, positive to the right.
    double across = qv::NotSet;
    // Polar method: by how much the reading to a reference differs from the mean orientation, grads.
    double deviation = qv::NotSet;
    bool isSelected = false;
    bool isExceeded = false; // the deviation is larger than the caller allows
};

struct QvStationOrientation
{
    double spread = 0;    // standard deviation of one reference, grads; 0 for a single one
    double meanError = 0; // of the orientation itself
};

// Fills in distances, readings and deviations. Fails without a station or without a reference.
qv::Result<QvStationOrientation> QvOppositePoleMethod(std::span<CQvOppositePoint> points);

struct QvMeasuringLineCheck
{
    double permissible = 0; // largest difference that the rules allow
    double difference = 0;  // not set when nothing was read at the end
    double computedEnd = 0; // what the tape should have shown at the end
    double measuredEnd = 0;
};

// Fills in readings and offsets; the tape's error is spread along the line. Fails without a start or without an end.
qv::Result<QvMeasuringLineCheck> QvOppositeMeansureRectangularMethod(std::span<CQvOppositePoint> points);
