/*
 * Changes objects, singly or in one run, and checks what is left after the change was stopped,
 * taken back or given up. qv::ChangeObjects gets the handles, a step for one object, an answer to
 * errors and, where a test wants to stop it, a callback that hears the percentage done; it returns
 * the handles it changed. The step is a removal or qv::RevertEach. Afterwards the tests look at
 * flags and originals as well as positions, since a right position alone does not show whether a
 * change is still pending.
 */
#include "../database/databasefixture.h"
#include "core/editing/objectchanges.h"
#include "core/editing/removal.h"

#include <gmock/gmock.h>

using testing::ElementsAreArray;
using testing::IsEmpty;

namespace {

// Each test starts with four downloaded stones at (0, 0), (0, 10), (0, 20) and (0, 30).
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
    // The callback says no from 50 percent on. Whatever had been removed by then has to be active
    // again, and the result is empty instead of naming the part that was done.
    const auto stopped = qv::ChangeObjects(database, stones, remove, GoOn, [](double percent) { return percent < 50; });
    EXPECT_THAT(stopped, IsEmpty());
    EXPECT_EQ(CountActive(), 4u);
    EXPECT_THAT(qv::ChangeObjects(database, stones, remove, GoOn, [](double) { return true; }),
                ElementsAreArray(stones));
    EXPECT_EQ(CountActive(), 0u);
}

TEST_F(ObjectChanges, AreTakenBackOnceThoughSomeGoTogether)
{
    // The ring is closed by naming the first stone twice. As that stone is a corner of the parcel,
    // moving it changes both objects, and the set to revert holds both.
    MapObject deed = Shape("PARCEL", {stones[0], stones[1], stones[2], stones[0]});
    const OBJHANDLE parcel = AddDownloaded(std::move(deed), "5");
    ASSERT_FALSE(database.MovePoint(stones[0], {-5, 0}).IsError());
    const std::vector<OBJHANDLE> together = database.CollectRevertSet(stones[0]);
    ASSERT_THAT(together, testing::UnorderedElementsAre(stones[0], parcel));
    EXPECT_THAT(qv::ChangeObjects(database, together, qv::RevertEach(database), GoOn), ElementsAreArray(together));
    EXPECT_EQ(Get(stones[0]).position, (CQvPoint2{0, 0}));
    EXPECT_FALSE(Get(parcel).original);
}

// What was given up is kept for the files of others.
TEST_F(ObjectChanges, OfWhichNoneIsTakenBackLeaveNoDecision)
{
    for (const OBJHANDLE stone : stones)
        ASSERT_FALSE(database.MovePoint(stone, {Get(stone).position.x - 5, 0}).IsError());
    // Stops once the percentage reaches the given number: with 50 half way, with 100 not before
    // all four stones are through. Only the complete run may leave decisions, one for each stone.
    const auto revert = [this](double most) {
        return qv::ChangeObjects(database, stones, qv::RevertEach(database), GoOn,
                                 [most](double percent) { return percent < most; });
    };
    EXPECT_THAT(revert(50), IsEmpty());
    EXPECT_THAT(database.GetJob().decisions, IsEmpty());
    EXPECT_THAT(revert(100), ElementsAreArray(stones));
    EXPECT_THAT(database.GetJob().decisions, testing::SizeIs(stones.size()));
}

TEST_F(ObjectChanges, ARestoredShapeStandsOnItsCornersAgain)
{
    // The ring has a corner that is moved beforehand, one that stays as it was and one whose place
    // is taken by a new point while it is away. The restored parcel has to find all three again.
    const OBJHANDLE moved = AddCorner(50, 0), still = AddCorner(50, 9), third = AddCorner(59, 9);
    const OBJHANDLE parcel = AddDownloaded(Shape("PARCEL", {moved, still, third, moved}), "5");
    ASSERT_FALSE(database.MovePoint(moved, {49, 0}).IsError());
    const ObjectFlags before = Get(moved).flags;
    ASSERT_FALSE(qv::TakeOut(database, parcel, qv::Removal::Remove, true).IsError());
    EXPECT_FALSE(Get(still).active);
    // Meanwhile somebody draws there.
    const OBJHANDLE corner = AddCorner(59, 9), fence = database.AddObject(Shape("FENCE", {corner, AddCorner(70, 9)}));
    ASSERT_FALSE(qv::RestoreRemoved(database, Get(parcel)).IsError());
    for (const VERTSTC& vertex : Get(parcel).Parts().visible)
        EXPECT_TRUE(database.GetVertexPoint(vertex)->active);
    EXPECT_EQ(Get(moved).flags, before);
    EXPECT_EQ(Get(still).flags, ObjectFlags());
    EXPECT_FALSE(Get(still).original);
    // Two corners were made at (59, 9), third and the one of the fence. Restoring the parcel
    // leaves a single point there, and the fence is now found on third.
    EXPECT_EQ(database.FindPointsNear({59, 9}, 0).size(), 1u);
    EXPECT_EQ(database.FindObjectsOnPoint(third), (std::vector{fence, parcel}));
    ASSERT_FALSE(database.RevertObjects({&parcel, 1}).IsError());
    EXPECT_EQ(Get(moved).position, (CQvPoint2{50, 0}));
}

