/*
 * Compares the projections with published-style fixed values, with an independent reference and
 * with their own inverses. Geodetic coordinates go in as seconds of arc and come out as metres, x
 * to the north and y to the east. Most comparisons are made in the plane, so a tolerance reads
 * directly as a distance on the ground. The calls for many points and the convergence are checked
 * against results of the single-point call.
 */
#include "reference.h"

#include <cmath>
#include <gtest/gtest.h>
#include <numbers>
#include <random>

namespace {

CQvUcs System(std::string_view name)
{
    return CQvUcs::GetQvUcs(name).value;
}

double Distance(CQvPoint2 a, CQvPoint2 b)
{
    return std::hypot(a.x - b.x, a.y - b.y);
}

} // namespace

TEST(Projection, KnownPoints)
{
    struct
    {
        const char* system;
        double latitude, longitude, x, y;
    } const cases[] = {
        {"2000_18", 52, 19, 5763372.0289, 6568671.8876},
        {"1992", 52, 19, 459309.2094, 500000.0000},
        {"1942_21_6", 52, 19, 5765334.1516, 4362648.4097},
        {"1965_5", 52, 19, 1063347.6055, 239861.5829},
        {"1965_1", 50, 20, 5398055.0944, 4559343.3317},
        {"1965_4", 51.1, 17.03, 5563563.7963, 3728057.1011},
        {"LUCS04", 30, 18, 2000000, 2000000},
    };
    for (const auto& c : cases) {
        const CQvPoint2 point = System(c.system).GeodesicBLH2XYZ({c.latitude * 3600, c.longitude * 3600});
        // The one row at latitude 30 is given in whole metres and gets a wider tolerance.
        const double tolerance = c.latitude == 30 ? 0.01 : 0.0001;
        EXPECT_NEAR(point.x, c.x, tolerance) << c.system;
        EXPECT_NEAR(point.y, c.y, tolerance) << c.system;
    }
}

TEST(Projection, AgreesWithTheReferenceAndComesBack)
{
    // The fixed seed gives the same points on each run, so a failure can be repeated.
    std::mt19937 random(7);
    for (const qv::UcsDefinition& definition : qv::BuiltInSystems()) {
        const CQvUcs ucs(definition);
        // Local systems have no projection to compare.
        if (ucs.IsLocal())
            continue;
        const Reference reference(ucs);
        ASSERT_TRUE(reference.IsValid()) << ucs.GetName();
        // The reference bends the 1965 zones through another sphere. The two part with the fourth power of the
        // distance from the centre, 2 cm in the corners of the extent.
        const bool bent = IsBent(ucs);
        // For the systems that are not bent the limit is so large that it never excludes a point.
        const double reach = bent ? 200'000 : 1e9;
        double worst = 0;
        double worstBack = 0;
        std::uniform_real_distribution<double> latitude(ucs.GetFromB(), ucs.GetToB());
        std::uniform_real_distribution<double> longitude(ucs.GetFromL(), ucs.GetToL());
        for (int i = 0; i < 1000; ++i) {
            const qv::GeodeticPoint point{latitude(random), longitude(random)};
            const CQvPoint2 found = ucs.GeodesicBLH2XYZ(point);
            // The way back is projected once more, so its error is measured in metres instead of
            // seconds.
            const CQvPoint2 back = ucs.GeodesicBLH2XYZ(ucs.GeodesicXYZ2BLH(found));
            worstBack = std::max(worstBack, Distance(found, back));
            // Points beyond the reach skip only the comparison with the reference; their way back
            // has already been counted.
            if (Distance(found, {ucs.GetFalseNorthing(), ucs.GetFalseEasting()}) < reach)
                worst = std::max(worst, Distance(found, reference.Forward(point)));
        }
        EXPECT_LT(worst, bent ? 0.005 : 0.0001) << ucs.GetName();
        EXPECT_LT(worstBack, 0.00001) << ucs.GetName();
    }
}

