/*
 * Tests the geometry behind the painter: map points become polylines in device pixels, which are
 * then cut to a window or split into dashes. LineRuns and Contours read the flags on the points,
 * while ClipLine, ClipContour and DashLine work on finished polygons. The expected values are
 * plain coordinates, as the scale is mostly one pixel per metre and the window 100 by 100.
 */
#include "gui/map/outlines.h"

#include <gmock/gmock.h>
#include <numeric>

using namespace qv;
using testing::ElementsAre;

namespace {

constexpr MapToDevice toDevice{{0, 0}, 1};
constexpr QRectF Window()
{
    return {0, 0, 100, 100};
}

double Length(const QPolygonF& line)
{
    double length = 0;
    for (qsizetype i = 1; i < line.size(); ++i)
        length += QLineF(line[i - 1], line[i]).length();
    return length;
}

} // namespace

TEST(LineRuns, GapsAndContoursSplitALine)
{
    // A flag on a point concerns what follows or precedes it: Gap drops the stretch from 10 to 20,
    // and Hole starts a new contour at 50, so nothing joins 30 to 50. Contours ignores the gap and
    // finds two.
    const QvPoints3 line{{0, 0}, {0, 10, VertexFlag::Gap}, {0, 20}, {0, 30}, {0, 50, VertexFlag::Hole}, {0, 60}};
    EXPECT_THAT(LineRuns(line, toDevice),
                ElementsAre(QPolygonF{{0, 0}, {10, 0}}, QPolygonF{{20, 0}, {30, 0}}, QPolygonF{{50, 0}, {60, 0}}));
    EXPECT_EQ(Contours(line, toDevice).size(), 2u);
}

TEST(LineRuns, AnArcInAGapIsLeftOutWithItsMiddle)
{
    // The arc takes three points, and the gap has to skip the middle one too; the next run starts
    // at its end, 20.
    const QvPoints3 line{{0, 0}, {0, 10, VertexFlag::Gap | VertexFlag::ArcStart}, {5, 15}, {0, 20}, {0, 30}};
    EXPECT_THAT(LineRuns(line, toDevice), ElementsAre(QPolygonF{{0, 0}, {10, 0}}, QPolygonF{{20, 0}, {30, 0}}));
}

// Chords must stay within half a pixel of the arc however far the user zooms in.
TEST(LineRuns, ArcsStayRound)
{
    const QvPoints3 half{{0, -50, VertexFlag::ArcStart}, {50, 0}, {0, 50}};
    // An arc that ends where it starts is a full circle, with the second point opposite the start.
    const QvPoints3 circle{{0, -50, VertexFlag::ArcStart}, {0, 50}, {0, -50}};
    for (const double scale : {0.1, 1.0, 100.0, 1900.0}) {
        const MapToDevice zoomed{{0, 0}, scale};
        const double radius = 50 * scale;
        for (const auto& [line, share] : {std::pair(half, 0.5), std::pair(circle, 1.0)}) {
            const auto runs = LineRuns(line, zoomed);
            ASSERT_EQ(runs.size(), 1u);
            // The centre is the origin, so the distance of a chord's middle from it shows how far
            // the chord cuts inside the arc.
            for (qsizetype i = 1; i < runs[0].size(); ++i)
                EXPECT_NEAR(std::hypot(QLineF(runs[0][i - 1], runs[0][i]).center().x(),
                                       QLineF(runs[0][i - 1], runs[0][i]).center().y()),
                            radius, 0.5);
            // Points on the right radius could still cover too little or too much of the circle,
            // which the length reveals: about 3.14 radii for the half and 6.28 for the whole.
            EXPECT_NEAR(Length(runs[0]), share * 2 * M_PI * radius, 0.05 * radius);
        }
    }
}

TEST(ClipLine, KeepsTheVisiblePieces)
{
    EXPECT_THAT(ClipLine({{50, 50}, {150, 50}}, Window()), ElementsAre(QPolygonF{{50, 50}, {100, 50}}));
    EXPECT_THAT(ClipLine({{-50, 50}, {150, 50}}, Window()), ElementsAre(QPolygonF{{0, 50}, {100, 50}}));
    EXPECT_THAT(ClipLine({{-50, 120}, {150, 120}}, Window()), ElementsAre());
    EXPECT_THAT(ClipLine({{90, 10}, {110, 10}, {110, 20}, {90, 20}}, Window()),
                ElementsAre(QPolygonF{{90, 10}, {100, 10}}, QPolygonF{{100, 20}, {90, 20}}));
}

// Two pieces would leave a notch in the corner where the outline starts.
TEST(ClipLine, AnOutlineThatIsCutKeepsAllCorners)
{
    const QPolygonF house{{50, 10}, {150, 10}, {150, 90}, {50, 90}, {50, 10}};
    const QPolygonF seen{{100, 90}, {50, 90}, {50, 10}, {100, 10}};
    EXPECT_THAT(ClipLine(house, Window()), ElementsAre(seen));
    // The outline is 360 long, so a dash of 1000 covers it in one go and has to be joined across
    // the start just as ClipLine does it.
    EXPECT_THAT(DashLine(house, std::vector<double>{1000, 1}, Window()), ElementsAre(seen));
}

TEST(ClipContour, AnAreaAroundTheWindowFillsIt)
{
    const QPolygonF clipped = ClipContour({{-1e9, -1e9}, {1e9, -1e9}, {1e9, 1e9}, {-1e9, 1e9}}, Window());
    EXPECT_EQ(clipped.boundingRect(), Window());
}

// Whatever part of a line is asked for, its dashes lie where they lie in the whole.
TEST(DashLine, ThePatternBelongsToTheLine)
{
    const QPolygonF line{{0, 50}, {37, 50}, {37, 90}, {95, 90}};
    const std::vector<double> pattern{7, 2, 1, 3};
    const auto whole = DashLine(line, pattern, Window());
    double drawn = 0;
    for (const QPolygonF& dash : whole)
        drawn += Length(dash);
    // The line is 37 + 40 + 58 = 135 long and the pattern 13, of which 7 + 1 are drawn. Ten
    // patterns take 130, and the remaining 5 fall into the next dash of 7.
    EXPECT_NEAR(drawn, 10 * 8 + 5, 1e-9); // ten patterns and the start of another
    EXPECT_EQ(whole[2].size(), 2);

    const QRectF part(30, 40, 40, 60);
    std::vector<QPolygonF> expected;
    // Cutting the finished dashes gives what DashLine must find for the part alone, in the same
    // order.
    for (const QPolygonF& dash : whole)
        for (const QPolygonF& piece : ClipLine(dash, part))
            expected.push_back(piece);
    const auto found = DashLine(line, pattern, part);
    ASSERT_EQ(found.size(), expected.size());
    for (std::size_t i = 0; i < found.size(); ++i) {
        EXPECT_NEAR(QLineF(found[i].front(), expected[i].front()).length(), 0, 1e-9);
        EXPECT_NEAR(QLineF(found[i].back(), expected[i].back()).length(), 0, 1e-9);
    }
}

TEST(DashLine, ALongLineCostsOnlyWhatIsSeen)
{
    // The line holds 200 million patterns of 10, and the window shows ten. One more or less
    // depends on how the pattern meets its edges.
    const auto dashes = DashLine({{-1e9, 50}, {1e9, 50}}, std::vector<double>{5, 5}, Window());
    EXPECT_NEAR(static_cast<double>(dashes.size()), 10, 1);
}
