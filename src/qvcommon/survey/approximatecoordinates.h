// First coordinates for the new points of a network, from its observations and fixed points alone.
#pragma once

#include "qvcommon/survey/network.h"

#include <vector>

// Something to look at when a network is suspected of gross errors.
struct QvNetworkDeviation
{
    enum class Kind
    {
        Unchecked = 0,   // nothing checks this point
        Unjustified = 1, // rigid figures do not fit by more than 10 m
        Justified = 3    // the geometry of the network may explain it
    };

    std::size_t point = 0;
    double value = 0; // metres between the two places that the point would have
    Kind kind = Kind::Unchecked;
};

// A point that all of its observations let stand in either place.
struct QvTwoPlaces
{
    std::size_t point = 0;
    CQvPoint2 places[2];
};

struct QvApproximateCoordinates
{
    QvPoints2 positions; // of all points of the network; not set where the observations give none
    std::vector<QvNetworkDeviation> deviations;
    std::vector<QvTwoPlaces> undecided; // none of these has a position
    std::string assessment;             // for the user: whether gross errors are likely, and where
    bool isClean = false;               // no deviations, and every point has coordinates

    bool AreComplete() const;
};

// Fixed points keep their coordinates, and so do other points that the observations leave open. A negative distance is
// no measurement but a first guess of a length. Fails when points are not determined or nothing ties the network.
qv::Result<QvApproximateCoordinates> ApproximateCoordinates(const QvNetwork& network,
                                                            const QvNetworkListener& listener = {});
