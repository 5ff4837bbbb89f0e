// Hachures and other symbols made of lines.
#include "qvcommon/geometry/areaslope.h"
#include "qvcommon/geometry/hachures.h"
#include "qvcommon/geometry/measures.h"
#include "qvcommon/geometry/symbollines.h"
#include "qvcommon/geometry/vectors.h"
#include "shapes.h"

#include <gmock/gmock.h>

using shapes::At;
using shapes::Joined;
using shapes::Near;
using shapes::Square;
using testing::ElementsAre;
using enum VertexFlag;

namespace {

// Rounding to the millimetre removes the noise of national coordinates, so that ElementsAre can
// compare exactly.
std::vector<double> Lengths(const GMStrokes& strokes)
{
    std::vector<double> lengths;
    for (const GMStroke& stroke : strokes)
        lengths.push_back(std::round(GMVectLen(stroke.from, stroke.to) * 1000) / 1000);
    return lengths;
}

// The top edge runs north, the bottom edge comes back 4 m to the east.
QvPoints3 Slope(double length)
{
    // Only the length varies. The width of 4 makes a long tick 4 m, and one that stops at a middle
    // line y = 2 is 2 m.
    return {{0, 0, FirstEdge}, {length, 0, FirstEdge}, {length, 4, SecondEdge}, {0, 4, SecondEdge}};
}

} // namespace

TEST(Hachures, TakeTurns)
{
    for (const CQvPoint2& place : shapes::Places) {
        const QvPoints3 middle = At(place, {{0, 2}, {10, 2}});
        const GMStrokes ticks = GMGetLines4Slope(At(place, Slope(10)), middle, 1, 0, false);
        // Ticks stand at 1 to 9 m and not at the two ends. They begin with a short one, so odd
        // positions are short.
        EXPECT_THAT(Lengths(ticks), ElementsAre(2, 4, 2, 4, 2, 4, 2, 4, 2));
        EXPECT_TRUE(Near(ticks[0].from, At(place, CQvPoint2{1, 0})));
        // The least length of 3 lifts the short ticks from 2 to 3 and leaves the long ones at 4.
        EXPECT_THAT(Lengths(GMGetLines4Slope(At(place, Slope(10)), middle, 1, 3, false)),
                    ElementsAre(3, 4, 3, 4, 3, 4, 3, 4, 3));
        EXPECT_EQ(GMGetLines4Slope(At(place, Slope(10)), {}, 1, 0, true).size(), 9u);
    }
    // An edge shorter than two spacings gets no ticks, although one at 1 m would fit.
    EXPECT_TRUE(GMGetLines4Slope(Slope(1.9), QvPoints3{{0, 2}, {1.9, 2}}, 1, 0, false).empty());
    // A vertex in the middle of the top edge costs no tick.
    QvPoints3 bent = Slope(10);
    // The new vertex goes between the two top vertices and carries their flag, so the top edge
    // stays in one piece.
    bent.insert(bent.begin() + 1, CQvPoint3(5, 0, FirstEdge));
    EXPECT_EQ(GMGetLines4Slope(bent, {}, 1, 0, true).size(), 9u);
    // A cone: the ticks stand on the bottom edge and point at the top.
    const QvPoints3 cone{{0, 0, FirstEdge}, {10, 10, SecondEdge}, {-10, 10, SecondEdge}};
    // The top is a single vertex and has no length to divide. The bottom edge of 20 m at a spacing
    // of 2 leaves 9 positions between its ends.
    const GMStrokes rays = GMGetLines4Slope(cone, {}, 2, 0, true);
    ASSERT_EQ(rays.size(), 9u);
    EXPECT_EQ(rays[0].to, (CQvPoint2{0, 0}));
}

