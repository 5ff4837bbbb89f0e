// Thousands of random pairs of areas, compared with another library. QV_PAIRS=100000 in the environment runs more.
#include "geos.h"
#include "qvcommon/clip/buffer.h"
#include "qvcommon/clip/polydef.h"
#include "qvcommon/clip/polygonpoints.h"
#include "qvcommon/geometry/measures.h"
#include "randomareas.h"
#include "shapes.h"
#include "triangles.h"

#include <cstdlib>
#include <gtest/gtest.h>
#include <numbers>

namespace {

// Gives the number of rounds for each loop below. atoi turns text that does not start with a
// number into 0, and then the loops do not run at all.
int PairCount()
{
    const char* wanted = std::getenv("QV_PAIRS");
    return wanted ? std::atoi(wanted) : 600;
}

// Triangles between the points of a small lattice, united: full of shared edges, touching corners and holes.
PO_POLYGON LatticeArea(RandomAreas& random, const CQvPoint2& origin, double step)
{
    constexpr int Size = 6;
    std::vector<GEOSGeometry*> triangles;
    const std::size_t count = random.Whole(1, 9);
    while (triangles.size() < count) {
        QvPoints2 corners(3);
        for (CQvPoint2& corner : corners) {
            corner.x = origin.x + step * random.Whole(0, Size);
            corner.y = origin.y + step * random.Whole(0, Size);
        }
        Geos::Geometry triangle = Geos::FromPolygon({{corners}});
        // Three corners on one line, or two on the same spot, enclose nothing. Such a triangle is
        // dropped and drawn again, so `count` refers to real triangles. The -1 that Area gives on
        // failure is turned away as well.
        if (Geos::Area(triangle) > 0)
            triangles.push_back(triangle.release());
    }
    // The collection takes over the triangles, which is why they were released from their owners
    // above. The vector lends just its array of pointers.
    const auto all = Geos::Own(
        GEOSGeom_createCollection(GEOS_GEOMETRYCOLLECTION, triangles.data(), static_cast<unsigned>(triangles.size())));
    // The union is a new geometry that lives until the end of this statement, long enough for
    // ToPolygon to copy its points.
    return Geos::ToPolygon(Geos::Own(GEOSUnaryUnion(all.get())).get());
}

// Runs both libraries on the same input and compares the areas they find. GoogleTest builds a new
// fixture for each test, so GEOS is set up and the random numbers start afresh each time, and a
// failing pair can be found again by its number.
class AgainstGeos : public testing::Test
{
protected:
    static void Compare(const PO_POLYGON& subject, const PO_POLYGON& clip)
    {
        const auto geosSubject = Geos::FromPolygon(subject);
        const auto geosClip = Geos::FromPolygon(clip);
        // A millionth of both areas together, so that the allowance grows with the shapes.
        const double tolerance = 1e-6 * (Geos::Area(geosSubject) + Geos::Area(geosClip));
        for (const auto operation : {QvPoOp::Difference, QvPoOp::Intersection, QvPoOp::Xor, QvPoOp::Union}) {
            SCOPED_TRACE("operation " + std::to_string(static_cast<int>(operation)));
            const PO_POLYGON result = POPolygonClip(operation, subject, clip);
            const auto expected = Geos::Clip(operation, geosSubject.get(), geosClip.get());
            const auto found = Geos::FromPolygon(result);
            EXPECT_NEAR(Geos::Area(found), Geos::Area(expected), tolerance);
            // Equal areas may still lie in different places, so the part covered by just one of
            // the two results must vanish too.
            EXPECT_NEAR(Geos::DifferingArea(found, expected), 0, tolerance);
            // A result must already be in its final form: uniting it with nothing has to return
            // exactly the same contours.
            EXPECT_EQ(POPolygonClip(QvPoOp::Union, result, {}), result) << "repeating changes the result";
            EXPECT_EQ(GMCheckPolyDef(POGetPointArr(result)).fault, GMPolyFault::None);
        }
    }

