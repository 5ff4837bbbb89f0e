/*
 * Computes new points from field measurements by three independent methods. The polar method
 * reduces the sight to a horizontal distance, corrects that for the coordinate system and adds a
 * height where the data allow it. The other two work in the plane, from two lengths or from a tape
 * reading with an offset. Input that gives no point leads to an empty result.
 */
#include "qvcommon/survey/fieldmethods.h"

#include "qvcommon/geometry/angles.h"
#include "qvcommon/geometry/vectors.h"

#include <algorithm>
#include <cmath>

namespace {

using Measured = QvPolarMeasurement;

// Away from the multiples of a right angle, where one of the tangents below has no value.
double UsableAngle(double grads)
{
    // Only exact multiples move, 100 to 100.0002 for instance, which is about 0.3 mm over 100 m.
    constexpr double rightAngle = 100;
    constexpr double shift = 0.0002;
    return GMGrad2Rad(std::fmod(grads, rightAngle) == 0 ? grads + shift : grads);
}

double HorizontalDistance(const Measured& measured)
{
    if (measured.distanceKind == Measured::Distance::Horizontal)
        return measured.distance;
    if (measured.heightFrom == Measured::HeightFrom::Difference) {
        const double rise = measured.heightDifference;
        // QvPoleMethod has turned down height differences that reach the slope distance, so the
        // root is of a positive number.
        return std::sqrt(measured.distance * measured.distance - rise * rise);
    }
    const double angle = UsableAngle(measured.verticalAngle);
    const bool isElevation = measured.angleKind == Measured::VerticalAngle::Elevation;
    return measured.distance * std::abs(isElevation ? std::cos(angle) : std::sin(angle));
}

// The slope of the sight, whichever face of the instrument the angle was read in.
double Rise(const Measured& measured)
{
    const double angle = UsableAngle(measured.verticalAngle);
    if (measured.angleKind == Measured::VerticalAngle::Elevation)
        return std::cos(angle) < 0 ? -std::tan(angle) : std::tan(angle);
    // Zenith angles of 90 and 310 grads are the same sight in both faces, and both give 0.158.
    return std::sin(angle) < 0 ? -1 / std::tan(angle) : 1 / std::tan(angle);
}

double HeightDifference(const Measured& measured, double horizontalDistance)
{
    if (measured.heightFrom == Measured::HeightFrom::Difference)
        return measured.heightDifference;
    if (!qv::IsSet(measured.verticalAngle) || !qv::IsSet(measured.instrumentHeight) ||
        !qv::IsSet(measured.targetHeight))
        return qv::NotSet;
    return horizontalDistance * Rise(measured) + measured.instrumentHeight - measured.targetHeight;
}

} // namespace

std::optional<CQvPoint3> QvPoleMethod(const CQvPoint3& station, const CQvPoint2& reference, const Measured& measured,
                                      const CQvUcs& ucs)
{
    if (measured.distanceKind == Measured::Distance::Slope && measured.heightFrom == Measured::HeightFrom::Angle &&
        !qv::IsSet(measured.verticalAngle))
        return {};
    if (measured.distanceKind == Measured::Distance::Slope && measured.heightFrom == Measured::HeightFrom::Difference &&
        std::abs(measured.heightDifference) >= std::abs(measured.distance))
        return {};
    const double azimuth =
        GMVectAngle(station, reference) + GMGrad2Rad(measured.direction) - GMGrad2Rad(measured.referenceDirection);
    const double horizontal = HorizontalDistance(measured);
    // The correction is taken at the middle of the sight, for which the end point with the
    // uncorrected distance is near enough.
    const double onPlane =
        horizontal + ucs.LenCorrection(qv::Middle(station, GMPolar(station, azimuth, horizontal)), horizontal);

    CQvPoint3 point(GMPolar(station, azimuth, onPlane));
    // Takes the distance before the correction, as the slope belongs to the length in the field.
    const double difference = HeightDifference(measured, horizontal);
    if (qv::IsSet(station.z) && qv::IsSet(difference))
        point.z = station.z + difference;
    return point;
}

std::optional<CQvPoint2> QvIncisionMethod(const CQvPoint2& from, const CQvPoint2& to, double distanceFrom,
                                          double distanceTo, QvSide side)
{
    const double length = GMVectLen(from, to);
    if (!(length > 0))
        return {};
    // Distance of the foot of the perpendicular from `from`: lengths of 3 and 4 over a line of 5
    // give 1.8, and an offset of 2.4.
    const double along = (distanceFrom * distanceFrom - distanceTo * distanceTo + length * length) / (2 * length);
    const double squaredOffset = distanceFrom * distanceFrom - along * along;
    constexpr double rounding = 1e-4; // of typed lengths, which may end exactly on the line
    // Allows the lengths to miss each other by about 0.1 mm: 3 and 1.99995 over 5 give -0.00012
    // against a limit of -0.00024, and the point falls on the line. The negated comparison also
    // turns down NaN.
    if (!(squaredOffset >= -2 * rounding * distanceFrom * distanceTo / length))
        return {};
    const double offset = static_cast<int>(side) * std::sqrt(std::max(0.0, squaredOffset));
    const CQvPoint2 line = qv::Difference(from, to);
    return CQvPoint2{from.x + (along * line.x - offset * line.y) / length,
                     from.y + (along * line.y + offset * line.x) / length};
}

std::optional<CQvPoint2> QvMeansureRectangularMethod(const QvMeasuringLine& line, double reading, double offset)
{
    const double measuredLength = line.endReading - line.startReading;
    if (measuredLength == 0)
        return {};
    const double azimuth = GMVectAngle(line.start, line.end);
    // A line of 50 m read as 0 to 50.10 puts the reading 25.05 at 25 m. Readings that fall along
    // the line work too, as both signs cancel.
    const double along = GMVectLen(line.start, line.end) / measuredLength * (reading - line.startReading);
    return GMPolar(GMPolar(line.start, azimuth, along), azimuth + qv::Pi / 2, offset);
}
