// The rigorous least-squares adjustment of a horizontal network.
#pragma once

#include "qvcommon/survey/network.h"
#include "qvcommon/ucs/qvucs.h"

#include <vector>

struct QvAdjustedObservation
{
    double measured = 0; // a distance as it lies on the map plane
    double adjusted = 0;
    double adjustedError = 0;
    double residual = 0; // adjusted less measured
    double residualError = 0;
};

struct QvAdjustedPoint
{
    CQvPoint2 position;
    double xError = 0;
    double yError = 0;
    double positionError = 0;
};

// Observations and points in the order of the network.
struct QvNetworkAdjustment
{
    std::vector<QvAdjustedPoint> points;
    std::vector<QvAdjustedObservation> distances;
    std::vector<QvAdjustedObservation> angles;
    std::vector<QvAdjustedObservation> azimuths;
    int redundancy = 0;
    double residualSquares = 0; // weighted, [pvv]
    double unitError = 0;       // of an observation of weight 1, Mo
};

// Every point needs coordinates. Distances are brought onto the map plane of the system here and nowhere before.
// Comes with a warning when the numbers did not settle or an azimuth does not fit the approximate coordinates.
qv::Result<QvNetworkAdjustment> AdjustmentHorizontalNetwork(const QvNetwork& network, const CQvUcs& ucs,
                                                            int reportDecimals = 3,
                                                            const QvNetworkListener& listener = {});
