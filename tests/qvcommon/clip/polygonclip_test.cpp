/*
 * Tests POPolygonClip, mostly through areas, numbers of contours and the verdict of
 * GMCheckPolyDef, because exact corners depend on rounding. A table of shapes runs through the
 * four operations at three places; the later tests take up empty operands, nesting, the removal of
 * tiny remains and the order of contours. Several of them pass a result through a union again and
 * expect it back unchanged, so cleaning has to be finished after one pass. Shapes come either as
 * one point list, where a flag opens each contour, or as PO_POLYGON with a list for each contour.
 */
#include "qvcommon/clip/polydef.h"
#include "qvcommon/clip/polygonclip.h"
#include "qvcommon/clip/polygonpoints.h"
#include "qvcommon/geometry/measures.h"
#include "randomareas.h"
#include "shapes.h"

#include <algorithm>
#include <gmock/gmock.h>
#include <numbers>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// Corners inside a contour of these shapes bear no flags, so the number of entries is the number
// of contours, holes included.
std::vector<VertexFlags> ContourFlags(const QvPoints3& area)
{
    std::vector<VertexFlags> flags;
    for (const CQvPoint3& point : area)
        if (!point.flags.IsEmpty())
            flags.push_back(point.flags);
    return flags;
}

struct ClipCase
{
    const char* name;
    QvPoints3 subject;
    QvPoints3 clip;
    // The numbers follow the values of QvPoOp: difference, intersection, symmetric difference,
    // union.
    double areas[4]; // by the number of the operation
    std::size_t contours[4];
};

// GoogleTest finds this function through the type of its argument and would otherwise print the
// bytes of the struct when a case fails.
void PrintTo(const ClipCase& clipCase, std::ostream* out)
{
    *out << clipCase.name;
}

class PolygonClip : public testing::TestWithParam<ClipCase>
{
};

} // namespace

TEST_P(PolygonClip, GivesTheSameEverywhere)
{
    // At -15 the shapes lie across both axes, so signs change within them. At National the
    // coordinates are large, and fewer digits remain for the fraction.
    for (const CQvPoint2 origin : {CQvPoint2{0, 0}, CQvPoint2{-15, -15}, National}) {
        const QvPoints3 subject = Moved(GetParam().subject, origin);
        const QvPoints3 clip = Moved(GetParam().clip, origin);
        for (int i = 0; i < 4; ++i) {
            const QvPoints3 result = POPolygonClip(static_cast<QvPoOp>(i), subject, clip);
            EXPECT_NEAR(GMPolyArea(result), GetParam().areas[i], 1e-6) << "operation " << i << " at " << origin.x;
            EXPECT_EQ(ContourFlags(result).size(), GetParam().contours[i]) << "operation " << i << " at " << origin.x;
            EXPECT_EQ(POPolygonClip(QvPoOp::Union, result, result), result) << "operation " << i << " at " << origin.x;
        }
    }
}

