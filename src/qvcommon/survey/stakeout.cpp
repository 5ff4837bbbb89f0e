/*
 * Computes how to mark known points in two ways: by circle readings and distances from a station,
 * or by tape readings and offsets along a measuring line. Both start with FindEnds, which picks
 * the first start and the first reference and fails before any row is changed, and both write
 * their results into the caller's rows. The polar way averages the orientation over all references
 * and derives the readings from it; the other relates each new point to the line from the start to
 * the first reference.
 */
#include "qvcommon/survey/stakeout.h"

#include "qvcommon/geometry/angles.h"
#include "qvcommon/geometry/tolerances.h"
#include "qvcommon/geometry/vectors.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/texttable.h"

#include <algorithm>
#include <cmath>

namespace {

using PointKind = CQvOppositePoint::Kind;

constexpr int textNoStation = 3155;
constexpr int textNoReference = 3156;

struct Ends
{
    CQvOppositePoint* start = nullptr;
    CQvOppositePoint* reference = nullptr;
};

// The pointers lead into the caller's rows, so that the methods can write through them.
qv::Result<Ends> FindEnds(std::span<CQvOppositePoint> points)
{
    const auto start = std::ranges::find(points, PointKind::Start, &CQvOppositePoint::kind);
    if (start == points.end())
        return CQvError(qv::CommonText(textNoStation)).SetErrFileAndLine();
    const auto reference = std::ranges::find(points, PointKind::Reference, &CQvOppositePoint::kind);
    if (reference == points.end())
        return CQvError(qv::CommonText(textNoReference)).SetErrFileAndLine();
    // Two objects may stand on one mark. From there to there leads no direction.
    const auto isAtStart = [&](const CQvOppositePoint& point) {
        return point.kind == PointKind::Reference && start->point.EqualsXY(point.point, qv::SamePlace);
    };
    // Looks at all references, not just the one returned, because MeanOrientation takes a
    // direction to each of them.
    if (std::ranges::any_of(points, isAtStart))
        return CQvError("Punkt nawiązania leży w tym samym miejscu co stanowisko."_pl).SetErrFileAndLine();
    return Ends{&*start, &*reference};
}

double InCircle(double grads)
{
    return GMNormalizeAngle(grads, GMUnitAngle::Grads);
}

// Into (-200, 200].
double HalfCircle(double grads)
{
    constexpr double half = 200;
    // 390 becomes -10, while 200 stays 200.
    const double angle = InCircle(grads);
    return angle > half ? angle - 2 * half : angle;
}

double Azimuth(const CQvPoint2& from, const CQvPoint2& to)
{
    return GMRad2Grad(GMVectAngle(from, to));
}

// The azimuth of the circle's zero. Differences to the first reference are averaged, not the values themselves, whose
// mean would point backwards for two values on both sides of the half circle.
double MeanOrientation(const CQvPoint2& station, std::span<const CQvOppositePoint> points)
{
    double first = 0;
    double sum = 0;
    int count = 0;
    for (const CQvOppositePoint& point : points) {
        if (point.kind != PointKind::Reference)
            continue;
        const double orientation = Azimuth(station, point.point) - point.across;
        if (count++ == 0)
            first = orientation;
        // Orientations of 399.99 and 0.03 give the differences 0 and 0.04, so the mean is 399.99 +
        // 0.02, which is 0.01 in the circle.
        sum += HalfCircle(orientation - first);
    }
    // The count is not 0 here, since FindEnds fails without a reference.
    return InCircle(first + sum / count);
}

} // namespace

qv::Result<QvStationOrientation> QvOppositePoleMethod(std::span<CQvOppositePoint> points)
{
    const auto [ends, error] = FindEnds(points);
    if (error.IsError())
        return error;
    const CQvPoint2 station = ends.start->point;
    const double orientation = MeanOrientation(station, points);

    int references = 0;
    double squares = 0;
    for (CQvOppositePoint& point : points) {
        const double reading = Azimuth(station, point.point) - orientation;
        point.distance = GMVectLen(station, point.point);
        if (point.kind == PointKind::Reference) {
            // A reading of 399.99 where 0.01 was computed deviates by -0.02, not by 399.98.
            point.deviation = HalfCircle(point.across - reading);
            point.isExceeded = false;
            squares += point.deviation * point.deviation;
            ++references;
        } else {
            point.across = InCircle(reading);
        }
    }
    // The loop also gave the station a direction, from itself to itself, which means nothing.
    ends.start->distance = ends.start->across = 0;

    QvStationOrientation result;
    // The orientation uses up one reference, hence the divisor. Deviations of 0.01 and -0.01 give
    // a spread of 0.0141 and a mean error of 0.01.
    if (references > 1)
        result.spread = std::sqrt(squares / (references - 1));
    result.meanError = result.spread / std::sqrt(references);
    return result;
}

qv::Result<QvMeasuringLineCheck> QvOppositeMeansureRectangularMethod(std::span<CQvOppositePoint> points)
{
    const auto [ends, error] = FindEnds(points);
    if (error.IsError())
        return error;
    const CQvPoint2 start = ends.start->point;
    const double length = GMVectLen(start, ends.reference->point);
    const double azimuth = GMVectAngle(start, ends.reference->point);
    const double startReading = qv::IsSet(ends.start->distance) ? ends.start->distance : 0;
    const double endReading = ends.reference->distance;
    const double computedEnd = length + startReading;

    constexpr double noReading = 0.001;
    // Without a usable reading at the end, or without a length to divide by, the tape is taken as
    // it is, with scale 1.
    const bool isMeasured =
        qv::IsSet(endReading) && std::abs(endReading) > noReading && length > noReading && endReading != startReading;
    // A line of 50 m read from 10 to 60.05 has the scale 1.001, so a point 20 m along it gets the
    // reading 30.02.
    const double scale = isMeasured ? (endReading - startReading) / length : 1;
    for (CQvOppositePoint& point : points) {
        if (point.kind != PointKind::New)
            continue;
        const double distance = GMVectLen(start, point.point);
        const double angle = GMVectAngle(start, point.point) - azimuth;
        // A point behind the start has a negative cosine and reads less than the start. The offset
        // in the next line is not scaled.
        point.distance = startReading + distance * std::cos(angle) * scale;
        point.across = distance * std::sin(angle);
    }
    ends.start->across = ends.reference->across = 0;

    constexpr double constantPart = 0.01;
    constexpr double partPerMetre = 0.00003481;
    // A negative start reading can bring computedEnd below 0, which the maximum keeps out of the
    // root. At 100 m the limit is the root of 0.013481, about 0.116.
    return QvMeasuringLineCheck{std::sqrt(constantPart + partPerMetre * std::max(0.0, computedEnd)),
                                qv::IsSet(endReading) ? computedEnd - endReading : qv::NotSet, computedEnd, endReading};
}
