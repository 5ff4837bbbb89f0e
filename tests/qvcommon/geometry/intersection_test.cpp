/*
 * Checks how two segments or lines meet, how polylines meet, where a point lies on a line, and how
 * marked edges are found. Tables of hand-made cases go through Check, which moves them to each
 * place and asks once for segments and once for unbounded lines. The exact and the tolerant form
 * of GMInters have separate tables because they classify some equal inputs differently. Random
 * tests with fixed seeds then cover rounding in national coordinates, which the tables cannot
 * reach.
 */
#include "qvcommon/geometry/intersection.h"
#include "qvcommon/geometry/lines.h"
#include "shapes.h"

#include <random>

using enum GMMeeting;
constexpr CQvPoint2 none;

namespace {

// The first segment is p[0] to p[1], the second p[2] to p[3]. The point belongs to the answer for
// segments; for lines only the kind of meeting is compared.
struct Case
{
    std::array<CQvPoint2, 4> p;
    GMMeeting segments;
    CQvPoint2 point;
    GMMeeting lines;
};

// The tested function comes in as a callable, so both forms of GMInters share these checks.
void Check(const Case& c, const CQvPoint2& place, auto inters)
{
    const auto at = [&](int i) { return shapes::At(place, c.p[i]); };
    SCOPED_TRACE(testing::Message() << place.x << ": " << c.p[0].x << "," << c.p[0].y << "-" << c.p[1].x << ","
                                    << c.p[1].y << " with " << c.p[2].x << "," << c.p[2].y << "-" << c.p[3].x << ","
                                    << c.p[3].y);
    const GMIntersection found = inters(at(0), at(1), at(2), at(3), GMLineMode::Segments);
    EXPECT_EQ(found.meeting, c.segments);
    // A null point means that no place is expected. It must not be moved, or it would turn into
    // ordinary coordinates.
    EXPECT_TRUE(shapes::Near(found.point, c.point.IsNull() ? c.point : shapes::At(place, c.point)));
    EXPECT_EQ(inters(at(0), at(1), at(2), at(3), GMLineMode::Lines).meeting, c.lines);
}

} // namespace

TEST(Inters, ExactSegments)
{
    // An end inside the other segment is a Crossing, and two equal ends are an EndPoint. On one
    // line, Overlap needs a shared end with both segments running the same way from it: (0, 0)-(2,
    // 0) with (0, 0)-(1, 0). Opposite ways give EndPoint, and a partial cover without a shared end
    // gives OneLine. A segment of no length is treated as a point. Decimals such as 0.03 and 0.07
    // have no exact binary form, so rounding must not hide that the point lies on the segment.
    const Case cases[]{
        {{{{0, 0}, {2, 2}, {0, 2}, {2, 0}}}, Crossing, {1, 1}, Crossing},
        {{{{0, 0}, {1, 1}, {1, 1}, {2, 0}}}, EndPoint, {1, 1}, EndPoint},
        {{{{0, 0}, {1, 0}, {0.5, 0}, {0.5, 1}}}, Crossing, {0.5, 0}, Crossing},
        {{{{0, 0}, {0.3, 0.7}, {0.03, 0.07}, {5, 1}}}, Crossing, {0.03, 0.07}, Crossing},
        {{{{0, 0}, {1, 0}, {2, 1}, {2, -1}}}, None, none, Crossing},
        {{{{0, 0}, {1, 0}, {0, 1}, {1, 1}}}, None, none, None},
        {{{{0, 0}, {1, 1}, {2, 2}, {3, 3}}}, None, none, OneLine},
        {{{{0, 0}, {2, 0}, {1, 0}, {3, 0}}}, OneLine, none, OneLine},
        {{{{0, 0}, {2, 0}, {0, 0}, {1, 0}}}, Overlap, {0, 0}, OneLine},
        {{{{0, 0}, {1, 0}, {0, 0}, {-1, 0}}}, EndPoint, {0, 0}, OneLine},
        {{{{0.1, 0.7}, {3.3, 1.9}, {3.3, 1.9}, {0.1, 0.7}}}, Overlap, {0.1, 0.7}, OneLine},
        // A boundary of 400 m with a point in the middle of it.
        {{{{0, 0}, {400.1, 300.7}, {200.05, 150.35}, {600.15, 451.05}}}, OneLine, none, OneLine},
        {{{{0.5, 0}, {0.5, 0}, {0, 0}, {1, 0}}}, Crossing, {0.5, 0}, Crossing},
        {{{{0, 0}, {1, 0}, {1, 0}, {1, 0}}}, EndPoint, {1, 0}, EndPoint},
        {{{{0, 0}, {1, 0}, {0.5, 1}, {0.5, 1}}}, None, none, None},
        {{{{1, 1}, {1, 1}, {1, 1}, {1, 1}}}, EndPoint, {1, 1}, EndPoint},
    };
    for (const CQvPoint2& place : shapes::Places)
        for (const Case& c : cases)
            Check(c, place, [](auto&&... arguments) { return GMInters(arguments...); });
}

