/*
 * Checks lines drawn parallel to a given line or round the contours of an area. The sign of the
 * distance chooses the side: for an unmarked line, positive is to the right of its direction; for
 * marked contours, positive makes the area grow and negative makes it shrink. Marked road edges
 * and arcs have rules of their own. Expected values come from plain geometry, and the last test
 * compares random areas with the GEOS library. Most results are judged by area, length or extent,
 * which do not depend on where a contour begins.
 */
#include "geosarea.h"
#include "qvcommon/geometry/arclines.h"
#include "qvcommon/geometry/arcs.h"
#include "qvcommon/geometry/distbuffer.h"
#include "qvcommon/geometry/measures.h"
#include "randomareas.h"
#include "shapes.h"

using shapes::At;
using shapes::Near;
using shapes::Square;
using enum VertexFlag;

namespace {

// The closing point repeats the position but not the marks, since a second OuterContour or Hole
// mark would start another contour.
QvPoints3 Closed(QvPoints3 contour)
{
    contour.emplace_back(contour[0].x, contour[0].y);
    return contour;
}

// A Gap mark stands at the start of a piece that is not drawn, so that piece adds nothing to the
// length.
double Length(const QvPoints3& line)
{
    double length = 0;
    for (std::size_t i = 1; i < line.size(); ++i)
        length += line[i - 1].flags.Has(Gap) ? 0 : GMVectLen(line[i - 1], line[i]);
    return length;
}

} // namespace

TEST(DistBuffer, OpenLines)
{
    for (const CQvPoint2& place : shapes::Places) {
        const auto parallel = [&place](const QvPoints3& line, double distance) {
            // The result is moved back to the origin, so that the same expected coordinates serve
            // at every place.
            return At({-place.x, -place.y}, GMDistBuffer(At(place, line), distance));
        };
        const QvPoints3 right = parallel({{0, 0}, {10, 0}}, 2);
        ASSERT_EQ(right.size(), 2u);
        EXPECT_TRUE(Near(right[0], {0, 2}));
        EXPECT_TRUE(Near(right[1], {10, 2}));

        // The line turns right, so its left side is the outside of the corner. There the parallels
        // y = -2 and x = 12 meet in a point.
        const QvPoints3 corner = parallel({{0, 0}, {5, 0}, {10, 0}, {10, 10}}, -2);
        ASSERT_EQ(corner.size(), 3u) << "the straight vertex is dropped";
        EXPECT_TRUE(Near(corner[1], {12, -2}));

        // A bay narrower than twice the distance is passed over.
        const QvPoints3 bay = parallel({{0, 0}, {10, 0}, {10, -5}, {11.5, -5}, {11.5, 0}, {20, 0}}, 2);
        // The bay is 1.5 m wide, less than the 4 m that the parallel needs to go in and out. The
        // result must run straight on at y = 2.
        EXPECT_NEAR(Length(bay), 20, 0.01);
        for (const CQvPoint3& point : bay)
            EXPECT_NEAR(point.y, 2, 1e-6);
    }
    EXPECT_EQ(GMDistBuffer(QvPoints3{{0, 0}, {10, 0}, {10, 10}}, 0).size(), 3u);
    EXPECT_TRUE(GMDistBuffer(QvPoints3{{0, 0}}, 1).empty());
    // Equal points give the line no direction, so it has no side to move to.
    EXPECT_TRUE(GMDistBuffer(QvPoints3{{0, 0}, {0, 0}}, 1).empty());
}

TEST(DistBuffer, Contours)
{
    const QvPoints3 area = shapes::Joined({Closed(Square(0, 20, OuterContour)), Closed(Square(5, 15, Hole))});
    const QvPoints3 hole = Closed(Square(5, 15, Hole));
    for (const CQvPoint2& place : shapes::Places) {
        const QvPoints3 outward = GMDistBuffer(At(place, area), 1);
        // The outside grows to 20 + 2 and the hole shrinks to 10 - 2. With -1 the effect is
        // reversed: 18 and 12.
        EXPECT_NEAR(GMPolyArea(outward), 22 * 22 - 8 * 8, 1e-5);
        EXPECT_EQ(outward[0].flags, VertexFlags(OuterContour));
        // The first contour takes indexes 0 to 4, closing point included, so the hole starts at 5.
        EXPECT_EQ(outward[5].flags, VertexFlags(Hole));
        EXPECT_NEAR(GMPolyArea(GMDistBuffer(At(place, area), -1)), 18 * 18 - 12 * 12, 1e-5);
        // Shrinking by 10.5 on both sides uses up the width of 20, and nothing is left.
        EXPECT_TRUE(GMDistBuffer(At(place, Closed(Square(0, 20, OuterContour))), -10.5).empty());
        // As a line, the side follows the direction: the square runs clockwise, so right is inside.
        const QvPoints3 inner = GMDistBuffer(At(place, Closed(Square(0, 20))), 1);
        EXPECT_NEAR(GMPolyArea(inner), 18 * 18, 1e-5);
        EXPECT_EQ(CQvPoint2(inner.front()), CQvPoint2(inner.back()));
    }
    // A bay of exactly twice the distance closes without a trace.
    const QvPoints3 bay =
        Closed({{0, 0, OuterContour}, {10, 0}, {10, 10}, {4, 10}, {4, 14}, {10, 14}, {10, 24}, {0, 24}});
    // Five points are a closed rectangle, so no vertices of the bay from x = 4 to 10 remain.
    EXPECT_EQ(GMDistBuffer(bay, 2).size(), 5u);
    // Two rooms joined by a narrow passage come apart.
    const QvPoints3 rooms = Closed({{0, 0, OuterContour},
                                    {10, 0},
                                    {10, 4},
                                    {11, 4},
                                    {11, 0},
                                    {21, 0},
                                    {21, 10},
                                    {11, 10},
                                    {11, 6},
                                    {10, 6},
                                    {10, 10},
                                    {0, 10}});
    const QvPoints3 apart = GMDistBuffer(rooms, -2);
    EXPECT_EQ(qv::ContoursOf(apart).size(), 2u);
    // Each room of 10 by 10 loses 2 m on every side, leaving 6 by 6. The passage, 2 m wide,
    // vanishes.
    EXPECT_NEAR(GMPolyArea(apart), 2 * 6 * 6, 1e-6);
}

