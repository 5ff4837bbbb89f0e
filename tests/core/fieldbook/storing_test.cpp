/*
 * Runs field records through the steps that turn them into map points and checks what each step
 * reports. CheckMeasuredCodes looks at the codes, CompleteCoordinates fills known points from the
 * list or the map, ComputeTacheometry works out the sighted ones, and StoreMeasuredPoints writes
 * to the database. The records vector is the shared state: the last three change it in place, and
 * their results name records by index. A test that passes the same vector twice therefore checks a
 * repeated or corrected run, while one that assigns fresh records checks a new list against the
 * same map.
 */
#include "../database/databasefixture.h"
#include "../exchange/jobfixture.h"
#include "core/attributes/attributes.h"
#include "core/attributes/precincts.h"
#include "core/fieldbook/completion.h"
#include "core/fieldbook/storing.h"
#include "core/fieldbook/tacheometry.h"
#include "core/selection/numberedpoints.h"
#include "qvcommon/text/codepage.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

// Builds the usual input of these tests, a measured record with its coordinates as text. Fields
// not named here keep their defaults, so a test that needs a height or a height source sets it
// afterwards.
REGISTERDATA_STC Point(std::string code, std::string number, std::string x, std::string y)
{
    return {.kind = RegisterKind::Measured, .code = code, .number = number, .x = x, .y = y};
}

class FieldBookStoringTest : public DatabaseTest
{
};

} // namespace

TEST_F(FieldBookStoringTest, EveryPointIsStoredOnce)
{
    // Record 1 repeats record 0 in another letter case and 2 cm away, so it counts as the same
    // point. Records 2 and 3 have no number and lie apart, so both are points of their own. Record
    // 4 is a station and is not stored as a measured point.
    qv::Observations records{Point("STONE", "1", "5000.5", "6000"),
                             Point("stone", "1", "5000.52", "6000"),
                             Point("STONE", "", "10", "10"),
                             Point("STONE", "", "20", "20"),
                             {.kind = RegisterKind::Station, .code = "STONE", .number = "S", .x = "3", .y = "3"}};
    records[2].h = "101.5";
    const qv::StoredFieldBook result = qv::StoreMeasuredPoints(database, records, {});
    EXPECT_THAT(result.stored, ElementsAre(0, 2, 3));
    EXPECT_THAT(result.refused, IsEmpty());
    EXPECT_THAT(result.shortened, ElementsAre(2)) << "stones have no height";
    // A second run over the same records must add nothing, or each repeated command would double
    // the points.
    EXPECT_THAT(qv::StoreMeasuredPoints(database, records, {}).stored, ElementsAre());
    const auto found = database.FindByNumber(Code("STONE"), "1");
    ASSERT_THAT(found, SizeIs(1));
    // The first sighting gives the position; the repeated one at 5000.52 neither moves nor
    // averages it.
    EXPECT_EQ(Get(found[0]).position, CQvPoint2(5000.5, 6000));
}

TEST_F(FieldBookStoringTest, RefusedPointsAreNamedAndTheOthersStored)
{
    JobData job = database.GetJob();
    // With this coordinate system set, x 5000 and y 6000 are refused, while 5700000 and 6500000
    // are accepted. The job has to be set before storing for this to count.
    job.ucs = CQvUcs::GetQvUcs("2000_18").value;
    database.SetJob(job);
    qv::Observations records{Point("STONE", "1", "5000", "6000"), Point("STONE", "2", "5700000", "6500000")};
    const qv::StoredFieldBook result = qv::StoreMeasuredPoints(database, records, {});
    EXPECT_THAT(result.stored, ElementsAre(1));
    ASSERT_THAT(result.refused, SizeIs(1));
    EXPECT_EQ(result.refused[0].record, 0u);
    // A refused record must stay without an object, so that nothing takes it for a stored one.
    EXPECT_FALSE(records[0].object);
}

