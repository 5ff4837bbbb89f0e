/*
 * Field records are built as text, computed in place and compared with figures that can be checked
 * by hand. ComputeTacheometry orients a station by its references, then writes coordinates,
 * heights and errors into the same records, while its result carries messages and counts. The
 * tests therefore look up records by their index, and a station's sights must follow it in the
 * list. MergeRecords and CommonPlace, tested at the end, join records and places that describe the
 * same point.
 */
#include "core/fieldbook/merging.h"
#include "core/fieldbook/places.h"
#include "core/fieldbook/tacheometry.h"
#include "qvcommon/text/codepage.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

// The height is 100 for each station made here, so the heights expected below are 100 plus a
// difference. A test that needs another height changes the field afterwards. X points north and y
// east.
REGISTERDATA_STC Station(std::string number, std::string x, std::string y)
{
    return {.kind = RegisterKind::Station, .number = number, .x = x, .y = y, .h = "100"};
}

// A direction and coordinates are enough to orient a station. Distance and height stay empty, so
// nothing is compared with them until a test fills them in.
REGISTERDATA_STC Reference(std::string number, std::string x, std::string y, std::string direction)
{
    return {.kind = RegisterKind::Reference, .number = number, .direction = direction, .x = x, .y = y};
}

// The distance is already horizontal and there is no vertical reading, so such a point gets
// coordinates from it directly. Tests change distKind and vertKind to try the other cases.
REGISTERDATA_STC Point(std::string number, std::string direction, std::string dist)
{
    return {.kind = RegisterKind::Measured,
            .distKind = RegisterDistance::Horizontal,
            .number = number,
            .dist = dist,
            .direction = direction};
}

// A field without a number gives -1, which fails the comparisons below instead of passing as a
// coordinate of zero.
double X(const REGISTERDATA_STC& record)
{
    return qv::NumberIn(record.x).value_or(-1);
}

double Y(const REGISTERDATA_STC& record)
{
    return qv::NumberIn(record.y).value_or(-1);
}

} // namespace

// A lies at an azimuth of 0.0079 / 1000 rad, or 0.0005 grads, and B at 399.9999. A plain mean of
// the two would be about 200 and turn the station south, with point 1 at x = -100. The mean taken
// across zero is 0.0002.
TEST(Tacheometry, AStationOrientedNearNorthLooksNorth)
{
    // Both known points lie due north; the readings differ by 0.0006 grads across zero.
    qv::Observations records{Station("S", "0", "0"), Reference("A", "1000", "0.0079", "0"),
                             Reference("B", "1000", "-0.0016", "0"), Point("1", "0", "100")};
    const qv::TacheometryResult result = qv::ComputeTacheometry(records, {});
    EXPECT_TRUE(result.isComputed);
    EXPECT_NEAR(X(records[3]), 100, 1e-4);
    // The mean of 0.0002 lies 0.0003 below the value from A and as much above the one from B,
    // hence the two signs. Results are texts of eight characters, and the comparison includes the
    // blanks that fill them up.
    EXPECT_EQ(records[0].mpv, "0.0003  ");
    EXPECT_EQ(records[1].mpv, "-0.0003 ");
    EXPECT_EQ(records[2].mpv, "0.0003  ");
    EXPECT_EQ(records[3].mp, "0.0004  ");
}

// The first setup has two references that disagree by 0.01 grads; the second has a single one,
// which nothing can contradict. So a strict limit can fail the first setup alone.
TEST(Tacheometry, PointsOfBadStationsAreNotComputedAndOldResultsGo)
{
    const qv::Observations measured{
        Station("S", "0", "0"), Reference("A", "100", "0", "0"), Reference("B", "0", "100", "100.01"),
        Point("1", "50", "10"), Station("S", "0", "0"),          Reference("A", "100", "0", "0"),
        Point("2", "50", "10")};
    qv::Observations records = measured;
    // Each reference is 0.005 grads off the mean orientation, which also makes the mean error of
    // that mean 0.005: within a limit of 0.01, beyond one of 0.001.
    EXPECT_EQ(qv::ComputeTacheometry(records, {}, 0.01).stationsOverLimit, 0u);
    EXPECT_GT(X(records[3]), 0);
    const qv::Observations once = records;
    (void)qv::ComputeTacheometry(records, {}, 0.01);
    // Coordinates written by the first run must not count as typed ones in the second, or they
    // would be kept when the station later fails.
    EXPECT_EQ(records, once) << "a second run changes nothing";

    EXPECT_EQ(qv::ComputeTacheometry(records, {}, 0.001).stationsOverLimit, 1u);
    EXPECT_EQ(records[3].x, "");
    // Point 2 belongs to the second setup and keeps its coordinates, as the limit is applied
    // station by station.
    EXPECT_GT(X(records[6]), 0);

    // This reference belongs to the first setup, yet the point of the second one loses its result
    // as well: with such a record no old result may stay in the list.
    records[1].direction.clear();
    EXPECT_THAT(qv::ComputeTacheometry(records, {}).messages, SizeIs(1));
    EXPECT_EQ(records[6].x, "") << "what an earlier run computed would be stored as new";
}

