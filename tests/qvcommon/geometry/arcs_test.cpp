/*
 * Checks the conversions between arcs held as three points, arcs split into short chords, and arcs
 * held as bulges. An arc in a line starts at a vertex marked ArcStart, usually passes through the
 * next vertex and ends at the one after. The expected values show the axes: x points north, y
 * points east, and azimuths grow clockwise from north. Splitting marks the points it adds with
 * OnArc, and joining turns such runs back into three-point arcs. Some cases are repeated at
 * shifted origins, because a shift changes how the coordinates are rounded.
 */
#include "qvcommon/geometry/arclines.h"
#include "qvcommon/geometry/arcs.h"
#include "qvcommon/geometry/bulges.h"
#include "qvcommon/geometry/vectors.h"
#include "shapes.h"

#include <gmock/gmock.h>

using qv::Pi;
using shapes::At;
using shapes::Near;
using enum VertexFlag;

namespace {

// The point (r, r) lies on the unit circle at an azimuth of 45 degrees, because r * r + r * r = 1.
const double r = std::sqrt(0.5);

// A quarter of a circle of radius 1 about (0, 0) whose middle point halves it, and a straight piece.
const QvPoints3 quarter{{1, 0, ArcStart | FirstEdge}, {r, r}, {0, 1, SecondEdge}, {-1, 1}};

// Tells points added by splitting from the vertices a line already had, which carry no OnArc mark.
std::size_t Generated(const QvPoints3& line)
{
    return std::count_if(line.begin(), line.end(), [](const CQvPoint3& p) { return p.flags.Has(OnArc); });
}

} // namespace

TEST(Arcs, CircleThroughThreePoints)
{
    for (const CQvPoint2& place : shapes::Places) {
        const auto at = [&place](double x, double y) { return At(place, CQvPoint2{x, y}); };
        // From the centre (0, 1) the start lies due west, at 270 degrees, and the end due east, at
        // 90. The middle point (1, 1) lies north, so the arc runs clockwise over north, where
        // azimuths start again at 0.
        const auto arc = GMArc3Point2CenRadAng(at(0, 0), at(1, 1), at(0, 2));
        ASSERT_TRUE(arc);
        EXPECT_TRUE(Near(arc->centre, at(0, 1)));
        EXPECT_NEAR(arc->radius, 1, 1e-8);
        EXPECT_NEAR(arc->startAz, 3 * Pi / 2, 1e-8);
        EXPECT_NEAR(arc->endAz, Pi / 2, 1e-8);
        EXPECT_NEAR(GMArcLen(at(0, 0), at(1, 1), at(0, 2)), Pi, 1e-8);
        EXPECT_NEAR(GMArcLen(at(0, 2), at(1, 1), at(0, 0)), Pi, 1e-8);
        // The whole arc runs from east over south and west to north, 270 degrees. Its part from
        // the second point to the third is 180 degrees, hence Pi.
        EXPECT_NEAR(GMPartialArcLen(at(0, 2), at(-1, 1), at(1, 1)).len23, Pi, 1e-8);
        EXPECT_EQ(GMArcDirection(at(0, 0), at(1, 1), at(0, 2)), 1);

        // The third point is three times the second, but these decimals have no exact binary form,
        // so the test for a straight line needs a tolerance.
        EXPECT_FALSE(GMArc3Point2CenRadAng(at(0, 0), at(10.1, 20.3), at(30.3, 60.9))) << "points on a line";
        EXPECT_EQ(GMArcLen(at(0, 0), at(10.1, 20.3), at(30.3, 60.9)), 0);
        // Equal first and last points mean a full circle, with the middle point taken as the
        // opposite end of a diameter.
        const auto whole = GMArc3Point2CenRadAng(at(0, 0), at(2, 0), at(0, 0));
        ASSERT_TRUE(whole);
        EXPECT_TRUE(Near(whole->centre, at(1, 0)));
        EXPECT_EQ(whole->startAz, whole->endAz);
    }
}