    Geos geos_;
    // The fixed seed makes runs repeatable. An additional draw anywhere in a test changes the
    // pairs that follow it.
    RandomAreas random_{1};
};

TEST_F(AgainstGeos, WindingAreasWithHoles)
{
    for (int i = 0; i < PairCount() && !HasFailure(); ++i) {
        SCOPED_TRACE("pair " + std::to_string(i));
        // The second area is centred up to 1000 away in both directions, so the pairs overlap to
        // differing degrees.
        const CQvPoint2 centre{National.x + random_.Between(-1000, 1000), National.y + random_.Between(-1000, 1000)};
        const PO_POLYGON subject = random_.Area(National, 1000, random_.Whole(5, 60));
        Compare(subject, random_.Area(centre, 1000, random_.Whole(5, 60)));
    }
}

TEST_F(AgainstGeos, ValidAreasHaveNoFault)
{
    for (int i = 0; i < PairCount() && !HasFailure(); ++i) {
        const PO_POLYGON area = random_.Area(National, 1000, random_.Whole(5, 60));
        const PO_POLYGON lattice = LatticeArea(random_, National, 100);
        // The area is checked as drawn and again after a union with a lattice, so the checker
        // meets both raw input and clipped output.
        for (const PO_POLYGON& polygon : {area, POPolygonClip(QvPoOp::Union, area, lattice)}) {
            const GMPolyDefinition found = GMCheckPolyDef(POGetPointArr(polygon));
            EXPECT_EQ(found.fault, GMPolyFault::None) << "area " << i << " point " << found.index;
        }
    }
}

TEST_F(AgainstGeos, ZonesOfLinesAndAreas)
{
    for (int i = 0; i < PairCount() && !HasFailure(); ++i) {
        // Even rounds take lines. Of the odd ones, 1, 5, 9 and so on widen an area, and 3, 7, 11
        // and so on shrink it, since a line has no inside to shrink into.
        const bool isLine = i % 2 == 0;
        const PO_POLYGON shape = isLine ? PO_POLYGON{{random_.Contour(National, 100, random_.Whole(2, 60))}}
                                        : random_.Area(National, 100, random_.Whole(5, 60));
        const QvPoints2& first = shape[0].vertices;
        const QvPoints3 points = isLine ? QvPoints3(first.begin(), first.end()) : POGetPointArr(shape);
        // Drawing the exponent spreads the widths evenly over the magnitudes from 0.01 to 100;
        // drawing the width itself would rarely give a small one.
        const double width = std::pow(10, random_.Between(-2, 2)) * (isLine || i % 4 == 1 ? 1 : -1);
        const auto zone = Geos::Zone(isLine ? Geos::FromLine(first) : Geos::FromPolygon(shape), width);
        // Both replace arcs by chords, each in its own way.
        const double tolerance = 0.002 * std::abs(width) * Geos::Length(zone) + 1e-3;
        // A chord over 5 degrees runs at most width * (1 - cos 2.5°), about 0.00095 of the width,
        // inside its arc. The allowance of 0.002 along the whole outline covers that for both
        // sides, and the fixed 1e-3 serves zones with hardly any outline.
        EXPECT_NEAR(GMPolyArea(GMBuffer(std::array{points}, width)), Geos::Area(zone), tolerance)
            << "shape " << i << " width " << width;
    }
}

// Walls and fences: long and short pieces, often at right angles.
TEST_F(AgainstGeos, ZonesOfStepsAndRecesses)
{
    for (int i = 0; i < PairCount() && !HasFailure(); ++i) {
        QvPoints2 line{National};
        double direction = 0;
        for (int count = random_.Whole(2, 30); count > 0; --count) {
            const double length = std::pow(10, random_.Between(-1, 2));
            line.push_back(
                {line.back().x + length * std::cos(direction), line.back().y + length * std::sin(direction)});
            // A draw of 0 turns by any angle up to 170 degrees, short of running straight back.
            // Otherwise the turn is 90 * (2 * 0 - 1) = -90 or 90 * (2 * 1 - 1) = 90 degrees.
            direction += std::numbers::pi / 180 *
                         (random_.Whole(0, 3) == 0 ? random_.Between(-170, 170) : 90 * (2 * random_.Whole(0, 1) - 1));
        }
        const double width = std::pow(10, random_.Between(-1, 2));
        const auto zone = Geos::Zone(Geos::FromLine(line), width);
        EXPECT_NEAR(GMPolyArea(GMBuffer(std::array{QvPoints3(line.begin(), line.end())}, width)), Geos::Area(zone),
                    0.002 * width * Geos::Length(zone) + 1e-3)
            << "line " << i << " width " << width;
    }
}

TEST_F(AgainstGeos, TrianglesCoverAreasThatTouchThemselves)
{
    for (int i = 0; i < PairCount() && !HasFailure(); ++i) {
        // The union with nothing brings the contours into the form that POPolygonClip itself
        // produces before they are triangulated.
        const PO_POLYGON polygon = POPolygonClip(QvPoOp::Union, LatticeArea(random_, National, 100), {});
        const QvPoints3 area = POGetPointArr(polygon);
        const GMTriangulation triangulation = GMPolygons2Triangles(area);
        EXPECT_TRUE(triangulation.isComplete) << "area " << i;
        // A complete set of triangles could still overlap or reach outside, which the sum of their
        // areas would show.
        EXPECT_NEAR(AreaOf(triangulation, area), Geos::Area(Geos::FromPolygon(polygon)), 1e-3) << "area " << i;
    }
}

TEST_F(AgainstGeos, SharedEdgesAndTouchingCorners)
{
    for (int i = 0; i < PairCount() && !HasFailure(); ++i) {
        SCOPED_TRACE("pair " + std::to_string(i));
        // Steps of 100 give whole coordinates, while multiples of 123.457 have no exact binary
        // form, so crossings are rounded. Both areas of a pair use the same lattice, which is what
        // makes edges and corners coincide.
        const double step = i % 2 == 0 ? 100 : 123.457;
        const PO_POLYGON subject = LatticeArea(random_, National, step);
        Compare(subject, LatticeArea(random_, National, step));
    }
}

} // namespace
