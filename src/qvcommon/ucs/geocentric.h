// Coordinates from the centre of the earth: the way from one ellipsoid to another.
#pragma once

#include "qvcommon/ucs/ellipsoid.h"

#include <array>
#include <optional>
#include <span>

namespace qv {

struct GeocentricPoint
{
    double x = NotSet;
    double y = NotSet;
    double z = NotSet;
};

struct GeodeticPosition
{
    GeodeticPoint point;
    double height = 0;
};

GeocentricPoint ToGeocentric(const GeodeticPosition& position, const Ellipsoid& ellipsoid);
GeodeticPosition FromGeocentric(const GeocentricPoint& point, const Ellipsoid& ellipsoid);

// A linear map of geocentric coordinates: a change of datum, or a chain of them.
class GeocentricMap
{
public:
    using Row = std::array<double, 4>; // factors of x, y and z, then the shift

    // Leaves every point alone.
    constexpr GeocentricMap() : rows_{{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}}} {}
    constexpr explicit GeocentricMap(const std::array<Row, 3>& rows) : rows_(rows) {}

    // The fixed change between the datums of two named ellipsoids.
    static GeocentricMap BetweenDatums(const Ellipsoid& source, const Ellipsoid& target);
    // Shifts along x, y and z. Nothing when a parameter is missing or not set; the same holds below.
    static std::optional<GeocentricMap> Shift(std::span<const double> parameters);
    // Shifts along x, y and z, scale factor, small rotations about x, y and z in radians (position vector).
    static std::optional<GeocentricMap> Helmert7(std::span<const double> parameters);

    constexpr GeocentricPoint operator()(const GeocentricPoint& point) const
    {
        const auto apply = [&](const Row& row) {
            return row[0] * point.x + row[1] * point.y + row[2] * point.z + row[3];
        };
        return {apply(rows_[0]), apply(rows_[1]), apply(rows_[2])};
    }
    constexpr GeocentricMap Then(const GeocentricMap& next) const
    {
        std::array<Row, 3> rows{};
        for (std::size_t i = 0; i < 3; ++i)
            for (std::size_t j = 0; j < 4; ++j) {
                rows[i][j] = j == 3 ? next.rows_[i][3] : 0;
                for (std::size_t k = 0; k < 3; ++k)
                    rows[i][j] += next.rows_[i][k] * rows_[k][j];
            }
        return GeocentricMap(rows);
    }

private:
    std::array<Row, 3> rows_;
};

// Carries points on one ellipsoid to another one. `height` is assumed for all of them above the first.
struct EllipsoidChange
{
    Ellipsoid source;
    Ellipsoid target;
    GeocentricMap datum;
    double height = 0;

    // An unset point stays unset.
    GeodeticPoint Apply(const GeodeticPoint& point) const;
};

} // namespace qv