// An empty field says that a reading is missing, while an asterisk marks a point whose readings
// give no usable length. Coordinates that somebody typed are left as they are.
TEST(Tacheometry, WhatCannotBeComputedStaysEmpty)
{
    qv::Observations records{Station("S", "0", "0"), Reference("A", "100", "0", "0"), Point("1", "50", ""),
                             Point("2", "50", "10"), Point("3", "50", "10"),          Point("4", "50", "10")};
    // A slope of 10 m cannot climb 11 m: the horizontal length would be the root of 100 - 121.
    records[3].distKind = RegisterDistance::Slope;
    records[3].vertKind = RegisterVertical::HeightDifference;
    records[3].vert = "11";
    records[4].x = "7";
    records[4].y = "8";
    // The height needs no length here: 100 - 2.5 = 97.5. The place follows from 10 m at 50 grads,
    // so y is 10 · sin 45° = 7.071068.
    records[5].vertKind = RegisterVertical::HeightDifference;
    records[5].vert = "-2.5";
    records.push_back(Point("5", "50", "10"));
    // This is point 5, added last. A zenith angle of 0 would shrink the slope to 10 · sin 0 = 0 m
    // and put the point on the station itself.
    records[6].distKind = RegisterDistance::Slope;
    records[6].vertKind = RegisterVertical::Zenith;
    records[6].vert = "0.0000";
    (void)qv::ComputeTacheometry(records, {});
    EXPECT_EQ(records[2].x, "") << "no distance: not on the station";
    EXPECT_EQ(records[3].x, "*") << "shorter than it is high";
    EXPECT_EQ(records[4].x, "7") << "typed";
    EXPECT_EQ(records[6].x, "*") << "no vertical angle: not on the station";
    EXPECT_EQ(records[5].h, "97.500000");
    EXPECT_NEAR(Y(records[5]), 7.071068, 1e-6);
}

// With the direction 0 the whole horizontal length shows in x. The three lengths are the root of
// 50² - 30² = 40, then 50 · sin 30° = 25, and 50 · cos 30° = 43.30127, as 33.3333333 grads are 30
// degrees. Two of the verticals are negative, since the sign must not matter to the length.
TEST(Tacheometry, SlopeDistancesBecomeHorizontalOnes)
{
    struct Case
    {
        RegisterVertical kind;
        const char* vertical;
        double distance; // of a slope of 50 metres
    };
    for (const Case& test :
         {Case{RegisterVertical::HeightDifference, "-30", 40}, Case{RegisterVertical::Zenith, "33.3333333", 25},
          Case{RegisterVertical::Elevation, "-33.3333333", 43.30127}}) {
        qv::Observations records{Station("S", "0", "0"), Reference("A", "100", "0", "0"), Point("1", "0", "50")};
        records[2].distKind = RegisterDistance::Slope;
        records[2].vertKind = test.kind;
        records[2].vert = test.vertical;
        (void)qv::ComputeTacheometry(records, {});
        EXPECT_NEAR(X(records[2]), test.distance, 1e-5) << test.vertical;
    }
}

