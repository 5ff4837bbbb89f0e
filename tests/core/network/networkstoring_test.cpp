/*
 * Checks how network points are stored as map objects and found again by code and number.
 * StorePoints sorts its input into stored, skipped and refused numbers, and FindPointOnMap and
 * FixedPointOf lead back from the map to a place or a fixed point. The job is set before storing,
 * since its coordinate system and sheet bear on the result. The last test builds its own register
 * to check the accuracy class.
 */
#include "../database/databasefixture.h"
#include "core/attributes/attributes.h"
#include "core/network/networkstoring.h"

#include <cmath>
#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::SizeIs;

class NetworkStoring : public DatabaseTest
{
};

TEST_F(NetworkStoring, TellsWhatWasStoredSkippedAndRefused)
{
    JobData job = database.GetJob();
    job.ucs = CQvUcs::GetQvUcs("2000_18").value;
    database.SetJob(job);
    // Point 2 has a known code but coordinates far from those of the system 2000_18, and 3 has the
    // code NONE; both are refused. Points 1 and 4 share one place and are both stored, as
    // similarity is not judged within a batch.
    const std::vector<qv::PointToStore> points{{"STONE", "1", {5700000, 6500000}},
                                               {"STONE", "2", {5000, 6000}},
                                               {"NONE", "3", {5700000, 6500010}},
                                               {"STONE", "4", {5700000, 6500000}}};
    const qv::StoredPoints result = qv::StorePoints(database, points, {.skipSimilar = true});
    EXPECT_THAT(result.stored, ElementsAre("1", "4")) << "neighbours in the network are no similar points of the map";
    ASSERT_THAT(result.refused, SizeIs(2));
    EXPECT_EQ(result.refused[0].number, "2");
    EXPECT_EQ(result.refused[1].number, "3");

    // And it comes back as a fixed point, under the number that it was stored with.
    const auto found = qv::FindPointOnMap(database, "STONE", "1", qv::PointNumber::OtherOrOwn);
    EXPECT_EQ(found.place, (CQvPoint2{5700000, 6500000}));
    const MapObject& object = *database.GetLiveObject(database.GetObjectsOfCode(Code("STONE"))[0]);
    const auto fixed = qv::FixedPointOf(database, object, qv::PointNumber::OtherOrOwn);
    ASSERT_TRUE(fixed);
    EXPECT_EQ(*fixed, (CONSTPNT_STC{"STONE", "1", 5700000, 6500000}));

    // Similarity goes by place: 5 lies 0.001 from a stored point and is skipped, while 1 lies 40
    // away and is stored although its number is taken.
    const std::vector<qv::PointToStore> next{{"STONE", "5", {5700000.001, 6500000}},
                                             {"STONE", "1", {5700040, 6500000}}};
    EXPECT_TRUE(qv::HasSimilarPoints(database, next));
    const qv::StoredPoints more = qv::StorePoints(database, next, {.skipSimilar = true});
    EXPECT_THAT(more.skipped, ElementsAre("5"));
    EXPECT_THAT(more.stored, ElementsAre("1")) << "the number alone says nothing";
}

// Every village has its own mark 7: an adjustment fixed in another one looks sound.
TEST_F(NetworkStoring, APointOfSeveralVillagesIsNotChosenFrom)
{
    const auto add = [&](const CQvPoint2& place) {
        MapObject point(Code("STONE"), place);
        Set(point, "_number", "7");
        return database.AddObject(point);
    };
    // The code is given in lower case on purpose, as the search must still match STONE.
    const auto find = [&] { return qv::FindPointOnMap(database, "stone", "7", qv::PointNumber::OtherOrOwn); };
    // Not found and ambiguous are different answers, and an empty map gives neither a place nor
    // ambiguity.
    EXPECT_FALSE(find().place || find().isAmbiguous);
    add({100, 100});
    add({100.001, 100}); // entered twice
    EXPECT_EQ(find().place, (CQvPoint2{100, 100}));
    // 6900 apart cannot be the same mark, so no place is returned rather than the first one.
    // Removing this object makes the answer definite again.
    const OBJHANDLE other = add({6900, 100});
    EXPECT_TRUE(!find().place && find().isAmbiguous);
    ASSERT_FALSE(database.RemoveObject(other).IsError());
    EXPECT_EQ(find().place, (CQvPoint2{100, 100}));
}

// The centre reads the class, not the error itself.
TEST(NetworkAccuracy, IsTheClassWhoseRangeHoldsTheError)
{
    // The WART lines give the classes of the field BLP above them. Their ranges leave gaps, such
    // as 0.10 to 0.11, that an unrounded error can fall into.
    const auto codes = LoadSmallRegister(R"([TABLICE]
WERSJA=V.9
SYSTEM=PLANORIS V
KATEGORIA=EGiB,Ewidencja
GRUPA=Points,POINTS,Points
POLE=_code,1,2,8,0,0,Kod
POLE=_number,10,1,2,0,0,Number
POLE=NRI,11,1,2,0,0,Other
POLE=_s.Arkusz_ewidencyjny.n,12,1,0,0,0,Sheet
POLE=BLP,30,2,0,0,0,Accuracy
WART=1,0.00 - 0.10
WART=2,0.11 - 0.30
WART=3,0.31 - 0.60
KOD=101,STONE,Stone,1,0,,255,0,0
)");
    // Declared after codes, so it is destroyed before the register it was built on.
    CGDatabase database(*codes);
    JobData job;
    job.cadastralPrecinct = "Dolne";
    job.cadastralSheet = "12";
    job.ucs = CQvUcs::GetQvUcs("2000_18").value;
    database.SetJob(job);
    // Errors are matched at two decimals: 0.104 counts as 0.10 and stays in class 1, while
    // hypot(0.05, 0.10) is about 0.112, hence 0.11 and class 2. An error above the last range,
    // 1.5, takes the last class, and an unset one leaves the field empty.
    const std::vector<std::pair<double, std::string>> cases{
        {0.10, "1"}, {0.104, "1"}, {std::hypot(0.05, 0.10), "2"}, {1.5, "3"}, {qv::NotSet, ""}};
    std::vector<qv::PointToStore> points;
    // The current size spaces the points 10 apart in y, from 0 to 40, so no two share a place
    // though all are numbered 7.
    for (const auto& [error, expected] : cases)
        points.push_back({"STONE", "7", {5700000, 6500000 + 10. * static_cast<double>(points.size())}, error});
    ASSERT_THAT(qv::StorePoints(database, points, {}).refused, SizeIs(0));
    const auto stored = database.GetObjectsOfCode(*codes->GetCodeByName("STONE"));
    // The loop pairs objects with cases by index, so it relies on equal counts and on objects
    // coming back in the order they were stored.
    ASSERT_EQ(stored.size(), cases.size());
    for (std::size_t i = 0; i < cases.size(); ++i) {
        const MapObject& point = *database.GetLiveObject(stored[i]);
        EXPECT_EQ(point.ValueOf("BLP"), cases[i].second) << cases[i].first;
        EXPECT_EQ(point.ValueOf("NRI"), "7");
        // The sheet is not part of the point; it comes from the job.
        EXPECT_EQ(point.ValueOf("_s.Arkusz_ewidencyjny.n"), "12");
    }
}
