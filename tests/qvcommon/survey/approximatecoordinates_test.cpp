/*
 * Builds small survey networks from known places, withholds the places of the new points, and
 * checks that ApproximateCoordinates finds them again. Measured keeps the truth beside the
 * network, so its chained calls can compute exact observations and ExpectFound can compare the
 * outcome. Tests that leave a point open or contain a wrong value call ApproximateCoordinates
 * themselves and look at positions, isClean, undecided and the assessment. One test passes the
 * result on to AdjustmentHorizontalNetwork. Observations pile up in the same object, so the order
 * of steps within a test matters.
 */
#include "qvcommon/survey/approximatecoordinates.h"
#include "qvcommon/survey/networkadjustment.h"
#include "qvcommon/text/codepage.h"
#include "randomnetwork.h"

#include <algorithm>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
namespace {

using testing::HasSubstr;

// Observations computed from true places; new points are to be found again.
class Measured
{
public:
    // Points are named from "1" on. The first places, as many as fixed says, keep their
    // coordinates; the rest enter the network empty. With three places and fixed = 2, point "3" is
    // the one to be found.
    Measured(std::initializer_list<CQvPoint2> places, std::size_t fixed) : truth(places)
    {
        for (std::size_t i = 0; i < truth.size(); ++i)
            network.points.push_back({std::to_string(i + 1), i < fixed ? truth[i] : CQvPoint2(), i < fixed});
    }

    // Arguments are the point names, counted from 1, while the network stores indices from 0.
    // Returning the object lets observations be chained.
    Measured& Distance(std::size_t from, std::size_t to)
    {
        network.distances.push_back({from - 1, to - 1, GMVectLen(truth[from - 1], truth[to - 1]), 0.01});
        return *this;
    }
    Measured& Angle(std::size_t left, std::size_t centre, std::size_t right)
    {
        // The angle runs from the left arm to the right one, in cc, 4,000,000 to the circle. For
        // places (0, 0), (0, 500), (400, 200), Angle(3, 1, 2) is 1,000,000 - 295,167 = 704,833.
        // Normalizing is needed where the right arm has the smaller azimuth.
        network.angles.push_back(
            {left - 1, centre - 1, right - 1, qv::NormalizedCc(Azimuth(centre, right) - Azimuth(centre, left)), 10});
        return *this;
    }
    Measured& DirectionTo(std::size_t from, std::size_t to)
    {
        network.azimuths.push_back({from - 1, to - 1, Azimuth(from, to), 10});
        return *this;
    }

    // Fits only networks in which every point can be found, since it measures each position
    // against the truth and also demands a clean assessment.
    void ExpectFound(double tolerance) const
    {
        const auto [result, error] = ApproximateCoordinates(network);
        ASSERT_FALSE(error.IsError()) << error.GetMessageExt();
        for (std::size_t i = 0; i < truth.size(); ++i)
            EXPECT_LT(GMVectLen(result.positions[i], truth[i]), tolerance) << "point " << i + 1;
        EXPECT_TRUE(result.isClean) << result.assessment;
    }

