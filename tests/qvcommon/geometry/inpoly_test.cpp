/*
 * Checks where points, lines and areas lie relative to an area, and measures areas, directions,
 * lengths and triangles in space, on small shapes whose results can be worked out by hand. The
 * shapes are constants shared by the tests, and shapes::At returns moved copies of them. Many
 * checks run once at the origin and once millions of metres away, and must give the same answer at
 * both places. GMInPoly and qv::AreaLocator go through one table, so their answers cannot drift
 * apart.
 */
#include "qvcommon/geometry/inpoly.h"
#include "qvcommon/geometry/measures.h"
#include "shapes.h"

#include <random>

using shapes::At;
using shapes::Joined;
using shapes::Square;
using enum GMPosition;

namespace {

// The hole begins at index 4 and is recognised by its flag, as neither contour repeats its first
// vertex. The area is 100 - 4 = 96.
const QvPoints3 ring = Joined({Square(0, 10), Square(4, 6, VertexFlag::Hole)});

// The same ring with every contour closed by its first vertex.
const QvPoints3 closedRing{{0, 0}, {10, 0}, {10, 10}, {0, 10}, {0, 0}, {4, 4, VertexFlag::Hole},
                           {6, 4}, {6, 6},  {4, 6},   {4, 4}};

// The vertices (0, 5) and (10, 5) share their y with the test points (2.5, 5) and (-1, 5), so a
// count of crossings along that line passes exactly through vertices.
const QvPoints3 diamond{{5, 0}, {10, 5}, {5, 10}, {0, 5}};

// Its middle tip touches the east-west line through (2, y) from the south.
const QvPoints3 crown{{0, 0}, {4, 0}, {2, 3}, {4, 6}, {0, 6}};

} // namespace

TEST(InPoly, Positions)
{
    struct Case
    {
        const QvPoints3& area;
        CQvPoint2 point;
        GMPosition position;
    };
    // Half a millimetre from a corner or an edge still counts as on it, and so does exactly 0.001
    // from a corner. The points (2, 4) and (2, 6) are level with corners of the hole. On the
    // diamond, (7.3, 2.3) lies on the edge y = x - 5.
    const Case cases[]{
        {ring, {2, 2}, Inside},        {ring, {5, 5}, Outside},       {ring, {12, 5}, Outside},
        {ring, {0, 0.0005}, AtVertex}, {ring, {0.001, 0}, AtVertex},  {ring, {5, 0.0005}, OnEdge},
        {ring, {4, 5}, OnEdge},        {ring, {2, 4}, Inside},        {ring, {2, 6}, Inside},
        {closedRing, {2, 4}, Inside},  {closedRing, {5, 5}, Outside}, {closedRing, {2, 2}, Inside},
        {diamond, {2.5, 5}, Inside},   {diamond, {-1, 5}, Outside},   {diamond, {-1, 0}, Outside},
        {diamond, {2.5, 2.5}, OnEdge}, {diamond, {7.3, 2.3}, OnEdge}, {crown, {1, 3}, Inside},
        {crown, {3, 3}, Outside},      {crown, {-1, 3}, Outside},     {crown, {-1, 0}, Outside},
    };
    for (const CQvPoint2& place : shapes::Places)
        for (const Case& c : cases) {
            const QvPoints3 area = At(place, c.area);
            const CQvPoint2 point = At(place, c.point);
            EXPECT_EQ(GMInPoly(area, point), c.position) << place.x << ": " << c.point.x << " " << c.point.y;
            EXPECT_EQ(qv::AreaLocator(area).Locate(point), c.position) << c.point.x << " " << c.point.y;
        }
    EXPECT_EQ(GMInPoly(ring, {5, 5}, 0.001, 0), Inside) << "the outer contour alone";
    EXPECT_EQ(GMInPoly({}, {5, 5}), Outside);
    EXPECT_EQ(qv::AreaLocator({}).Locate({5, 5}), Outside);
}