// In "overlap" the subject has 100 - 4 = 96 and the clip 225. They share 25 less the 1 that falls
// in the hole, 24, which gives 96 - 24 = 72, 72 + 201 = 273 and 273 + 24 = 297. A shared edge
// merges two boxes into one contour, but a shared corner leaves two. The spike encloses nothing
// and disappears, and so does the strip of 0.0005 in "sliver", which is why its union is the full
// 100.
INSTANTIATE_TEST_SUITE_P(
    Shapes, PolygonClip,
    testing::Values(
        ClipCase{
            "overlap", Box(0, 0, 10, 10) + Box(4, 4, 6, 6, Hole), Box(5, 5, 20, 20), {72, 24, 273, 297}, {1, 1, 3, 2}},
        ClipCase{"apart", Box(0, 0, 10, 10), Box(20, 0, 30, 10), {100, 0, 200, 200}, {1, 0, 2, 2}},
        ClipCase{"equal", Box(0, 0, 10, 10), Box(0, 0, 10, 10), {0, 100, 0, 100}, {0, 1, 0, 1}},
        ClipCase{"sharedEdge", Box(0, 0, 10, 10), Box(10, 2, 20, 8), {100, 0, 160, 160}, {1, 0, 1, 1}},
        ClipCase{"touchingCorner", Box(0, 0, 10, 10), Box(10, 10, 20, 20), {100, 0, 200, 200}, {1, 0, 2, 2}},
        ClipCase{
            "holeFilled", Box(0, 0, 10, 10) + Box(4, 4, 6, 6, Hole), Box(4, 4, 6, 6), {96, 0, 100, 100}, {2, 0, 1, 1}},
        ClipCase{"island",
                 Box(0, 0, 9, 9) + Box(1, 1, 8, 8, Hole) + Box(2, 2, 7, 7),
                 Box(3, 3, 4, 4),
                 {56, 1, 56, 57},
                 {4, 1, 4, 3}},
        ClipCase{"spike",
                 {{0, 0, Outer}, {10, 0}, {10, 5}, {15, 5}, {10, 5}, {10, 10}, {0, 10}, {0, 0}},
                 Box(14, 0, 20, 10),
                 {100, 0, 160, 160},
                 {1, 0, 2, 2}},
        ClipCase{"sliver", Box(0, 0, 10, 10), Box(0, 0, 10, 9.9995), {0, 99.995, 0, 100}, {0, 1, 0, 1}}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(PolygonClipEmpty, TheOtherOperandComesBackUnchanged)
{
    // The heights and the arc mark are there to show that an empty operand hands the other one
    // back as it is, not rebuilt from bare corners.
    const QvPoints3 area{{0, 0, 101.5, Outer}, {10, 0, 102.5}, {10, 10, 103.5, VertexFlag::ArcStart}, {0, 0, 101.5}};
    const QvPoints3 nothing;
    EXPECT_EQ(POPolygonClip(QvPoOp::Union, nothing, area), area);
    EXPECT_EQ(POPolygonClip(QvPoOp::Difference, area, nothing), area);
    EXPECT_THAT(POPolygonClip(QvPoOp::Difference, nothing, area), IsEmpty());
    EXPECT_THAT(POPolygonClip(QvPoOp::Intersection, area, nothing), IsEmpty());
    EXPECT_THAT(POPolygonClip(QvPoOp::Xor, nothing, nothing), IsEmpty());
}

TEST(PolygonClipInput, PointsWithoutCoordinatesAreLeftOut)
{
    QvPoints3 area = Box(0, 0, 10, 10);
    // The unset point sits between two real corners, where using it would distort the outline;
    // half of the square, 5 * 10, must still come out.
    area.insert(area.begin() + 2, CQvPoint3());
    EXPECT_NEAR(GMPolyArea(POPolygonClip(QvPoOp::Intersection, area, Box(5, 0, 20, 10))), 50, 1e-6);
}

// Whether a contour that meets no other is an island or a hole depends on what lies around it.
TEST(PolygonClipNesting, ContoursApartKnowWhatSurroundsThem)
{
    constexpr int Count = 20;
    PO_POLYGON frames;
    PO_POLYGON ponds;
    for (int i = 0; i < Count * Count; ++i) {
        const double north = 10 * (i / Count);
        const double east = 10 * (i % Count);
        // Three nested squares make an area, a hole in it and an island in that hole. They reach 4
        // from the centre and the centres are 10 apart, so a gap of 2 remains between neighbours
        // and no contours meet.
        for (const double width : {4, 3, 2})
            frames.push_back({{{north - width, east - width},
                               {north - width, east + width},
                               {north + width, east + width},
                               {north + width, east - width}}});
        ponds.push_back({{{north - 1, east}, {north, east + 1}, {north + 1, east}, {north, east - 1}}});
    }
    const PO_POLYGON result = POPolygonClip(QvPoOp::Difference, frames, ponds);
    // Each of the 400 places keeps its three frames and gains the pond as a hole in the island:
    // four contours, two of them holes.
    EXPECT_EQ(result.size(), 4u * Count * Count);
    EXPECT_EQ(std::ranges::count(result, true, &PO_VERTEX_LIST::isHole), 2 * Count * Count);
    EXPECT_EQ(POPolygonClip(QvPoOp::Union, result, {}), result);
}

// The vertices of the round end lie closer together than the finest shape that stays.
TEST(PolygonClipCleaning, AThinWallKeepsItsRoundEnd)
{
    // The corners of the round end are Pi * 0.05 / 400, about 0.0004, apart. Dropping each one for
    // being close to its neighbour would eat up the whole half circle of 0.0039, far more than the
    // tolerance of about 0.0002.
    constexpr double Radius = 0.05;
    constexpr int Steps = 400;
    QvPoints3 wall{{0, Radius, Outer}, {0, -Radius}};
    for (int i = 0; i <= Steps; ++i) {
        const double angle = std::numbers::pi * i / Steps;
        wall.emplace_back(20 + Radius * std::sin(angle), -Radius * std::cos(angle));
    }
    const double area = GMPolyArea(wall);
    // The box surrounds the wall completely, so a change in the area can come from cleaning alone.
    EXPECT_NEAR(GMPolyArea(POPolygonClip(QvPoOp::Intersection, wall, Box(-1, -1, 30, 1))), area, 1e-4 * area);
}

// Of two vertices less than a millimetre apart the one stays whose loss would change the area more.
TEST(PolygonClipCleaning, LongEdgesKeepTheirEnds)
{
    // The mirrored shape runs round the other way, so the two close vertices are met with the
    // outline turning both left and right.
    for (const double side : {1, -1}) {
        const QvPoints3 area{
            {0, 0, Outer}, {100 * side, 0}, {100 * side, 0.0009}, {100.05 * side, 0.05}, {100.05 * side, 50},
            {0, 50},       {0, 0}};
        const QvPoints3 cleaned = POPolygonClip(QvPoOp::Intersection, area, Box(-200, -1, 200, 60));
        // Losing the end of the long edge would cost 100 * 0.0009 / 2 = 0.045 of area, losing its
        // neighbour about 0.00002. The tolerance below accepts just the second.
        EXPECT_EQ(cleaned.size(), area.size() - 1);
        EXPECT_NEAR(GMPolyArea(cleaned), GMPolyArea(area), 1e-4);
    }
}

// Two surveys of one boundary. What is left between them are specks and slivers.
TEST(PolygonClipCleaning, AreasAMillimetreApartLeaveNoFault)
{
    for (const unsigned seed : {3u, 15u}) {
        const QvPoints3 first = POGetPointArr(RandomAreas(seed).Area({5'650'000, 7'500'000}, 1000, 10'000));
        // A shift of 0.001 in both directions leaves a strip along each edge that is between 0 and
        // about 0.0014 wide, depending on the direction of the edge.
        const QvPoints3 second = Moved(first, {0.001, 0.001});
        EXPECT_EQ(GMCheckPolyDef(POPolygonClip(QvPoOp::Difference, first, second)).fault, GMPolyFault::None) << seed;
    }
}

// Three edges run through one place. Where two of them cross is computed for each pair, and differs by a hair.
TEST(PolygonClipCleaning, WhereThreeEdgesCrossIsOnePlace)
{
    // Multiples of this step have no exact binary form, so the crossings are rounded as they would
    // be with measured coordinates.
    constexpr double Step = 12.3457;
    const auto corner = [](double north, double east) {
        return CQvPoint2{National.x + Step * north, National.y + Step * east};
    };
    const std::pair<PO_POLYGON, PO_POLYGON> pairs[]{
        {{{{corner(5, 4), corner(5, 5), corner(3, 2)}}}, {{{corner(3, 1), corner(4, 4), corner(1, 5), corner(5, 2)}}}},
        {{{{corner(4, 4), corner(1, 3), corner(5, 5)}}},
         {{{corner(2, 5), corner(2, 0), corner(4, 5), corner(1, 1), corner(5, 1)}}}}};
    for (const auto& [first, second] : pairs) {
        // The symmetric difference keeps the edges of both operands on either side of a crossing,
        // so a crossing split into several points would show as a fault.
        const QvPoints3 either = POGetPointArr(POPolygonClip(QvPoOp::Xor, first, second));
        EXPECT_EQ(GMCheckPolyDef(either).fault, GMPolyFault::None);
    }
}

// Edges that are led through one corner run into the next one, a hair beside it, and must not be led back for ever.
TEST(PolygonClipCleaning, CornersAHairApartComeToAnEnd)
{
    const auto corner = [](double north, int hairsNorth, double east, int hairsEast) {
        // A hair is 2^-25, about 3e-8, so corner(6, 5, 1, 0) lies some 1.5e-7 beside the lattice
        // point at 4.2 and 0.7.
        constexpr double Hair = 0x1p-25;
        return CQvPoint2{0.7 * north + Hair * hairsNorth, 0.7 * east + Hair * hairsEast};
    };
    const PO_POLYGON first{{{corner(6, 5, 1, 0), corner(5, 1, 5, 4), corner(7, 0, 1, 2), corner(6, 4, 5, 0)}}};
    const PO_POLYGON second{{{corner(6, 0, 3, 0), corner(0, 0, 1, 0), corner(4, 0, 7, 0)}},
                            {{corner(5, 0, 5, 2), corner(6, 6, 7, 0), corner(6, 6, 0, 0)}},
                            {{corner(6, 3, 2, 0), corner(2, 0, 3, 0), corner(0, 0, 7, 0)}},
                            {{corner(5, 0, 4, 0), corner(6, 2, 3, 2), corner(6, 2, 2, 4), corner(1, 0, 2, 0)}}};
    const PO_POLYGON either = POPolygonClip(QvPoOp::Xor, first, second);
    // Getting here shows that the clipping came to an end; the second pass shows that no corner is
    // moved any more.
    EXPECT_EQ(POPolygonClip(QvPoOp::Union, either, {}), either);
}

// An area moved along one of its edges, but for a ten-thousandth of a millimetre: what is left narrows to that there.
TEST(PolygonClipCleaning, WhatNarrowsToNothingFallsApart)
{
    const QvPoints3 stairs{{0, 0, Outer}, {10, 0}, {11, 1}, {20, 1}, {20, 10}, {0, 10}, {0, 0}};
    for (const double step : {0.0015, 0.5}) {
        // The slanted edge from (10, 0) to (11, 1) is shifted almost along itself and ends up
        // about 0.7e-7 beside its old place, while the straight edges move by the full step.
        const QvPoints3 moved = Moved(stairs, {step, step + 1e-7});
        for (const auto operation : {QvPoOp::Difference, QvPoOp::Xor}) {
            const QvPoints3 left = POPolygonClip(operation, Moved(stairs, National), Moved(moved, National));
            EXPECT_EQ(GMCheckPolyDef(left).fault, GMPolyFault::None) << step;
        }
    }
}

TEST(PolygonClipOrder, TheContourThatBeginsFarthestEastComesFirst)
{
    const PO_POLYGON west{{{{0, 0}, {10, 0}, {10, 10}, {0, 10}}}};
    const PO_POLYGON east{{{{0, 20}, {10, 20}, {10, 30}, {0, 30}}}};
    const PO_POLYGON united = POPolygonClip(QvPoOp::Union, west, east);
    ASSERT_EQ(united.size(), 2u);
    // The eastern contour comes first although it was the second operand. It starts at (10, 20)
    // and runs to (0, 20), whereas the input started at (0, 20) and ran the other way, so neither
    // start nor direction is taken from the input.
    EXPECT_THAT(united[0].vertices,
                ElementsAre(CQvPoint2{10, 20}, CQvPoint2{0, 20}, CQvPoint2{0, 30}, CQvPoint2{10, 30}));
    EXPECT_THAT(united[1].vertices,
                ElementsAre(CQvPoint2{10, 0}, CQvPoint2{0, 0}, CQvPoint2{0, 10}, CQvPoint2{10, 10}));
}