// The next day's numbers begin with 1 again.
TEST_F(FieldBookStoringTest, PointsOfTheMapCountOnlyWhereTheyLie)
{
    const qv::Observations day{Point("STONE", "1", "5000", "6000"), Point("STONE", "2", "5000", "6010")};
    qv::Observations records = day;
    ASSERT_THAT(qv::StoreMeasuredPoints(database, records, {}).stored, SizeIs(2));
    // Same numbers, but 40 m further on: they are new points, and neither similar to the old ones
    // nor refused because of their numbers.
    records = {Point("STONE", "1", "5040", "6000"), Point("STONE", "2", "5040", "6010")};
    EXPECT_FALSE(qv::HasSimilarPoints(database, records));
    EXPECT_THAT(qv::StoreMeasuredPoints(database, records, {}).stored, SizeIs(2));

    // The first list once more, with another new point.
    records = day;
    // The copy of day carries nothing over from the first storing, so its two points are
    // recognised by number and place alone. Only record 2 is new, which makes 2 + 2 + 1 = 5 stones
    // on the map.
    records.push_back(Point("STONE", "3", "5000", "6020"));
    EXPECT_TRUE(qv::HasSimilarPoints(database, records));
    EXPECT_THAT(qv::StoreMeasuredPoints(database, records, {.skipSimilar = true}).stored, ElementsAre(2));
    EXPECT_THAT(database.GetObjectsOfCode(Code("STONE")), SizeIs(5));

    // What he left out stays out, until it comes to lie elsewhere.
    EXPECT_FALSE(qv::HasSimilarPoints(database, records));
    // skipSimilar is not given this time, and still the two points left out before are not stored:
    // the earlier choice outlasts the call.
    EXPECT_THAT(qv::StoreMeasuredPoints(database, records, {}).stored, IsEmpty());
    // A shift of 2 cm, from 6010 to 6010.02, is enough to end that choice for record 1. Record 0
    // has not moved and stays out.
    records[1].y = "6010.02";
    EXPECT_TRUE(qv::HasSimilarPoints(database, records));
    EXPECT_THAT(qv::StoreMeasuredPoints(database, records, {}).stored, ElementsAre(1));
}

// Numbers that begin again at each station must not cost the points of the second one.
TEST_F(FieldBookStoringTest, ANumberThatComesAgainElsewhereIsNamed)
{
    qv::Observations records{Point("STONE", "1", "5000", "6000"), Point("STONE", "1", "5001", "6000")};
    // The first pass stores record 0 and refuses record 1, which lies 1 m away under the same
    // number. The second pass has nothing left to store but must name record 1 again, or the loss
    // would go unnoticed after a repeat.
    for (const std::size_t stored : {1, 0}) {
        const qv::StoredFieldBook result = qv::StoreMeasuredPoints(database, records, {});
        EXPECT_THAT(result.stored, SizeIs(stored));
        ASSERT_THAT(result.refused, SizeIs(1));
        EXPECT_EQ(result.refused[0].record, 1u);
    }
    // A number of its own is all the refused record needs; the next run stores it without touching
    // record 0.
    records[1].number = "2";
    EXPECT_THAT(qv::StoreMeasuredPoints(database, records, {}).stored, ElementsAre(1));
}

using HeightsOfPipes = JobTest;
using NumbersOfPoints = JobTest;

