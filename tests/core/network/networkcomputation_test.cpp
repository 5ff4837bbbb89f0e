/*
 * Typed observations and imported field books are followed from the network model through
 * preparation to approximate and adjusted coordinates. PrepareObservations turns the rows into
 * angles, distances and azimuths, joins what was measured more than once and names the rows that
 * contradict each other. AddFieldBookObservations does similar work earlier, when it reduces
 * readings to directions. Both computations write their points back into the model, so a test must
 * add the fixed points and observations before it computes, and read results from the model
 * afterwards.
 */
#include "core/network/networkcomputation.h"
#include "core/network/networkimport.h"
#include "core/network/networkreport.h"
#include "qvcommon/geometry/vectors.h"
#include "qvcommon/survey/network.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/ucs/geocentric.h"

#include <cmath>
#include <filesystem>
#include <gmock/gmock.h>

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace {

// Questions are kept and answered with one preset answer, whatever default the caller proposes.
// Tests can so check both how often and what was asked.
class Host : public qv::SilentHost
{
public:
    qv::Answer Ask(std::string_view question, qv::Choices, qv::Answer) override
    {
        questions.emplace_back(question);
        return answer;
    }
    std::vector<std::string> questions;
    qv::Answer answer = qv::Answer::Yes;
};

// The report is removed before and after a test, so a file found there was written by the test
// itself and not left over from an earlier one.
class NetworkComputation : public testing::Test
{
protected:
    NetworkComputation()
    {
        task.host = &host;
        task.report = std::filesystem::temp_directory_path() / "network_test.txt";
        std::filesystem::remove(task.report);
    }
    ~NetworkComputation() override { std::filesystem::remove(task.report); }

    // Questions go through the host, so they are recorded there and a No reaches the preparation
    // as false. The purpose defaults to Approximation; the test about missing mean errors asks for
    // an adjustment instead.
    qv::PreparedNetwork Prepare(qv::NetworkPurpose purpose = qv::NetworkPurpose::Approximation)
    {
        return qv::PrepareObservations(model, purpose, task.reduction, [this](const std::string& question) {
            return host.Ask(question, {}, {}) == qv::Answer::Yes;
        });
    }

    qv::NetworkModel model;
    qv::NetworkTask task;
    Host host;
    qv::NetworkResults results;
};

// A row with neither direction nor length opens a new station. The sights that follow belong to it
// until the next such row, so the order in which rows are added matters.
DIRECTIONDATA_STC Sight(std::string number, double direction = qv::NotSet, double length = qv::NotSet)
{
    DIRECTIONDATA_STC row;
    row.isFirst = !qv::IsSet(direction) && !qv::IsSet(length);
    row.number = number;
    row.angle = direction;
    row.length = length;
    return row;
}

} // namespace

TEST_F(NetworkComputation, DirectionsBecomeAnglesFromTheFirstOne)
{
    // Three directions give two angles, both counted from A and in units of 0.0001 grads: 110 - 10
    // = 100 gives 1,000,000, and 5 - 10 is negative, so 400 is added and 395 gives 3,950,000.
    for (const DIRECTIONDATA_STC& row : {Sight("S"), Sight("A", 10), Sight("B", 110), Sight("C", 5)})
        model.Add(row);
    const qv::PreparedNetwork prepared = Prepare();
    ASSERT_FALSE(prepared.fault);
    ASSERT_EQ(prepared.network.angles.size(), 2u);
    EXPECT_NEAR(prepared.network.angles[0].value, 1'000'000, 1e-6);
    EXPECT_NEAR(prepared.network.angles[1].value, 3'950'000, 1e-6);
}

