// Random areas in national coordinates, measured here and by the reference library.
#include "geosarea.h"
#include "qvcommon/geometry/inpoly.h"
#include "qvcommon/geometry/measures.h"
#include "randomareas.h"

#include <gtest/gtest.h>

namespace {

// Near these values neighbouring doubles lie about 1e-9 apart, which limits how closely two
// independent measurements can agree.
constexpr CQvPoint2 centre{5600000.25, 7500000.75};

// GEOS functions without a context handle need initGEOS first, so the library is set up once for
// the suite. The generator is a member and starts again from seed 3 in each test, so one test does
// not shift the areas of another.
class AgainstGeos : public testing::Test
{
protected:
    static void SetUpTestSuite() { initGEOS(nullptr, nullptr); }
    static void TearDownTestSuite() { finishGEOS(); }

    shapes::RandomAreas random{3};
};

} // namespace

TEST_F(AgainstGeos, AreasLengthsAndCommonAreas)
{
    for (int i = 0; i < 1000; ++i) {
        const QvPoints3 a = random.Area(centre, 100, 8 + i % 60);
        // The centre of b moves by up to 100 in x and y while its radius stays within 80, so pairs
        // can overlap widely, slightly or not at all.
        const QvPoints3 b = random.Area(random.PointNear(centre, 100), 80, 8 + i % 41);
        const QvPoints3 line{CQvPoint3(random.PointNear(centre, 150)), CQvPoint3(random.PointNear(centre, 150)),
                             CQvPoint3(random.PointNear(centre, 150))};
        const geos::Geometry geosA = geos::Area(a);
        double expected = 0;
        GEOSArea(geosA.get(), &expected);
        ASSERT_NEAR(GMPolyArea(a), expected, 1e-6);
        GEOSLength(geosA.get(), &expected);
        ASSERT_NEAR(GMPolyLen(a), expected, 1e-6);
        // The temporaries for b and for the intersection live until the end of the statement, so
        // GEOSArea still reads valid geometries.
        GEOSArea(geos::Own(GEOSIntersection(geosA.get(), geos::Area(b).get())).get(), &expected);
        ASSERT_NEAR(GMPolyIntArea(a, b), expected, 1e-5) << i;
        GEOSLength(geos::Own(GEOSIntersection(geosA.get(), geos::Line(line).get())).get(), &expected);
        ASSERT_NEAR(GMPolyIntLen(a, line), expected, 0.01) << i; // pieces along an edge count within a millimetre
    }
}

TEST_F(AgainstGeos, PositionsOfPoints)
{
    for (int i = 0; i < 200; ++i) {
        const QvPoints3 area = random.Area(centre, 100, 8 + i * 3);
        const geos::Geometry geosArea = geos::Area(area);
        const geos::Geometry boundary = geos::Own(GEOSBoundary(geosArea.get()));
        const qv::AreaLocator locator(area);
        for (int k = 0; k < 100; ++k) {
            // Every other point lies level with a vertex, where the count of crossings is decided.
            CQvPoint2 point = random.PointNear(centre, 100);
            if (k % 2)
                point.y = area[static_cast<std::size_t>(k) % area.size()].y;
            const geos::Geometry geosPoint = geos::Point(point);
            double distance = 0;
            GEOSDistance(boundary.get(), geosPoint.get(), &distance);
            const GMPosition found = GMInPoly(area, point);
            ASSERT_EQ(found, locator.Locate(point));
            // Nearer than a millimetre the position must name the boundary, so AtVertex or a later
            // enumerator is accepted there. GEOSContains returns 2 on an exception, which the
            // comparison with 1 counts as not contained.
            if (distance > 0.001)
                ASSERT_EQ(found == GMPosition::Inside, GEOSContains(geosArea.get(), geosPoint.get()) == 1);
            else
                ASSERT_GE(found, GMPosition::AtVertex);
        }
    }
}