    QvPoints2 truth;
    QvNetwork network;

private:
    double Azimuth(std::size_t from, std::size_t to) const
    {
        return qv::AzimuthInCc(qv::Difference(truth[from - 1], truth[to - 1]));
    }
};

// Points 1 to 4 are fixed and 5 to 8 new. Stations 1 and 3 also sight a fixed point, so the
// traverse is oriented at both ends. Six angles and five lengths stand against eight unknown
// coordinates, which leaves three observations as a check.
Measured Traverse()
{
    Measured traverse(
        {{1000, 1000}, {1200, 900}, {2000, 2600}, {2150, 2700}, {1150, 1300}, {1400, 1600}, {1600, 2000}, {1850, 2300}},
        4);
    traverse.Angle(2, 1, 5).Angle(1, 5, 6).Angle(5, 6, 7).Angle(6, 7, 8).Angle(7, 8, 3).Angle(8, 3, 4);
    return traverse.Distance(1, 5), traverse.Distance(5, 6), traverse.Distance(6, 7), traverse.Distance(7, 8),
           traverse.Distance(8, 3);
}

TEST(ApproximateCoordinates, OfATraverseAreExact)
{
    Traverse().ExpectFound(1e-6);
}

TEST(ApproximateCoordinates, FindTheirWayWithoutLengths)
{
    // A forward intersection from two fixed points, then a resection from three.
    Measured({{0, 0}, {0, 500}, {400, 200}}, 2).Angle(3, 1, 2).Angle(1, 2, 3).ExpectFound(1e-6);
    Measured({{0, 0}, {0, 500}, {600, 600}, {300, 250}}, 3).Angle(1, 4, 2).Angle(2, 4, 3).ExpectFound(1e-4);
}

TEST(ApproximateCoordinates, OfATraverseWithoutOrientation)
{
    // Neither fixed point has an angle, so no direction is known at the start. The angles and
    // lengths give the shape of the chain, and the places of points 1 and 2 then turn it into
    // position.
    Measured({{0, 0}, {900, 100}, {200, 150}, {450, -50}, {700, 120}}, 2)
        .Angle(1, 3, 4)
        .Angle(3, 4, 5)
        .Angle(4, 5, 2)
        .Distance(1, 3)
        .Distance(3, 4)
        .Distance(4, 5)
        .Distance(5, 2)
        .ExpectFound(0.01);
}

TEST(ApproximateCoordinates, OfOneFixedPointWithAnAzimuth)
{
    // Four observations for four coordinates: the azimuth and length give point 2, and only from
    // there can the angle and length give point 3.
    Measured({{0, 0}, {100, 50}, {180, 170}}, 1)
        .DirectionTo(1, 2)
        .Distance(1, 2)
        .Angle(1, 2, 3)
        .Distance(2, 3)
        .ExpectFound(1e-4);
}

TEST(ApproximateCoordinates, OfThreeDistances)
{
    // Points 1 and 2 alone would also allow (-300, 250). The length from point 3 decides: it is
    // 461 to the true place and about 966 to the other.
    Measured({{0, 0}, {0, 500}, {600, 600}, {300, 250}}, 3)
        .Distance(1, 4)
        .Distance(4, 2)
        .Distance(3, 4)
        .ExpectFound(1e-4);
}

// Stations 3 and 4 see two fixed points and each other, which only the fit of all modules solves. Only then do the
// lengths to point 5 and its direction from station 3 meet.
TEST(ApproximateCoordinates, UseDirectionsFromStationsFoundLate)
{
    // The two lengths to point 5 meet at (-200, 300) and at (200, 300); the angle at station 3
    // tells which one holds.
    Measured({{0, 0}, {0, 500}, {300, 100}, {320, 420}, {-200, 300}}, 2)
        .Angle(1, 3, 2)
        .Angle(2, 3, 4)
        .Angle(3, 4, 1)
        .Angle(1, 4, 2)
        .Angle(1, 3, 5)
        .Distance(1, 5)
        .Distance(2, 5)
        .ExpectFound(0.05);
}

TEST(ApproximateCoordinates, AreTheBeginningOfAnAdjustment)
{
    RandomNetwork made(12, 10, 1);
    made.Forget();
    const auto [found, error] = ApproximateCoordinates(made.network);
    ASSERT_FALSE(error.IsError()) << error.GetMessageExt();
    ASSERT_TRUE(found.AreComplete());
    // The adjustment starts from the positions stored in the network, so the ones found must be
    // copied in first.
    for (std::size_t i = 0; i < made.truth.size(); ++i)
        made.network.points[i].position = found.positions[i];
    const auto [adjusted, failure] = AdjustmentHorizontalNetwork(made.network, {});
    ASSERT_EQ(failure.GetCode(), 0) << failure.GetMessageExt();
    for (std::size_t i = 0; i < made.truth.size(); ++i)
        EXPECT_LT(GMVectLen(adjusted.points[i].position, made.truth[i]), 0.05);
    EXPECT_NEAR(adjusted.unitError, 1, 0.15);

    // All observations together determine two coordinates of every new point.
    double shares = 0;
    // An adjustedError contains the factor unitError, which is divided out before the comparison
    // with the mean error given beforehand. The squared ratio is the observation's share in the
    // unknowns.
    const auto add = [&](const auto& observations, const auto& results) {
        for (std::size_t i = 0; i < observations.size(); ++i)
            shares += std::pow(results[i].adjustedError / adjusted.unitError / observations[i].meanError, 2);
    };
    add(made.network.distances, adjusted.distances);
    add(made.network.angles, adjusted.angles);
    const auto fixed = std::ranges::count(made.network.points, true, &QvNetworkPoint::isFixed);
    EXPECT_NEAR(shares, 2.0 * static_cast<double>(std::ssize(made.truth) - fixed), 0.05);
}

TEST(ApproximateCoordinates, OfAGroupWithoutTieStayUnsetAndHarmNoOther)
{
    // Points 5 to 7 have a complete triangle of their own, but no observation joins it to points 1
    // to 4.
    Measured made({{0, 0}, {0, 500}, {600, 600}, {300, 250}, {5000, 5000}, {5000, 5100}, {5080, 5000}}, 3);
    made.Angle(1, 4, 2).Angle(2, 4, 3);
    made.Angle(5, 6, 7).Angle(6, 7, 5).Angle(7, 5, 6).Distance(5, 6).Distance(6, 7).Distance(5, 7);
    const auto [result, error] = ApproximateCoordinates(made.network);
    ASSERT_FALSE(error.IsError());
    EXPECT_LT(GMVectLen(result.positions[3], made.truth[3]), 1e-4);
    EXPECT_TRUE(result.positions[4].IsNull());
    EXPECT_FALSE(result.isClean);
    EXPECT_THAT(result.assessment, HasSubstr("Nie wyznaczono współrzędnych punktów (3):\n 5, 6, 7"_pl));
    EXPECT_THAT(result.assessment, testing::Not(HasSubstr("Możesz teraz"_pl)));
}

// Two distances allow two places; a guess could be the wrong one and would still fit perfectly.
TEST(ApproximateCoordinates, AreNotGuessed)
{
    Measured made({{0, 0}, {0, 500}, {300, 250}}, 2);
    // The chained calls change made itself, so both lengths are still there for the steps below.
    const auto [result, error] = ApproximateCoordinates(made.Distance(1, 3).Distance(2, 3).network);
    ASSERT_FALSE(error.IsError());
    EXPECT_TRUE(result.positions[2].IsNull());
    // What the user gives stays.
    made.network.points[2].position = {299, 251};
    // Compared exactly: the given place comes back unaltered although it misses the lengths by
    // about a metre. Once an angle is added, the computed place has to replace it.
    EXPECT_EQ(ApproximateCoordinates(made.network).value.positions[2], (CQvPoint2{299, 251}));
    // A direction decides.
    made.Angle(2, 1, 3).ExpectFound(1e-4);
}

// The length is longer than the known points are apart, and the station sees both under one angle from two places.
TEST(ApproximateCoordinates, OfAStationWithTwoPlacesAreLeftToTheUser)
{
    Measured made({{1000, 1000}, {1250, 1100}, {600, 700}, {650, 600}}, 2);
    // Length 3-1 is 500 and points 1 and 2 are 269 apart. Point 4 hangs on station 3, so it cannot
    // help to decide.
    made.Angle(1, 3, 2).Angle(1, 3, 4).Distance(3, 1).Distance(3, 4);
    const auto [result, error] = ApproximateCoordinates(made.network);
    ASSERT_FALSE(error.IsError());
    EXPECT_TRUE(result.positions[2].IsNull());
    ASSERT_EQ(result.undecided.size(), 1U);
    const CQvPoint2(&places)[2] = result.undecided[0].places;
    EXPECT_THAT(result.assessment, HasSubstr("Do obserwacji punktu 3 pasują dwa położenia"_pl));
    // The order of the two places is left open, so the nearer one is compared with the truth.
    EXPECT_LT(std::min(GMVectLen(places[0], made.truth[2]), GMVectLen(places[1], made.truth[2])), 1e-6);
    EXPECT_NEAR(GMVectLen(places[0], made.truth[0]), GMVectLen(places[1], made.truth[0]), 1e-6);
    // Roughly where he knows it to be.
    for (const CQvPoint2& place : places) {
        // About 22 m off the place. The given position merely chooses between the two; the result
        // must still meet the observations.
        made.network.points[2].position = {place.x + 20, place.y - 10};
        EXPECT_LT(GMVectLen(ApproximateCoordinates(made.network).value.positions[2], place), 1e-4);
    }
    // One more length from a known point decides.
    made.network.points[2].position.SetNull();
    // The position was emptied first, so that the new length makes the choice and not the last
    // guess.
    made.Distance(2, 3).ExpectFound(1e-4);
}

TEST(ApproximateCoordinates, TellOfAGrossError)
{
    Measured made = Traverse();
    // Turns the angle at station 7 by 50 gon. The coordinates are still computed without an error;
    // the spoilt fit shows in isClean and the report.
    made.network.angles[3].value += 500000;
    std::string report;
    const auto [result, error] =
        ApproximateCoordinates(made.network, {.report = [&](std::string_view text) { report += text; }});
    ASSERT_FALSE(error.IsError());
    EXPECT_FALSE(result.isClean);
    EXPECT_THAT(result.assessment, testing::Not(HasSubstr("nie stwierdzono")));
    EXPECT_THAT(report, HasSubstr("   PUNKT NAWIĄZANIA\n"_pl));
    EXPECT_THAT(report, HasSubstr("  ** ODCH. NIEUSPRAWIEDLIWIONA\n"));
}

TEST(ApproximateCoordinates, RefuseWhatCannotBeDetermined)
{
    Measured loose({{0, 0}, {0, 500}, {300, 250}}, 2);
    // Point 3 has a single length for two coordinates, as length 1-2 joins fixed points. The call
    // adds both lengths to loose, which the next check relies on.
    EXPECT_EQ(ApproximateCoordinates(loose.Distance(1, 3).Distance(1, 2).network).error.GetMessage(),
              " *** LICZBA NIEDOPUSZCZALNYCH BŁĘDÓW = 1"_pl);
    EXPECT_THAT(ApproximateCoordinates(loose.network).error.GetExplanation(), HasSubstr("PUNKTU: 3"));
    // The triangle has a definite shape, but with one fixed point and no azimuth it can turn
    // freely about point 1.
    Measured untied({{0, 0}, {0, 500}, {300, 250}}, 1);
    EXPECT_EQ(ApproximateCoordinates(untied.Distance(1, 3).Distance(1, 2).Distance(2, 3).network).error.GetMessage(),
              " *** BRAK PEŁNEGO NAWIĄZANIA SIECI"_pl);
}

} // namespace