TEST(Projection, AWholeCountryOnACone)
{
    // The last built-in system is copied and only renamed. The exact comparisons below show that
    // the result is projected by the Lambert functions with this very cone.
    qv::UcsDefinition definition = qv::BuiltInSystems().back();
    definition.name = "LUCS";
    const CQvUcs ucs(definition);
    const qv::LambertCone cone{qv::Wgs84, {30 * 3600, 18 * 3600}, 0.99931, {-1317822.5196, 2000000}};
    const qv::LambertPlace origin = qv::QvLambertBLH2XY(cone.origin, cone);
    EXPECT_NEAR(origin.point.x, 2000000, 0.001);
    EXPECT_NEAR(origin.point.y, 2000000, 0.001);
    EXPECT_NEAR(origin.scale, 0.99931, 1e-6);

    // The reference gets the scale computed at the origin rather than the rounded 0.99931, since
    // across a whole country the small difference would show.
    const Reference reference("+proj=lcc +lat_1=30 +lat_0=30 +lon_0=18 +x_0=2000000 +y_0=2000000 +a=6378137 "
                              "+rf=298.2572236 +k_0=" +
                              qv::FormatGeneral(origin.scale, 17));
    for (double latitude = 20; latitude <= 33; latitude += 1)
        for (double longitude = 9; longitude <= 27; longitude += 1) {
            const qv::GeodeticPoint point{latitude * 3600, longitude * 3600};
            const CQvPoint2 found = ucs.GeodesicBLH2XYZ(point);
            EXPECT_EQ(found, qv::QvLambertBLH2XY(point, cone).point);
            EXPECT_LT(Distance(found, reference.Forward(point)), 0.001);
            // The inverse loses accuracy away from the axis, so beyond 900 km to either side 5 cm
            // are allowed instead of 3.
            EXPECT_LT(Distance(found, ucs.GeodesicBLH2XYZ(ucs.GeodesicXYZ2BLH(found))),
                      std::abs(found.y - origin.point.y) < 900'000 ? 0.03 : 0.05);
            EXPECT_EQ(ucs.GeodesicXYZ2BLH(found), qv::QvLambertXY2BLH(found, cone));
        }
}

TEST(Projection, HoldsFarOutsideItsZone)
{
    // Points travel between zones that lie far apart.
    const CQvUcs ucs = System("2000_18");
    const Reference reference(ucs);
    std::vector<qv::GeodeticPoint> points;
    for (double latitude = -80; latitude <= 80; latitude += 10)
        for (double longitude = 18 - 30; longitude <= 18 + 30; longitude += 7.5)
            points.push_back({latitude * 3600, longitude * 3600});
    // A null point at the end must come out null in its own place.
    points.push_back({});
    QvPoints2 plane(points.size());
    // The result goes into a list that already has the size of the input.
    ucs.GeodesicBLH2XYZ(points, plane);
    std::vector<qv::GeodeticPoint> back(points.size());
    ucs.GeodesicXYZ2BLH(plane, back);
    EXPECT_TRUE(plane.back().IsNull());
    EXPECT_TRUE(back.back().IsNull());
    // Stops before the null point, which has no distance to compare.
    for (std::size_t i = 0; i + 1 < points.size(); ++i) {
        EXPECT_LT(Distance(plane[i], reference.Forward(points[i])), 0.0001) << points[i].latitude / 3600;
        // A millionth of a second of latitude is about 0.03 mm on the ground.
        EXPECT_NEAR(back[i].latitude, points[i].latitude, 1e-6);
        EXPECT_NEAR(back[i].longitude, points[i].longitude, 1e-6);
        // Exact equality, so callers may mix the calls for one point and for many.
        EXPECT_EQ(plane[i], ucs.GeodesicBLH2XYZ(points[i]));
    }
}

TEST(Projection, ConvergenceIsTheDirectionOfTheMeridian)
{
    // In grads: one degree east of the central meridian gives about sin 52° = 0.788 degrees, or
    // 0.8756 grads. It is negative because the meridian leans back towards the centre.
    EXPECT_NEAR(System("2000_18").Convergence({52 * 3600, 19 * 3600}), -0.8756, 0.00005);
    qv::UcsDefinition cone = qv::BuiltInSystems().back();
    cone.name = "LUCS";
    for (const CQvUcs& ucs : {System("2000_18"), System("1965_1"), System("1965_4"), System("1992"), CQvUcs(cone)}) {
        const qv::GeodeticPoint point{51 * 3600, 18.5 * 3600};
        // Two points two seconds of latitude apart on one meridian give its direction in the
        // plane, here without using the formula under test.
        const CQvPoint2 south = ucs.GeodesicBLH2XYZ({point.latitude - 1, point.longitude});
        const CQvPoint2 north = ucs.GeodesicBLH2XYZ({point.latitude + 1, point.longitude});
        const double grads = std::atan2(north.y - south.y, north.x - south.x) * 200 / std::numbers::pi;
        EXPECT_NEAR(ucs.Convergence(point), grads, 1e-6) << ucs.GetName();
    }
}