TEST(Arcs, MiddlePoints)
{
    const CQvPoint3 a{1, 0, 4};
    const CQvPoint3 b{0, 1, 6};
    const auto middle = [&](GMArcKind kind) { return GMArc3Point4CenPoint(a, b, {0, 0}, kind); };
    EXPECT_TRUE(Near(middle(GMArcKind::Shorter), {r, r}));
    EXPECT_TRUE(Near(middle(GMArcKind::Longer), {-r, -r}));
    EXPECT_TRUE(Near(middle(GMArcKind::Clockwise), {r, r}));
    EXPECT_TRUE(Near(middle(GMArcKind::CounterClockwise), {-r, -r}));
    EXPECT_EQ(middle(GMArcKind::Shorter).z, 5);
    // Opposite points make both arcs equally long, so only the direction can settle which middle
    // point is meant.
    EXPECT_TRUE(Near(GMArc3Point4CenPoint({1, 0}, {-1, 0}, {0, 0}, GMArcKind::Clockwise), {0, 1}));

    // The first flag turns the arc counter-clockwise and the second takes the longer way. Together
    // with the radius they pick one of two centres: with (false, true) the centre is (1, 1), so
    // the middle is (1 + r, 1 + r).
    EXPECT_TRUE(Near(GMArc2PointRad4Arc3Point(a, b, 1, false, false), {r, r}));
    EXPECT_TRUE(Near(GMArc2PointRad4Arc3Point(b, a, 1, true, false), {r, r}));
    EXPECT_TRUE(Near(GMArc2PointRad4Arc3Point(a, b, 1, false, true), {1 + r, 1 + r}));
    EXPECT_TRUE(Near(GMArc2PointRad4Arc3Point(a, b, 1, true, true), {-r, -r}));
    // A chord of 10 cannot fit a circle of diameter 2. The result then lies one radius from the
    // chord's middle (0, 5).
    EXPECT_TRUE(Near(GMArc2PointRad4Arc3Point({0, 0}, {0, 10}, 1, false, false), {1, 5})) << "too far apart";
    EXPECT_TRUE(GMArc2PointRad4Arc3Point(a, a, 1, false, false).IsNull());

    const auto overNorth = GMCenRadAng2Arc3Point({0, 0}, 2, 3 * Pi / 2, Pi / 2);
    ASSERT_TRUE(overNorth);
    EXPECT_TRUE(Near((*overNorth)[1], {2, 0}));
    // Equal azimuths give a full circle, so the middle point lies opposite the start.
    EXPECT_TRUE(Near((*GMCenRadAng2Arc3Point({0, 0}, 2, 0, 0))[1], {-2, 0}));
    EXPECT_FALSE(GMCenRadAng2Arc3Point({0, 0}, 0, 0, 1));
}

