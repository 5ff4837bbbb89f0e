// The ellipsoids of the coordinate systems, and the series that join an ellipsoid to the sphere on which the
// conformal projections work.
#pragma once

#include "qvcommon/base/qvpoint.h"

#include <array>
#include <string_view>

namespace qv {

inline constexpr double SecondsToRadians = 4.84813681109536e-6;
inline constexpr double RadiansToSeconds = 206264.80624709636;

// Latitude and longitude in arc-seconds.
struct GeodeticPoint
{
    double latitude = NotSet;
    double longitude = NotSet;

    constexpr bool IsNull() const { return !IsSet(latitude) || !IsSet(longitude); }
    friend constexpr bool operator==(const GeodeticPoint&, const GeodeticPoint&) = default;
};

struct Ellipsoid
{
    std::string_view name; // a literal; empty for systems that have no ellipsoid
    double semiMajorAxis = NotSet;
    double inverseFlattening = NotSet;

    constexpr double SemiMinorAxis() const { return semiMajorAxis * (1 - 1 / inverseFlattening); }
    // b/a
    constexpr double AxisRatio() const { return 1 - 1 / inverseFlattening; }
    // e²
    constexpr double SquaredEccentricity() const { return 1 - AxisRatio() * AxisRatio(); }

    friend constexpr bool operator==(const Ellipsoid&, const Ellipsoid&) = default;
};

inline constexpr Ellipsoid NoEllipsoid;
inline constexpr Ellipsoid Grs80{"GRS-80", 6378137, 298.2572221};
inline constexpr Ellipsoid Wgs84{"WGS-84", 6378137, 298.2572236};
inline constexpr Ellipsoid Krasowski{"Krasowski", 6378245, 298.3};
inline constexpr Ellipsoid Hayford{"Hayford", 6378388, 297};

// Krüger's series to the fourth order in the third flattening. Term j belongs to the (2j)-fold angle.
struct KruegerSeries
{
    double radius = NotSet;           // of the sphere with the same meridian length
    std::array<double, 4> forward{};  // transverse Mercator of the sphere to Gauss-Krüger
    std::array<double, 4> latitude{}; // conformal to geodetic latitude
    std::array<double, 4> backward{}; // Gauss-Krüger to transverse Mercator of the sphere
};

// The named ellipsoids have fixed values, so that coordinates stay the same to the last digit.
KruegerSeries SeriesOf(const Ellipsoid& ellipsoid);
KruegerSeries ComputeSeries(double semiMajorAxis, double semiMinorAxis);

} // namespace qv
