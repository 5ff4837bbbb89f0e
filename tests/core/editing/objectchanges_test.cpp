#include "../database/databasefixture.h"
#include "core/editing/objectchanges.h"

#include <gmock/gmock.h>

using testing::ElementsAreArray;
using testing::IsEmpty;

namespace {

class ObjectChanges : public DatabaseTest
{
protected:
    void SetUp() override
    {
        for (int i = 0; i < 4; ++i)
            stones.push_back(AddDownloaded(MapObject(Code("STONE"), CQvPoint2{0, 10.0 * i}), std::to_string(i + 1)));
    }
    CQvError Remove(const MapObject& object) { return database.RemoveObject(object.handle); }
    std::size_t CountActive() const
    {
        return static_cast<std::size_t>(std::ranges::count_if(stones, [&](OBJHANDLE one) { return Get(one).active; }));
    }

    std::vector<OBJHANDLE> stones;
};

bool GoOn(const CQvError&)
{
    return true;
}

} // namespace

TEST_F(ObjectChanges, WhatIsStoppedHalfWayLeavesAllAsTheyWere)
{
    const auto remove = [this](const MapObject& object) { return Remove(object); };
    const auto stopped = qv::ChangeObjects(database, stones, remove, GoOn, [](double percent) { return percent < 50; });
    EXPECT_THAT(stopped, IsEmpty());
    EXPECT_EQ(CountActive(), 4u);
    EXPECT_THAT(qv::ChangeObjects(database, stones, remove, GoOn, [](double) { return true; }),
                ElementsAreArray(stones));
    EXPECT_EQ(CountActive(), 0u);
}

TEST_F(ObjectChanges, AreTakenBackOnceThoughSomeGoTogether)
{
    MapObject deed = Shape("PARCEL", {stones[0], stones[1], stones[2], stones[0]});
    const OBJHANDLE parcel = AddDownloaded(std::move(deed), "5");
    ASSERT_FALSE(database.MovePoint(stones[0], {-5, 0}).IsError());
    const std::vector<OBJHANDLE> together = database.CollectRevertSet(stones[0]);
    ASSERT_THAT(together, testing::UnorderedElementsAre(stones[0], parcel));
    EXPECT_THAT(qv::ChangeObjects(database, together, qv::RevertEach(database), GoOn), ElementsAreArray(together));
    EXPECT_EQ(Get(stones[0]).position, (CQvPoint2{0, 0}));
    EXPECT_FALSE(Get(parcel).original);
}