TEST(ArcLines, SplitIntoEqualAngles)
{
    for (const CQvPoint2& place : shapes::Places) {
        // Each half of 45 degrees becomes ten pieces of 4.5 degrees, which adds nine points. The
        // old middle point therefore stands at index 10 and the arc's end at index 20.
        const QvPoints3 line = GMArcPoly2Poly(At(place, quarter), qv::UsualArcStep);
        ASSERT_EQ(line.size(), 4 + 18u) << "9 points in each half, whatever rounding makes of 45 degrees";
        EXPECT_EQ(line[0].flags, ArcStart | FirstEdge);
        EXPECT_EQ(line[1].flags, OnArc | FirstEdge);
        EXPECT_FALSE(qv::IsSet(line[1].z));
        EXPECT_TRUE(Near(line[1], At(place, GMPolar({0, 0}, 4.5 * qv::Degree, 1))));
        EXPECT_TRUE(Near(line[10], At(place, quarter[1])));
        EXPECT_TRUE(Near(line[11], At(place, GMPolar({0, 0}, 49.5 * qv::Degree, 1))));
        // Splitting the same arc in one go gives 20 points, one fewer than the 21 from line[0] to
        // line[20].
        EXPECT_EQ(GMArc2Poly(line[0], line[10], line[20], qv::UsualArcStep).size(), 20u);
    }
    EXPECT_EQ(GMArcPoly2Poly(quarter, 0), quarter);
    EXPECT_EQ(GMArcPoly2Poly(quarter, qv::NotSet), quarter);
    // An arc start with no vertices after it cannot form an arc, and the lone point comes back
    // with its marks cleared.
    EXPECT_EQ(GMArcPoly2Poly(QvPoints3{quarter[0]}, 1)[0].flags, VertexFlags());
    EXPECT_LE(GMArcPoly2Poly(quarter, 1e-12).size(), 1000u) << "no step may fill the memory";
    const QvPoints3 straight{{0, 0, ArcStart}, {1, 1}, {2, 2}};
    EXPECT_EQ(GMArcPoly2Poly(straight, 1), straight);

    // Counter-clockwise; the first arc ends where the second begins.
    const QvPoints3 chained{{0, 1, ArcStart}, {r, r, ArcStart}, {1, 0}, {r, -r}};
    EXPECT_EQ(Generated(GMArcPoly2Poly(chained, 10 * qv::Degree)), 4 + 4 + 4u);
    // The first arc has just two vertices of its own, at 90 and 45 degrees. It gets its own middle
    // point at 67.5 degrees, so four points become five.
    const QvPoints3 separate = GMArc2Points2Arc3Points(chained);
    ASSERT_EQ(separate.size(), 5u);
    EXPECT_TRUE(Near(separate[1], GMPolar({0, 0}, 67.5 * qv::Degree, 1)));
}

TEST(ArcLines, StepForAChordHeight)
{
    // For radius 10 and height 0.01 the exact angle is 2 * acos(1 - 0.001), about 5.1 degrees. The
    // next cases meet the limits: radius 1000 would give about 0.5 degrees but gets 1, and tiny
    // radii get 20.
    EXPECT_DOUBLE_EQ(GMAngle4ArcPoly2Poly(10, 0.01), 5 * qv::Degree);
    EXPECT_DOUBLE_EQ(GMAngle4ArcPoly2Poly(1000, 0.01), 1 * qv::Degree);
    EXPECT_DOUBLE_EQ(GMAngle4ArcPoly2Poly(0.004, 0.01), 20 * qv::Degree);
    EXPECT_DOUBLE_EQ(GMAngle4ArcPoly2Poly(0, 0.01), 20 * qv::Degree);
}

TEST(ArcLines, Radii)
{
    // The vertex (0, 1) ends the first arc and starts the second. Both have radius 1, about (0, 0)
    // and (0, 2).
    const QvPoints3 two{{1, 0, ArcStart}, {r, r}, {0, 1, ArcStart}, {-1, 2}, {0, 3}};
    ASSERT_TRUE(GMArcPoly2MaxMinRadius(two));
    EXPECT_TRUE(qv::HasArcs(two));
    EXPECT_NEAR(GMArcPoly2MaxMinRadius(two)->min, 1, 1e-9);
    EXPECT_FALSE(GMArcPoly2MaxMinRadius(QvPoints3{{0, 0}, {1, 0}, {1, 1}}));
}

TEST(ArcLines, ArcsComeBackFromTheirPoints)
{
    const QvPoints3 arc = GMPoly2ArcPoly(GMArc2Poly(quarter[0], quarter[1], quarter[2], qv::UsualArcStep));
    ASSERT_EQ(arc.size(), 3u);
    EXPECT_EQ(arc[0].flags, ArcStart | FirstEdge);
    EXPECT_NEAR(GMVectLen({0, 0}, arc[1]), 1, 1e-9);
    EXPECT_EQ(arc[1].flags, VertexFlags());

    // Split at its middle point: an arc, one short chord and a second arc, all on the circle.
    const QvPoints3 halves = GMPoly2ArcPoly(GMArcPoly2Poly(quarter, qv::UsualArcStep));
    // Indexes 0 to 2 hold the first arc, 3 to 5 the second, and 6 the end of the straight piece.
    ASSERT_EQ(halves.size(), 7u);
    EXPECT_TRUE(Near(halves[2], quarter[1]));
    EXPECT_TRUE(halves[3].flags.Has(ArcStart));
    EXPECT_TRUE(Near(halves[5], quarter[2]));
    EXPECT_EQ(Generated(halves), 0u);
}