// Boundary points get their own number later; until then, and afterwards, too, that of the field leads to them.
TEST_F(NumbersOfPoints, LeadBackToThem)
{
    const CODESTC& code = *codes->GetCodeByName("GEPPGD");
    ASSERT_TRUE(codes->GetCodeFieldDef("NRI", &code));
    JobData job = database.GetJob();
    job.cadastralPrecinct = "Dolne";
    job.cadastralSheet = "7";
    database.SetJob(job);
    qv::Observations records{Point(code.name, "b77", "5700001", "6500000")};
    const qv::StoredFieldBook result = qv::StoreMeasuredPoints(database, records, {});
    ASSERT_THAT(result.stored, SizeIs(1));
    const std::vector<OBJHANDLE> found = FindPointsByName(database, "b77");
    ASSERT_THAT(found, SizeIs(1));
    EXPECT_EQ(database.GetObjectByHandle(found[0])->ValueOf("_s.Arkusz_ewidencyjny.n"), "7");
    // The station is written B77 and the point was stored as b77, so the lookup must ignore letter
    // case. Without a code the match is only reported as a namesake.
    records = {{.kind = RegisterKind::Station, .number = "B77"}};
    records[0].x = records[0].y = "0"; // the instrument worked in a system of its own
    EXPECT_THAT(qv::CompleteCoordinates(database, records).namesakes, SizeIs(1)) << "a mark, but is it this one?";
    // With the code given, the same number is taken as this point, and the map's coordinates
    // replace the zeros.
    records[0].code = code.name;
    EXPECT_THAT(qv::CompleteCoordinates(database, records).missing, IsEmpty());
    EXPECT_EQ(records[0].x, "5700001");

    // Another thing of this number stands elsewhere.
    records = {Point("GUPGZA", "b77", "5700900", "6500000")};
    ASSERT_THAT(qv::StoreMeasuredPoints(database, records, {}).stored, SizeIs(1));
    // Two points on the map now answer to b77, 900 m apart. The code of the station decides
    // between them, so x is again 5700001 and not 5700900.
    records = {{.kind = RegisterKind::Station, .code = code.name, .number = "b77"}};
    EXPECT_THAT(qv::CompleteCoordinates(database, records).missing, IsEmpty());
    EXPECT_EQ(records[0].x, "5700001");
}

// The job names one precinct, its map shows a commune.
TEST_F(NumbersOfPoints, CountInThePrecinctInWhichTheyLie)
{
    JobData job = database.GetJob();
    job.cadastralUnit = "029902_2";
    job.cadastralPrecinct = "0001";
    database.SetJob(job);
    MapObject parcel(*codes->GetCodeByName("GESDZI"));
    // The ring is closed by repeating its first corner. It covers 100 m by 100 m from 5700000,
    // 6500000.
    for (const CQvPoint2 corner : {CQvPoint2{0, 0}, {0, 100}, {100, 100}, {100, 0}, {0, 0}})
        parcel.EditParts().visible.push_back(
            {database.AddVertexPoint({5700000 + corner.x, 6500000 + corner.y}).Index(), {}});
    SetAttrValue(database, parcel, "_s.Obręb.n"_pl, "0003");
    ASSERT_TRUE(database.AddObject(parcel));
    // Point 1 lies in the middle of the parcel and takes its precinct. Point 2 is 50 m beyond the
    // edge at y 6500100 and falls back to the job's precinct. Point 3 is 5 mm beyond the edge at x
    // 5700100 and still counts as inside.
    qv::Observations records{Point("GEPPGD", "1", "5700050", "6500050"), Point("GEPPGD", "2", "5700050", "6500150"),
                             Point("GEPPGD", "3", "5700100.005", "6500030")};
    ASSERT_THAT(qv::StoreMeasuredPoints(database, records, {}).stored, SizeIs(3));
    // front() needs a point to be found, which the assertion on three stored points ensures
    // beforehand.
    const auto precinctOf = [this](const char* number) {
        return database.GetObjectByHandle(FindPointsByName(database, number).front())->ValueOf("_s.Obręb.n"_pl);
    };
    EXPECT_EQ(precinctOf("1"), "0003");
    EXPECT_EQ(precinctOf("2"), "0001") << "the map says nothing there";
    EXPECT_EQ(precinctOf("3"), "0003") << "rounded off the parcel's boundary";
}