TEST(Inters, WithTolerance)
{
    // An end 5 mm from the other segment meets it, and the reported point is that end, (1, 0), not
    // the computed (1.005, 0). At 5 cm nothing meets, and exactly 0.01 still counts. Unlike the
    // exact form, an end near the interior is an EndPoint here, and segments covering each other
    // give OneLine with the start of the first one, even where they share an end.
    const Case cases[]{
        {{{{0, 0}, {1, 0}, {1.005, 0.5}, {1.005, -0.5}}}, EndPoint, {1, 0}, Crossing},
        {{{{0, 0}, {1, 0}, {1.05, 0.5}, {1.05, -0.5}}}, None, none, Crossing},
        {{{{0, 0}, {2, 2}, {0, 2}, {2, 0}}}, Crossing, {1, 1}, Crossing},
        {{{{0, 0}, {2, 0}, {1, 0.01}, {1, 5}}}, EndPoint, {1, 0.01}, Crossing},
        {{{{0, 0}, {2, 0}, {1, 0}, {3, 0}}}, OneLine, {0, 0}, OneLine},
        {{{{0, 0}, {0, 2}, {0, 0}, {0, 1}}}, OneLine, {0, 0}, OneLine},
        {{{{0, 0}, {1, 1}, {1.005, 1.005}, {2, 2}}}, EndPoint, {1, 1}, OneLine},
        {{{{0, 0}, {1, 1}, {2, 2}, {3, 3}}}, None, none, OneLine},
        {{{{0, 0}, {1, 0}, {0, 0.5}, {1, 0.5}}}, None, none, None},
        {{{{0.5, 0.005}, {0.5, 0.005}, {0, 0}, {1, 0}}}, Crossing, {0.5, 0}, Crossing},
        {{{{0, 0}, {1, 0}, {2, 0}, {2, 0}}}, None, none, Crossing},
    };
    for (const CQvPoint2& place : shapes::Places)
        for (const Case& c : cases)
            Check(c, place, [](auto&&... arguments) { return GMInters(arguments..., 0.01); });
}

// A point computed on a boundary and rounded to a double must be found there, wherever the boundary lies.
TEST(Inters, CodesDoNotDependOnThePlace)
{
    std::mt19937 random(1);
    std::uniform_real_distribution<double> coordinate(-300, 300);
    std::uniform_real_distribution<double> share(0.1, 0.9);
    // Millimetre steps imitate stored coordinates. The computed points below are not rounded this
    // way and keep only the precision of a double.
    const auto rounded = [&] { return std::round(coordinate(random) * 1000) / 1000; };
    for (int i = 0; i < 20000; ++i) {
        const CQvPoint2 a{5600000 + rounded(), 7500000 + rounded()};
        const CQvPoint2 b{5600000 + rounded(), 7500000 + rounded()};
        // Values of s from 0 to 1 lie on the segment, and larger ones lie beyond b on the same
        // line.
        const auto between = [&](double s) { return CQvPoint2{a.x + s * (b.x - a.x), a.y + s * (b.y - a.y)}; };
        // Shares from 0.1 to 0.9 keep the point away from both ends, so neither Overlap nor
        // EndPoint can be the right answer.
        ASSERT_EQ(GMInters(a, b, between(share(random)), between(2), GMLineMode::Segments).meeting, OneLine);
        ASSERT_EQ(GMInters(a, b, a, between(share(random)), GMLineMode::Segments).meeting, Overlap);
        ASSERT_EQ(GMInters(a, b, between(1.1), between(2), GMLineMode::Segments).meeting, None);
        // This is a moved by the direction of the segment turned through a right angle, so the
        // second segment cannot run along the first.
        const CQvPoint2 beside{a.x + (b.y - a.y), a.y - (b.x - a.x)};
        ASSERT_EQ(GMInters(a, b, between(share(random)), beside, GMLineMode::Segments).meeting, Crossing);
    }
}

