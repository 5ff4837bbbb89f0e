#include "../database/databasefixture.h"
#include "core/attributes/attributes.h"
#include "core/network/networkstoring.h"

#include <cmath>
#include <gmock/gmock.h>
#include <map>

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
    const std::vector<qv::PointToStore> points{{"STONE", "1", {5700000, 6500000}},
                                               {"STONE", "2", {5000, 6000}},
                                               {"NONE", "3", {5700000, 6500010}},
                                               {"STONE", "4", {5700000, 6500000}}};
    const qv::StoredPoints result = qv::StorePoints(database, points, {.skipSimilar = true});
    EXPECT_THAT(result.stored, ElementsAre("1"));
    EXPECT_THAT(result.skipped, ElementsAre("4"));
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
}

// Every village has its own mark 7: an adjustment fixed in another one looks sound.
TEST_F(NetworkStoring, APointOfSeveralVillagesIsNotChosenFrom)
{
    const auto add = [&](const CQvPoint2& place) {
        MapObject point(Code("STONE"), place);
        Set(point, "_number", "7");
        return database.AddObject(point);
    };
    const auto find = [&] { return qv::FindPointOnMap(database, "stone", "7", qv::PointNumber::OtherOrOwn); };
    EXPECT_FALSE(find().place || find().isAmbiguous);
    add({100, 100});
    add({100.001, 100}); // entered twice
    EXPECT_EQ(find().place, (CQvPoint2{100, 100}));
    const OBJHANDLE other = add({6900, 100});
    EXPECT_TRUE(!find().place && find().isAmbiguous);
    // But whoever types a place means the one that is there.
    const CONSTPNT_STC typed{"STONE", "7", 6900.1, 100};
    EXPECT_EQ(qv::FindNearestOnMap(database, typed, qv::PointNumber::OtherOrOwn), (CQvPoint2{6900, 100}));
    ASSERT_FALSE(database.RemoveObject(other).IsError());
    EXPECT_EQ(find().place, (CQvPoint2{100, 100}));
}

namespace {

class CorrectedNetwork : public NetworkStoring
{
protected:
    static constexpr CQvPoint2 origin{5700000, 6500000};

    CorrectedNetwork()
    {
        JobData job = database.GetJob();
        job.ucs = CQvUcs::GetQvUcs("2000_18").value;
        database.SetJob(job);
        for (const auto& [number, place] : stored)
            points[number] = AddStone(number, place);
        parcel = Shape("PARCEL", {points["1"], points["2"], points["3"], points["4"], points["1"]});
        parcel.EditParts().visible[0].flags |= VertexFlag::OuterContour;
        parcel.EditParts().descriptionPlacements = {{.position = At(25, 60)}};
        parcel.handle = database.AddObject(parcel);
    }

    static CQvPoint2 At(double x, double y) { return {origin.x + x, origin.y + y}; }
    static qv::PointToStore Stone(const char* number, double x, double y) { return {"STONE", number, At(x, y)}; }
    CQvPoint2 PlaceOf(const char* number) { return Get(points[number]).position; }

    OBJHANDLE AddStone(const std::string& number, const CQvPoint2& place)
    {
        MapObject stone(Code("STONE"), place);
        Set(stone, "_number", number);
        return database.AddObject(stone);
    }

    const std::map<std::string, CQvPoint2> stored{{"1", At(0, 0)},  {"2", At(0, 50)},  {"3", At(50, 50)},
                                                  {"4", At(50, 0)}, {"5", At(90, 90)}, {"6", At(90, 99)}};
    std::map<std::string, OBJHANDLE> points;
    MapObject parcel;
};

} // namespace

// Details hang on its points already, which so can be neither removed nor stored a second time.
TEST_F(CorrectedNetwork, TakesWhatStandsOnItsPointsAlong)
{
    const OBJHANDLE fence =
        database.AddObject(Shape("FENCE", {AddCorner(At(0, 0).x, At(0, 0).y), AddCorner(At(0, -9).x, At(0, -9).y)}));
    MapObject received(Code("STONE"), At(200, 0));
    Set(received, "_number", "7");
    const OBJHANDLE ofCentre = AddDownloaded(received, "C7");
    const std::vector<qv::PointToStore> right{Stone("1", 3, 0),   Stone("2", 3, 50),  Stone("3", 53, 50),
                                              Stone("4", 53, 0),  Stone("5", 90, 99), Stone("6", 90, 90),
                                              Stone("7", 203, 0), Stone("8", 0, 200)};
    std::vector<qv::MisplacedPoint> misplaced = qv::FindKnownPoints(database, right).misplaced;
    EXPECT_THAT(misplaced, SizeIs(6));
    EXPECT_THAT(qv::FindMovedInPart(database, misplaced), SizeIs(0));
    misplaced.erase(misplaced.begin()); // constructed from the others, a corner is in no list
    EXPECT_THAT(qv::FindMovedInPart(database, misplaced), SizeIs(1));
    const qv::TwinPoints others = qv::FindKnownPoints(database, right, {.movePoints = true}).similar;
    EXPECT_THAT(others.ofCentre, ElementsAre("7"));
    EXPECT_TRUE(others.atPlace.empty() && others.byNumber.empty());

    int steps = 0;
    database.AddListener([&](const ChangeNotice&) { ++steps; });
    const qv::StoredPoints result = qv::StorePoints(database, right, {.skipSimilar = true, .movePoints = true});
    EXPECT_THAT(result.moved, ElementsAre("1", "2", "3", "4", "5", "6"));
    EXPECT_THAT(result.stored, ElementsAre("8"));
    EXPECT_THAT(result.skipped, ElementsAre("7"));
    EXPECT_THAT(result.refused, SizeIs(0));
    EXPECT_EQ(steps, 1);
    EXPECT_EQ(PlaceOf("3"), At(53, 50));
    EXPECT_EQ(PlaceOf("5"), At(90, 99)) << "two numbers had been mixed up";
    EXPECT_EQ(Get(ofCentre).position, At(200, 0));
    EXPECT_EQ(Get(parcel.handle).Parts().descriptionPlacements[0].position, At(28, 60));
    const auto end = [&](std::size_t i) { return database.GetVertexPoint(Get(fence).DrawnVertices()[i])->position; };
    EXPECT_EQ(end(0), At(3, 0)) << "on a vertex of its own, in the place of the point";
    EXPECT_EQ(end(1), At(0, -9));
    EXPECT_THAT(qv::FindKnownPoints(database, right).misplaced, SizeIs(0));

    // The fourth corner is to follow by hand, the label goes with the others.
    qv::StorePoints(database, {Stone("1", 4, 0), Stone("2", 4, 50), Stone("3", 54, 50)}, {.movePoints = true});
    EXPECT_EQ(Get(parcel.handle).Parts().descriptionPlacements[0].position, At(29, 60));
    qv::StorePoints(database, {Stone("1", 5, 0)}, {.movePoints = true});
    EXPECT_EQ(Get(parcel.handle).Parts().descriptionPlacements[0].position, At(29, 60));
}

