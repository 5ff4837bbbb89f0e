#include "../database/databasefixture.h"
#include "core/attributes/attributes.h"
#include "core/network/networkstoring.h"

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
    EXPECT_EQ(found, (CQvPoint2{5700000, 6500000}));
    const MapObject& object = *database.GetLiveObject(database.GetObjectsOfCode(Code("STONE"))[0]);
    const auto fixed = qv::FixedPointOf(database, object, qv::PointNumber::OtherOrOwn);
    ASSERT_TRUE(fixed);
    EXPECT_EQ(*fixed, (CONSTPNT_STC{"STONE", "1", 5700000, 6500000}));
}