// Short edges at flat angles are where the computed place of the meeting is worst.
TEST(Inters, EqualEndsAlwaysMeet)
{
    std::mt19937 random(1);
    std::uniform_real_distribution<double> coordinate(-0.5, 0.5);
    const auto point = [&] { return CQvPoint2{5600000 + coordinate(random), 7500000 + coordinate(random)}; };
    for (int i = 0; i < 20000; ++i) {
        const CQvPoint2 shared = point();
        // The order in which the two outer calls of point() run is unspecified, so the same seed
        // may give the segments in swapped roles with another compiler.
        const GMMeeting meeting = GMInters(point(), shared, shared, point(), GMLineMode::Segments).meeting;
        // Overlap is accepted because two free ends may lie in nearly the same direction from the
        // shared one.
        ASSERT_TRUE(meeting == EndPoint || meeting == Overlap) << i;
    }
}

TEST(Lines, CrossingOfPolylines)
{
    const QvPoints3 line{{0, 0}, {10, 0}, {10, 10}};
    EXPECT_EQ(GMIntersLines(line, QvPoints3{{-5, 5}, {20, 5}}, 0.01), Crossing);
    EXPECT_EQ(GMIntersLines(line, QvPoints3{{10, 10}, {20, 5}}, 0.01), EndPoint);
    EXPECT_EQ(GMIntersLines(line, QvPoints3{{11, 0}, {20, 5}}, 0.01), None);
    EXPECT_TRUE(GMIntersVect({5, 0}, {5, 5}, line));
    // With 1 as the last argument the piece from (0, 0) to (10, 0), the only one touching (5, 0),
    // no longer counts.
    EXPECT_FALSE(GMIntersVect({5, 0}, {5, 5}, line, 1));
    EXPECT_FALSE(GMIntersVect({5, -5}, {5, 5}, line)) << "only the ends are looked at";
}

TEST(Lines, PointOnLineAndFoot)
{
    for (const CQvPoint2& place : shapes::Places) {
        // The first segment is exactly 1 m long in direction (0.8, 0.6), which keeps feet and
        // distances easy to work out.
        const QvPoints3 line = shapes::At(place, {{0, 0}, {0.8, 0.6}, {5, 0.6}});
        const auto position = [&](CQvPoint2 point) { return GMPntInLine(shapes::At(place, point), line, 0.001); };
        // The point also lies on the second segment, but the nearby vertex takes precedence.
        EXPECT_EQ(position({0.8005, 0.6}), GMInLine::AtVertex);
        EXPECT_EQ(position({0.801, 0.6}), GMInLine::AtVertex) << "exactly the tolerance away";
        EXPECT_EQ(position({0.4, 0.3}), GMInLine::OnSegment);
        // The distance is 0.01 * 0.8 = 8 mm, well over the tolerance.
        EXPECT_EQ(position({0.4, 0.31}), GMInLine::Off);
        EXPECT_EQ(position({5.002, 0.6}), GMInLine::Off);

        const auto foot = [&](CQvPoint2 point, bool outside) {
            return GMPointProjectionOnSegment(line[0], line[1], shapes::At(place, point), outside);
        };
        EXPECT_EQ(foot({0.3, 0.6}, false).foot, GMFoot::OnSegment);
        // The foot lies 0.1 * 0.8 + 0.7 * 0.6 = 0.5 along the segment, hence at (0.4, 0.3).
        EXPECT_TRUE(shapes::Near(foot({0.1, 0.7}, false).point, shapes::At(place, {0.4, 0.3})));
        EXPECT_EQ(foot({2, 2}, true).foot, GMFoot::OnExtension);
        // The foot would lie 2.8 m along a segment of 1 m. Without extension the result is the end
        // vertex itself, so it can be compared exactly.
        EXPECT_EQ(foot({2, 2}, false).foot, GMFoot::EndPoint);
        EXPECT_EQ(foot({2, 2}, false).point, CQvPoint2(line[1]));
    }
}

TEST(Lines, MarkedEdges)
{
    using enum VertexFlag;
    // The unmarked vertex at index 2 belongs to neither edge. The first edge covers indices 0 to 1
    // and the second 3 to 4.
    const QvPoints3 outline{{0, 0, FirstEdge}, {1, 0, FirstEdge}, {1, 1}, {2, 1, SecondEdge}, {0, 1, SecondEdge}};
    const GMMarkedEdges edges = GMFindEdges(outline);
    EXPECT_TRUE(edges.AreComplete());
    EXPECT_EQ(edges.last1, 1);
    EXPECT_EQ(edges.first2, 3);
    EXPECT_EQ(edges.last2, 4);
    EXPECT_FALSE(GMFindEdges(std::span(outline).first(3)).AreComplete());
    EXPECT_FALSE(GMFindEdges(std::span(outline).last(3)).AreComplete()) << "begins with an unmarked vertex";
}
