// A horizontal network as it is computed: points, what was measured between them, and how well.
// Lengths are metres; angles and azimuths are centesimal seconds (cc), 4,000,000 to the circle.
#pragma once

#include "qvcommon/base/progress.h"
#include "qvcommon/base/qvpoint.h"
#include "qvcommon/base/result.h"

#include <cstddef>
#include <functional>
#include <numbers>
#include <string>
#include <vector>

struct QvNetworkPoint
{
    std::string name;
    CQvPoint2 position; // approximate for a new point; not set when unknown
    bool isFixed = false;
};

// Observations name their points by index.
struct QvDistanceObservation
{
    std::size_t from = 0;
    std::size_t to = 0;
    double value = 0; // horizontal
    double meanError = 0;
};

// The azimuth of centre-right less that of centre-left.
struct QvAngleObservation
{
    std::size_t left = 0;
    std::size_t centre = 0;
    std::size_t right = 0;
    double value = 0;
    double meanError = 0;
};

struct QvAzimuthObservation
{
    std::size_t from = 0;
    std::size_t to = 0;
    double value = 0;
    double meanError = 0;
};

struct QvNetwork
{
    std::vector<QvNetworkPoint> points;
    std::vector<QvDistanceObservation> distances;
    std::vector<QvAngleObservation> angles;
    std::vector<QvAzimuthObservation> azimuths;
};

// What a computation tells while it runs.
struct QvNetworkListener
{
    // Takes the report piece by piece, with "\n" as line end; it is also written when the computation fails. Without it
    // none is made.
    std::function<void(std::string_view)> report;
    std::string title; // in the first line of the report
    qv::ProgressFunction progress = [](double) { return true; };
};

namespace qv {

inline constexpr double CcPerRadian = 4'000'000 / (2 * std::numbers::pi);
inline constexpr double CcCircle = 4'000'000;

// Into [0, 4,000,000).
double NormalizedCc(double cc);
// From north, of a vector; 0 for one without length.
double AzimuthInCc(const CQvPoint2& vector);
// The misclosure of an angle: a circle more or less is none.
double AngularMisclosure(double cc);

// An observation of a point that the network lacks.
CQvError CheckPointsOfObservations(const QvNetwork& network);

// The first line of a report: title, date and time.
std::string NetworkReportHead(std::string_view title);

} // namespace qv