TEST_F(HeightsOfPipes, GoWhereTheSurveyorWantsThem)
{
    // Stores one unnumbered pipe point and returns its three heights as _H|RZG|RZD. Each call
    // needs an x of its own, otherwise the point could be taken for an earlier one and not be
    // stored as new.
    const auto heights = [&](RegisterHeight source, const char* x) {
        REGISTERDATA_STC pipe = Point("USPPRE", "", x, "6500000");
        pipe.h = "101.25";
        pipe.heightSource = source;
        qv::Observations records{pipe};
        EXPECT_THAT(qv::StoreMeasuredPoints(database, records, {}).stored, SizeIs(1));
        const MapObject& stored =
            *database.GetObjectByHandle(database.GetObjectsOfCode(*codes->GetCodeByName("USPPRE")).back());
        // An empty place between the bars means that the attribute was not filled, so a height
        // written to one attribute too many fails the test as well.
        return std::string(stored.ValueOf("_H")) + "|" + std::string(stored.ValueOf("RZG")) + "|" +
               std::string(stored.ValueOf("RZD"));
    };
    EXPECT_EQ(heights(RegisterHeight::H, "5700001"), "101.25||");
    // Without a chosen source the height goes to _H, just as with H.
    EXPECT_EQ(heights(RegisterHeight::None, "5700005"), "101.25||");
    EXPECT_EQ(heights(RegisterHeight::Upper, "5700002"), "|101.25|");
    EXPECT_EQ(heights(RegisterHeight::Lower, "5700003"), "||101.25");
    EXPECT_EQ(heights(RegisterHeight::HAndUpper, "5700004"), "101.25|101.25|");
}

// Cover and bottom are sighted one after the other.
TEST_F(HeightsOfPipes, ComeTogetherFromTwoSightings)
{
    REGISTERDATA_STC cover = Point("USPPRE", "12", "5700001", "6500000"), bottom = cover;
    cover.h = "101.25";
    cover.heightSource = RegisterHeight::Upper;
    // 3 cm beside the cover and under the same number, so both sightings belong to one manhole.
    bottom.x = "5700001.03";
    bottom.h = "99.10";
    bottom.heightSource = RegisterHeight::Lower;
    qv::Observations records{cover, bottom};
    const qv::StoredFieldBook result = qv::StoreMeasuredPoints(database, records, {});
    EXPECT_THAT(result.stored, ElementsAre(0));
    // The second sighting is listed as completed and not as stored, because it adds its height to
    // an existing object instead of making a new one.
    EXPECT_THAT(result.completed, ElementsAre(1));
    const auto objects = database.GetObjectsOfCode(*codes->GetCodeByName("USPPRE"));
    const MapObject& manhole = *database.GetLiveObject(objects.back());
    EXPECT_EQ(manhole.ValueOf("RZG"), "101.25");
    EXPECT_EQ(manhole.ValueOf("RZD"), "99.10");
    // The bottom's 5700001.03 must not move the manhole away from its cover.
    EXPECT_EQ(manhole.position, CQvPoint2(5700001, 6500000));

    // Read again, with two new points that are closer to each other than to anything on the map.
    cover.heightSource = bottom.heightSource = RegisterHeight::H;
    // The cover is now 6 cm from the stored point and is skipped as similar. The bottom is 13 cm
    // from it but 7 cm from the cover, so it must follow the cover's fate instead of being stored
    // or refused by itself.
    cover.x = "5700001.06";
    bottom.x = "5700001.13"; // near the cover, but not near the point of the map
    // Points 13 and 14 are 5 cm apart and both stored: skipSimilar compares with the map, not with
    // other new points of the list.
    qv::Observations again{cover, bottom, Point("USPPRE", "13", "5700020", "6500000"),
                           Point("USPPRE", "14", "5700020.05", "6500000")};
    const qv::StoredFieldBook more = qv::StoreMeasuredPoints(database, again, {.skipSimilar = true});
    EXPECT_THAT(more.stored, ElementsAre(2, 3));
    EXPECT_THAT(more.refused, IsEmpty()) << "the bottom goes with its manhole";
    EXPECT_THAT(FindPointsByName(database, "12", "USPPRE"), SizeIs(1));
}

