#include "qvcommon/clip/polygonpoints.h"
#include "qvcommon/clip/trianglestrips.h"
#include "qvcommon/clip/triangulation.h"
#include "qvcommon/geometry/measures.h"
#include "randomareas.h"
#include "shapes.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

double TriangleArea(const CQvPoint2& a, const CQvPoint2& b, const CQvPoint2& c)
{
    return std::abs((b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x)) / 2;
}

double AreaOf(const GMTriangulation& triangulation, const QvPoints3& points)
{
    double sum = 0;
    for (const auto& [corners] : triangulation.triangles)
        sum += TriangleArea(points[corners[0]], points[corners[1]], points[corners[2]]);
    return sum;
}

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
    EXPECT_THAT(GMPoly2Triangles(Box(0, 0, 1, 1)).triangles,
                ElementsAre(GM_TRIANGLE{{0, 1, 2}}, GM_TRIANGLE{{0, 2, 3}}));
    EXPECT_THAT(GMPolygons2Triangles(Box(0, 0, 1, 1, VertexFlags())).triangles, IsEmpty());
}

TEST(Triangulation, CoversWindingAreasWithHoles)
{
    RandomAreas random(3);
    for (int i = 0; i < 200; ++i) {
        const PO_POLYGON polygon = random.Area(National, 1000, random.Whole(3, 60));
        const QvPoints3 area = POGetPointArr(polygon);
        const GMTriangulation triangulation = GMPolygons2Triangles(area);
        EXPECT_TRUE(triangulation.isComplete) << i;
        EXPECT_NEAR(AreaOf(triangulation, area), GMPolyArea(area), 1e-3) << i;
        EXPECT_NEAR(AreaOf(POPolygonToTristrip(polygon)), GMPolyArea(area), 1e-3) << i;
    }
}

TEST(TriangleStrips, ASquareIsOneStrip)
{
    EXPECT_THAT(POPolygonToTristrip({{{{0, 0}, {1, 0}, {1, 1}, {0, 1}}}}), ElementsAre(SizeIs(4)));
    EXPECT_THAT(POTristripClip(QvPoOp::Intersection, {}, {{{{0, 0}, {1, 0}, {1, 1}}}}), IsEmpty());
}
