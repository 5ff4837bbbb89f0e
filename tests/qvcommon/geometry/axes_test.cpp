/*
 * Checks the step from a road's outline to its axis and back, the turning of axes to suit an area,
 * and the lines drawn across an area or towards its centre. The outline functions rely on
 * FirstEdge and SecondEdge marks, or on vertex indexes given instead. The second edge runs back
 * against the first, so that both together go once round the road. Cross lines are spaced along a
 * reference line and cut to the area, while centre lines are spaced along the area's own boundary.
 */
#include "qvcommon/geometry/axes.h"
#include "qvcommon/geometry/crosslines.h"
#include "qvcommon/geometry/measures.h"
#include "qvcommon/geometry/vectors.h"
#include "shapes.h"

using shapes::At;
using shapes::Joined;
using shapes::Near;
using shapes::Square;
using enum VertexFlag;

namespace {

// 100 m to the north and 10 m wide.
const QvPoints3 road{{0, 0, FirstEdge}, {100, 0, FirstEdge}, {100, 10, SecondEdge}, {0, 10, SecondEdge}};

// Takes its points by value, so the shared road keeps its marks.
QvPoints3 Unmarked(QvPoints3 points)
{
    for (CQvPoint3& point : points)
        point.flags = {};
    return points;
}

} // namespace

TEST(Axes, OfAnOutline)
{
    for (const CQvPoint2& place : shapes::Places) {
        const QvPoints3 axis = GMOutline2Axis(At(place, road));
        ASSERT_EQ(axis.size(), 2u);
        EXPECT_NEAR(GMPolyLen(axis), 100, 1e-6);
        // The axis lies midway between the edges at y = 0 and y = 10.
        EXPECT_NEAR(axis[0].y - place.y, 5, 1e-6);
        EXPECT_NEAR(axis[1].y - place.y, 5, 1e-6);
        EXPECT_EQ(GMOutline2Axis(At(place, Unmarked(road)), {0, 1, 2, 3}), axis) << "edges by their indexes";
    }
    // Without marks or indexes nothing tells the two edges apart, so there is no axis.
    EXPECT_TRUE(GMOutline2Axis(Unmarked(road)).empty());

    // Rounded corners at both ends: a line across one of them meets the crossing road's edge.
    QvPoints3 crossing{{0, -6},   {4, -1},  {10, 0},  {90, 0},  {96, -1}, {100, -6},
                       {100, 16}, {96, 11}, {90, 10}, {10, 10}, {4, 11},  {0, 16}};
    for (std::size_t i = 0; i < crossing.size(); ++i)
        crossing[i].flags = i < crossing.size() / 2 ? FirstEdge : SecondEdge;
    // The axis must span the full 100 m, not just the 80 m between x = 10 and x = 90 where the
    // edges are parallel.
    EXPECT_NEAR(GMPolyLen(GMOutline2Axis(crossing)), 100, 0.1);

    // A bend of 90 degrees about (0, 0), from 10 to 20 m.
    const double r = std::sqrt(0.5);
    // The outer arc runs from north to east and the inner one back again. The axis must keep to
    // the radius midway between them, (20 + 10) / 2 = 15.
    const QvPoints3 bend{{20, 0, FirstEdge | ArcStart},  {20 * r, 20 * r, FirstEdge},  {0, 20, FirstEdge},
                         {0, 10, SecondEdge | ArcStart}, {10 * r, 10 * r, SecondEdge}, {10, 0, SecondEdge}};
    for (const CQvPoint3& point : GMOutline2Axis(bend))
        EXPECT_NEAR(GMVectLen({0, 0}, point), 15, 0.01);
}

TEST(Axes, ToAnOutline)
{
    // The distance 2 is laid off on both sides, making a strip 4 m wide. The first edge lies to
    // the right of the axis and keeps its direction; the second returns on the left.
    const QvPoints3 outline = GMAxis2Outline(QvPoints3{{0, 0}, {50, 0}}, 2);
    ASSERT_EQ(outline.size(), 4u);
    EXPECT_EQ(outline[0], CQvPoint3(0, 2, FirstEdge));
    EXPECT_EQ(outline[1], CQvPoint3(50, 2, FirstEdge));
    EXPECT_EQ(outline[2], CQvPoint3(50, -2, SecondEdge));
    EXPECT_EQ(outline[3], CQvPoint3(0, -2, SecondEdge));
}