// What the list has told of the point before decides.
TEST_F(HeightsOfPipes, OfAFurtherSightingCompleteThePointOrStayOnTheList)
{
    using enum RegisterHeight;
    // One pair of sightings of the same manhole. The first always has the height 101.25; height is
    // that of the second.
    struct Case
    {
        RegisterHeight first, second;
        const char* height;
        const char* wanted; // _H|RZG|RZD
        bool isRefused = false;
    };
    // A further height is accepted if it fills the empty RZD, as in the third and fourth cases. It
    // is refused if it contradicts what is known: 98.95 against 101.25 in the same attribute, or
    // an H after an Upper. In the last case 101.26 differs by only 1 cm, so it counts as a
    // repetition: no refusal, and 101.25 stays.
    const Case cases[] = {{H, H, "98.95", "101.25||", true},
                          {Upper, H, "98.95", "|101.25|", true},
                          {HAndUpper, Lower, "98.95", "101.25|101.25|98.95"},
                          {H, Lower, "98.95", "101.25||98.95"},
                          {Lower, Lower, "98.95", "||101.25", true},
                          {H, H, "101.26", "101.25||"}};
    int number = 0;
    for (const Case& one : cases) {
        REGISTERDATA_STC first = Point("USPPRE", std::to_string(++number), "", "6500000");
        // The counter gives each case its own number and a place 1 m further on, so that the cases
        // do not meet on the map they share.
        first.x = std::to_string(5700000 + number);
        first.h = "101.25";
        first.heightSource = one.first;
        REGISTERDATA_STC second = first;
        // Appends to the text of a whole number: 5700001 becomes 5700001.03, 3 cm away.
        second.x += ".03";
        second.h = one.height;
        second.heightSource = one.second;
        qv::Observations records{first, second};
        const qv::StoredFieldBook result = qv::StoreMeasuredPoints(database, records, {});
        // The flag serves as the expected count, 0 or 1.
        EXPECT_THAT(result.refused, SizeIs(one.isRefused)) << number;
        const auto found = FindPointsByName(database, first.number, "USPPRE");
        ASSERT_THAT(found, SizeIs(1)) << number;
        const MapObject& manhole = *database.GetLiveObject(found[0]);
        EXPECT_EQ(std::string(manhole.ValueOf("_H")) + "|" + std::string(manhole.ValueOf("RZG")) + "|" +
                      std::string(manhole.ValueOf("RZD")),
                  one.wanted)
            << number;
        EXPECT_EQ(manhole.position.x, 5700000 + number);

        // The station's height was wrong: both follow, and only the cover tells the place.
        if (result.completed.empty())
            continue;
        // Only the cases that ended with a Lower height come here. Storing the same records again
        // with 99.95 must replace the 98.95 in RZD, not refuse it as a contradiction, since it is
        // the same sighting corrected.
        records[1].h = "99.95";
        EXPECT_THAT(qv::StoreMeasuredPoints(database, records, {}).completed, SizeIs(1));
        EXPECT_EQ(database.GetLiveObject(found[0])->ValueOf("RZD"), "99.95");
        EXPECT_EQ(database.GetLiveObject(found[0])->position.x, 5700000 + number);
    }
}

TEST_F(HeightsOfPipes, AreThoseOfTheCoverInWhateverOrderTheyWereMeasured)
{
    // Neither sighting says which height it is. The higher one, 101.25, is taken as the cover
    // although it comes second, and the lower one waits as refused.
    REGISTERDATA_STC bottom = Point("USPPRE", "12", "5700001", "6500000"), cover = bottom;
    bottom.h = "99.10";
    cover.h = "101.25";
    qv::Observations records{bottom, cover};
    const qv::StoredFieldBook result = qv::StoreMeasuredPoints(database, records, {});
    EXPECT_THAT(result.stored, ElementsAre(1));
    ASSERT_THAT(result.refused, SizeIs(1));
    EXPECT_EQ(result.refused[0].record, 0u) << "until he says what it is";

    // At x 5000 neither sighting can be stored. The lower one, already in doubt because of its
    // height, must not be listed a second time.
    bottom.x = cover.x = "5000";
    records = {bottom, cover};
    EXPECT_THAT(qv::StoreMeasuredPoints(database, records, {}).refused, SizeIs(2)) << "each of them once";
}