TEST(Bulges, OfSingleArcs)
{
    // A bulge is the tangent of a quarter of the arc's angle, negative when clockwise: a half
    // circle gives tan(45 degrees) = 1. Half of that arc spans 90 degrees, hence tan(Pi / 8)
    // below.
    EXPECT_NEAR(GMArc3Point2Bulge({0, 0}, {1, 1}, {0, 2}), -1, 1e-12);
    EXPECT_NEAR(GMArc3Point2Bulge({0, 2}, {1, 1}, {0, 0}), 1, 1e-12);
    EXPECT_NEAR(GMArc3Point2Bulge({0, 0}, {1, 1}, {0, 2}, GMArcEnd::Second), -std::tan(Pi / 8), 1e-12);
    EXPECT_EQ(GMArc3Point2Bulge({0, 0}, {1, 1}, {0, 0}), 0);
    EXPECT_EQ(GMArc3Point2Bulge({0, 0}, {1, 1}, {2, 2}), 0);
    EXPECT_TRUE(Near(GMBulge2ArcMidPoint(1, {0, 0}, {0, 2}).value(), {-1, 1}));
    EXPECT_TRUE(Near(GMBulge2ArcMidPoint(-1, {0, 0}, {0, 2}).value(), {1, 1}));
    // A bulge too close to zero is a straight piece, and a huge one is nearly a full circle;
    // neither yields a middle point.
    EXPECT_FALSE(GMBulge2ArcMidPoint(1e-11, {0, 0}, {0, 2}));
    EXPECT_FALSE(GMBulge2ArcMidPoint(1e12, {0, 0}, {0, 2}));
}

TEST(Bulges, OfWholeLines)
{
    const GMBulgeLine line = GMPoint3Arr2PointsBulges(quarter);
    ASSERT_EQ(line.vertices.size(), 3u);
    EXPECT_NEAR(line.bulges[0], -std::tan(Pi / 8), 1e-12);
    EXPECT_THAT(std::vector(line.bulges.begin() + 1, line.bulges.end()), testing::Each(0.0));
    const QvPoints3 back = GMPointsBulges2Point3Arr(line.vertices, line.bulges);
    ASSERT_EQ(back.size(), 4u);
    EXPECT_TRUE(Near(back[1], quarter[1]));
    // Bulges carry the shape alone, so the FirstEdge mark does not survive the way there and back.
    EXPECT_EQ(back[0].flags, VertexFlags(ArcStart));

    // Two eighths of one circle are one arc; a scalloped edge keeps its arcs.
    const double eighth = std::tan(Pi / 16);
    const std::vector bulges{-eighth, -eighth, 0.0, 0.0};
    EXPECT_EQ(GMPointsBulges2Point3Arr(quarter, bulges).size(), 4u);
    const QvPoints2 scallops{{0, 0}, {0, 2}, {0, 4}, {5, 4}};
    // The half circles have different centres, (0, 1) and (0, 3), so each gets its own middle
    // point: 4 + 2 = 6.
    const QvPoints3 arcs = GMPointsBulges2Point3Arr(scallops, std::vector{1.0, 1.0, 0.0, 0.0});
    ASSERT_EQ(arcs.size(), 6u);
    EXPECT_TRUE(Near(arcs[3], {-1, 3}));
    // One bulge for four vertices does not match, and the line comes back without arcs.
    EXPECT_EQ(GMPointsBulges2Point3Arr(scallops, std::vector{1.0}).size(), 4u);
}