// In the second position the direction is 200 grads further, a zenith angle z reads 400 - z and an
// elevation e reads 200 - e. So 80 and 320 are one line of sight, as are 20 and 180.
TEST(Tacheometry, ReadingsOfTheSecondTelescopePositionTellTheSame)
{
    struct Case
    {
        RegisterDistance lengths;
        RegisterVertical angles;
        const char* first;
        const char* second;
    };
    for (const Case& test : {Case{RegisterDistance::Slope, RegisterVertical::Zenith, "80", "320"},
                             Case{RegisterDistance::Slope, RegisterVertical::Elevation, "20", "180"},
                             Case{RegisterDistance::Horizontal, RegisterVertical::Zenith, "80", "320"}}) {
        // A lies at azimuth 0 and reads 10, so the reading 110 means azimuth 100, due east, and
        // the whole length shows in y.
        qv::Observations records{Station("S", "0", "0"), Reference("A", "100", "0", "10"),
                                 Reference("A", "100", "0", "210"), Point("1", "110", "50"), Point("1", "310", "50")};
        for (std::size_t i = 1; i < records.size(); ++i) {
            REGISTERDATA_STC& record = records[i];
            record.distKind = test.lengths;
            record.vertKind = test.angles;
            // Odd indexes are readings of the first position and even ones of the second, which
            // fits the order of the list above; a record inserted there would swap the pairs.
            record.vert = i % 2 != 0 ? test.first : test.second;
            // Equal heights of instrument and target cancel out, so the heights below depend on
            // the angle and the length.
            record.instrHeight = record.targetHeight = "1.5";
        }
        (void)qv::ComputeTacheometry(records, {});
        // Taken without the turn of 200 grads, the two readings of A would contradict each other
        // and the error could not be zero.
        EXPECT_EQ(records[0].mpv, "0.0000  ");
        // A zenith angle of 80 grads is 72 degrees: its sine 0.9510565 reduces the slope, and its
        // cotangent 0.3249197 turns the horizontal length into the rise.
        const double length = test.lengths == RegisterDistance::Slope ? 50 * 0.9510565 : 50;
        for (std::size_t i : {3, 4}) {
            EXPECT_NEAR(Y(records[i]), length, 1e-5);
            EXPECT_NEAR(qv::NumberIn(records[i].h).value_or(-1), 100 + length * 0.3249197, 1e-5);
        }
    }
}

// Three things vary: the direction to B, the measured distance to A and the limit. The coordinates
// put A at 100 m and B at 100 grads, so the arguments show directly how far the readings are off.
TEST(Tacheometry, ContradictionsAreToldWithoutALimit)
{
    const auto messages = [](const char* direction, const char* distance, std::optional<double> limit = {}) {
        qv::Observations records{Station("S", "0", "0"), Reference("A", "100", "0", "0"),
                                 Reference("B", "0", "100", direction), Point("1", "50", "10")};
        records[1].distKind = RegisterDistance::Horizontal;
        records[1].dist = distance;
        const qv::TacheometryResult result = qv::ComputeTacheometry(records, {}, limit);
        EXPECT_TRUE(result.isComputed);
        EXPECT_FALSE(result.isPlaceMissing);
        return result.messages.size();
    };
    // Differences of 0.05 grads and 0.2 m pass without a word. A direction off by 0.15 grads is
    // told, and so is a distance off by 12 m.
    EXPECT_EQ(messages("100.05", "100.2"), 0u);
    EXPECT_EQ(messages("100.15", "100.2"), 1u);
    EXPECT_EQ(messages("100.05", "112"), 1u) << "another point than the one that was sighted";
    EXPECT_EQ(messages("100.15", "100.2", 0.01), 0u) << "the limit tells";
}

// Many recorders do not tell references from details. The station behind waits for the one that nobody has oriented.
TEST(Tacheometry, StationsWithoutAReferenceAreNamedWhilePointsWaitForThem)
{
    constexpr RegisterKind Measured = RegisterKind::Measured, Known = RegisterKind::Reference;
    // The result lists the indexes of stations in the records: 0 is A and 3 is C. Both arguments
    // set the kind of the sight by which a station could be oriented, first B from A, then A from
    // C.
    const auto computed = [](RegisterKind backsight, RegisterKind next) {
        qv::Observations records{Station("A", "0", "0"), Point("B", "0", "100"), Point("1", "50", "10"),
                                 Station("C", "", ""),   Point("A", "0", "100"), Point("2", "50", "10")};
        records[1].kind = backsight;
        records[1].x = "100";
        records[1].y = "0";
        records[4].kind = next;
        return qv::ComputeTacheometry(records, {}).withoutReference;
    };
    // C has no coordinates of its own in any of the three cases. Once its sight to A counts as a
    // reference it is no longer named, even without a place.
    EXPECT_THAT(computed(Measured, Measured), ElementsAre(0, 3));
    EXPECT_THAT(computed(Known, Measured), ElementsAre(3));
    EXPECT_THAT(computed(Known, Known), IsEmpty());
}

