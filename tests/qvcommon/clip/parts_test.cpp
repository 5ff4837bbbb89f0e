/*
 * Tests two ways of reshaping vertex lists. GMConnStructuresByPinSeg links an outline and its
 * islands into a single ring and reports the islands it could not link. GMCreateVertexParts4Area
 * returns the parts of a line or an area that lie inside a cutting area, or nothing when there was
 * no cut to make.
 */
#include "qvcommon/clip/pinsegments.h"
#include "qvcommon/clip/vertexparts.h"
#include "qvcommon/geometry/measures.h"
#include "shapes.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

TEST(PinSegments, OneRingRunsAroundTheIslandAndBack)
{
    const QvPoints3 outline = Box(0, 0, 10, 10);
    for (const GMIslandOrder order : {GMIslandOrder::Kept, GMIslandOrder::Reversed}) {
        const std::vector<QvPoints3> islands{{{2, 2, Hole}, {2, 4}, {4, 4}, {4, 2}, {2, 2}}};
        const auto [ring, unjoined] = GMConnStructuresByPinSeg(outline, islands, order);
        EXPECT_THAT(unjoined, IsEmpty());
        // One outline corner, five island points, the same corner again and the four remaining
        // outline points make 11. The link is thus run twice, out and back.
        ASSERT_THAT(ring, SizeIs(11));
        EXPECT_EQ(ring[0], CQvPoint3(0, 0));
        EXPECT_EQ(ring[1], CQvPoint3(2, 2));
        // The island starts and ends at the same point in both orders, so its second point is the
        // first to show the direction.
        EXPECT_EQ(ring[2], order == GMIslandOrder::Kept ? CQvPoint3(2, 4) : CQvPoint3(4, 2));
        EXPECT_EQ(ring[5], CQvPoint3(2, 2));
        EXPECT_EQ(ring[6], CQvPoint3(0, 0));
    }
}

TEST(PinSegments, IslandsThatNothingReachesAreReported)
{
    // The inner island is reached through the outer one; the last one lies across the outline.
    const std::vector<QvPoints3> islands{Box(4, 4, 6, 6, Hole), Box(2, 2, 8, 8, Hole)};
    // The inner island is listed first although its way leads through the second, so the result
    // must not depend on the islands being listed from outside in.
    EXPECT_THAT(GMConnStructuresByPinSeg(Box(0, 0, 10, 10), islands, GMIslandOrder::Kept).unjoined, IsEmpty());
    const std::vector<QvPoints3> empty{{}};
    // An island without points cannot be linked and is reported by its index, here 0.
    EXPECT_THAT(GMConnStructuresByPinSeg(Box(0, 0, 10, 10), empty, GMIslandOrder::Kept).unjoined, ElementsAre(0u));
}

TEST(VertexParts, ALineIsCutAtTheArea)
{
    const QvPoints3 cutter = Box(0, 0, 10, 10);
    // The cutter is given relative to National, so its 0 to 10 stands for 5600000 to 5600010 here.
    // Both cut points are expected at 110, the height of the vertex inside; by proportion they
    // would be about 106.7 and 116.7.
    const QvPoints3 line{{5600005, 7499990, 100.0}, {5600005, 7500005, 110.0}, {5600020, 7500005, 130.0}};
    const auto parts = GMCreateVertexParts4Area(line, cutter, National, GMPartsOf::Line);
    EXPECT_THAT(
        parts, ElementsAre(QvPoints3{{5600005, 7500000, 110.0}, {5600005, 7500005, 110.0}, {5600010, 7500005, 110.0}}));

    // The line leaves the area and returns, which gives two parts in the order and direction of
    // the line. The piece beyond the edge, at 15, is dropped.
    const QvPoints3 through{{-5, 5}, {15, 5}, {15, 2}, {-5, 2}};
    EXPECT_THAT(GMCreateVertexParts4Area(through, cutter, {0, 0}, GMPartsOf::Line),
                ElementsAre(QvPoints3{{0, 5}, {10, 5}}, QvPoints3{{10, 2}, {0, 2}}));
    // A line wholly inside gives the same empty answer as one wholly outside, so a caller has to
    // tell these two apart by other means.
    EXPECT_THAT(GMCreateVertexParts4Area(QvPoints3{{1, 1}, {2, 2}}, cutter, {0, 0}, GMPartsOf::Line), IsEmpty());
    EXPECT_THAT(GMCreateVertexParts4Area(QvPoints3{{11, 1}, {12, 2}}, cutter, {0, 0}, GMPartsOf::Line), IsEmpty());
}

TEST(VertexParts, AnAreaKeepsItsHolesAndHeights)
{
    QvPoints3 area = Box(0, 0, 10, 10) + Box(2, 2, 4, 4, Hole);
    for (CQvPoint3& point : area)
        point.z = 100 + point.x;
    const QvPoints3 comb = Box(-1, -1, 5, 11) + Box(6, -1, 7, 11);
    const auto parts = GMCreateVertexParts4Area(area, comb, {0, 0}, GMPartsOf::Area);
    ASSERT_THAT(parts, SizeIs(2));
    // The wide tooth covers 5 * 10 less the hole of 4, which is 46, and the narrow one 1 * 10,
    // together 56.
    EXPECT_NEAR(GMPolyArea(parts[0]) + GMPolyArea(parts[1]), 56, 1e-6);
    for (const QvPoints3& part : parts)
        for (const CQvPoint3& point : part)
            EXPECT_TRUE(qv::IsSet(point.z));
    EXPECT_THAT(GMCreateVertexParts4Area(area, Box(-5, -5, 15, 15), {0, 0}, GMPartsOf::Area), IsEmpty());
}
