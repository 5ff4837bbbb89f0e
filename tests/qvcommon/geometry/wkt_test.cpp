/*
 * Checks how point lists with vertex flags are written as WKT, and how the plain coordinate text
 * is written and read back. A table fixes the exact text for each kind and style. A polygon with
 * an arc then goes through the GEOS reader, whose area must agree with the one computed here.
 */
#include "geosarea.h"
#include "qvcommon/geometry/arclines.h"
#include "qvcommon/geometry/measures.h"
#include "qvcommon/geometry/pointstext.h"
#include "qvcommon/geometry/wkt.h"
#include "shapes.h"

using shapes::Joined;
using shapes::Square;
using enum VertexFlag;
using enum GMGeometryKind;

TEST(Wkt, Forms)
{
    // Gap ends a piece after its own vertex, so this line falls into two pieces of two points.
    const QvPoints3 line{{0, 0}, {0.1, 10, Gap}, {5, 5}, {6, 6}};
    const QvPoints3 ring = Joined({Square(0, 10, OuterContour), {{0, 0}}, Square(4, 6, Hole), {{4, 4}}});
    const QvPoints3 two = Joined({Square(0, 1, OuterContour), {{0, 0}}, Square(4, 5, OuterContour), {{4, 4}}});
    // Outer rings come out counterclockwise, so this one is reversed. With swapXY the exchange of
    // axes already turns it round, and the text is the same.
    const QvPoints3 backward{{0, 0, OuterContour}, {0, 10}, {10, 10}, {10, 0}, {0, 0}};
    struct Case
    {
        QvPoints3 geometry;
        GMGeometryKind kind;
        GMWktStyle style;
        std::string text;
    };
    // Repeated vertices are written once, and a piece left with a single vertex is dropped, so a
    // line may shrink from MULTILINESTRING to LINESTRING or to an empty text.
    const Case cases[]{
        {{{10, 20}}, Point, {}, "POINT(10 20)"},
        {{{1234567.891, 20, 5}}, Point, {}, "POINT Z(1234567.891 20 5)"},
        {{{10, 20}}, Point, {.swapXY = true}, "POINT(20 10)"},
        {line, Point, {}, ""},
        {line, Line, {}, "MULTILINESTRING((0 0,0.1 10),(5 5,6 6))"},
        {line, Line, {.joinPieces = true}, "LINESTRING(0 0,0.1 10,5 5,6 6)"},
        {{{0, 0}, {0, 0}, {1, 1, Gap}, {2, 2}}, Line, {}, "LINESTRING(0 0,1 1)"},
        {{{0, 0}}, Line, {}, ""},
        {backward, Area, {}, "POLYGON((0 0,10 0,10 10,0 10,0 0))"},
        {backward, Area, {.swapXY = true}, "POLYGON((0 0,10 0,10 10,0 10,0 0))"},
        {backward, Line, {.closedLineAsArea = true}, "POLYGON((0 0,10 0,10 10,0 10,0 0))"},
        {ring, Area, {}, "POLYGON((0 0,10 0,10 10,0 10,0 0),(4 4,4 6,6 6,6 4,4 4))"},
        {two, Area, {}, "MULTIPOLYGON(((0 0,1 0,1 1,0 1,0 0)),((4 4,5 4,5 5,4 5,4 4)))"},
        {{{0, 0}, {1, 1}}, Area, {}, ""},
        {{}, Area, {}, ""},
    };
    for (const Case& c : cases)
        EXPECT_EQ(GMGeometry2WKT(c.geometry, c.kind, c.style), c.text);
}

TEST(Wkt, OtherProgramsReadIt)
{
    initGEOS(nullptr, nullptr);
    QvPoints3 area = Joined({Square(0, 10, OuterContour), {{0, 0}}, Square(4, 6, Hole), {{4, 4}}});
    // The polygon text has straight edges, so the arc must be written as chords; the expected area
    // uses chords of the usual step.
    area[1].flags = ArcStart;
    area = shapes::At({5600000.123, 7500000.456}, area);
    const geos::Geometry read = geos::Own(GEOSGeomFromWKT(GMGeometry2WKT(area, Area).c_str()));
    ASSERT_TRUE(read);
    double size = 0;
    GEOSArea(read.get(), &size);
    EXPECT_NEAR(size, GMPolyArea(GMArcPoly2Poly(area, qv::UsualArcStep)), 1e-3);
    finishGEOS();
}

TEST(PointsText, ThereAndBack)
{
    const QvPoints3 points = {{5600000.125, 7400000.1, 200.0}, {0.5, 2}};
    EXPECT_EQ(QvPoints2String(points), "5600000.125 7400000.1,0.5 2");
    // Entries that do not hold two numbers, here "bad" and "7", are skipped without losing their
    // neighbours.
    EXPECT_EQ(String2QvPoints("5600000.125 7400000.1, bad,7,0.5  2"), (QvPoints3{{5600000.125, 7400000.1}, {0.5, 2}}));
}
