/*
 * Checks triangulations by adding up the areas of their triangles and comparing the sum with
 * GMPolyArea: a gap makes it too small, an overlap too large. The same area goes through two ways,
 * as a list of points into separate triangles and as a polygon into strips. Small shapes with
 * known triangles fix the order of corners, and random areas with a fixed seed cover winding
 * outlines with holes.
 */
#include "qvcommon/clip/polygonpoints.h"
#include "qvcommon/clip/trianglestrips.h"
#include "qvcommon/geometry/measures.h"
#include "randomareas.h"
#include "shapes.h"
#include "triangles.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

// From the third point on, a point makes a triangle with the two before it, so four points are two
// triangles and fewer than three add nothing.
double AreaOf(const PO_TRISTRIP& strips)
{
    double sum = 0;
    for (const QvPoints2& strip : strips)
        for (std::size_t i = 2; i < strip.size(); ++i)
            sum += TriangleArea(strip[i - 2], strip[i - 1], strip[i]);
    return sum;
}

} // namespace

TEST(Triangulation, CutsEarsInOrder)
{
    EXPECT_THAT(GMPoly2Triangles(QvPoints3{{0, 0}, {1, 0}, {1, 1}}).triangles, ElementsAre(GM_TRIANGLE{{0, 1, 2}}));
    // The closing point, index 4, is not used as a corner.
    EXPECT_THAT(GMPoly2Triangles(Box(0, 0, 1, 1)).triangles,
                ElementsAre(GM_TRIANGLE{{0, 1, 2}}, GM_TRIANGLE{{0, 2, 3}}));
    // Without a marked start there is no contour to fill.
    EXPECT_THAT(GMPolygons2Triangles(Box(0, 0, 1, 1, VertexFlags())).triangles, IsEmpty());
}

TEST(Triangulation, CoversWindingAreasWithHoles)
{
    RandomAreas random(3);
    for (int i = 0; i < 200; ++i) {
        // Up to 60 vertices, which allows as many as four holes.
        const PO_POLYGON polygon = random.Area(National, 1000, random.Whole(3, 60));
        const QvPoints3 area = POGetPointArr(polygon);
        const GMTriangulation triangulation = GMPolygons2Triangles(area);
        // The number of the round is printed; the seed being fixed, the same round fails again in
        // the next run.
        EXPECT_TRUE(triangulation.isComplete) << i;
        EXPECT_NEAR(AreaOf(triangulation, area), GMPolyArea(area), 1e-3) << i;
        EXPECT_NEAR(AreaOf(POPolygonToTristrip(polygon)), GMPolyArea(area), 1e-3) << i;
    }
}

TEST(Triangulation, CoversEveryPart)
{
    struct
    {
        const char* what;
        QvPoints3 area;
    } const cases[] = {
        {"apart", Box(0, 0, 10, 10) + Box(20, 0, 30, 10)},
        {"touching", Box(0, 0, 10, 10) + Box(10, 10, 20, 20)},
        {"hole touching the corner", Box(0, 0, 10, 10) + QvPoints3{{0, 0, Hole}, {8, 4}, {4, 8}, {0, 0}}},
        {"island in a hole", Box(0, 0, 10, 10) + Box(2, 2, 8, 8, Hole) + Box(4, 4, 6, 6)},
    };
    // The sums to reach are 200, 200, 100 - 24 = 76 and 100 - 36 + 4 = 68.
    for (const auto& [what, area] : cases) {
        const GMTriangulation triangulation = GMPolygons2Triangles(area);
        EXPECT_TRUE(triangulation.isComplete) << what;
        EXPECT_NEAR(AreaOf(triangulation, area), GMPolyArea(area), 1e-9) << what;
        EXPECT_NEAR(AreaOf(POPolygonToTristrip(POGetPolygon(area))), GMPolyArea(area), 1e-6) << what;
    }
}

TEST(TriangleStrips, ASquareIsOneStrip)
{
    EXPECT_THAT(POPolygonToTristrip({{{{0, 0}, {1, 0}, {1, 1}, {0, 1}}}}), ElementsAre(SizeIs(4)));
    // An intersection with nothing is empty, not the triangle itself.
    EXPECT_THAT(POTristripClip(QvPoOp::Intersection, {}, {{{{0, 0}, {1, 0}, {1, 1}}}}), IsEmpty());
}