// Each village has its own boundary point 115.
TEST_F(NumbersOfPoints, MayComeAgainInTheNextVillage)
{
    for (const int village : {1, 2}) {
        MapObject parcel(*codes->GetCodeByName("GESDZI"));
        // Each parcel is a closed square of 100 m, at 5701000 for the first village and at 5702000
        // for the second.
        for (const CQvPoint2 corner : {CQvPoint2{0, 0}, {0, 100}, {100, 100}, {100, 0}, {0, 0}})
            parcel.EditParts().visible.push_back(
                {database.AddVertexPoint({5700000 + village * 1000 + corner.x, 6500000 + corner.y}).Index(), {}});
        SetAttrValue(database, parcel, "_s.Obręb.n"_pl, village == 1 ? "0001" : "0002");
        ASSERT_TRUE(database.AddObject(parcel));
    }
    // The first two points share a number but lie in different precincts, so both are stored. The
    // third is in the second village too, 30 m from the point 115 there, and is refused.
    qv::Observations records{Point("GEPPGD", "115", "5701050", "6500050"), Point("GEPPGD", "115", "5702050", "6500050"),
                             Point("GEPPGD", "115", "5702080", "6500050")};
    const qv::StoredFieldBook result = qv::StoreMeasuredPoints(database, records, {});
    EXPECT_THAT(result.stored, ElementsAre(0, 1));
    EXPECT_THAT(result.refused, SizeIs(1));
}

// Labels that were placed by hand keep their place beside the point.
TEST_F(NumbersOfPoints, MoveAlongWithACorrectedPoint)
{
    qv::Observations records{Point("GEPPGD", "7", "5700001", "6500000")};
    ASSERT_THAT(qv::StoreMeasuredPoints(database, records, {}).stored, SizeIs(1));
    // A copy is edited, and CommitObjectChange brings the label's place into the database.
    MapObject point = *database.GetLiveObject(FindPointsByName(database, "7").front());
    point.EditParts().descriptionPlacements = {{.position = {5700003, 6500004}}};
    ASSERT_FALSE(database.CommitObjectChange(point).IsError());
    // The same record is passed again with a new x, so its point is moved by 10 m. A fresh record
    // with this number and place would look like a number that comes again elsewhere.
    records[0].x = "5700011";
    ASSERT_THAT(qv::StoreMeasuredPoints(database, records, {}).stored, SizeIs(1));
    const MapObject& moved = *database.GetLiveObject(point.handle);
    ASSERT_THAT(moved.Parts().descriptionPlacements, SizeIs(1));
    // The label stood 2 m and 4 m from the point and still does: 5700003 + 10 = 5700013, with y
    // unchanged.
    EXPECT_EQ(moved.Parts().descriptionPlacements[0].position, CQvPoint2(5700013, 6500004));
}

TEST_F(FieldBookStoringTest, CodesAreCheckedFirst)
{
    // Returns the indices of the faulty records and checks each time that the error is set exactly
    // when there are some.
    const auto faulty = [&](const qv::Observations& records) {
        const qv::CodeCheck check = qv::CheckMeasuredCodes(database, records);
        EXPECT_EQ(check.error.IsError(), !check.faulty.empty());
        return check.faulty;
    };
    EXPECT_THAT(faulty({Point("STONE", "1", "1", "1"), Point("", "1", "1", "1"), Point("", "3", "1", "1")}),
                ElementsAre(1, 2));
    // A code can be filled in and still be wrong for a measured point.
    EXPECT_THAT(faulty({Point("PARCEL", "1", "1", "1")}), ElementsAre(0));
    // The second record has no code but no coordinates either, so there is nothing to store and
    // nothing to complain of.
    EXPECT_THAT(faulty({Point("STONE", "1", "1", "1"), Point("", "2", "", "")}), IsEmpty());
}

