/*
 * The search for pairs of points within a tolerance is compared with a plain test of all pairs,
 * then tried on unset points, on too many pairs and at the edge of the tolerance. FindClosePoints
 * takes a largest number of pairs and may be given a callback that stops it. A result that was cut
 * short says so through isComplete, while a stopped search returns none.
 */
#include "core/methods/closepoints.h"
#include "qvcommon/geometry/vectors.h"

#include <gmock/gmock.h>
#include <random>

TEST(ClosePoints, AreFoundLikeByTryingAllPairs)
{
    std::mt19937 random(1);
    std::uniform_int_distribution<int> place(0, 60);
    // Steps of 0.25 are exact in binary, so a distance of two steps is exactly 0.5 and the
    // comparison is not blurred by rounding.
    QvPoints2 points;
    for (int i = 0; i < 400; ++i) // on a lattice, so that many lie exactly the tolerance apart
        points.push_back({5'700'000 + place(random) * 0.25, 6'500'000 + place(random) * 0.25});
    const auto found = qv::FindClosePoints(points, 0.5, 1'000'000);
    ASSERT_TRUE(found && found->isComplete);
    std::size_t expected = 0;
    for (std::size_t i = 0; i < points.size(); ++i)
        for (std::size_t j = i + 1; j < points.size(); ++j)
            expected += GMVectLen(points[i], points[j]) <= 0.5;
    EXPECT_EQ(found->pairs.size(), expected);
    EXPECT_TRUE(std::ranges::all_of(
        found->pairs, [&](const qv::ClosePair& pair) { return points[pair.first].x <= points[pair.second].x; }));
    EXPECT_TRUE(
        std::ranges::is_sorted(found->pairs, {}, [&](const qv::ClosePair& pair) { return points[pair.first].x; }));
}

TEST(ClosePoints, WithoutAPlaceAreNearToNone)
{
    // Two of the points are unset. Compared like ordinary coordinates they would form a pair with
    // each other.
    const QvPoints2 points{{}, {5'700'000, 6'500'000}, {}, {5'700'000.01, 6'500'000}, {5'700'009, 6'500'000}};
    EXPECT_EQ(qv::FindClosePoints(points, 0.01, 10)->pairs.size(), 1U);
}

TEST(ClosePoints, AreCountedOnlySoFar)
{
    // A thousand points in one place make 499,500 pairs, far beyond the 5000 allowed.
    const QvPoints2 heap(1000, CQvPoint2{1, 1});
    const auto found = qv::FindClosePoints(heap, 0.01, 5000);
    ASSERT_TRUE(found);
    EXPECT_FALSE(found->isComplete);
    EXPECT_EQ(found->pairs.size(), 5000U);
    EXPECT_FALSE(qv::FindClosePoints(heap, 0.01, 5000, [](double) { return false; }));
}

TEST(ClosePoints, ACentimetreApartAreWithinACentimetre)
{
    for (int i = 0; i < 100; ++i) {
        // Doubles of this size lie about 1e-9 apart, so x + 0.01 may come out slightly more than a
        // centimetre away. The search has to forgive that, but not the extra 0.01 mm below.
        const double x = 5'789'123.4 + i * 0.01;
        EXPECT_EQ(qv::FindClosePoints(QvPoints2{{x, 6'512'345.6}, {x + 0.01, 6'512'345.6}}, 0.01, 10)->pairs.size(),
                  1U);
        EXPECT_TRUE(qv::FindClosePoints(QvPoints2{{x, 1}, {x + 0.01001, 1}}, 0.01, 10)->pairs.empty());
    }
}