// A resection gave its place.
TEST(Tacheometry, AStationWithoutHeightHearsItFromItsReferences)
{
    qv::Observations records{Station("S", "0", "0"), Reference("A", "100", "0", "0"), Reference("B", "0", "100", "100"),
                             Point("1", "50", "100")};
    records[0].h.clear();
    // Each reference gives the station a height of its own: 201.25 - 1.25 = 200.00 and 201.27 -
    // 1.25 = 200.02. The message tells their mean, 200.010, and their difference, 0.020.
    for (const auto& [i, height] : {std::pair{1, "201.25"}, {2, "201.27"}}) {
        records[i].distKind = RegisterDistance::Horizontal;
        records[i].dist = "100";
        records[i].vertKind = RegisterVertical::HeightDifference;
        records[i].vert = "1.25";
        records[i].h = height;
    }
    EXPECT_THAT(qv::ComputeTacheometry(records, {}).messages,
                testing::Contains(testing::HasSubstr("(2) wynika 200.010 m, różnica 0.020 m"_pl)));
}

// Its sighting from another station may have the wrong target height: it is told, and the surveyor types it.
TEST(Tacheometry, AStationWithoutHeightGivesNoHeights)
{
    qv::Observations records{Station("S", "0", "0"),   Reference("A", "0", "100", "100"), Point("T", "0", "100"),
                             Station("T", "100", "0"), Reference("S", "0", "0", "200"),   Point("1", "0", "50")};
    // The first station measures T at 100 + 2.5 = 102.5, but that height stays with the sight and
    // is not copied to the setup on T.
    records[3].h.clear();
    records[2].vertKind = records[5].vertKind = RegisterVertical::HeightDifference;
    records[2].vert = records[5].vert = "2.5";
    (void)qv::ComputeTacheometry(records, {});
    EXPECT_EQ(records[2].h, "102.500000");
    EXPECT_EQ(records[3].h, "");
    // The place does not depend on the height: T stands at x = 100, the reading of S orients it to
    // north, and 50 m further is 150.
    EXPECT_NEAR(X(records[5]), 150, 1e-6);
    EXPECT_EQ(records[5].h, "");
}

TEST(Tacheometry, HeightsAndNumbersThatContradictKnownPointsAreTold)
{
    // The arguments are the heights of the station and of A, and the number given to the detail.
    // The detail itself lies at 50 grads and 100 m, about (70.7, 70.7), far from A and B alike.
    const auto messages = [](const char* stationHeight, const char* referenceHeight, const char* number) {
        qv::Observations records{Station("S", "0", "0"), Reference("A", "100", "0", "0"),
                                 Reference("B", "0", "100", "100"), Point(number, "50", "100")};
        records[0].h = stationHeight;
        records[1].distKind = RegisterDistance::Horizontal;
        records[1].dist = "100";
        records[1].h = referenceHeight;
        // A level sight with equal heights of instrument and target gives the target the height of
        // the station, so the height typed for A can be compared with 100 directly.
        for (const std::size_t i : {1, 3}) {
            records[i].vertKind = RegisterVertical::Zenith;
            records[i].vert = "100";
            records[i].instrHeight = records[i].targetHeight = "1.5";
        }
        return qv::ComputeTacheometry(records, {}).messages.size();
    };
    // A difference of 5 cm is let pass and one of 17 cm is told. An empty height of the reference
    // leaves nothing to compare.
    EXPECT_EQ(messages("100", "100.05", "1"), 0u);
    EXPECT_EQ(messages("100", "", "1"), 0u);
    EXPECT_EQ(messages("100", "100.17", "1"), 1u) << "another system of heights";
    EXPECT_EQ(messages("", "100", "1"), 2u) << "no point gets a height, though the station's is known";
    EXPECT_EQ(messages("100", "100", "B"), 1u) << "B lies elsewhere";
    EXPECT_EQ(messages("100", "100", "S"), 0u) << "nobody sights the point that he stands on";

    // A known point sighted as a detail, to be sure.
    qv::Observations records{Station("S", "0", "0"), Reference("A", "100", "0", "0"), Point("A", "0", "100")};
    // The sight gives A a height of 100 + 5 = 105, and its place agrees with the reference. So the
    // count depends on the height alone: 104 is a metre off, and an empty one is not compared.
    records[2].vertKind = RegisterVertical::HeightDifference;
    records[2].vert = "5";
    for (const auto& [height, count] : {std::pair{"105", 0u}, std::pair{"104", 1u}, std::pair{"", 0u}}) {
        records[1].h = height;
        EXPECT_THAT(qv::ComputeTacheometry(records, {}).messages, SizeIs(count)) << height;
    }
}

