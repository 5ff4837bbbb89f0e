// Chords, label points and marked edges.
#include "qvcommon/geometry/angles.h"
#include "qvcommon/geometry/chords.h"
#include "qvcommon/geometry/edgeruns.h"
#include "qvcommon/geometry/labelpoints.h"
#include "qvcommon/geometry/measures.h"
#include "shapes.h"

#include <gmock/gmock.h>

using qv::Pi;
using shapes::At;
using shapes::Joined;
using shapes::Near;
using shapes::Square;
using enum VertexFlag;

// The line through p1 and p2 is carried on in both directions to the nearest boundary. At y = 2 it
// passes the hole and reaches both outer sides; at y = 5 it stops at the hole's side x = 4. The
// order of the two results does not follow the direction: swapping p1 and p2 in the third and
// fourth cases changes nothing.
TEST(Chords, OfALineThroughAnArea)
{
    const QvPoints3 ring = Joined({Square(0, 10), Square(4, 6, Hole)});
    QvPoints3 open = Square(0, 10);
    // The mark removes the side from (0, 0) to (10, 0), so a line along x = 5 meets the boundary
    // just once, at (5, 10). Both results then hold that point.
    open[0].flags = Gap;
    struct Case
    {
        const QvPoints3& area;
        CQvPoint2 p1, p2;
        GMMeeting meeting;
        CQvPoint2 out1, out2;
    };
    const Case cases[]{
        {ring, {1, 2}, {3, 2}, GMMeeting::Crossing, {10, 2}, {0, 2}},
        {ring, {1, 5}, {3, 5}, GMMeeting::Crossing, {0, 5}, {4, 5}},
        {ring, {5, 8}, {5, 9}, GMMeeting::Crossing, {5, 6}, {5, 10}},
        {ring, {5, 9}, {5, 8}, GMMeeting::Crossing, {5, 6}, {5, 10}},
        {ring, {-1, 1}, {1, -1}, GMMeeting::EndPoint, {0, 0}, {0, 0}},
        {ring, {0, 11}, {5, 11}, GMMeeting::None, {}, {}},
        {open, {5, -1}, {5, 1}, GMMeeting::EndPoint, {5, 10}, {5, 10}},
    };
    for (const CQvPoint2& place : shapes::Places)
        for (const Case& c : cases) {
            const GMChord chord = GMIntersAreaVect(At(place, c.area), At(place, c.p1), At(place, c.p2));
            EXPECT_EQ(chord.meeting, c.meeting) << c.p1.x << " " << c.p1.y;
            // Without a meeting the two points have no expected value and are not compared.
            if (c.meeting != GMMeeting::None) {
                EXPECT_TRUE(Near(chord.out1, At(place, c.out1)));
                EXPECT_TRUE(Near(chord.out2, At(place, c.out2)));
            }
        }
}

TEST(LabelPoints, OfLines)
{
    const QvPoints3 line{{0, 0}, {0, 5}, {30, 5, Gap}, {30, 100}, {40, 100}};
    // The label goes to the middle of the longest drawn piece. The piece of 95 m starts at a Gap
    // and does not count, so the one of 30 m from (0, 5) wins.
    EXPECT_TRUE(Near(GMInsPntLine(line)->point, {15, 5}));
    EXPECT_EQ(GMInsPntLine(line)->azimuth, 0);
    EXPECT_EQ(GMInsPntLine(QvPoints3{{1, 2}})->azimuth, Pi / 2);
    EXPECT_FALSE(GMInsPntLine({}));
    EXPECT_DOUBLE_EQ(GMInsPntLine(QvPoints3{{0, 0}, {0, 1e-7}})->azimuth, Pi / 2) << "a symbol in its own units";

    const QvPoints3 bends{{0, 0}, {0, 10}, {10, 10}, {20, 11}, {20, 12}, {20, 13}};
    // At (10, 10) the line bends by about 6 degrees, far less than at the other corners. The
    // vertex (20, 12) is quite straight but has pieces of just 1 m beside it.
    EXPECT_TRUE(Near(GMInsPntLine2(bends)->point, {10, 10})) << "the straight vertex has too little line beside it";
    // The line runs west, at 270 degrees; half a turn brings the text to 90, so that it is not
    // upside down.
    EXPECT_DOUBLE_EQ(GMInsPntLine2(QvPoints3{{0, 10}, {0, 0}})->azimuth, Pi / 2) << "turned upright";
}

TEST(LabelPoints, OfAreas)
{
    const QvPoints3 ring = Joined({Square(0, 10), {{1, 4, Hole}, {5, 4}, {5, 6}, {1, 6}}});
    // The middle of the square, (5, 5), lies on the edge of the hole. The point found is midway
    // between the hole's side x = 5 and the outer side x = 10.
    for (const CQvPoint2& place : shapes::Places)
        EXPECT_TRUE(Near(GMInsPntPoly(At(place, ring)).value(), At(place, CQvPoint2{7.5, 5})));
    EXPECT_TRUE(Near(GMInsPntPoly(Square(0, 0.0005)).value(), {0.00025, 0.00025}));
    // Two points enclose no area, and their mean is used instead.
    EXPECT_TRUE(Near(GMInsPntPoly(QvPoints3{{0, 0}, {2, 4}}).value(), {1, 2}));
    EXPECT_FALSE(GMInsPntPoly({}));
}

