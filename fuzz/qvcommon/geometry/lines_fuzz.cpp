// Lines and areas on a small grid, where points coincide and lines cover each other all the time, with any marks.
#include "qvcommon/geometry/arclines.h"
#include "qvcommon/geometry/areaslope.h"
#include "qvcommon/geometry/axes.h"
#include "qvcommon/geometry/bulges.h"
#include "qvcommon/geometry/curves.h"
#include "qvcommon/geometry/hachures.h"
#include "qvcommon/geometry/labelpoints.h"
#include "qvcommon/geometry/symbollines.h"
#include "qvcommon/geometry/wkt.h"

#include <algorithm>
#include <cstdlib>
#include <limits>

namespace {

void Check(bool holds)
{
    if (!holds)
        std::abort();
}

// Mostly on the grid; a few values are what a broken file may hold.
double Coordinate(double origin, int grid, std::uint8_t marks)
{
    // The grid value picks one of these: with marks 0xFF, a grid of 6 gives index 2, infinity.
    constexpr double broken[]{qv::NotSet, -1e300, std::numeric_limits<double>::infinity(),
                              std::numeric_limits<double>::quiet_NaN()};
    return marks == 0xFF ? broken[grid % 4] : origin + grid;
}

// Two bytes make a point: the low half of the first is x, the high half y, and the second holds
// the marks. Bytes 0x35 0x01 give x 5600005, y 7500003 and flag bits 1. An odd last byte is left
// over, and 60 points are the most.
QvPoints3 PointsOf(const std::uint8_t* data, std::size_t size)
{
    QvPoints3 points;
    for (std::size_t i = 0; i + 1 < size && points.size() < 60; i += 2)
        points.emplace_back(Coordinate(5600000, data[i] % 16, data[i + 1]),
                            Coordinate(7500000, data[i] / 16, data[i + 1]), VertexFlags::FromBits(data[i + 1] & 0x7F));
    return points;
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size)
{
    if (size < 2)
        return 0;
    // From -4 for byte 0 through 0 for 128 up to 3.96875 for 255, so the distance is of the size
    // of a few grid steps and takes both signs.
    const double distance = (data[0] - 128) / 32.0;
    const QvPoints3 points = PointsOf(data + 1, size - 1);
    const std::span<const CQvPoint3> line(points);
    if (points.empty())
        return 0;

    // The comparison is negated because it is false for NaN, which must count as broken too.
    const bool isBroken = std::any_of(points.begin(), points.end(), [](const CQvPoint3& point) {
        return !(std::abs(point.x) < qv::NotSet && std::abs(point.y) < qv::NotSet);
    });
    // Only sound input must give finite points; a broken coordinate may show in the result.
    for (const CQvPoint3& point : GMDistBuffer(line, distance))
        Check(isBroken || (std::isfinite(point.x) && std::isfinite(point.y)));
    const QvPoints3 axis = GMOutline2Axis(line);
    GMGetLines4Slope(line, axis, 1, 0, false);
    GMGetLines4Dyke(line, axis, 1, 0, 0.5);
    GMGetLines4AreaSlope(line);
    GMGetLines4CrossingOverRailway(line);
    GMGetLines4Veranda(line);
    GMGetLines4Ford(line, axis, 1);
    // The second index is the middle of the line; for a single point it is 0, the same as the
    // first.
    GMDistEdgeFitToSides(distance, line, 0, points.size() / 2);
    GMGeometry2WKT(line, GMGeometryKind::Area);
    GMGeometry2WKT(line, GMGeometryKind::Line);
    GMInsPntPoly(line);
    GMInsPntLine2(line);
    GMBSpline2Polyline(line, 0.01);
    GMPoly2ArcPoly(GMArcPoly2Poly(line, qv::UsualArcStep));
    const GMBulgeLine bulges = GMPoint3Arr2PointsBulges(line);
    GMPointsBulges2Point3Arr(bulges.vertices, bulges.bulges);
    return 0;
}