TEST(DistBuffer, ArcsStayArcs)
{
    const double r = 10 * std::sqrt(0.5);
    const QvPoints3 line{{10, -20}, {10, 0, ArcStart}, {r, r}, {0, 10}, {-20, 10}};
    const QvPoints3 outer = GMDistBuffer(line, -2);
    const auto start =
        std::find_if(outer.begin(), outer.end(), [](const CQvPoint3& p) { return p.flags.Has(ArcStart); });
    // Stops the test unless three points follow the arc's start, as they are read below. It also
    // covers the case where no start was found.
    ASSERT_LE(3, outer.end() - start);
    const auto circle = qv::CircleThrough(start[0], start[1], start[2]);
    ASSERT_TRUE(circle);
    EXPECT_TRUE(Near(circle->centre, {0, 0}, 0.001));
    // The parallel lies outside the bend, so the radius grows from 10 to 12 about the same centre.
    // Two straight pieces of 20 m and a quarter of that circle, 6 * Pi, make up the length below.
    EXPECT_NEAR(circle->radius, 12, 0.01);
    EXPECT_NEAR(GMPolyLen(GMArcPoly2Poly(outer, qv::FineArcStep)), 40 + 6 * qv::Pi, 0.02);
}

TEST(DistBuffer, MarkedEdgesEndOnTheSides)
{
    // A road 10 m wide: the lines inside it keep their distance from both edges and end at its ends.
    const QvPoints3 road{
        {0, 0, FirstEdge | OuterContour}, {0, 100, FirstEdge}, {10, 100, SecondEdge}, {10, 0, SecondEdge}, {0, 0}};
    const CQvRect extent = GMPolyBoundaryRect(GMDistBuffer(road, -2));
    // The edges run along x = 0 and x = 10, so the lines stand at 2 and 8. Their ends reach y = 0
    // and y = 100, as the sides that join the edges are not moved inwards.
    EXPECT_NEAR(extent.minX, 2, 1e-9);
    EXPECT_NEAR(extent.maxX, 8, 1e-9);
    EXPECT_NEAR(extent.minY, 0, 1e-9);
    EXPECT_NEAR(extent.maxY, 100, 1e-9);
}

TEST(DistBuffer, SharpCornersAreCutOff)
{
    const QvPoints3 needle{{0, 0}, {100, 0}, {0, 0.5}};
    const CQvRect extent = GMPolyBoundaryRect(GMDistBuffer(needle, -1));
    // The half angle at the tip is about 0.0025, so parallels carried to their meeting point would
    // reach some 400 m beyond it.
    EXPECT_NEAR(extent.maxX, 102, 0.02) << "two distances beyond the tip, not hundreds";
}

// Each contour by itself; a piece that runs the other way round is a void within the others.
TEST(DistBuffer, AgreesWithGeos)
{
    initGEOS(nullptr, nullptr);
    shapes::RandomAreas random(5);
    GEOSBufferParams* parameters = GEOSBufferParams_create();
    // GEOS rounds corners by default; mitred joins keep them pointed, as the corner in the first
    // test is.
    GEOSBufferParams_setJoinStyle(parameters, GEOSBUF_JOIN_MITRE);
    GEOSBufferParams_setMitreLimit(parameters, 100);
    for (int i = 0; i < 500; ++i) {
        const QvPoints3 area = random.Area({5600000, 7500000}, 100, 10 + i % 150);
        const qv::Vertices contour = qv::ContourAt(area, 0);
        for (const double distance : {-25.0, -10.0, -3.0, 3.0, 10.0, 40.0}) {
            double expected = 0;
            // The temporary objects live until the end of the statement, so both geometries still
            // exist while GEOSArea measures them.
            GEOSArea(geos::Own(GEOSBufferWithParams(geos::Area(contour).get(), parameters, distance)).get(), &expected);
            const QvPoints3 parallel = GMDistBuffer(contour, distance);
            double found = 0;
            for (const qv::Vertices piece : qv::ContoursOf(parallel))
                found += GMPolyArea(piece) * GMPolyDirection(piece) * GMPolyDirection(contour);
            ASSERT_NEAR(found, expected, 1e-3 * expected) << i << ' ' << distance;
        }
    }
    GEOSBufferParams_destroy(parameters);
    // GEOS is shut down last, after the parameters created from it have been released.
    finishGEOS();
}
