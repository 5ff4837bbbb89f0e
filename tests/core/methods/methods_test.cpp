// Survey methods give the figures of the field book.
#include "core/methods/azimuths.h"
#include "core/methods/lineintersection.h"
#include "core/methods/outline.h"
#include "qvcommon/geometry/angles.h"

#include <gmock/gmock.h>

using testing::DoubleNear;
using testing::Pointwise;

namespace {

// Pointwise hands over a tuple of the actual and the expected point. Both coordinates may differ
// by less than 1e-6, as corners come from computed intersections.
MATCHER(IsAt, "")
{
    return std::abs(std::get<0>(arg).x - std::get<1>(arg).x) < 1e-6 &&
           std::abs(std::get<0>(arg).y - std::get<1>(arg).y) < 1e-6;
}

} // namespace

TEST(Azimuths, RunBackwardsAndAnglesClockwise)
{
    // The fourth point is unset and makes a gap. A row describes the side back to the previous
    // point, so the first row and the one after the gap have no distance.
    const QvPoints2 points = {{0, 0}, {100, 0}, {100, 100}, {}, {0, 0}};
    const auto rows = qv::ComputeAzimuths(points, nullptr);
    EXPECT_FALSE(qv::IsSet(rows[0].distance));
    EXPECT_NEAR(rows[1].azimuth, GMGrad2Rad(200), 1e-12);
    EXPECT_EQ(rows[1].distance, 100);
    // At the second point the way back has azimuth 200 and the way on 100. Clockwise from the
    // first to the second is 100 - 200 + 400 = 300.
    EXPECT_NEAR(rows[1].angle, GMGrad2Rad(300), 1e-12);
    EXPECT_FALSE(qv::IsSet(rows[2].angle));
    EXPECT_FALSE(qv::IsSet(rows[4].distance)); // a gap lies before it

    // Two points on one mark.
    const auto same = qv::ComputeAzimuths(QvPoints2{{0, 0}, {0, 0}, {0, 50}}, nullptr);
    EXPECT_EQ(same[1].distance, 0);
    EXPECT_FALSE(qv::IsSet(same[1].azimuth) || qv::IsSet(same[1].angle));

    // The map is smaller there than the ground.
    const CQvUcs ucs = CQvUcs::GetQvUcs("2000_18").value;
    const QvPoints2 side = {{5700000, 6500000}, {5701000, 6500000}};
    // On the central meridian the map scale is 0.999923, and 1000 / 0.999923 = 1000.077.
    EXPECT_NEAR(qv::ComputeAzimuths(side, &ucs)[1].distance, 1000.077, 5e-4);
}

TEST(Outline, HasItsCornersWhereTheParallelsMeet)
{
    // The corner is entered twice, which must not give a side without a direction. Half the width
    // of 10 lies to either side, so the corners meet at (105, -5) and (95, 5).
    const QvPoints2 axis = {{0, 0}, {100, 0}, {100, 0}, {100, 100}};
    EXPECT_THAT(qv::ComputeOutline(axis, qv::OutlineLine::Axis, 10),
                Pointwise(IsAt(), QvPoints2{{0, -5}, {0, 5}, {105, -5}, {95, 5}, {105, 100}, {95, 100}}));
    // The given line is itself the left edge here, and the result is the other edge, 10 to its
    // right.
    EXPECT_THAT(qv::ComputeOutline(axis, qv::OutlineLine::LeftEdge, 10),
                Pointwise(IsAt(), QvPoints2{{0, 10}, {90, 10}, {90, 100}}));
    // A line that turns back has no corner there.
    EXPECT_THAT(qv::ComputeOutline(QvPoints2{{0, 0}, {10, 0}, {0, 0}}, qv::OutlineLine::LeftEdge, 1),
                Pointwise(IsAt(), QvPoints2{{0, 1}, {10, 1}, {10, -1}, {0, -1}}));
    EXPECT_TRUE(qv::ComputeOutline(QvPoints2{{0, 0}, {0, 0}}, qv::OutlineLine::Axis, 1).empty());
}

TEST(LineIntersection, ReachesTheExtensionsOnRequest)
{
    // The reference line moves to y = 5, while the cutting one ends at y = 0, five short of it.
    const qv::Line reference = qv::MovedSideways({{0, 0}, {100, 0}}, 5), cutting{{50, -10}, {50, 0}};
    EXPECT_FALSE(qv::Intersect(reference, cutting, qv::Crossing::WithinBoth));
    const auto crossing = qv::Intersect(reference, cutting, qv::Crossing::OfExtensions);
    ASSERT_TRUE(crossing);
    EXPECT_NEAR(crossing->x, 50, 1e-9);
    EXPECT_NEAR(crossing->y, 5, 1e-9);
}