TEST(Hachures, Embankments)
{
    const QvPoints3 outline{{0, 5, FirstEdge}, {10, 5, FirstEdge}, {10, -5, SecondEdge}, {0, -5, SecondEdge}};
    const QvPoints3 axis{{0, 0}, {10, 0}};
    const GMStrokes ticks = GMGetLines4Dyke(outline, axis, 2, 0, 1);
    // Positions 1, 3, 5, 7 and 9 along the axis each give one tick per side, 10 in all. The last
    // argument keeps their starts 1 m from the axis.
    ASSERT_EQ(ticks.size(), 10u);
    EXPECT_TRUE(Near(ticks[0].from, {1, 1}));
    EXPECT_TRUE(Near(ticks[0].to, {1, 5}));
    EXPECT_TRUE(Near(ticks[1].to, {1, -5}));
    // Ticks come in pairs, one per side, and the pairs take turns: the first is long, the second
    // short, the third long again.
    EXPECT_THAT(Lengths({ticks[2], ticks[3], ticks[4]}), ElementsAre(2, 2, 4));

    const QvPoints3 slope = GMLinesInTBDSlope(axis, 4, 0, 1);
    // Nine strokes share one list as pairs of vertices. Gap on the end of a stroke separates it
    // from the next.
    ASSERT_EQ(slope.size(), 18u);
    EXPECT_EQ(slope[1].flags, VertexFlags(Gap));
    EXPECT_TRUE(Near(slope[3], {2, 4}, 1e-6));
    // A pit uses the other side of the same axis, so y changes its sign.
    EXPECT_TRUE(Near(GMLinesInTBDPit(axis, 4, 0, 1)[3], {2, -4}, 1e-6));
    // A crest of 3 m is drawn 5 m wide, and the slopes get their least length beside it.
    const CQvRect extent = GMPolyBoundaryRect(GMLinesInTBDDyke(axis, 6, 2, 3, 1, 1));
    // Half of the drawn crest and a slope of 2 m reach 2.5 + 2 = 4.5 from the axis, equally on
    // both sides.
    EXPECT_NEAR(extent.maxY, 4.5, 1e-6);
    EXPECT_NEAR(extent.minY, -4.5, 1e-6);
    // With a crest of 1 m the least length does not widen the symbol, which then reaches half of
    // its width of 6.
    EXPECT_NEAR(GMPolyBoundaryRect(GMLinesInTBDDyke(axis, 6, 2, 1, 1, 1)).maxY, 3, 1e-6);
}

TEST(AreaSlope, BandsAndCentres)
{
    // The single vertex appended at the end repeats the first one and closes the contour.
    const QvPoints3 band = Joined({{{0, 0, OuterContour | FirstEdge}, {20, 0, FirstEdge}, {20, 5}, {0, 5}}, {{0, 0}}});
    for (const CQvPoint2& place : shapes::Places) {
        // 100 square metres over twice 20 metres: every 2.5 m, and no long tick at the end.
        const GMStrokes ticks = GMGetLines4AreaSlope(At(place, band));
        // The seven ticks stand at 2.5 to 17.5 m. The long ones span the width of 5 and the short
        // ones half of it.
        EXPECT_THAT(Lengths(ticks), ElementsAre(2.5, 5, 2.5, 5, 2.5, 5, 2.5));
        for (const GMStroke& tick : ticks)
            EXPECT_NEAR(tick.from.y - place.y, GMVectLen(tick.from, tick.to) > 3 ? tick.from.y - place.y : 0, 1e-6);
    }
    // The least length lifts the short ticks from 2.5 to 3. Options that are not named keep their
    // defaults.
    EXPECT_THAT(Lengths(GMGetLines4AreaSlope(band, {.spacing = 4, .minLength = 3})), ElementsAre(3, 5, 3, 5, 3));
    EXPECT_THAT(Lengths(GMGetLines4AreaSlope(band, {.spacing = 4, .allLong = true})), ElementsAre(5, 5, 5, 5, 5));

    // No edge is marked on this closed contour, so the lines start from its centre, (5, 5),
    // instead of from an edge. Turning centreForClosed off therefore leaves nothing to draw.
    const QvPoints3 mound = Joined({Square(0, 10, OuterContour), {{0, 0}}});
    const GMStrokes rays = GMGetLines4AreaSlope(mound);
    ASSERT_GT(rays.size(), 3u);
    EXPECT_TRUE(Near(rays[0].from, {5, 5}));
    EXPECT_TRUE(Near(rays[0].to, {0, 0})) << "the first line is a long one to the first vertex";
    EXPECT_TRUE(GMGetLines4AreaSlope(mound, {.centreForClosed = false}).empty());
    EXPECT_TRUE(GMGetLines4AreaSlope(std::span(mound).first(3)).empty());
}

TEST(SymbolLines, RungsAndCrosses)
{
    const QvPoints3 outline{{0, 0, FirstEdge},    {1, 0, FirstEdge},  {2, 0, FirstEdge},    {2, 9, SecondEdge},
                            {1.5, 9, SecondEdge}, {1, 9, SecondEdge}, {0.5, 9, SecondEdge}, {0, 9, SecondEdge}};
    const GMStrokes rungs = GMGetLines4CrossingTracks(outline);
    ASSERT_EQ(rungs.size(), 4u);
    // The second edge runs back, so its last vertex lies opposite the first vertex of the first
    // edge. Counted from there, vertex 1 of each edge gives (1, 0) and (0.5, 9), though one edge
    // has three vertices and the other five.
    EXPECT_EQ(rungs[1], (GMStroke{{1, 0}, {0.5, 9}}));
    EXPECT_EQ(rungs[3], (GMStroke{{2, 0}, {2, 9}}));
    // Dropping two vertices leaves three on each edge, so that they pair up one to one.
    const QvPoints3 even{outline[0], outline[1], outline[2], outline[3], outline[5], outline[7]};
    const GMStrokes crosses = GMGetLines4CrossingOverRailway(even);
    // Three cross lines and two diagonals in each of the two fields make seven.
    ASSERT_EQ(crosses.size(), 7u);
    EXPECT_EQ(crosses[2], (GMStroke{{0, 0}, {1, 9}}));
    EXPECT_EQ(crosses[3], (GMStroke{{1, 0}, {0, 9}}));
}