TEST_F(NetworkComputation, ARoundOfDirectionsMayEndWhereItBegan)
{
    // A is sighted again at the end of the round. Its second reading is no new target, so A and B
    // still give a single angle.
    for (const DIRECTIONDATA_STC& row : {Sight("S"), Sight("A", 399.9999), Sight("B", 100), Sight("A", 399.9999)})
        model.Add(row);
    EXPECT_EQ(Prepare().network.angles.size(), 1u);
    // This reading is 400.0005 on the far side of zero. The mean of the three is 400.0001, and B
    // at 100 is then 99.9999 grads from it.
    model.Add(Sight("A", 0.0005));
    const qv::PreparedNetwork mean = Prepare();
    ASSERT_EQ(mean.network.angles.size(), 1u);
    EXPECT_NEAR(mean.network.angles[0].value, 999'999, 0.01) << "from the mean of three readings";
    EXPECT_THAT(mean.averaged, ElementsAre(HasSubstr("A, S, A: różnica 0.0006 g"_pl)));
    // Now the readings of A spread over 0.0055 grads, which is too much for a mean. The fault
    // names the first row and the last one, counted from 0 with the station in row 0.
    model.Add(Sight("A", 0.0054));
    const qv::PreparedNetwork different = Prepare();
    ASSERT_TRUE(different.fault);
    EXPECT_THAT(different.fault->rows, ElementsAre(qv::NetworkRow{qv::NetworkTable::Directions, 1},
                                                   qv::NetworkRow{qv::NetworkTable::Directions, 5}));
}

// Both ends of a side, and a second set of directions, typed from the field book.
TEST_F(NetworkComputation, WhatWasTypedTwiceCountsAsItsMean)
{
    const auto station = [](const char* number) { return Sight(number); };
    // The side 1 - 2 was measured from both ends, and the angle at 1 in two sets whose zero
    // differs by 50 grads. What is compared is therefore the angle and not the readings: 300 from
    // the first set, 299.9992 from the second.
    for (const DIRECTIONDATA_STC& row : {station("2"), Sight("1", 0, 319.734), station("1"), Sight("3", 100),
                                         Sight("2", 0, 319.7281), station("1"), Sight("2", 50), Sight("3", 150.0008)})
        model.Add(row);
    const qv::PreparedNetwork prepared = Prepare();
    ASSERT_FALSE(prepared.fault) << prepared.fault->message;
    ASSERT_EQ(prepared.network.distances.size(), 1u);
    // The mean of 319.734 and 319.7281. The two differ by 5.9 mm, which is listed among the
    // averaged values but is no fault.
    EXPECT_NEAR(prepared.network.distances[0].value, 319.73105, 1e-6);
    ASSERT_EQ(prepared.network.angles.size(), 1u);
    EXPECT_NEAR(prepared.network.angles[0].value, 2'999'996, 0.01) << "from 3 to 2";
    EXPECT_THAT(prepared.averaged, ElementsAre(HasSubstr("Bok 2 - 1: różnica 0.0059 m"_pl),
                                               HasSubstr("Kąt 3, 1, 2: różnica 0.0008 g"_pl)));

    // Another instrument did not measure better than this.
    DIRECTIONDATA_STC rough = model.Rows<DIRECTIONDATA_STC>()[7];
    // Now the second set gives 299.9950, which differs by 0.0050 grads from the first. Without
    // mean errors this is a fault, and the message suggests larger ones.
    rough.angle = 150.0050;
    model.Change(7, rough);
    EXPECT_THAT(Prepare().fault->message, HasSubstr("większe błędy średnie"_pl));
    // These are the four directions that make up the two angles; rows 0, 2 and 5 open stations,
    // and row 1 is at station 2.
    for (const std::size_t row : {3, 4, 6, 7})
        model.SetError<DIRECTIONDATA_STC>(row, &DIRECTIONDATA_STC::angleError, 0.0015);
    EXPECT_FALSE(Prepare().fault);

    // Three times the mean error that the user gave.
    for (const std::size_t row : {1, 4})
        model.SetError<DIRECTIONDATA_STC>(row, &DIRECTIONDATA_STC::lengthError, 0.001);
    EXPECT_THAT(Prepare().fault->message, HasSubstr("różne wartości długości"_pl));
}

// Only of readings the mean counts.
TEST_F(NetworkComputation, OtherListsHaveOneValueForEachSide)
{
    // The two entries differ by 0.4 mm. The first value is kept instead of a mean, and the mean
    // error comes from the second, the only entry that has one.
    model.Add(EDGEDATA_STC{.from = "P", .to = "K", .length = 319.734});
    model.Add(EDGEDATA_STC{.from = "K", .to = "P", .length = 319.7336, .lengthError = 0.02});
    const QvNetwork network = Prepare().network;
    ASSERT_EQ(network.distances.size(), 1u);
    EXPECT_EQ(network.distances[0].value, 319.734);
    EXPECT_EQ(network.distances[0].meanError, 0.02);

    // The reading from the station differs by 6 mm from the list. The message shows both values
    // with their tables and rows, counted from 1 for the user, and does not advise larger errors.
    for (const DIRECTIONDATA_STC& row : {Sight("K"), Sight("P", 0, 319.728)})
        model.Add(row);
    EXPECT_THAT(Prepare().fault->message,
                AllOf(HasSubstr("\nP, K\nAzymuty/Boki, wiersz 1: 319.734\nKierunki, wiersz 2: 319.728"),
                      Not(HasSubstr("większe błędy"_pl))));
}

TEST_F(NetworkComputation, TheSameMeasurementCountsOnceWhicheverWayItWasEntered)
{
    // Lengths are alike in all calls, so that just the azimuths and the errors of the lengths can
    // tell two entries apart.
    const auto add = [&](const char* from, const char* to, double azimuth, double lengthError = 0.01) {
        model.Add(EDGEDATA_STC{.from = from,
                               .to = to,
                               .azimuth = azimuth,
                               .azimuthError = 0.001,
                               .length = 100,
                               .lengthError = lengthError});
    };
    // The azimuth back is 200 grads more, and the angle taken from the other side is 400 - 100.1 =
    // 299.9. Both pairs therefore say the same thing twice and each counts once.
    add("1", "2", 50.1234);
    add("2", "1", 250.1234, 0.03);
    model.Add(ANGLEDATA_STC{.left = "1", .centre = "2", .right = "3", .angle = 100.1});
    model.Add(ANGLEDATA_STC{.left = "3", .centre = "2", .right = "1", .angle = 299.9});
    const qv::PreparedNetwork prepared = Prepare();
    ASSERT_FALSE(prepared.fault);
    EXPECT_EQ(prepared.network.azimuths.size(), 1u);
    ASSERT_EQ(prepared.network.distances.size(), 1u);
    EXPECT_EQ(prepared.network.distances[0].meanError, 0.03) << "the careful one of both";
    EXPECT_EQ(prepared.network.angles.size(), 1u);

    add("4", "5", 50);
    // Turned round, 251 becomes 51, a grad away from the 50 in the row before.
    add("5", "4", 251);
    model.Add(DIRECTIONDATA_STC{{.isFirst = true, .number = "2"}});
    model.Add(DIRECTIONDATA_STC{{.number = "1", .angle = 0}});
    // The station reads 101 grads between 1 and 3, against the 100.1 in the list of angles.
    model.Add(DIRECTIONDATA_STC{{.number = "3", .angle = 101}});
    const qv::PreparedNetwork different = Prepare();
    ASSERT_TRUE(different.fault);
    EXPECT_THAT(different.fault->message, HasSubstr("Azymuty/Boki, wiersz 4"));
    EXPECT_THAT(different.fault->message, HasSubstr("1, 2, 3")) << "every pair at once";
    using enum qv::NetworkTable;
    // Rows come in pairs, two by two. The direction to 3 appears twice because it contradicts both
    // entries of the same angle.
    const std::vector<qv::NetworkRow> pairs{{Edges, 2},  {Edges, 3},      {Directions, 2},
                                            {Angles, 0}, {Directions, 2}, {Angles, 1}};
    EXPECT_EQ(different.fault->rows, pairs);
}

// Each row is given an angle and a length, even where the traverse has no use for them. The two
// traverses have the sides A-B, B-C and D-E, and B alone has a neighbour on either side; C and D
// must not be joined.
TEST_F(NetworkComputation, TraversesGiveSidesAndAnglesBetweenTheirPoints)
{
    const auto add = [&](const char* number, bool isStart) {
        SEQUENCEDATA_STC row;
        row.number = number;
        row.isFirst = isStart;
        row.angle = 200;
        row.length = 100;
        model.Add(row);
    };
    add("A", true);
    add("B", false);
    add("C", false);
    add("D", true);
    add("E", false);
    const QvNetwork network = Prepare().network;
    ASSERT_EQ(network.distances.size(), 3u);
    ASSERT_EQ(network.angles.size(), 1u);
    EXPECT_EQ(network.points[network.angles[0].centre].name, "B");
}

TEST_F(NetworkComputation, MissingMeanErrorsAreAskedForOnceAndEntered)
{
    model.AddFixed({"P", "1", 0, 0});
    model.AddFixed({"P", "2", 0, 100});
    for (const char* to : {"3", "4"})
        model.Add(EDGEDATA_STC{.from = "1", .to = to, .length = 50});
    // The approximate places go to the points that are not fixed, here 3 and 4.
    model.SetApproximate(std::vector<CQvPoint2>{{50, 0}, {0, 50}});
    EXPECT_FALSE(Prepare(qv::NetworkPurpose::Adjustment).fault);
    // Two lengths lack a mean error but one question is asked. The accepted value is written into
    // the model for both, so a later run would find it there.
    ASSERT_EQ(host.questions.size(), 1u);
    EXPECT_THAT(host.questions[0], HasSubstr("1 i 3\nCzy przyjąć wartość domyślną = '0.01' ?"_pl));
    EXPECT_EQ(model.Rows<EDGEDATA_STC>()[1].lengthError, 0.01);

    // The rows filled before are not asked about again. The new one is, and a refusal gives a
    // fault with an empty message, since the user knows what he answered; its row is still named.
    model.Add(EDGEDATA_STC{.from = "2", .to = "3", .length = 50});
    host.answer = qv::Answer::No;
    const auto refused = Prepare(qv::NetworkPurpose::Adjustment);
    ASSERT_TRUE(refused.fault);
    EXPECT_EQ(refused.fault->message, "");
    EXPECT_THAT(refused.fault->rows, ElementsAre(qv::NetworkRow{qv::NetworkTable::Edges, 2}));
}

TEST_F(NetworkComputation, LengthsComeDownToTheEllipsoid)
{
    model.Add(EDGEDATA_STC{.from = "1", .to = "2", .length = 1000});
    // The length shrinks in the ratio of the height to the Earth's radius: 1000 · 300 / 6,378,000
    // is about 0.047 m.
    task.reduction.terrainHeight = 300;
    EXPECT_NEAR(Prepare().network.distances[0].value, 999.9529645, 1e-6);
}

// Places and lengths on the ellipsoid: the projection must be applied once, neither twice nor never.
TEST_F(NetworkComputation, FindsTrueCoordinatesInTheSystem1992)
{
    const CQvUcs ucs = CQvUcs::GetQvUcs("1992").value;
    task.reduction.ucs = ucs;
    // Latitude and longitude are passed in seconds of arc, which is why the degrees are multiplied
    // by 3600 and the offsets of the points are plain seconds.
    const auto place = [&](double north, double east) {
        return ucs.GeodesicBLH2XYZ({52 * 3600 + north, 19 * 3600 + east});
    };
    // The straight distance in space between two places on the ellipsoid. Over 3 km it is shorter
    // than the arc by less than 0.1 mm, so it can stand for the length on the ellipsoid.
    const auto length = [&](const CQvPoint2& a, const CQvPoint2& b) {
        const auto from = ucs.GeocentricBLH2XYZ({ucs.GeodesicXYZ2BLH(a)});
        const auto to = ucs.GeocentricBLH2XYZ({ucs.GeodesicXYZ2BLH(b)});
        return std::hypot(to.x - from.x, to.y - from.y, to.z - from.z);
    };
    // About 3 km near the central meridian, where a kilometre is 70 cm shorter on the map.
    const std::vector<CQvPoint2> truth{place(0, 0), place(0, 150), place(95, 80), place(60, 10)};
    for (std::size_t i = 0; i < 2; ++i)
        model.AddFixed({"P", std::to_string(i), truth[i].x, truth[i].y});
    // Each of the four points sights the other three, so the six sides are measured from both
    // ends. Points 0 and 1 are fixed, 2 and 3 are to be found.
    for (std::size_t from = 0; from < 4; ++from) {
        model.Add(Sight(std::to_string(from)));
        for (std::size_t to = 0; to < 4; ++to) {
            if (to == from)
                continue;
            // Directions are taken from the map, while lengths come from the ellipsoid. If the
            // projection were skipped or applied twice, the lengths would be off by some 70 cm in
            // a kilometre and the limits below would be missed.
            const double azimuth = qv::AzimuthInCc(qv::Difference(truth[from], truth[to])) / 1e4;
            const double measured = length(truth[from], truth[to]);
            DIRECTIONDATA_STC sight = Sight(std::to_string(to), azimuth, std::round(measured * 1e6) / 1e6);
            sight.angleError = 0.0005;
            sight.lengthError = 0.01;
            model.Add(sight);
        }
    }
    const auto approximate = qv::ComputeApproximateCoordinates(model, task);
    ASSERT_TRUE(approximate.IsDone()) << approximate.error.GetMessageExt();
    EXPECT_NEAR(model.ComputedPoints()[0].xApprox, truth[2].x, 0.05);
    const auto adjusted = qv::ComputeAdjustedCoordinates(model, task, results);
    ASSERT_TRUE(adjusted.IsDone()) << adjusted.error.GetMessageExt();
    for (std::size_t i = 0; i < 2; ++i) {
        // The computed points are numbered from 0 without the fixed ones, so their index is two
        // less than in the list of true places.
        EXPECT_NEAR(model.ComputedPoints()[i].xAdjusted, truth[i + 2].x, 0.0005);
        EXPECT_NEAR(model.ComputedPoints()[i].yAdjusted, truth[i + 2].y, 0.0005);
    }
    // Twelve measured lengths become six, one for each pair of points.
    EXPECT_EQ(results.lengths.size(), 6u);
    EXPECT_EQ(results.lengths.front().points[0], "0");
    EXPECT_GT(std::filesystem::file_size(task.report), 1000u);

    CQvReport report("Sieć"_pl, CQvReport::Style::Text);
    qv::ReportNetwork(report, model, results);
    // Coordinates have two decimals here; errors of millimetres must be seen all the same.
    EXPECT_THAT(report.GetResult().value, testing::ContainsRegex("Maksymalny [^=]*= 0\\.[0-9][0-9][0-9][0-9] "));
}

// The point lies far from both, nearly on the line between them, so that they tell little of its way across.
TEST_F(NetworkComputation, MeanErrorsStandAtTheirOwnAxis)
{
    // The new point lies at about (500, 100). The lengths from 1 and 2 are the root of 500² + 100²
    // = 509.902, the one from 3 is 500.
    for (const auto& [number, x, y] : {std::tuple{"1", 0., 0.}, {"2", 1000., 0.}, {"3", 0., 100.}})
        model.AddFixed({"P", number, x, y});
    for (const auto& [from, length] : {std::pair{"1", 509.902}, {"2", 509.902}, {"3", 500.}})
        model.Add(EDGEDATA_STC{.from = from, .to = "4", .length = length, .lengthError = 0.01});
    model.SetApproximate(std::vector<CQvPoint2>{{500, 100}});
    ASSERT_TRUE(qv::ComputeAdjustedCoordinates(model, task, results).IsDone());
    // The three lengths run mostly along x and fix it well. For y they count with 100 / 509.902,
    // or 0.2, and the one from 3 with nothing, which makes its error about six times as large;
    // swapped axes would fail here.
    EXPECT_GT(model.ComputedPoints()[0].my, 3 * model.ComputedPoints()[0].mx);
}

TEST_F(NetworkComputation, AFailureLeavesWhatWasKnown)
{
    model.AddFixed({"P", "1", 0, 0});
    // One fixed point and one length cannot place a second point, so the computation has to fail.
    model.Add(EDGEDATA_STC{.from = "1", .to = "2", .length = 50});
    model.SetApproximate(std::vector<CQvPoint2>{{50, 0}});
    const auto outcome = qv::ComputeApproximateCoordinates(model, task);
    EXPECT_THAT(outcome.error.GetMessage(), HasSubstr("NAWIĄZANIA"_pl));
    // The typed place is still there after the failure, and the input still counts as changed, so
    // nobody takes the old figures for a new result.
    EXPECT_EQ(model.ComputedPoints()[0].xApprox, 50);
    EXPECT_TRUE(model.IsInputChanged());
}

// Readings in both telescope positions, a closing sight, and the side back from the next station.
TEST_F(NetworkComputation, FieldBooksGiveOneValueForWhatWasMeasuredAgain)
{
    const auto sight = [](const char* number, const char* direction, const char* zenith, const char* length) {
        return REGISTERDATA_STC{.kind = RegisterKind::Measured,
                                .distKind = RegisterDistance::Slope,
                                .vertKind = RegisterVertical::Zenith,
                                .number = number,
                                .dist = length,
                                .direction = direction,
                                .vert = zenith};
    };
    const auto station = [](const char* number) {
        return REGISTERDATA_STC{.kind = RegisterKind::Station, .number = number};
    };
    // The line of sight is off by 0.0030 g.
    const qv::Observations records{station("S"),
                                   sight("1", "399.9990", "50", "100"),
                                   sight("2", "100.0030", "100", "80"),
                                   sight("2", "299.9970", "300", "80"),
                                   sight("1", "199.9932", "350", "100"),
                                   sight("3", "10", "100", ""),
                                   station("1"),
                                   sight("S", "0", "100", "70.7207"),
                                   sight("2", "50", "100", "30"),
                                   sight("2", "51", "100", "30")};
    const auto import = qv::AddFieldBookObservations(model, records, {});
    const std::vector<DIRECTIONDATA_STC>& rows = model.Rows<DIRECTIONDATA_STC>();
    // Rows that open a station are counted too: one for S with three points, one for the station 1
    // with three sights.
    ASSERT_EQ(import.directions, 8u);
    EXPECT_TRUE(rows[0].isFirst);
    // The slope of 100 m at 50 grads is 70.7107 m level. From the other end 70.7207 was measured,
    // and the mean of both is 70.7157. It is entered at both ends, and the remark tells the
    // difference of 1 cm.
    EXPECT_NEAR(rows[1].length, 70.7157, 1e-4) << "the mean of there and back";
    EXPECT_EQ(rows[1].length, rows[5].length);
    EXPECT_NEAR(rows[1].angle, 399.9961, 1e-9);
    EXPECT_NEAR(rows[2].angle, 100, 1e-9);
    // The half differences between the positions are 0.0029 and 0.0030 at points 1 and 2. Their
    // mean, 0.00295, is taken off the single reading: 10 - 0.00295.
    EXPECT_NEAR(rows[3].angle, 9.99705, 1e-9) << "sighted once";
    EXPECT_FALSE(qv::IsSet(rows[3].length));
    EXPECT_NEAR(rows[7].angle - rows[6].angle, 1, 1e-9) << "too different for a mean";
    EXPECT_THAT(model.Remarks(), testing::Contains(testing::Field(&qv::NetworkRemark::text,
                                                                  HasSubstr("Bok 1 - S: różnica 0.0100 m"_pl))));
}

// In the afternoon the surveyor comes back to S, and to P, which he takes for another point of that number.
TEST_F(NetworkComputation, SetupsOfOneStationAreJoined)
{
    const auto sight = [](const char* number, const char* direction) {
        return REGISTERDATA_STC{.kind = RegisterKind::Measured, .number = number, .direction = direction};
    };
    const auto station = [](const char* number) {
        return REGISTERDATA_STC{.kind = RegisterKind::Station, .number = number};
    };
    // The second setup on S reads about one grad less throughout. The shift is 0.9996 from point 1
    // and 1.0000 from point 2, so 0.9998 on average, which brings point 3 from 149.0002 to 150. On
    // P the angle between 1 and 2 is 50 grads the first time and 55 the second.
    const qv::Observations records{
        station("S"),     sight("1", "0"),  sight("2", "100"),      station("P"),          sight("1", "0"),
        sight("2", "50"), station("S"),     sight("1", "399.0004"), sight("2", "99.0000"), sight("3", "149.0002"),
        station("P"),     sight("1", "10"), sight("2", "65")};
    for (const char* number : {"1", "2", "S", "P"})
        model.AddFixed({"P", number, number[0] * 10., number[0] * number[0] * 1.});
    (void)qv::AddFieldBookObservations(model, records, {});
    const std::vector<DIRECTIONDATA_STC>& rows = model.Rows<DIRECTIONDATA_STC>();
    // S needs four rows for three points. P has four as well although it sights two, since
    // readings 5 grads apart are not merged; preparation then reports the angle.
    ASSERT_EQ(rows.size(), 4U + 4U);
    EXPECT_EQ(rows[3].number, "3");
    EXPECT_NEAR(rows[3].angle, 150, 1e-9);
    EXPECT_NEAR(std::remainder(rows[1].angle, 400), 0.0001, 1e-9);
    EXPECT_THAT(Prepare().fault->message, HasSubstr("różne wartości kąta"_pl)) << "P is not P";
}

// With a station and a side in common. Each day's readings have their own small errors.
TEST_F(NetworkComputation, TheBooksOfTwoDaysMakeOneNetwork)
{
    // The circle was set differently on each day, so the angles must be compared: 100.0004 and
    // 112.0011 - 12 = 100.0011 agree within 0.0007 grads. The lengths differ by 6 mm.
    for (const auto& [first, second, length] :
         {std::tuple{"0", "100.0004", "158.127"}, std::tuple{"12", "112.0011", "158.121"}}) {
        const qv::Observations day{{.kind = RegisterKind::Station, .number = "P"},
                                   {.kind = RegisterKind::Measured, .number = "1", .direction = first},
                                   {.kind = RegisterKind::Measured,
                                    .distKind = RegisterDistance::Horizontal,
                                    .number = "Q",
                                    .dist = length,
                                    .direction = second}};
        (void)qv::AddFieldBookObservations(model, day, {});
    }
    const qv::PreparedNetwork prepared = Prepare();
    ASSERT_FALSE(prepared.fault) << prepared.fault->message;
    ASSERT_EQ(prepared.network.distances.size(), 1u);
    EXPECT_NEAR(prepared.network.distances[0].value, 158.124, 1e-9);
}

// Readings of a 5" instrument, in both positions and with the circle turned for the second set.
TEST_F(NetworkComputation, ABookTellsItselfHowWellItWasMeasured)
{
    constexpr int targets = 7;
    // Fixed figures instead of random ones make each run the same. The step of 7 through ten
    // entries visits all of them in a mixed order, so neighbouring readings do not get
    // neighbouring errors.
    const double noise[] = {0.0011, -0.0019, 0.0027, -0.0008, 0.0016, -0.0024, 0.0003, -0.0014, 0.0021, -0.0030};
    for (const bool isTurned : {false, true})
        for (const double gross : {0.0, 0.15}) {
            qv::Observations records{{.kind = RegisterKind::Station, .number = "S"}};
            std::size_t reading = 0;
            for (const double turn : {0.0, isTurned ? 100.0 : 0.0})
                for (const double face : {0.0, 200.0})
                    for (int target = 0; target < targets; ++target, ++reading) {
                        // Reading 10 is target 3 in the second position of the first set, as
                        // readings 0 to 6 belong to the first position. One gross error of 0.15
                        // grads goes there.
                        const double wrong = reading == 10 ? gross : 0;
                        const double direction = target * 50 + turn + face + noise[reading * 7 % 10] + wrong;
                        // An error below zero at target 0 would give a negative direction; adding
                        // 400 first brings -0.0019 to 399.9981.
                        records.push_back({.kind = RegisterKind::Measured,
                                           .vertKind = RegisterVertical::Zenith,
                                           .number = std::to_string(target),
                                           .direction = std::to_string(std::fmod(direction + 400, 400)),
                                           .vert = face > 0 ? "300" : "100"});
                    }
            // A sight without a point number cannot enter the network, but it must be told as a
            // loss and not dropped silently.
            records.push_back({.kind = RegisterKind::Measured, .direction = "7", .vert = "100"});
            // The import adds to what the model already holds, so each of the four runs starts
            // from an empty one.
            model = qv::NetworkModel();
            const auto import = qv::AddFieldBookObservations(model, records, {});
            EXPECT_THAT(import.loss, HasSubstr("bez numeru punktu: 1"));
            const std::vector<DIRECTIONDATA_STC>& rows = model.Rows<DIRECTIONDATA_STC>();
            // Four readings of a target become one row. The one with the gross error is left out
            // of the mean and gets a second row for target 3, which is row 5.
            ASSERT_EQ(rows.size(), 1u + targets + (gross > 0)) << isTurned << gross;
            for (const DIRECTIONDATA_STC& row : rows)
                if (!row.isFirst && &row != &rows[5]) {
                    // The remainder brings differences close to 400 back to zero, as for target 0
                    // when its mean falls just below 400.
                    EXPECT_NEAR(std::remainder(row.angle - 50 * std::stoi(row.number), 400), 0, 0.003);
                }
            EXPECT_EQ(Prepare().fault.has_value(), gross > 0) << "nobody but the surveyor knows which one is right";
        }
}

// Both positions of a 5" instrument.
TEST_F(NetworkComputation, AFreeStationIsTooShortToTellHowWellItWasMeasured)
{
    const auto directionsAfter = [this](const char* last) {
        qv::Observations records{{.kind = RegisterKind::Station, .number = "S"}};
        // Taking 200 grads off the second position leaves differences of 0.0020, -0.0076 and
        // 0.0061 grads between the positions. They are large beside each other, but three targets
        // are too few to judge one of them as wrong.
        const std::pair<const char*, const char*> readings[] = {{"1", "182.2149"}, {"2", "273.0832"}, {"3", "74.8220"},
                                                                {"3", "274.8159"}, {"2", "73.0908"},  {"1", last}};
        // The first three sights are made while the list has one to three records, so they get the
        // zenith angle of the first position and the last three that of the second.
        for (const auto& [number, direction] : readings)
            records.push_back({.kind = RegisterKind::Measured,
                               .vertKind = RegisterVertical::Zenith,
                               .number = number,
                               .direction = direction,
                               .vert = records.size() > 3 ? "300" : "100"});
        model = qv::NetworkModel();
        return qv::AddFieldBookObservations(model, records, {}).directions;
    };
    // One row for the station and three for the points. With the other last reading the positions
    // differ by 0.048 grads at point 1, so both are kept and make a fifth row.
    EXPECT_EQ(directionsAfter("382.2129"), 4u);
    EXPECT_EQ(directionsAfter("382.2629"), 5u) << "sighted beside the point";
}

TEST_F(NetworkComputation, ABookTakesNothingFromThePointsThatItNames)
{
    model.AddFixed({"SZC", "1", 10, 20});
    const auto sight = [](const char* number) {
        return REGISTERDATA_STC{
            .kind = RegisterKind::Measured, .code = "POM", .number = number, .dist = "30", .direction = "5"};
    };
    const auto station = [](const char* number) {
        return REGISTERDATA_STC{.kind = RegisterKind::Station, .number = number};
    };
    const qv::Observations records{station("2"), sight("1"), station("1"), sight("2")};
    // The book gives point 1 another code than the list of fixed points. This must raise no
    // question; the callback fails the test if it is called at all.
    qv::AddFieldBookObservations(model, records, [](const std::string& question) {
        ADD_FAILURE() << question;
        return qv::ConflictAnswer::Replace;
    });
    EXPECT_THAT(model.FixedPoints(), ElementsAre(CONSTPNT_STC{"SZC", "1", 10, 20}));
    // Point 2 is new, so it does take its code from the book.
    EXPECT_EQ(model.ComputedPoints()[0].code, "POM");

    // Entered by hand, the same difference is a conflict: without instructions the model asks. On
    // Replace the new code is taken, while the coordinates, which are not given, stay 10 and 20.
    EXPECT_EQ(model.AddFixed({"POM", "1"}).outcome, qv::NetworkChange::Outcome::Ask);
    model.AddFixed({"POM", "1"}, {}, qv::OnConflict::Replace);
    EXPECT_THAT(model.FixedPoints(), ElementsAre(CONSTPNT_STC{"POM", "1", 10, 20}));
}

TEST_F(NetworkComputation, ARemarkGoesWithItsObservations)
{
    // The direction back was typed, and is another one.
    for (const DIRECTIONDATA_STC& row : {Sight("S"), Sight("1", 10), Sight("1"), Sight("S", 20)})
        model.Add(row);
    // Both remarks speak of S and 1, one of the direction and one of the side. The sight back from
    // 1 to S remains in the model, yet it must not keep them alive.
    model.AddRemarks(std::vector<qv::NetworkRemark>{{"S", "1", "Kierunek S - 1"}, {"S", "1", "Bok S - 1", true}});
    model.Remove<DIRECTIONDATA_STC>(std::vector<std::size_t>{0, 1});
    // The same pair is entered again with another direction. Remarks on the old reading would be
    // false here, so they must not return.
    model.Add(Sight("S"));
    model.Add(Sight("1", 20));
    EXPECT_TRUE(model.Remarks().empty());
}

TEST_F(NetworkComputation, WhatNothingControlsIsNotShownAsExact)
{
    // Two lengths of 70 m determine the two coordinates of point 3 and nothing more. It lies
    // halfway between the fixed points, at y = 50.
    model.AddFixed({"P", "1", 0, 0});
    model.AddFixed({"P", "2", 0, 100});
    for (const char* from : {"1", "2"})
        model.Add(EDGEDATA_STC{.from = from, .to = "3", .length = 70, .lengthError = 0.01});
    model.SetApproximate(std::vector<CQvPoint2>{{50, 50}});
    ASSERT_TRUE(qv::ComputeAdjustedCoordinates(model, task, results).IsDone());
    EXPECT_NEAR(model.ComputedPoints()[0].yAdjusted, 50, 1e-4);
    // Without a surplus measurement the residuals are zero whatever the lengths are, and errors
    // derived from them would look perfect. They stay unset, and the text says instead that
    // nothing checks the result.
    EXPECT_FALSE(qv::IsSet(model.ComputedPoints()[0].mp));
    EXPECT_FALSE(qv::IsSet(results.unitError));
    EXPECT_THAT(qv::LargestErrorText(model), HasSubstr("nic nie kontroluje"));
}