TEST(Axes, Direction)
{
    const QvPoints3 axis{{0, 0}, {5, 5}};
    const QvPoints3 clockwise = Square(0, 10, OuterContour);
    // An empty result means that the axis need not be turned, so for one marked area just one of
    // the two functions returns a line.
    EXPECT_FALSE(GMRightDirectAxis(clockwise, axis));
    ASSERT_TRUE(GMLeftDirectAxis(clockwise, axis));
    EXPECT_TRUE(Near(GMLeftDirectAxis(clockwise, axis)->front(), {5, 5}));
    EXPECT_FALSE(GMLeftDirectAxis(Square(0, 10), axis)) << "no marks";

    QvPoints3 ring = Joined({Square(0, 10, OuterContour), {{0, 0}}, Square(4, 6, Hole), {{4, 4}}});
    const auto turned = GMRightDirectAxis(ring, ring);
    ASSERT_TRUE(turned) << "the hole runs clockwise, too";
    // The second argument is the index of a contour's first vertex: four corners and the closing
    // point put the hole at 5. Turning leaves the area at 100 - 4 = 96.
    EXPECT_EQ(GMPolyDirection(*turned, 0), -1);
    EXPECT_EQ(GMPolyDirection(*turned, 5), 1);
    EXPECT_EQ(GMPolyArea(*turned), 96);
}

TEST(CrossLines, AcrossAnArea)
{
    const QvPoints3 area = Square(0, 10);
    struct Case
    {
        double length;
        std::vector<double> places;
    };
    // The lines are centred on the reference. A length of 4.5 holds two steps of 2, so the first
    // line stands at (4.5 - 2) / 2 = 1.25 and the next at 3.25. A length of 1.5 is shorter than
    // one step and gets none.
    for (const CQvPoint2& place : shapes::Places)
        for (const Case& c : {Case{4.5, {1.25, 3.25}}, Case{1.5, {}}, Case{6, {1, 3, 5}}}) {
            const auto lines = GMLines4OneAreaPoliline(At(place, area), At(place, {{0, 0}, {c.length, 0}}), 2);
            ASSERT_EQ(lines.size(), c.places.size());
            for (std::size_t i = 0; i < lines.size(); ++i) {
                EXPECT_NEAR(lines[i].from.x - place.x, c.places[i], 1e-6);
                EXPECT_NEAR(GMVectLen(lines[i].from, lines[i].to), 10, 1e-6);
            }
        }
    // Round a corner of the reference the lines would cross.
    const auto corner = GMLines4OneAreaPoliline(area, QvPoints3{{10, 0}, {0, 0}, {0, 10}}, 1);
    // Two sides of 10 m would give 20 lines by themselves; half of them remain.
    EXPECT_EQ(corner.size(), 10u);
    // A symbol of 4 m does not fit at the ends of the area.
    EXPECT_EQ(GMLines4OneAreaPoliline(area, QvPoints3{{0, 0}, {10, 0}}, 1).size(), 10u);
    // The lines stand at 0.5, 1.5 and so on to 9.5. A symbol of 4 m needs 2 m on either side,
    // which leaves those from 2.5 to 7.5.
    EXPECT_EQ(GMLines4OneAreaPoliline(area, QvPoints3{{0, 0}, {10, 0}}, 1, {4, false}).size(), 6u);

    const QvPoints3 two = Joined({Square(0, 10, OuterContour), {{0, 0}}, Square(20, 30, OuterContour), {{20, 20}}});
    // The reference touches the first square alone, so the second adds no lines.
    EXPECT_EQ(GMLines4AreaPoliline(two, QvPoints3{{0, 5}, {10, 5}}, 2).size(), 5u);
}

TEST(CrossLines, ToACentre)
{
    const QvPoints3 closed = Joined({Square(0, 10), {{0, 0}}});
    // A boundary of 40 m at steps of 5 gives 8 lines. The first ends half a step along the
    // boundary, at (2.5, 0), and the last argument swaps the ends of the lines.
    const GMCentreLines star = GMLines2Center4OneArea(closed, 5, false);
    EXPECT_TRUE(Near(star.centre, {5, 5}));
    ASSERT_EQ(star.lines.size(), 8u);
    EXPECT_TRUE(Near(star.lines[0].from, {5, 5}));
    EXPECT_TRUE(Near(star.lines[0].to, {2.5, 0}));
    EXPECT_TRUE(Near(GMLines2Center4OneArea(closed, 5, true).lines[0].from, {2.5, 0}));

    const QvPoints3 ring = Joined({closed, {{2, 2, Hole}, {2, 8}, {8, 8}, {8, 2}, {2, 2}}});
    const GMCentreLines around = GMLines2Center4OneArea(ring, 1, false);
    EXPECT_GT(around.lines.size(), 0u) << "the centre moves out of the hole";
    EXPECT_LT(around.lines.size(), 40u) << "the hole hides some of the boundary";
    for (const CQvVector& line : around.lines)
        EXPECT_NEAR(GMPolyIntLen1Seg(ring, line.from, line.to), GMVectLen(line.from, line.to), 1e-6);
}
