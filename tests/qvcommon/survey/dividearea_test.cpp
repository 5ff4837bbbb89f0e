/*
 * Divides areas of known shape with GMDivideArea and checks that the new part has the requested
 * size, the rest has what remains, and the part lies on the side of the given point. The guide
 * sets how the line moves: with two points it shifts parallel to them, with an empty end it turns
 * about its start. Helpers build closed outlines, with holes appended to the same list, and
 * measure the parts. Hand-computed cases come first, then arcs and refusals, and at the end random
 * stars.
 */
#include "qvcommon/geometry/arclines.h"
#include "qvcommon/geometry/inpoly.h"
#include "qvcommon/geometry/measures.h"
#include "qvcommon/survey/dividearea.h"
#include "qvcommon/text/codepage.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <numbers>
#include <random>

namespace {

using Flag = VertexFlag;

// Added to the local coordinates of the test areas. Products of coordinates then reach 4.2e13,
// where neighbouring doubles lie about 0.008 apart, which is coarser than the 0.002 allowed for
// most areas below.
constexpr CQvPoint2 place{5600000, 7500000};

// Works on its own copy and changes x and y alone, so the flags that mark contours and arcs
// survive.
QvPoints3 Moved(QvPoints3 points)
{
    for (CQvPoint3& point : points) {
        point.x += place.x;
        point.y += place.y;
    }
    return points;
}

CQvPoint2 Moved(const CQvPoint2& point)
{
    return {point.x + place.x, point.y + place.y};
}

// 100 along x by 50 along y, an area of 5000. The last vertex repeats the first, as in the other
// outlines here.
const QvPoints3 rectangle = Moved(QvPoints3{{0, 0, Flag::OuterContour}, {100, 0}, {100, 50}, {0, 50}, {0, 0}});

// Corners must be given and must end with the first one again. They follow the five vertices of
// the rectangle, so index 5 is the first corner of the hole, and its flag tells where the new
// contour begins.
QvPoints3 WithHole(std::initializer_list<CQvPoint2> corners)
{
    QvPoints3 area = rectangle;
    for (const CQvPoint2& corner : corners)
        area.emplace_back(Moved(corner));
    area[rectangle.size()].flags = Flag::Hole;
    return area;
}

// Arcs become short chords before the area is taken. Holes count as missing: a strip of 1000
// around a hole of 100 has to give 900.
double Area(const QvPoints3& area)
{
    return GMPolyArea(GMArcPoly2Poly(area, qv::Degree / 10));
}

// A contour is counted by the flag on its first vertex, so holes count as well as outlines.
std::size_t CountContours(const QvPoints3& area)
{
    return static_cast<std::size_t>(
        std::ranges::count_if(area, [](const CQvPoint3& vertex) { return vertex.flags.HasAny(ContourStart); }));
}

// The x of the dividing line: where the new part ends.
double HighestX(const QvPoints3& area)
{
    return GMPolyBoundaryRect(area).maxX - place.x;
}

// Runs along y, so a shifted line cuts the rectangle at a constant x, and every 50 of area moves
// it by 1.
const QvDivisionGuide alongShortSide{Moved(CQvPoint2{0, 0}), Moved(CQvPoint2{0, 50})};

struct ShiftCase
{
    // Becomes part of the test's name, where googletest accepts letters, digits and underscores.
    const char* name;
    QvPoints3 area;
    double requested;
    // Local x of the cut, without the offset of place.
    double lineAt;
    std::size_t contoursOfNew;
    std::size_t contoursOfRest;
};

class ShiftedLine : public testing::TestWithParam<ShiftCase>
{
};

TEST_P(ShiftedLine, CutsOffTheRequestedArea)
{
    const ShiftCase& expected = GetParam();
    // The point (0, 0) is a corner at the low end of x, so the new part grows from there and its
    // highest x is the cut.
    const auto division = GMDivideArea(expected.area, alongShortSide, expected.requested, Moved(CQvPoint2{0, 0}));
    ASSERT_FALSE(division.IsError());
    ASSERT_TRUE(division.value.IsFound());
    EXPECT_NEAR(Area(division.value.newPart), expected.requested, 0.002);
    EXPECT_NEAR(Area(division.value.rest), Area(expected.area) - expected.requested, 0.002);
    EXPECT_NEAR(HighestX(division.value.newPart), expected.lineAt, 0.001);
    EXPECT_EQ(CountContours(division.value.newPart), expected.contoursOfNew);
    EXPECT_EQ(CountContours(division.value.rest), expected.contoursOfRest);
}

// Plain: 1000 / 50 = 20. Through the hole: 25 * 50 less 5 * 10 gives 1200, and the opened hole
// joins the outlines, leaving one contour each. A hole wholly inside a part adds a contour to it.
// In the last two cases the cut runs along an edge of the hole, which becomes a notch in the part
// on that side: 1000 for a hole behind the line, 1000 - 100 = 900 for one before it.
INSTANTIATE_TEST_SUITE_P(
    Rectangles, ShiftedLine,
    testing::Values(
        ShiftCase{"plain", rectangle, 1000, 20, 1, 1},
        ShiftCase{"throughHole", WithHole({{20, 20}, {30, 20}, {30, 30}, {20, 30}, {20, 20}}), 1200, 25, 1, 1},
        ShiftCase{"besideHole", WithHole({{40, 20}, {50, 20}, {50, 30}, {40, 30}, {40, 20}}), 1000, 20, 1, 2},
        ShiftCase{"holeInNewPart", WithHole({{4, 20}, {14, 20}, {14, 30}, {4, 30}, {4, 20}}), 900, 20, 2, 1},
        ShiftCase{"alongHoleBehind", WithHole({{20, 20}, {30, 20}, {30, 30}, {20, 30}, {20, 20}}), 1000, 20, 1, 1},
        ShiftCase{"alongHoleBefore", WithHole({{10, 20}, {10, 30}, {20, 30}, {20, 20}, {10, 20}}), 900, 20, 1, 1}),
    [](const auto& info) { return info.param.name; });

TEST(DivideArea, PartsShareTheVerticesAtTheCut)
{
    const QvPoints3 area = WithHole({{20, 20}, {30, 20}, {30, 30}, {20, 30}, {20, 20}});
    const auto division = GMDivideArea(area, alongShortSide, 1000, Moved(CQvPoint2{0, 0}));
    // The cut at x = 20 runs along the edge of the hole. Both parts need its two corners, or their
    // common boundary would differ in vertices.
    for (const CQvPoint2 corner : {CQvPoint2{20, 20}, CQvPoint2{20, 30}})
        for (const QvPoints3* part : {&division.value.newPart, &division.value.rest})
            EXPECT_TRUE(std::ranges::any_of(
                *part, [&](const CQvPoint3& vertex) { return vertex.EqualsXY(Moved(corner), 1e-9); }));
}

TEST(DivideArea, TurnsAboutACorner)
{
    // The empty end makes the line turn about (0, 0). It has to stop at (100, 25), because the
    // triangle below it is 100 * 25 / 2 = 1250.
    const auto division = GMDivideArea(rectangle, {Moved(CQvPoint2{0, 0}), {}}, 1250, Moved(CQvPoint2{90, 1}));
    ASSERT_TRUE(division.value.IsFound());
    EXPECT_NEAR(Area(division.value.newPart), 1250, 0.002);
    EXPECT_TRUE(std::ranges::any_of(division.value.newPart, [&](const CQvPoint3& vertex) {
        return vertex.EqualsXY(Moved(CQvPoint2{100, 25}), 0.001);
    }));
}

// A line through an inner corner ends there, whichever way the outline runs.
TEST(DivideArea, CutsFromAnInnerCornerToOneSide)
{
    // No vertex has a flag, so the list can be reversed without a contour mark ending up on the
    // wrong vertex.
    QvPoints3 l = Moved({{0, 0}, {100, 0}, {100, 50}, {50, 50}, {50, 100}, {0, 100}, {0, 0}});
    for (int turned = 0; turned < 2; ++turned, std::ranges::reverse(l))
        for (const auto& [requested, inside] : {std::pair(1000.0, CQvPoint2{90, 20}), {1000.0, CQvPoint2{20, 90}}}) {
            const auto division = GMDivideArea(l, {Moved(CQvPoint2{50, 50}), {}}, requested, Moved(inside));
            ASSERT_TRUE(division.value.IsFound());
            EXPECT_NEAR(Area(division.value.newPart), requested, 0.002);
            EXPECT_NEAR(Area(division.value.rest), Area(l) - requested, 0.002);
            // A closed triangle. For the first point it is (50, 50), (100, 50), (100, 10), with 50
            // * 40 / 2 = 1000. A line running on through the corner would cut off more sides.
            EXPECT_EQ(division.value.newPart.size(), 4u);
        }
}

// The usual case: the new object's point is a boundary mark of the parcel.
TEST(DivideArea, TheNewPartHoldsAPointOnTheOutline)
{
    for (const CQvPoint2 point : {CQvPoint2{0, 0}, CQvPoint2{100, 50}, CQvPoint2{3, 50}})
        for (const double area : {500.0, 2400.0, 4500.0})
            for (const QvDivisionGuide& guide :
                 {alongShortSide, QvDivisionGuide{Moved(CQvPoint2{0, 50}), Moved(CQvPoint2{100, 49})}}) {
                const auto division = GMDivideArea(rectangle, guide, area, Moved(point));
                ASSERT_TRUE(division.value.IsFound());
                EXPECT_NEAR(Area(division.value.newPart), area, 0.002);
                // Being on the boundary is enough, since the points lie on the outline themselves.
                // For (100, 50) and an area of 500 the strip has to come from the far end, x from
                // 90 to 100.
                EXPECT_NE(GMInPoly(division.value.newPart, Moved(point)), GMPosition::Outside)
                    << point.x << ' ' << point.y << ' ' << area;
            }
    // Strips of 500 reach from 0 to 10 or from 90 to 100, and neither holds x = 60.
    EXPECT_FALSE(GMDivideArea(rectangle, alongShortSide, 500, Moved(CQvPoint2{60, 0})).value.IsFound());
}

TEST(DivideArea, FollowsTheArmOfANonConvexArea)
{
    const QvPoints3 u =
        Moved({{0, 0}, {100, 0}, {100, 20}, {40, 20}, {40, 60}, {100, 60}, {100, 100}, {0, 100}, {0, 0}});
    // The arm is 20 wide, so 400 reaches from x = 80 to 100. The same line also crosses the other
    // arm, whose end must stay with the rest; the highest y of 20 shows that.
    const auto division = GMDivideArea(u, alongShortSide, 400, Moved(CQvPoint2{99, 1}));
    ASSERT_TRUE(division.value.IsFound());
    EXPECT_NEAR(Area(division.value.newPart), 400, 0.002);
    EXPECT_NEAR(GMPolyBoundaryRect(division.value.newPart).minX - place.x, 80, 0.001);
    EXPECT_NEAR(GMPolyBoundaryRect(division.value.newPart).maxY - place.y, 20, 0.001);
}

TEST(DivideArea, KeepsArcsOnBothSidesOfTheCut)
{
    // A half disc of radius 50 on a rectangle; the line cuts its arc.
    const QvPoints3 area = Moved({{0, 0}, {50, 0, Flag::ArcStart}, {100, 50}, {50, 100}, {0, 100}, {0, 0}});
    const QvDivisionGuide guide{Moved(CQvPoint2{0, 0}), Moved(CQvPoint2{10, 0})};
    const double half = Area(area) / 2;
    // By symmetry half the area lies below y = 50. Taking off 500 at a width of about 100 puts the
    // cut near y = 45, so it crosses the arc and leaves a piece of it to each part.
    const auto division = GMDivideArea(area, guide, half - 500, Moved(CQvPoint2{1, 1}));
    ASSERT_TRUE(division.value.IsFound());
    EXPECT_NEAR(Area(division.value.newPart), half - 500, 0.02);
    for (const QvPoints3* part : {&division.value.newPart, &division.value.rest}) {
        EXPECT_EQ(
            std::ranges::count_if(*part, [](const CQvPoint3& vertex) { return vertex.flags.Has(Flag::ArcStart); }), 1);
        // An arc broken up into chords would need many more vertices.
        EXPECT_LT(part->size(), 9u);
    }
}

// One part of the arc then had two of its three points close together, and one of them a little beside the circle.
TEST(DivideArea, IsExactWhereTheCutMeetsAnArcNearItsMiddle)
{
    const QvPoints3 area = Moved({{0, 0}, {100, 0, Flag::ArcStart}, {103, 25}, {100, 50}, {0, 50}, {0, 0}});
    const QvDivisionGuide guide{Moved(CQvPoint2{0, 0}), Moved(CQvPoint2{100, 1})};
    // The cut is about 100 long, so an area of 1 moves it by about 0.01. The small steps therefore
    // move its end by millimetres to centimetres along the arc, while 400 takes it some 4 m away.
    for (const double beyond : {-20.0, 0.7, 2.0, 7.0, 400.0}) {
        const double requested = Area(area) / 2 + beyond;
        const auto division = GMDivideArea(area, guide, requested, Moved(CQvPoint2{0, 0}));
        ASSERT_TRUE(division.value.IsFound());
        EXPECT_NEAR(Area(division.value.newPart), requested, 0.002) << beyond;
        EXPECT_NEAR(Area(division.value.rest), Area(area) - requested, 0.002) << beyond;
    }
}

// However near to it the cut ends.
TEST(DivideArea, KeepsABoundaryPointInTheMiddleOfAnArc)
{
    const QvPoints3 area = Moved({{0, 0}, {100, 0, Flag::ArcStart}, {103, 25}, {100, 50}, {0, 50}, {0, 0}});
    const QvDivisionGuide guide{Moved(CQvPoint2{0, 0}), Moved(CQvPoint2{100, 1})};
    // The middle point of the arc is handed over as a point to keep. Without that an arc may be
    // described by other points on the same circle.
    const std::vector<CQvPoint2> points{Moved(CQvPoint2{103, 25})};
    for (const double beyond : {-400.0, -60.0, -2.0, 0.7, 2.0, 60.0, 400.0}) {
        const double requested = Area(area) / 2 + beyond;
        const auto division = GMDivideArea(area, guide, requested, Moved(CQvPoint2{0, 0}), points);
        ASSERT_TRUE(division.value.IsFound());
        EXPECT_NEAR(Area(division.value.newPart), requested, 0.05) << beyond;
        // Which part receives the point depends on the side on which the cut passes it, so either
        // will do.
        const auto has = [&](const QvPoints3& part) {
            return std::ranges::any_of(part, [&](const CQvPoint3& vertex) { return vertex.EqualsXY(points[0], 1e-6); });
        };
        EXPECT_TRUE(has(division.value.newPart) || has(division.value.rest)) << beyond;
    }
}

TEST(DivideArea, FindsNothingWhereNothingIs)
{
    // More than the 5000 there are, then a point beside the area, then no area.
    EXPECT_FALSE(GMDivideArea(rectangle, alongShortSide, 6000, Moved(CQvPoint2{1, 1})).value.IsFound());
    EXPECT_FALSE(GMDivideArea(rectangle, alongShortSide, 1000, Moved(CQvPoint2{-1, 1})).value.IsFound());
    EXPECT_FALSE(GMDivideArea({}, alongShortSide, 1000, {1, 1}).value.IsFound());
    // The copied flag on the first vertex starts a second outer contour 200 further along x. Such
    // an area gives an error, not just an empty result.
    QvPoints3 two = rectangle;
    for (CQvPoint3 vertex : rectangle)
        two.emplace_back(vertex.x + 200, vertex.y, vertex.flags);
    EXPECT_EQ(GMDivideArea(two, alongShortSide, 1000, Moved(CQvPoint2{1, 1})).error.GetMessage(),
              "Nie można podzielić rozłącznych struktur."_pl);
}

TEST(DivideArea, IsExactForAnyAreaAndGuide)
{
    // The seed is fixed, so that a failing round, printed with the message, can be repeated.
    std::mt19937 random(7);
    std::uniform_real_distribution<double> share(0, 1);
    int found = 0;
    for (int round = 0; round < 400; ++round) {
        QvPoints3 star;
        // Twelve rays, 30 degrees apart, with radii from 20 to 100, give outlines with many inner
        // corners.
        for (int i = 0; i < 12; ++i) {
            const double radius = 20 + 80 * share(random);
            const double azimuth = i * std::numbers::pi / 6;
            star.emplace_back(Moved(CQvPoint2{radius * std::cos(azimuth), radius * std::sin(azimuth)}));
        }
        star.push_back(star.front());
        if (round % 2 == 0)
            for (const CQvPoint2 corner :
                 {CQvPoint2{-5, -5}, CQvPoint2{5, -5}, CQvPoint2{5, 5}, CQvPoint2{-5, 5}, CQvPoint2{-5, -5}})
                star.emplace_back(Moved(corner));
        // The closed star takes indices 0 to 12, so 13 is the first corner of the hole.
        if (round % 2 == 0)
            star[13].flags = Flag::Hole;
        const double whole = Area(star);
        const double requested = whole * (0.1 + 0.8 * share(random));
        QvDivisionGuide guide{star[static_cast<std::size_t>(12 * share(random))], {}};
        // Together with the hole in even rounds this gives four combinations: shifted and turning
        // lines, each with and without a hole.
        if (round % 4 < 2)
            guide.end = Moved(CQvPoint2{150 * share(random), 150 * share(random)});
        // An edge between rays of 20 and 100 passes the centre at 12, the least possible here.
        // This point is 9.9 away and beyond the hole's 5, so it lies inside the area in every
        // round.
        const CQvPoint2 inside = Moved(CQvPoint2{7, 7});
        const auto division = GMDivideArea(star, guide, requested, inside);
        if (!division.value.IsFound())
            continue; // a part of that size need not exist on the side of the point
        EXPECT_NEAR(Area(division.value.newPart), requested, 0.01) << round;
        EXPECT_NEAR(Area(division.value.rest), whole - requested, 0.01) << round;
        EXPECT_NE(GMInPoly(division.value.newPart, inside), GMPosition::Outside) << round;
        ++found;
    }
    // Keeps the test from passing when hardly any round finds a division and the checks are
    // skipped.
    EXPECT_GT(found, 200);
}

} // namespace
