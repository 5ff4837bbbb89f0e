/*
 * Exercises the plane geometry helpers: converting and wrapping angles, azimuths, the side of a
 * line, a segment against a rectangle, and moving points into a local frame and back. A full turn
 * is 400 grads, and x points north with y to the east. The azimuth and side checks are repeated
 * from each origin in shapes::Places, so their tolerances must hold at each of them.
 */
#include "qvcommon/geometry/angles.h"
#include "qvcommon/geometry/localframe.h"
#include "qvcommon/geometry/vectors.h"
#include "shapes.h"

#include <limits>

using qv::Pi;

TEST(Angles, ConvertAndNormalise)
{
    EXPECT_EQ(GMGrad2Rad(400), 0);
    EXPECT_EQ(GMRad2Grad(qv::FullCircle), 0);
    EXPECT_DOUBLE_EQ(GMGrad2Rad(-100), -Pi / 2);
    EXPECT_DOUBLE_EQ(GMNormalizeAngle(-30, GMUnitAngle::Degrees), 330);
    EXPECT_DOUBLE_EQ(GMNormalizeAngle(800.5, GMUnitAngle::Grads), 0.5);
    // Adding a full circle to -1e-18 rounds to the full circle itself, so plain wrapping would
    // leave the half-open range.
    EXPECT_EQ(GMNormalizeAngle(-1e-18), 0) << "the full circle is no angle below it";
    EXPECT_LT(GMNormalizeAngle(1e18), qv::FullCircle);
    EXPECT_TRUE(std::isnan(GMNormalizeAngle(std::numeric_limits<double>::infinity())));
    // Grads snap to 0 slightly below zero and slightly above a full turn, but 399.9995 itself
    // stays as given.
    EXPECT_EQ(GMNormalizeGradAngle(-0.0005), 0);
    EXPECT_EQ(GMNormalizeGradAngle(-100), 300);
    EXPECT_EQ(GMNormalizeGradAngle(800.0004), 0);
    EXPECT_EQ(GMNormalizeGradAngle(399.9995), 399.9995);
    // With 4 decimals 399.99996 would be shown as 400.0000, hence 0; 399.99994 would not, and
    // comes back unrounded.
    EXPECT_EQ(GMShownGrads(399.99996, 4), 0);
    EXPECT_EQ(GMShownGrads(399.99994, 4), 399.99994);
    EXPECT_EQ(GMShownGrads(qv::NotSet, 4), qv::NotSet);
}

TEST(Vectors, AzimuthRunsFromNorthToEast)
{
    struct Case
    {
        CQvPoint2 to;
        double azimuth;
    };
    // Ends 1e-7 apart count as one point, whose azimuth is 0.
    for (const CQvPoint2& place : shapes::Places)
        for (const Case& c : {Case{{1e-7, 1e-7}, 0}, Case{{0, 5}, Pi / 2}, Case{{-3, 0}, Pi}, Case{{0, -5}, 3 * Pi / 2},
                              Case{{1, -1}, 7 * Pi / 4}, Case{{-2, -2}, 5 * Pi / 4}})
            EXPECT_DOUBLE_EQ(GMVectAngle(place, shapes::At(place, c.to)), c.azimuth) << c.to.x << " " << c.to.y;
    EXPECT_EQ(GMVectAngle({0, 0}, {1e9, -1e-5 / 1e4}), 0) << "just below a full circle";
    EXPECT_TRUE(shapes::Near(GMPolar({1, 1}, Pi / 2, 2), {1, 3}));
    EXPECT_TRUE(shapes::Near(GMRotatePoint({1, 1}, Pi / 2, {3, 1}), {1, 3}));
}

TEST(Vectors, SideOfALine)
{
    for (const CQvPoint2& place : shapes::Places) {
        const auto side = [&place](const CQvPoint2& to, const CQvPoint2& point) {
            return GMSituationPnt(place, shapes::At(place, to), shapes::At(place, point));
        };
        EXPECT_EQ(side({1, 0}, {0, 1}), 1);
        EXPECT_EQ(side({1, 0}, {0, -1}), -1);
        EXPECT_EQ(side({1, 0}, {2, 1e-7}), 0);
        // The point is the exact middle of the line in decimals, but not in binary.
        EXPECT_EQ(side({400.1, 300.7}, {200.05, 150.35}), 0) << "long lines carry the rounding of their ends";
    }
}

TEST(Vectors, SegmentAgainstRectangle)
{
    const CQvRect rect{0, 0, 2, 4};
    EXPECT_TRUE(GMVectCrossRect({-1, 1}, {3, 2}, rect)) << "passes through";
    EXPECT_TRUE(GMVectCrossRect({1, 1}, {1, 2}, rect)) << "lies inside";
    EXPECT_TRUE(GMVectCrossRect({-1, 1}, {1, -1}, rect)) << "touches a corner";
    EXPECT_FALSE(GMVectCrossRect({-1, 0.5}, {0.5, -1}, rect)) << "passes a corner";
    EXPECT_FALSE(GMVectCrossRect({3, 0}, {3, 4}, rect));
}

TEST(LocalFrame, GoesThereAndBack)
{
    const QvPoints3 given{{5600000.25, 7500000.5, 12}, {5600010, 7500020}, {}};
    QvPoints3 points = given;
    // The first point becomes the origin: 5600010 - 5600000.25 = 9.75. Passing the returned point
    // to the other overload undoes the shift.
    const CQvPoint2 back = GMNormalizePoly(points);
    EXPECT_EQ(CQvPoint2(points[0]), (CQvPoint2{0, 0}));
    EXPECT_EQ(CQvPoint2(points[1]), (CQvPoint2{9.75, 19.5}));
    GMNormalizePoly(points, back);
    EXPECT_EQ(points, given);

    GMNormalizePoly(points, 8, given[0]);
    EXPECT_TRUE(points[2].IsNull()) << "scaling must not make a coordinate of what is not set";
    GMDeNormalizePoly(points, 8, given[0]);
    EXPECT_EQ(points, given);
    EXPECT_EQ(GMNormalizePoly(std::span<CQvPoint3>()), (CQvPoint2{0, 0}));
}