TEST_F(CorrectedNetwork, LeavesTogetherWhatCannotMove)
{
    const auto store = [&](const std::vector<qv::PointToStore>& right) {
        return qv::StorePoints(database, right, {.skipSimilar = true, .movePoints = true});
    };
    // The parcel would cross itself; what has nothing to do with it moves.
    qv::StoredPoints result = store({Stone("1", 0, 3), Stone("2", 80, 20), Stone("5", 91, 91)});
    EXPECT_THAT(result.moved, ElementsAre("5"));
    ASSERT_THAT(result.refused, SizeIs(2));
    EXPECT_THAT(result.refused[0].error.GetMessage(), testing::HasSubstr("Parcel"));
    EXPECT_EQ(PlaceOf("1"), At(0, 0));
    EXPECT_EQ(PlaceOf("2"), At(0, 50));
    // Another point stands there.
    result = store({Stone("5", 90, 99)});
    EXPECT_THAT(result.refused, SizeIs(1));
    EXPECT_EQ(PlaceOf("5"), At(91, 91));
    // The centre's parcel would change, and nobody would tell the centre.
    MapObject theirs = Shape("PARCEL", {points["5"], points["6"], points["3"], points["5"]});
    theirs.EditParts().visible[0].flags |= VertexFlag::OuterContour;
    const OBJHANDLE received = AddDownloaded(theirs, "P9");
    EXPECT_THAT(store({Stone("5", 92, 91)}).refused, SizeIs(1));
    EXPECT_FALSE(Get(received).original);
    // Of two that are called the same the one that lies clearly nearer is meant, else neither.
    points["7"] = AddStone("7", At(300, 0));
    AddStone("7", At(300, 100));
    EXPECT_THAT(store({Stone("7", 300, 10)}).moved, ElementsAre("7"));
    EXPECT_EQ(PlaceOf("7"), At(300, 10));
    EXPECT_THAT(store({Stone("7", 300, 50)}).skipped, ElementsAre("7"));
}

// The centre reads the class, not the error itself.
TEST(NetworkAccuracy, IsTheClassWhoseRangeHoldsTheError)
{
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
    CGDatabase database(*codes);
    JobData job;
    job.cadastralPrecinct = "Dolne";
    job.cadastralSheet = "12";
    job.ucs = CQvUcs::GetQvUcs("2000_18").value;
    database.SetJob(job);
    const std::vector<std::pair<double, std::string>> cases{
        {0.10, "1"}, {0.104, "1"}, {std::hypot(0.05, 0.10), "2"}, {1.5, "3"}, {qv::NotSet, ""}};
    std::vector<qv::PointToStore> points;
    for (const auto& [error, expected] : cases)
        points.push_back({"STONE", "7", {5700000, 6500000 + 10. * static_cast<double>(points.size())}, error});
    ASSERT_THAT(qv::StorePoints(database, points, {}).refused, SizeIs(0));
    const auto stored = database.GetObjectsOfCode(*codes->GetCodeByName("STONE"));
    ASSERT_EQ(stored.size(), cases.size());
    for (std::size_t i = 0; i < cases.size(); ++i) {
        const MapObject& point = *database.GetLiveObject(stored[i]);
        EXPECT_EQ(point.ValueOf("BLP"), cases[i].second) << cases[i].first;
        EXPECT_EQ(point.ValueOf("NRI"), "7");
        EXPECT_EQ(point.ValueOf("_s.Arkusz_ewidencyjny.n"), "12");
    }
    // Only the accuracy of the fixed points was typed wrongly: the network is in its place.
    points.resize(3);
    for (qv::PointToStore& point : points)
        point.error = 0.2;
    EXPECT_THAT(qv::FindKnownPoints(database, points).inaccurate, SizeIs(2));
    const qv::PointStoring storing{.skipSimilar = true, .renewAccuracy = true};
    EXPECT_THAT(qv::FindKnownPoints(database, points, storing).similar.atPlace, SizeIs(1));
    const qv::StoredPoints result = qv::StorePoints(database, points, storing);
    EXPECT_THAT(result.renewed, SizeIs(2));
    EXPECT_THAT(result.skipped, SizeIs(1));
    for (std::size_t i = 0; i < points.size(); ++i)
        EXPECT_EQ(database.GetLiveObject(stored[i])->ValueOf("BLP"), "2");
    EXPECT_EQ(database.GetObjectsOfCode(*codes->GetCodeByName("STONE")).size(), cases.size());
}