// The horizontal length of 1000 m becomes 999.923 m on the map. The zenith angle of 50 grads has a
// cotangent of 1, so the rise is the length itself: 1000 m from the measured one, but 999.923 m if
// the reduced one were used by mistake.
TEST(Tacheometry, LengthsFollowTheProjectionAndHeightsDoNot)
{
    const CQvUcs ucs = CQvUcs::GetQvUcs("2000_18").value;
    qv::Observations records{Station("S", "5700000", "6500000"), Reference("A", "5701000", "6500000", "0"),
                             Point("1", "0", "1000")};
    records[2].vertKind = RegisterVertical::Zenith;
    records[2].vert = "50";
    records[2].instrHeight = records[2].targetHeight = "1.5";
    (void)qv::ComputeTacheometry(records, ucs);
    EXPECT_NEAR(X(records[2]), 5700999.923, 0.001); // the scale of the central meridian is 0.999923
    EXPECT_NEAR(qv::NumberIn(records[2].h).value_or(0), 1100, 0.001);
}

// A record that has only coordinates and one that has only a direction complete each other. The
// numbers match although one is written A and the other a.
TEST(Merging, JoinsPiecesAndKeepsSecondSightings)
{
    REGISTERDATA_STC place = Reference("A", "1", "2", "");
    REGISTERDATA_STC sighting = Reference("a", "", "", "10");
    sighting.targetHeight = "1.5";
    qv::Observations merged = qv::MergeRecords({place, sighting});
    ASSERT_THAT(merged, SizeIs(1));
    EXPECT_EQ(merged[0].direction, "10");
    EXPECT_EQ(merged[0].targetHeight, "1.5");

    // The first sighting already has a direction, so 210 cannot fill a gap and becomes a record of
    // its own. The two points without a number are equal in every field but stay apart, which
    // makes four.
    const REGISTERDATA_STC again = Reference("A", "", "", "210");
    merged = qv::MergeRecords({place, sighting, again, Point("", "1", "1"), Point("", "1", "1")});
    ASSERT_THAT(merged, SizeIs(4));
    EXPECT_EQ(merged[1].direction, "210");
    EXPECT_EQ(merged[1].x, "1") << "coordinates are the same for every sighting";
}

// Some recorders write the angles of a sighting first and its length on a later line.
TEST(Merging, ALengthKeepsItsKind)
{
    // The kind of distance has to come from the record that brings the length. With the None of
    // the first record, the 50 m could no longer be told from a horizontal length.
    REGISTERDATA_STC angle = Point("1", "20", ""), length = Point("1", "", "50");
    angle.distKind = RegisterDistance::None;
    length.distKind = RegisterDistance::Slope;
    const qv::Observations merged = qv::MergeRecords({Station("S", "0", "0"), angle, length});
    ASSERT_THAT(merged, SizeIs(2));
    EXPECT_EQ(merged[1].dist, "50");
    EXPECT_EQ(merged[1].distKind, RegisterDistance::Slope);
}

TEST(Places, AHeightOfTheSecondRecordCountsToo)
{
    // The records lie 1 cm apart and count as one place. Its coordinates come from the first
    // record, its height from the first one that has any.
    const std::vector<qv::PointPlace> places{{"100", "200", ""}, {"100.01", "200", "181.9"}};
    const auto common = qv::CommonPlace(places);
    ASSERT_TRUE(common);
    EXPECT_EQ(common->x, "100");
    EXPECT_EQ(common->h, "181.9");
}

// The last sight before a move goes to the next station, and numbers of details come again elsewhere.
TEST(Merging, ASightingIsNeitherAStationNorANamesake)
{
    // T is sighted before the instrument moves there, and the detail S has the number of the
    // station it is measured from. Joined by number, both would vanish into station records.
    const REGISTERDATA_STC forward = Point("T", "20", "100");
    const REGISTERDATA_STC named = Point("S", "30", "50");
    const qv::Observations measured{
        Station("S", "0", "0"),      named, forward, Station("T", "100", "0"), Reference("S", "", "", "300"),
        Reference("K", "7", "8", "")};
    const qv::Observations merged = qv::MergeRecords(measured);
    // Six records go in and six come out, but K moves to the front, so the others stand one place
    // later than in the input. The reference S takes its coordinates from the station S.
    ASSERT_THAT(merged, SizeIs(6));
    EXPECT_EQ(merged[0].number, "K") << "typed into the instrument, sighted by no station";
    EXPECT_EQ(merged[2], named);
    EXPECT_EQ(merged[3], forward);
    EXPECT_EQ(merged[5].x, "0") << "a station is a known point";
}
