/*
 * Lines and areas are cut with the outline of one square sheet, and the crossings must name the
 * place, the nearer corner and the distances to it. Objects are put into the fixture's database
 * first, because FindFrameCrossings works on stored elements.
 */
#include "../database/databasefixture.h"
#include "core/methods/frameintersections.h"

namespace {

class FrameIntersections : public DatabaseTest
{
public:
    // Corners are counted from 0 in this order, so the edge x = 100 runs from corner 0 at y = 0 to
    // corner 1 at y = 100.
    const std::vector<qv::SheetOutline> sheets{{"A", {{{100, 0}, {100, 100}, {0, 100}, {0, 0}}}}};
};

TEST_F(FrameIntersections, TellDistancesToTheNearerCorner)
{
    const OBJHANDLE line =
        database.AddObject(Shape("FENCE", {AddCorner(50, 50), AddCorner(130, 50), AddCorner(130, 90)}));
    const auto found = FindFrameCrossings(database, Get(line), sheets, 0.001);
    ASSERT_EQ(found.size(), 1U);
    EXPECT_EQ(found[0].place, (CQvPoint2{100, 50}));
    EXPECT_EQ(found[0].vertex, nullptr);
    EXPECT_EQ(found[0].corner, 0U); // on a tie the side's beginning
    EXPECT_EQ(found[0].alongY, 50);
    EXPECT_EQ(found[0].alongX, 0);
}

TEST_F(FrameIntersections, CountAVertexOnTheFrameOnce)
{
    // At y = 70 the vertex is 30 m from corner 1 and 70 m from corner 0. Both sides of the line
    // meet here, and each of them touches the frame.
    const OBJHANDLE onFrame = AddCorner(100, 70);
    const OBJHANDLE line = database.AddObject(Shape("FENCE", {AddCorner(50, 50), onFrame, AddCorner(130, 90)}));
    const auto found = FindFrameCrossings(database, Get(line), sheets, 0.001);
    ASSERT_EQ(found.size(), 1U);
    EXPECT_EQ(found[0].vertex, &Get(onFrame));
    EXPECT_EQ(found[0].corner, 1U);

    // An area that begins there is told once, too; its other side leaves through the same edge.
    const OBJHANDLE area = database.AddObject(Shape("PARCEL", {onFrame, AddCorner(50, 20), AddCorner(120, 20)}));
    // One crossing is the shared vertex, where the closing side ends too; the other is (100, 20).
    EXPECT_EQ(FindFrameCrossings(database, Get(area), sheets, 0.001).size(), 2U);
}

} // namespace