// A whole village by mistake: its objects have identifiers, but the centre does not know them.
TEST_F(ObjectChanges, WhatWasImportedHereCanBeErasedAndStaysMarked)
{
    MapObject stone(Code("STONE"), {7, 7});
    Set(stone, "_identifier", "X.1");
    const OBJHANDLE imported = database.AddObject(stone);
    ASSERT_FALSE(database.MovePoint(imported, {8, 8}).IsError());
    ASSERT_FALSE(database.RemoveObject(imported).IsError());
    EXPECT_TRUE(database.CheckEraseObject(Get(imported), true).IsError()); // it has to be restored first
    ASSERT_FALSE(database.RevertObjects({&imported, 1}).IsError());
    EXPECT_TRUE(Get(imported).flags.Has(ObjectFlag::Changed));
    EXPECT_FALSE(database.CheckEraseObject(Get(imported), true).IsError());
    // The second argument is taken away and the third is set, so the change counts as exported
    // from here on; that is enough to forbid erasing.
    database.SetObjectFlags(imported, ObjectFlag::Changed, ObjectFlag::ChangedExported);
    EXPECT_TRUE(database.CheckEraseObject(Get(imported), true).IsError());
    ASSERT_FALSE(database.MovePoint(stones[0], {-5, 0}).IsError());
    EXPECT_TRUE(database.CheckEraseObject(Get(stones[0]), true).IsError());
}

TEST_F(ObjectChanges, WhatWasHandedInIsTakenBackForTheNextPackage)
{
    ASSERT_FALSE(database.MovePoint(stones[0], {-5, 0}).IsError());
    database.SetObjectFlags(stones[0], ObjectFlag::Changed, ObjectFlag::ChangedExported);
    const std::vector<OBJHANDLE> together = qv::CollectToRevert(database, stones);
    EXPECT_THAT(together, testing::ElementsAre(stones[0]));
    EXPECT_THAT(qv::ChangeObjects(database, together, qv::RevertEach(database), GoOn), ElementsAreArray(together));
    EXPECT_EQ(Get(stones[0]).position, (CQvPoint2{0, 0}));
    // The change was already exported, so the way back to (0, 0) is a change in its own right and
    // keeps the flag for the next export.
    EXPECT_TRUE(Get(stones[0]).flags.Has(ObjectFlag::Changed));
}

TEST_F(ObjectChanges, ATieThatTheNewCodeOfAPartnerCannotHaveStaysAway)
{
    MapObject deed(Code("DEED"));
    deed.EditParts().relations.push_back({codes->GetRelation("Deeds"), stones[0], false});
    const OBJHANDLE tied = AddDownloaded(deed, "6");
    MapObject other = Get(stones[0]); // of a code that no deed speaks of
    other.EditParts().relations.clear();
    other.code = &Code("BOLT");
    ASSERT_FALSE(database.CommitObjectChange(other).IsError());
    MapObject edited = Get(tied);
    Set(edited, "_number", "7");
    ASSERT_FALSE(database.CommitObjectChange(edited).IsError());
    // The deed goes back alone, but its partner is now a BOLT, which cannot hold the tie. So the
    // tie stays out, and RelationChanged tells that the deed still differs from what was
    // downloaded.
    ASSERT_FALSE(database.RevertObjects({&tied, 1}).IsError());
    EXPECT_THAT(Get(tied).Parts().relations, IsEmpty());
    EXPECT_TRUE(Get(tied).flags.Has(ObjectFlag::RelationChanged));
    // Together both have it again.
    ASSERT_FALSE(database.RevertObjects({&stones[0], 1}).IsError());
    EXPECT_EQ(Get(tied).Parts().relations.size(), 1u);
    EXPECT_EQ(Get(tied).flags, ObjectFlags());
}

TEST_F(ObjectChanges, ATieThatIsBackLeavesNoMarkThoughAPointWasMovedMeanwhile)
{
    const OBJHANDLE fence = AddDownloaded(Shape("FENCE", {stones[0], stones[1]}), "5");
    MapObject deed(Code("DEED"));
    deed.EditParts().relations.push_back({codes->GetRelation("Deeds"), fence, false});
    const OBJHANDLE tied = AddDownloaded(deed, "6");
    MapObject untied = Get(tied);
    untied.EditParts().relations.clear();
    ASSERT_FALSE(database.CommitObjectChange(untied).IsError());
    ASSERT_FALSE(database.MovePoint(stones[0], {-5, 0}).IsError());
    // Moving the stone there and back leaves the fence in its old place, yet with an original.
    // That original must not keep the fence marked once the tie is back.
    ASSERT_FALSE(database.MovePoint(stones[0], {0, 0}).IsError());
    ASSERT_TRUE(Get(fence).original);
    ASSERT_FALSE(database.RevertObjects({&tied, 1}).IsError());
    EXPECT_EQ(Get(fence).flags, ObjectFlags());
}

TEST_F(ObjectChanges, GivenUpTheyLeaveTheObjectToTheCentre)
{
    ASSERT_FALSE(database.MovePoint(stones[0], {-5, 0}).IsError());
    ASSERT_FALSE(qv::GiveUpChanges(database, Get(stones[0])).IsError());
    EXPECT_EQ(Get(stones[0]).flags, ObjectFlags());
    EXPECT_FALSE(Get(stones[0]).original); // else the next update would keep his place
}