TEST(InPoly, APointOnAnEdgeOfOneMetreIsFoundInNationalCoordinates)
{
    std::mt19937 random(2);
    // Staying 1 cm away from both ends of the edge keeps AtVertex from being the answer instead of
    // OnEdge.
    std::uniform_real_distribution<double> share(0.01, 0.99);
    std::uniform_real_distribution<double> angle(0, 6.28);
    for (int i = 0; i < 20000; ++i) {
        const double turn = angle(random);
        const CQvPoint3 a(5600000 + i, 7500000);
        const CQvPoint3 b(a.x + std::cos(turn), a.y + std::sin(turn));
        // This is b turned by a right angle about a, so the triangle never degenerates, whatever
        // the angle.
        const CQvPoint3 c(a.x - std::sin(turn), a.y + std::cos(turn));
        const double s = share(random);
        ASSERT_EQ(GMInPoly(QvPoints3{a, b, c}, {a.x + s * (b.x - a.x), a.y + s * (b.y - a.y)}), OnEdge);
    }
}

TEST(InPoly, LinesAndAreas)
{
    EXPECT_TRUE(GMAreaInPoly(Square(2, 3), Square(0, 10), true));
    EXPECT_FALSE(GMAreaInPoly(Square(8, 12), Square(0, 10), true));
    // With false a partial overlap is enough, here the part from 8 to 10. With true the whole area
    // must lie inside.
    EXPECT_TRUE(GMAreaInPoly(Square(8, 12), Square(0, 10), false));
    EXPECT_FALSE(GMAreaInPoly(Square(4.5, 5.5), ring, false)) << "lies in the hole";
    EXPECT_TRUE(GMAreaInPoly(Square(2, 2.05), Square(0, 10), true)) << "25 square centimetres";
    EXPECT_TRUE(GMLineInPoly(QvPoints3{{-5, 5}, {0, 5}}, Square(0, 10))) << "ends on the boundary";
    EXPECT_FALSE(GMLineInPoly(QvPoints3{{-5, 5}, {-1, 5}}, Square(0, 10)));
    EXPECT_FALSE(GMLineInPoly(QvPoints3{{4.5, 5}, {5.5, 5}}, ring));

    using enum GMGeometryKind;
    const QvPoints3 point{{5, 5}};
    EXPECT_EQ(GMGeometryInArea(point, Square(0, 10), Point), GMPosition::Inside);
    EXPECT_EQ(GMGeometryInArea(Square(8, 12), Square(0, 10), Area), GMPosition::Inside);
    EXPECT_EQ(GMGeometryInArea(QvPoints3{{5, 5}, {50, 50}}, Square(0, 10), Line), GMPosition::Inside);
    EXPECT_EQ(GMGeometryInArea(Square(0, 10), point, Area), GMPosition::Inside) << "an area of one point";
    EXPECT_EQ(GMGeometryInArea(point, point, Point), GMPosition::Inside);
    // These three vertices form a triangle whose closing edge from (10, 10) to (0, 0) runs through
    // (5, 5). The expected answer for such a point is Outside.
    EXPECT_EQ(GMGeometryInArea(point, std::span(ring).first(3), Point), GMPosition::Outside);
}

TEST(Measures, AreaAndDirection)
{
    for (const CQvPoint2& place : shapes::Places) {
        const QvPoints3 area = At(place, ring);
        // Exact comparison is possible because the coordinates are whole numbers whose products,
        // about 4.2e13, stay far below 2^53.
        EXPECT_EQ(GMPolyArea(area), 96);
        EXPECT_EQ(GMPolyArea(area, 0), 100);
        // The second argument is the index of a contour's first vertex, not the number of the
        // contour: the hole starts at 4.
        EXPECT_EQ(GMPolyArea(area, 4), 4);
        EXPECT_EQ(GMPolyArea(At(place, closedRing)), 96);
        EXPECT_EQ(GMPolyDirection(area), -1);
        // The reverse iterators pick the first four vertices, the outer contour, in backward
        // order, which flips the sign.
        EXPECT_EQ(GMPolyDirection(QvPoints3(area.rend() - 4, area.rend())), 1);
    }
    EXPECT_EQ(GMPolyArea({}), 0);
    EXPECT_EQ(GMPolyDirection(QvPoints3{{0, 0}, {1, 1}}), 0);
}