TEST_F(FieldBookStoringTest, KnownPointsComeFromTheListOrTheMap)
{
    MapObject stone(Code("STONE"), {7, 8});
    Set(stone, "_number", "R2");
    database.AddObject(stone);
    // S1 is found in the list as s1 with x 5, both spellings of R2 on the map at 7, 8, and R3
    // nowhere. That makes three completed records, and record 2 missing with its coordinates left
    // empty.
    qv::Observations records{{.kind = RegisterKind::Station, .code = "STONE", .number = "S1"},
                             {.kind = RegisterKind::Reference, .code = "STONE", .number = "R2"},
                             {.kind = RegisterKind::Reference, .code = "STONE", .number = "R3"},
                             Point("stone", "s1", "5", "6")};
    records.push_back({.kind = RegisterKind::Reference, .number = "r2"}); // recorders often know no code
    const qv::Completion result = qv::CompleteCoordinates(database, records);
    EXPECT_EQ(result.completed, 3u);
    EXPECT_THAT(result.missing, ElementsAre(2));
    EXPECT_EQ(records[4].x, "7");
    EXPECT_EQ(records[0].x, "5");
    EXPECT_EQ(records[1].y, "8");
    EXPECT_EQ(records[2].x, "");

    // What was typed for the very same point counts before the map.
    records = {{.kind = RegisterKind::Reference, .code = "STONE", .number = "R2", .x = "70", .y = "80"},
               {.kind = RegisterKind::Station, .code = "stone", .number = "r2"}};
    EXPECT_THAT(qv::CompleteCoordinates(database, records).missing, IsEmpty());
    EXPECT_EQ(records[1].x, "70");

    // A traverse: the next station was a sighting with a code.
    records = {Point("STONE", "S2", "50", "60"), {.kind = RegisterKind::Station, .number = "s2"}};
    EXPECT_EQ(qv::CompleteCoordinates(database, records).completed, 1u);
    EXPECT_EQ(records[1].x, "50");
    // Two codes share the number 1 and the station names none. Nothing is chosen, and the record
    // appears as missing and as ambiguous.
    records = {
        Point("STONE", "1", "50", "60"), Point("TREE", "1", "5", "6"), {.kind = RegisterKind::Station, .number = "1"}};
    const qv::Completion unclear = qv::CompleteCoordinates(database, records);
    EXPECT_THAT(unclear.missing, ElementsAre(2)) << "which of them?";
    EXPECT_THAT(unclear.ambiguous, ElementsAre(2));
}

using KnownPoints = JobTest;

TEST_F(KnownPoints, OfTheMapCountMoreThanInstrumentsAndNamesakes)
{
    const auto add = [&](const char* code, const char* number, double x) {
        MapObject point(*codes->GetCodeByName(code), {x, 6500000});
        SetAttrValue(database, point, "_number", number);
        database.AddObject(std::move(point));
    };
    // Number 5 stands on the map twice, so the code has to decide which of the two a station
    // means.
    add("OSPPOM", "5", 5700007);
    add("GEPPGD", "5", 5700300);
    add("GEPPGD", "7", 5700400);
    // This tree in the list is also number 5, but it is only a computed detail and must not win
    // over the map's control point.
    REGISTERDATA_STC detail = Point("TREE", "5", "5700050", "6500060");
    detail.computed = true;
    REGISTERDATA_STC next = Point("", "7", "", ""); // where the next station stands, not computed yet
    next.direction = "10";
    // These coordinates come from the instrument, which is what recorded marks. Number 5 has them
    // replaced from the map, and the height 3 is cleared with them; number 6 is not on the map and
    // loses its x.
    REGISTERDATA_STC sighted{
        .kind = RegisterKind::Reference, .recorded = true, .number = "5", .x = "5700001", .y = "6500002", .h = "3"};
    REGISTERDATA_STC unknown = sighted;
    unknown.number = "6";
    qv::Observations records{detail,  next,    {.kind = RegisterKind::Station, .number = "5"},
                             sighted, unknown, {.kind = RegisterKind::Station, .number = "7"}};
    const qv::Completion result = qv::CompleteCoordinates(database, records);
    EXPECT_EQ(records[2].x, "5700007") << "a control point, no boundary mark";
    EXPECT_EQ(records[3].x, "5700007");
    EXPECT_EQ(records[3].h, "");
    EXPECT_EQ(records[4].x, "") << "the instrument does not know where it looked";
    EXPECT_TRUE(records[5].computed) << "gives way to what is computed from the station before";
    EXPECT_THAT(result.missing, ElementsAre(4));
    // Both records of number 5 have received coordinates and are named here all the same; this
    // list is a notice, not a failure like missing.
    EXPECT_THAT(result.elsewhere, ElementsAre(2, 3));
}

