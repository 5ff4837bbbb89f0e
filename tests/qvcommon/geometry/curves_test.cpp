/*
 * Checks circles and ellipses turned into points, and smooth curves through given knots. A curve
 * is first described by control points, two between each pair of knots, so n knots give 3 * (n -
 * 1) + 1 points and knot i stands at index 3 * i. GMBSpline2Polyline yields a plain line of points
 * that follows such a curve within a tolerance. Input that describes no shape gives an empty
 * result.
 */
#include "qvcommon/geometry/curves.h"
#include "qvcommon/geometry/lines.h"
#include "qvcommon/geometry/vectors.h"
#include "shapes.h"

#include <limits>

using shapes::At;
using shapes::Near;

TEST(Curves, Circle)
{
    const QvPoints3 circle = GMCircle2Poly({100, 200}, 10, 5 * qv::Degree);
    // 360 / 5 = 72 points: the first is not repeated at the end, unlike in the ellipse below.
    // Index 18 is at 90 degrees, due east.
    ASSERT_EQ(circle.size(), 72u);
    EXPECT_TRUE(Near(circle[0], {110, 200}));
    EXPECT_TRUE(Near(circle[18], {100, 210}));
    EXPECT_TRUE(GMCircle2Poly({0, 0}, 0, 0.1).empty());
    // A tiny step is limited, so that it cannot ask for an enormous number of points.
    EXPECT_LE(GMCircle2Poly({0, 0}, 1, 1e-12).size(), 3600u);
}

TEST(Curves, Ellipse)
{
    const CQvPoint3 centre(10, 20, 5);
    // The sizes 4 and 2 are full axes, so the ellipse reaches 2 to the east and 1 to the north.
    // Twenty steps of 18 degrees and the repeated start make 21 points.
    const QvPoints3 whole = GMEllipse2Splajn(centre, 4, 2, 0);
    ASSERT_EQ(whole.size(), 21u);
    EXPECT_EQ(whole.front(), whole.back());
    EXPECT_TRUE(Near(whole[0], {11, 20}));
    EXPECT_TRUE(Near(whole[5], {10, 22}));
    EXPECT_EQ(whole[5].z, 5);
    EXPECT_TRUE(Near(GMEllipse2Splajn(centre, 4, 2, qv::Pi / 2)[0], {10, 21}));

    const auto arc = [&](double from, double to) {
        return GMEllipse2Splajn(centre, 4, 2, 0, from * qv::Degree, to * qv::Degree).size();
    };
    // An arc consists of its two ends and the multiples of 18 degrees between them. None lies
    // between 10 and 15, while 15 round to 10 passes all twenty, giving 22. From 30 to 180 the end
    // is itself a multiple, so 9 + 1 = 10.
    EXPECT_EQ(arc(10, 15), 2u);
    EXPECT_EQ(arc(15, 10), 22u) << "over north";
    EXPECT_EQ(arc(30, 180), 10u) << "the fixed point at the end stands once";
    EXPECT_TRUE(GMEllipse2Splajn(centre, 0, 2, 0).empty());
    EXPECT_TRUE(GMEllipse2Splajn({}, 4, 2, 0).empty());
}

TEST(Curves, ControlPoints)
{
    const QvPoints2 straight = CBezierSpline::GetBSplineKnots(QvPoints2{{0, 0}, {3, 6}});
    // With two knots the control points divide the straight line into thirds.
    ASSERT_EQ(straight.size(), 4u);
    EXPECT_TRUE(Near(straight[1], {1, 2}));
    EXPECT_TRUE(Near(straight[2], {2, 4}));

    const QvPoints2 open = CBezierSpline::GetBSplineKnots(QvPoints2{{0, 0}, {10, 0}, {10, 10}, {0, 10}});
    ASSERT_EQ(open.size(), 10u);
    EXPECT_EQ(open[1], open[0]);
    // The tangent does not break at an inner knot.
    EXPECT_NEAR(qv::Cross(qv::Difference(open[2], open[3]), qv::Difference(open[3], open[4])), 0, 1e-9);

    // A square keeps its symmetry: every segment is the one before, turned by a right angle.
    const QvPoints2 ring = CBezierSpline::GetBSplineKnots(QvPoints2{{0, 0}, {10, 0}, {10, 10}, {0, 10}, {0, 0}});
    ASSERT_EQ(ring.size(), 13u);
    // Moving on by 3 indexes moves on by one segment, which here is a quarter turn about the
    // square's centre.
    for (std::size_t i = 0; i + 3 < ring.size(); ++i)
        EXPECT_TRUE(Near(GMRotatePoint({5, 5}, qv::Pi / 2, ring[i]), ring[i + 3]));

    // There and back between two knots, not by way of the origin.
    const QvPoints2 back = CBezierSpline::GetBSplineKnots(QvPoints2{{100, 100}, {103, 100}, {100, 100}});
    ASSERT_EQ(back.size(), 7u);
    EXPECT_TRUE(Near(back[1], {101, 100}));
    EXPECT_TRUE(Near(back[3], {103, 100}));
    EXPECT_TRUE(CBezierSpline::GetBSplineKnots(QvPoints2{{1, 1}}).empty());
}

TEST(Curves, SmoothLineStaysWithinItsTolerance)
{
    const QvPoints3 knots{{0, 0}, {10, 5}, {20, -5}, {35, 10}, {30, 30}};
    for (const CQvPoint2& place : shapes::Places) {
        const QvPoints3 coarse = GMBSpline2Polyline(At(place, knots), 0.01);
        const QvPoints3 fine = GMBSpline2Polyline(At(place, knots), 0.0001);
        EXPECT_GT(fine.size(), coarse.size());
        EXPECT_EQ(CQvPoint2(coarse.front()), At(place, CQvPoint2(knots.front())));
        EXPECT_EQ(CQvPoint2(coarse.back()), At(place, CQvPoint2(knots.back())));
        for (const CQvPoint3& point : fine) {
            double nearest = 1e9;
            for (std::size_t i = 1; i < coarse.size(); ++i)
                nearest = std::min(
                    nearest,
                    GMVectLen(point, GMPointProjectionOnSegment(coarse[i - 1], coarse[i], point, false).point));
            // The bound adds both tolerances, 0.01 for the coarse line and 0.0001 for the fine
            // one, as either may stray from the true curve.
            EXPECT_LE(nearest, 0.0101);
        }
    }
    EXPECT_TRUE(GMBSpline2Polyline(QvPoints3{{0, 0}, {std::numeric_limits<double>::infinity(), 1}}, 0.01).empty());
}