TEST(Measures, CommonArea)
{
    for (const CQvPoint2& place : shapes::Places) {
        const auto common = [&place](const QvPoints3& a, const QvPoints3& b) {
            return GMPolyIntArea(At(place, a), At(place, b));
        };
        EXPECT_NEAR(common(Square(0, 2), Square(0, 2)), 4, 1e-9);
        // The squares share 5 to 10 in both directions, 25, less the quarter of the hole from 5 to
        // 6, which is 1.
        EXPECT_NEAR(common(ring, Square(5, 20)), 24, 1e-9);
        EXPECT_NEAR(common(ring, ring), 96, 1e-9);
        EXPECT_NEAR(common(diamond, Square(0, 5)), 12.5, 1e-9);
        EXPECT_EQ(common(Square(0, 2), Square(3, 5)), 0);
    }
    // The contour crosses itself at (1, 1) and forms two triangles of area 1 with opposite
    // directions. Their signed sum is 0, while the common area counts both.
    const QvPoints3 bowTie{{0, 0}, {2, 2}, {2, 0}, {0, 2}};
    EXPECT_NEAR(qv::ContourIntArea(bowTie, bowTie), 2, 1e-9);
    EXPECT_EQ(GMPolyArea(bowTie), 0);
}

TEST(Measures, Lengths)
{
    EXPECT_EQ(GMPolyLen(closedRing), 48);
    EXPECT_EQ(GMPolyLen(ring), 36) << "closing edges are not part of the line";
    for (const CQvPoint2& place : shapes::Places) {
        const QvPoints3 area = At(place, ring);
        const auto length = [&](const QvPoints3& line) { return GMPolyIntLen(area, At(place, line)); };
        EXPECT_NEAR(length({{-5, 5}, {20, 5}}), 8, 1e-6) << "across the hole";
        EXPECT_NEAR(length({{5, 20}, {5, -5}}), 8, 1e-6) << "from east to west";
        // The first 5 m inside the range run along the edge x = 0 and count in full, then 2 m
        // follow in the interior.
        EXPECT_NEAR(length({{0, -5}, {0, 5}, {2, 5}}), 7, 1e-6) << "along the boundary";
        EXPECT_EQ(length({{3, 3}, {3, 3}}), 0);
    }
}

TEST(Measures, TrianglesInSpace)
{
    const QvPoints3 slope{{0, 0, 10}, {10, 0, 20}, {0, 10, 10}};
    const QvPoints3 wall{{0, 0, 10}, {10, 0, 20}, {5, 0, 40}};
    for (const CQvPoint2& place : shapes::Places) {
        const auto height = [&](const QvPoints3& triangle, const CQvPoint2& point) {
            // The span views a temporary vector, which lives until the call has returned.
            return GMGetPntsHOnFace(std::span<const CQvPoint3, 3>(At(place, triangle)), At(place, point));
        };
        EXPECT_NEAR(height(slope, {2.5, 7}), 12.5, 1e-6);
        // The wall has no extent in plan, so a plane over x and y cannot be solved. Its first edge
        // gives 10 + 2.5 = 12.5 here, and for a point off its line the expected height is 10, that
        // of the first vertex.
        EXPECT_NEAR(height(wall, {2.5, 0}), 12.5, 1e-6);
        EXPECT_EQ(height(wall, {2.5, 3}), 10);
    }
    // The triangle covers 50 in plan and rises 1 m per metre, which stretches its area by the
    // square root of 2.
    EXPECT_NEAR(GMTriangleInSpaceArea(std::span<const CQvPoint3, 3>(slope)), 50 * std::sqrt(2), 1e-9);
}