TEST(SymbolLines, Veranda)
{
    QvPoints3 outline = Joined({Square(0, 10), {{0, 0}}});
    EXPECT_TRUE(GMGetLines4Veranda(outline).empty());
    // A single marked vertex is not yet an edge; it takes two in a row, which is why the flags are
    // set step by step.
    outline[1].flags = FirstEdge;
    EXPECT_TRUE(GMGetLines4Veranda(outline).empty());
    outline[2].flags = FirstEdge;
    const GMStrokes lines = GMGetLines4Veranda(outline);
    ASSERT_EQ(lines.size(), 2u);
    EXPECT_EQ(lines[0].from, (CQvPoint2{10, 0}));
    // The two lines form a V: they run from the ends of the marked edge and meet in the middle of
    // the opposite one, between (0, 10) and (0, 0).
    EXPECT_TRUE(Near(lines[0].to, {0, 5}));
    EXPECT_EQ(lines[1].to, (CQvPoint2{10, 10}));
}

TEST(SymbolLines, Ford)
{
    const QvPoints3 outline{{0, 0, FirstEdge}, {20, 0, FirstEdge}, {20, 6, SecondEdge}, {0, 6, SecondEdge}};
    EXPECT_EQ(GMGetLines4Ford(outline, QvPoints3{{0, 3}, {20, 3}}, 1).size(), 8u);
    // The bend in the middle line raises the number of strokes from 8 to 10.
    const GMStrokes bent = GMGetLines4Ford(outline, QvPoints3{{0, 3}, {10, 3}, {20, 4}}, 1);
    ASSERT_EQ(bent.size(), 10u);
    EXPECT_EQ(bent[0], (GMStroke{{0, 1}, {1, 1}}));
    // At the left side the middle line is 3 m from the first edge, and the rows checked here start
    // at 1 and 2, a third and two thirds of the way.
    EXPECT_TRUE(Near(bent[6].from, {0, 2}));
    EXPECT_NEAR(bent[6].to.y, 2, 1e-6);
    EXPECT_TRUE(Near(bent[9].to, {20, 4}));
    EXPECT_TRUE(GMGetLines4Ford(outline, QvPoints3{{0, 3}}, 1).empty());
}

TEST(SymbolLines, ParallelToAnEdgeEndsOnTheSides)
{
    // The sides lean outwards on the left and inwards on the right.
    const QvPoints3 outline{{0, 0}, {20, 0}, {18, 10}, {-2, 10}, {0, 0}};
    for (const CQvPoint2& place : shapes::Places)
        for (const bool isTurned : {false, true}) {
            QvPoints3 area = At(place, outline);
            if (isTurned)
                std::reverse(area.begin(), area.end());
            // Reversing the five vertices moves the edge between (0, 0) and (20, 0) from index 0
            // to index 3 and swaps its ends.
            const std::size_t first = isTurned ? 3 : 0;
            const QvPoints3 line = GMDistEdgeFitToSides(2, area, first, first + 1);
            ASSERT_EQ(line.size(), 2u);
            // The bool serves as an index, so the left end is compared in both directions. The
            // left side shifts by 2 m over a depth of 10, hence by 0.4 at a distance of 2; the
            // right end moves from 20 to 19.6 in the same way.
            EXPECT_TRUE(Near(line[isTurned], At(place, CQvPoint2{-0.4, 2}), 1e-6));
            EXPECT_TRUE(Near(line[!isTurned], At(place, CQvPoint2{19.6, 2}), 1e-6));
        }
    // Vertex 4 repeats vertex 0, so this range covers the whole contour, and the parallel has to
    // close as well.
    const QvPoints3 around = GMDistEdgeFitToSides(2, outline, 0, 4);
    EXPECT_EQ(CQvPoint2(around.front()), CQvPoint2(around.back()));
    // The area is only 10 deep, so no parallel at a distance of 11 fits between its sides.
    EXPECT_TRUE(GMDistEdgeFitToSides(11, outline, 0, 1).empty());
}