namespace {

using testing::ElementsAre;
constexpr GMEdgeKind First = GMEdgeKind::First;
constexpr GMEdgeKind Second = GMEdgeKind::Second;
constexpr GMEdgeKind Side = GMEdgeKind::Side;

// 10 m wide; the first edge runs north along y = 0, the second comes back along y = 10.
const QvPoints3 road{
    {0, 0, FirstEdge}, {50, 0, FirstEdge}, {100, 0, FirstEdge}, {100, 10, SecondEdge}, {0, 10, SecondEdge}};

} // namespace

TEST(EdgeRuns, Partition)
{
    // An edge line holds its kind and the indexes of its first and last vertex. First edges come
    // before second ones, and the sides that join them come last. The side from 4 to 0 passes the
    // end of the list, as the outline is not closed.
    EXPECT_THAT(GMPartition2Edges(road), ElementsAre(CQvEdgeLine{First, 0, 2}, CQvEdgeLine{Second, 3, 4},
                                                     CQvEdgeLine{Side, 2, 3}, CQvEdgeLine{Side, 4, 0}));
    QvPoints3 closed = road;
    closed.emplace_back(0, 0);
    // The closing point has an index of its own, so the last side ends at 5 instead of returning
    // to 0.
    EXPECT_THAT(GMPartition2Edges(closed), ElementsAre(CQvEdgeLine{First, 0, 2}, CQvEdgeLine{Second, 3, 4},
                                                       CQvEdgeLine{Side, 2, 3}, CQvEdgeLine{Side, 4, 5}));
    // Edges that meet share their vertices.
    QvPoints3 lens{{0, 0, FirstEdge | SecondEdge},
                   {5, 5, FirstEdge},
                   {10, 0, FirstEdge | SecondEdge},
                   {5, -5, SecondEdge},
                   {0, 0, FirstEdge | SecondEdge}};
    // The vertices 0, 2 and 4 carry both marks, so no side is left between the edges.
    EXPECT_THAT(GMPartition2Edges(lens), ElementsAre(CQvEdgeLine{First, 0, 2}, CQvEdgeLine{Second, 2, 4}));
    EXPECT_THAT(GMPartition2Edges(std::span(road).first(3)), ElementsAre(CQvEdgeLine{First, 0, 2}));
    // The side does not reach from one contour into the next.
    const QvPoints3 two{{0, 0, OuterContour}, {9, 0, FirstEdge},  {9, 9}, {0, 0},
                        {1, 1, Hole},         {2, 1, SecondEdge}, {2, 2}, {1, 1}};
    // An edge may consist of one vertex, as at 1 and 5. The contours cover 0 to 3 and 4 to 7, and
    // the sides keep within them.
    EXPECT_THAT(GMPartition2Edges(two),
                ElementsAre(CQvEdgeLine{First, 1, 1}, CQvEdgeLine{Second, 5, 5}, CQvEdgeLine{Side, 0, 1},
                            CQvEdgeLine{Side, 1, 3}, CQvEdgeLine{Side, 4, 5}, CQvEdgeLine{Side, 5, 7}));
}

TEST(EdgeRuns, WidthAndNearestPoints)
{
    for (const CQvPoint2& place : shapes::Places) {
        const QvPoints3 outline = At(place, road);
        const CQvPoint2 point = At(place, CQvPoint2{20, 3});
        // The width is measured through the point along the azimuth Pi / 2, from the first edge at
        // y = 0 to the second at y = 10.
        const GMWidth across = GMDistanceBeetwenEdge(outline, point, Pi / 2, false, false);
        EXPECT_NEAR(across.width, 10, 1e-6);
        EXPECT_TRUE(Near(across.onEdge1, At(place, CQvPoint2{20, 0}), 1e-6));
        // The symmetric width takes the distance to the first edge twice, 2 * 3 = 6, which puts
        // the other end at y = 6 and not on the second edge.
        const GMWidth symmetric = GMDistanceBeetwenEdge(outline, point, Pi / 2, false, true);
        EXPECT_NEAR(symmetric.width, 6, 1e-6);
        EXPECT_TRUE(Near(symmetric.onEdge2, At(place, CQvPoint2{20, 6}), 1e-6));
        // Along azimuth 0 the line runs parallel to the edges and never meets them, so the width
        // is 0.
        EXPECT_EQ(GMDistanceBeetwenEdge(outline, point, 0, false, true).width, 0);
        const auto firstOnly = std::span(outline).first(3);
        EXPECT_EQ(GMDistanceBeetwenEdge(firstOnly, point, Pi / 2, false, false).width, 0);
        // The symmetric width needs no second edge, while the plain one above is 0 without it.
        EXPECT_NEAR(GMDistanceBeetwenEdge(firstOnly, point, Pi / 2, false, true).width, 6, 1e-6);

        const auto nearest = GMNearestPointsEdge(outline, At(place, CQvPoint2{60, 3}));
        ASSERT_TRUE(nearest);
        // The nearest vertices are returned, not the feet of perpendiculars: (50, 0) on the first
        // edge and (100, 10) on the second, which is about 41 m away against 60 for (0, 10).
        EXPECT_EQ(nearest->onEdge1, CQvPoint2(outline[1]));
        EXPECT_EQ(nearest->onEdge2, CQvPoint2(outline[3]));
        // Of the vertices 3 and 4, the second is nearer to (20, 3): about 21 m against 80. A range
        // that ends at 9 lies beyond the five vertices and gives nothing.
        EXPECT_EQ(GMFindPointEdge(outline, point, 0, 3, 4), outline[4]);
        EXPECT_FALSE(GMFindPointEdge(outline, point, 3, 3, 9));
    }
}
