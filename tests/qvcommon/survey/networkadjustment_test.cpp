/*
 * Adjusts a small network of two fixed and two new points and compares coordinates, residuals and
 * mean errors with known values. Most tests start from the same Quadrilateral and change one
 * thing: the sense of an angle, an extra point, a missing coordinate or a contradicting azimuth.
 * Where the change should not matter, the unchanged network is adjusted as well and gives the
 * expected values. The last test reads the printed report, which arrives in pieces through a
 * listener.
 */
#include "qvcommon/survey/networkadjustment.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"

#include <cmath>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <numbers>
#include <numeric>

namespace {

using testing::HasSubstr;

// Indices into the points of Quadrilateral, so the order here must match the list there. Being
// unscoped, they convert to std::size_t by themselves.
enum Point : std::size_t
{
    A,
    B,
    C,
    D
};

QvNetwork Quadrilateral()
{
    QvNetwork network;
    // The places of C and D are approximate, some decimetres off, and serve as the start of the
    // computation.
    network.points = {{"A", {1000, 1000}, true}, {"B", {1000, 1500}, true}, {"C", {1400, 1050}}, {"D", {1380, 1460}}};
    network.distances = {{A, C, 403.280, 0.010},
                         {A, D, 597.604, 0.010},
                         {B, C, 601.912, 0.010},
                         {B, D, 382.558, 0.010},
                         {C, D, 410.900, 0.010}};
    // Left arm, centre, right arm, then the value and its mean error in cc: 480855 is 48.0855 gon.
    // Turned from the approximate places, the arms from A to C and D enclose nearly the same.
    network.angles = {{C, A, D, 480855, 10}, {D, A, B, 439462, 10}, {A, B, C, 462939, 10}, {C, B, D, 471684, 10},
                      {B, C, A, 616738, 10}, {D, C, B, 432605, 10}, {A, D, C, 469812, 10}, {B, D, A, 625893, 10}};
    network.azimuths = {{C, A, 2079668, 15}};
    return network;
}

TEST(NetworkAdjustment, GivesCoordinatesResidualsAndMeanErrors)
{
    const auto [result, error] = AdjustmentHorizontalNetwork(Quadrilateral(), {});
    ASSERT_EQ(error.GetCode(), 0) << error.GetMessageExt();
    EXPECT_NEAR(result.points[C].position.x, 1400.12745, 1e-5);
    EXPECT_NEAR(result.points[C].position.y, 1050.34189, 1e-5);
    EXPECT_NEAR(result.points[C].xError, 0.00365, 1e-5);
    EXPECT_NEAR(result.points[C].yError, 0.00385, 1e-5);
    EXPECT_NEAR(result.points[D].position.x, 1380.55081, 1e-5);
    EXPECT_NEAR(result.points[D].position.y, 1460.78318, 1e-5);
    EXPECT_NEAR(result.points[D].xError, 0.00360, 1e-5);
    EXPECT_NEAR(result.points[D].yError, 0.00404, 1e-5);
    // Compared exactly, because a fixed point must not move at all.
    EXPECT_EQ(result.points[A].position, (CQvPoint2{1000, 1000}));
    // Five lengths, eight angles and one azimuth make 14 observations for four unknown
    // coordinates. With the squares below this gives a unit error of sqrt(6.4204 / 10) = 0.8013.
    EXPECT_EQ(result.redundancy, 10);
    EXPECT_NEAR(result.residualSquares, 6.4204, 5e-4);
    EXPECT_NEAR(result.unitError, 0.8013, 1e-4);
    EXPECT_NEAR(result.distances[0].residual, 0.00189, 1e-5);
    EXPECT_NEAR(result.angles[0].residual, -5.32, 0.005);
    EXPECT_NEAR(result.azimuths[0].residual, 9.43, 0.005);
}

// Each observation's share in the determination of the points; together they determine two coordinates for each.
TEST(NetworkAdjustment, AccuraciesAddUpToTheNumberOfUnknowns)
{
    const QvNetwork network = Quadrilateral();
    const auto [result, error] = AdjustmentHorizontalNetwork(network, {});
    double sum = 0;
    // Relies on the results having the same order as the observations. The unit error is divided
    // out, so that the mean errors before and after the adjustment are on one scale.
    const auto add = [&](const auto& observations, const auto& results) {
        for (std::size_t i = 0; i < observations.size(); ++i)
            sum += std::pow(results[i].adjustedError / result.unitError / observations[i].meanError, 2);
    };
    add(network.distances, result.distances);
    add(network.angles, result.angles);
    add(network.azimuths, result.azimuths);
    EXPECT_NEAR(sum, 4, 1e-3);
}

TEST(NetworkAdjustment, TakesAnglesModuloTheCircle)
{
    QvNetwork network = Quadrilateral();
    const auto expected = AdjustmentHorizontalNetwork(network, {});
    std::swap(network.angles[0].left, network.angles[0].right);
    // With its arms exchanged the angle is the rest of the circle, and -480855 stands for
    // 3,519,145. The residual changes its sign with the arms.
    network.angles[0].value = -network.angles[0].value;
    // The same line seen from A: 2079668 less half a circle is 79668, here a whole circle too low.
    // The adjusted value must come back into the range from zero.
    network.azimuths[0] = {A, C, 79668 - 4'000'000, 15};
    const auto turned = AdjustmentHorizontalNetwork(network, {});
    EXPECT_NEAR(turned.value.points[D].position.x, expected.value.points[D].position.x, 1e-7);
    EXPECT_NEAR(turned.value.angles[0].residual, 5.32, 0.005);
    EXPECT_GE(turned.value.angles[0].adjusted, 0);
    EXPECT_NEAR(turned.value.azimuths[0].adjusted, 79668 + 9.43, 0.005);
}

// The approximate place of C lies exactly on the way from A to E, the adjusted one beside it.
TEST(NetworkAdjustment, AnAngleMayTurnThroughZero)
{
    QvNetwork network = Quadrilateral();
    const auto expected = AdjustmentHorizontalNetwork(network, {});
    const CQvPoint2 c = expected.value.points[C].position;
    // Taken before the point is added, so it is the index that the new point will have.
    const std::size_t e = network.points.size();
    network.points.push_back({"E", {1800, 1100}, true});
    // From the approximate place both directions have the slope 1/8, so the computed angle is 0,
    // while the adjusted place gives about -511 cc. Their difference must not be taken for nearly
    // a whole circle.
    const double angle = std::atan2(100, 800) - std::atan2(c.y - 1000, c.x - 1000);
    network.angles.push_back({C, A, e, angle * 2'000'000 / std::numbers::pi, 10});
    const auto turned = AdjustmentHorizontalNetwork(network, {});
    EXPECT_NEAR(turned.value.points[C].position.x, c.x, 1e-5);
    EXPECT_NEAR(turned.value.points[C].position.y, c.y, 1e-5);
    EXPECT_NEAR(turned.value.angles.back().residual, 0, 0.01);
}

TEST(NetworkAdjustment, BringsDistancesOntoTheMapPlaneOnce)
{
    const CQvUcs ucs = CQvUcs::GetQvUcs("1992").value;
    const CQvPoint2 meridian{500000, 500000}; // the scale there is 0.9993
    QvNetwork network;
    network.points = {{"1", meridian, true}, {"2", {501000, 500001}}};
    network.distances = {{0, 1, 1000, 0.01}};
    network.azimuths = {{0, 1, 0, 10}};
    const auto [result, error] = AdjustmentHorizontalNetwork(network, ucs);
    EXPECT_NEAR(result.points[1].position.x, 500999.3, 0.001);
    // The measured length in the result is already on the map: 1000 * 0.9993 = 999.3. Scaling it
    // twice would give 998.6.
    EXPECT_NEAR(result.distances[0].measured, 999.3, 0.001);
}

TEST(NetworkAdjustment, NamesWhatItCannotSolve)
{
    QvNetwork open = Quadrilateral();
    open.points.push_back({"wisi", {1200, 1200}});
    // One length cannot fix two coordinates. The explanation has to name the point left hanging.
    open.distances.push_back({A, 4, 283, 0.01});
    EXPECT_EQ(AdjustmentHorizontalNetwork(open, {}).error.GetMessage(),
              "Numeryczny lub topologiczny defekt układu!"_pl);
    EXPECT_THAT(AdjustmentHorizontalNetwork(open, {}).error.GetExplanation(), HasSubstr("wisi"));

    QvNetwork unplaced = Quadrilateral();
    // One missing coordinate is enough to refuse the network.
    unplaced.points[D].position.y = qv::NotSet;
    EXPECT_EQ(AdjustmentHorizontalNetwork(unplaced, {}).error.GetMessage(), "Brak współrzędnych przybliżonych"_pl);

    QvNetwork unknown = Quadrilateral();
    // Messages count from 1: index 2 is angle 3, and index 9 is point 10.
    unknown.angles[2].right = 9;
    EXPECT_THAT(AdjustmentHorizontalNetwork(unknown, {}).error.GetMessage(),
                HasSubstr("Kąt nr 3: brak punktu nr 10"_pl));
}

TEST(NetworkAdjustment, WarnsOfAnAzimuthThatPointsElsewhere)
{
    QvNetwork network = Quadrilateral();
    // B lies due east of A, at 1,000,000 cc, so an azimuth of 0 is a quarter circle out. The huge
    // mean error gives it little weight; the outcome is a warning with the results still filled
    // in.
    network.azimuths.push_back({A, B, 0, 1e6});
    const auto [result, error] = AdjustmentHorizontalNetwork(network, {});
    EXPECT_TRUE(error.IsWarning());
    EXPECT_THAT(error.GetMessage(), HasSubstr("A - B"));
    EXPECT_EQ(result.points.size(), 4u);
}

TEST(NetworkAdjustment, ReportsTheWholeComputation)
{
    std::string report;
    QvNetworkListener listener{.report = [&](std::string_view text) { report += text; }, .title = "Sieć próbna"_pl};
    // The third argument sets the decimals of the printed lengths: 403.280 with 3, and 403.28 with
    // 2 in the second run.
    const auto adjusted = AdjustmentHorizontalNetwork(Quadrilateral(), {}, 3, listener);
    ASSERT_FALSE(adjusted.IsError());
    EXPECT_THAT(report, testing::StartsWith("\nSieć próbna  DATA: "_pl));
    EXPECT_THAT(report, HasSubstr("Iteracja  = 1, "));
    EXPECT_THAT(report, HasSubstr("\n      A       C  403.280    0.010      0.002    0.007      403.282    0.004\n"));
    EXPECT_THAT(report, HasSubstr("\n      C       A       D   48.0855     10.00     -5.32 "));
    EXPECT_THAT(report,
                HasSubstr("\n      A     1000.000     1000.000     0.000     0.000     0.000  punkt stały\n"_pl));
    EXPECT_THAT(report, HasSubstr(" [pvv] = 6.420"));
    std::string brief;
    // The second run writes to a string of its own, as the last check still needs the first
    // report.
    listener.report = [&](std::string_view text) { brief += text; };
    ASSERT_FALSE(AdjustmentHorizontalNetwork(Quadrilateral(), {}, 2, listener).IsError());
    EXPECT_THAT(brief, HasSubstr("\n      A       C   403.28    0.010      0.002    0.007       403.28    0.004\n"));
    // Divided by four points although two are summed: A and B are fixed and add zero.
    const double mean = (adjusted.value.points[C].positionError + adjusted.value.points[D].positionError) / 4;
    EXPECT_THAT(report, HasSubstr(qv::Format("Średni błąd położenia = %.4lf"_pl, mean))) << "of all points";
}

} // namespace