TEST_F(FieldBookStoringTest, ATraverseFollowsItsCorrectedFirstStation)
{
    // Every sight is 100 m long and horizontal, so the expected coordinates can be worked out from
    // the directions alone.
    const auto sight = [](RegisterKind kind, const char* number, const char* direction) {
        return REGISTERDATA_STC{.kind = kind,
                                .distKind = RegisterDistance::Horizontal,
                                .number = number,
                                .dist = "100",
                                .direction = direction};
    };
    using enum RegisterKind;
    qv::Observations records{{.kind = Station, .number = "A", .x = "1010", .y = "0"},
                             sight(Reference, "R", "0"),
                             sight(Reference, "B", "100"), // so some recorders call the sight to the next station
                             {.kind = Station, .number = "B"},
                             sight(Reference, "A", "0"),
                             sight(Measured, "1", "300")};
    // R lies 100 m from A along x, so direction 0 at station A points along x and B, at 100 grads,
    // comes to 1010, 100.
    records[1].x = "1110";
    records[1].y = "0";
    const qv::Completion completion = qv::CompleteCoordinates(database, records);
    EXPECT_THAT(completion.missing, IsEmpty());
    EXPECT_THAT(completion.awaited, ElementsAre(3)) << "the computation finds the next station";
    // Completion has turned the reference into a measured point because B is the next station.
    // Without that, the computation would have no record from which to place B.
    EXPECT_EQ(records[2].kind, Measured);
    EXPECT_THAT(qv::ComputeTacheometry(records, {}).messages, IsEmpty());
    // From B, the sight back to A has the bearing 300 grads. Point 1 is 300 further, 600 - 400 =
    // 200, which is straight back along x: 1010 - 100 = 910.
    EXPECT_EQ(records[5].x, "910.000000");
    // A and R move together by 10 m, so the orientation stays and only the start shifts. B must be
    // computed afresh instead of keeping its old place as a known one, or point 1 would not follow
    // to 900.
    records[0].x = "1000";
    records[1].x = "1100";
    (void)qv::ComputeTacheometry(records, {});
    EXPECT_EQ(records[5].x, "900.000000");
    EXPECT_EQ(records[5].y, "100.000000");

    // It comes back to its point, but not quite.
    records.push_back(sight(Measured, "C", "250"));
    records.push_back({.kind = Station, .number = "C"});
    records.push_back(sight(Reference, "B", "0"));
    // B is sighted again from C, half a grad beside the reference direction to it. Over 100 m this
    // misses by about 0.79 m, which must give one message.
    records.push_back(sight(Measured, "B", "0.5"));
    (void)qv::CompleteCoordinates(database, records);
    EXPECT_THAT(qv::ComputeTacheometry(records, {}).messages, SizeIs(1));
    // Drops the four records of the loop and leaves the traverse as it was.
    records.resize(6);

    // Nothing is known of a point that only the station itself has measured.
    records[2].kind = Reference;
    const qv::TacheometryResult result = qv::ComputeTacheometry(records, {});
    EXPECT_EQ(records[2].x, "");
    EXPECT_TRUE(result.isPlaceMissing);
}
