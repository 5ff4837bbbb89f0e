/*
 * Compares the area of the zones that GMBuffer draws around points, lines and areas with areas
 * worked out by hand. ZoneArea first moves the shapes, written near zero, to National, so the sums
 * run on large coordinates. Further tests take a very dense outline and input that begins with an
 * empty geometry.
 */
#include "qvcommon/clip/buffer.h"
#include "qvcommon/geometry/measures.h"
#include "shapes.h"

#include <gmock/gmock.h>
#include <numbers>

using testing::IsEmpty;

namespace {

using Geometries = std::vector<QvPoints3>;
constexpr double Pi = std::numbers::pi;

double ZoneArea(Geometries geometries, double width)
{
    for (QvPoints3& geometry : geometries)
        geometry = Moved(geometry, National);
    return GMPolyArea(GMBuffer(geometries, width));
}

} // namespace

TEST(Buffer, HasTheAreaOfTheZone)
{
    // A polygon of 72 corners fills sin 5° / (5° in radians) = 0.9987 of its circle, so even a
    // zone that is nothing but a circle stays within 0.002.
    constexpr double ChordShare = 0.002; // chords of 5 degrees lie inside the circle
    const QvPoints3 square = Box(0, 0, 10, 10);
    const struct
    {
        const char* what;
        Geometries geometries;
        double width;
        // A line of 10 with width 2 gives 10 * 4 plus two half circles, 40 + 4 Pi. The square
        // shrunk by 1 is 8 * 8, and its hole of 2 * 2 grows to 4 + 8 + Pi. An expected 0 leaves no
        // tolerance, so a vanished area must be exactly 0.
        double area;
    } cases[] = {
        {"point", {{{0, 0}}}, 1, Pi},
        {"line", {{{0, 0}, {10, 0}}}, 2, 40 + 4 * Pi},
        {"line with a repeated point and a gap",
         {{{0, 0}, {0, 0}, {10, 0, VertexFlag::Gap}, {90, 0}, {100, 0}}},
         2,
         80 + 8 * Pi},
        {"area", {square}, 1, 140 + Pi},
        {"smaller area", {square}, -1, 64},
        {"area left open", {{{0, 0, VertexFlag::FirstEdge}, {10, 0}, {10, 10}, {0, 10}}}, -1, 64},
        {"area with hole", {square + Box(4, 4, 6, 6, Hole)}, -1, 64 - 12 - Pi},
        {"area whose hole closes", {Box(0, 0, 50, 50) + Box(20, 20, 30, 30, Hole)}, 7, 2500 + 1400 + 49 * Pi},
        {"area that vanishes", {square}, -7, 0},
        {"area whose outline crosses itself and leaves a sliver",
         {{{0, 0, Outer}, {10, 0}, {10, 10}, {0, 10}, {0.0004, -20}, {0, 0}}},
         1,
         140 + Pi},
        {"apart", {{{0, 0}}, {}, {{100, 0}}, {{200, 0}}}, 1, 3 * Pi},
    };
    for (const auto& [what, geometries, width, area] : cases)
        EXPECT_NEAR(ZoneArea(geometries, width), area, ChordShare * area) << what;
}

// A pond measured every three centimetres, a centimetre to and fro. Each corner lies in the strips of a thousand others,
// which once took minutes.
TEST(Buffer, ADenseOutlineHasItsZoneAtOnce)
{
    constexpr int Corners = 20'000;
    constexpr double Radius = 100;
    QvPoints3 pond;
    for (int i = 0; i <= Corners; ++i) {
        const double angle = -2 * Pi * i / Corners;
        const double radius = Radius - 0.01 * (i % 2);
        pond.emplace_back(radius * std::cos(angle), radius * std::sin(angle));
    }
    pond.front().flags = Outer;
    for (const double width : {50., -50.}) {
        // The dips of 0.01 change the inner radius of 50 by 0.02 percent and its area by 0.04,
        // well within the 0.2 allowed.
        const double expected = Pi * (Radius + width) * (Radius + width);
        EXPECT_NEAR(ZoneArea({pond}, width), expected, 0.002 * expected) << width;
    }
}

TEST(Buffer, AnEmptyFirstGeometryGivesNothing)
{
    EXPECT_THAT(GMBuffer({}, 1), IsEmpty());
    // Just the first place matters: an empty geometry further on, as in the case "apart" above, is
    // passed over.
    EXPECT_THAT(GMBuffer(Geometries{{}, {{0, 0}}}, 1), IsEmpty());
}
