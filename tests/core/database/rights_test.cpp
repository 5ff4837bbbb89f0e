/*
 * Checks which changes the database allows, judged by the rights of a code, by what still uses a
 * point, by who removed an object and by where a point lies. Objects come in two ways: AddObject
 * enters them here, while AddDownloaded stands for what the centre sent, and the rules differ
 * between the two. The tests ask a Check function first and often carry out the operation too, so
 * that the answer and the deed agree. Code rights, office and job are state that later calls
 * depend on, so the order of the steps matters.
 */
#include "core/database/jobbinding.h"
#include "core/database/positioncheck.h"
#include "databasefixture.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

namespace {

constexpr CodeRights Changing = CodeRight::Edit | CodeRight::Remove;

} // namespace

TEST_F(DatabaseTest, RightsLinesReplaceTheRightsOfTheCodes)
{
    // The key may be in lower case, and a group line reaches its codes: PARCEL has no line of its
    // own and ends with Insert, the right of the G line. An unknown code and a line of another
    // form do not stop the rest.
    const std::vector<std::string> lines{"k=STONE=2", "G=Parcels=5", "K=NONE=1", "no line", "X=FENCE=1"};
    // Applying an empty list first shows that the second call does not build on what the first one
    // left.
    ApplyCodeRights(*codes, {});
    ApplyCodeRights(*codes, lines);
    EXPECT_EQ(Code("STONE").settings.rights, Changing);
    EXPECT_EQ(Code("PARCEL").settings.rights, CodeRights(CodeRight::Insert));
    EXPECT_EQ(Code("FENCE").settings.rights, CodeRights());
    EXPECT_EQ(Code("CORNER").settings.rights, Changing | CodeRight::Insert);
}

TEST_F(DatabaseTest, WhatIsEnteredHereMayBeErasedUntilTheCentreHasIt)
{
    ApplyCodeRights(*codes, std::vector<std::string>{"K=STONE=2"});
    const OBJHANDLE entered = database.AddObject(MapObject(Code("STONE"), {1, 1}));
    const OBJHANDLE downloaded = AddDownloaded(MapObject(Code("STONE"), {2, 2}), "A");
    // Erase is not in the rights of the code. The object has it because it was entered here, and
    // the downloaded stone beside it does not.
    EXPECT_EQ(database.GetObjectRights(Get(entered)), Changing | CodeRight::Erase);
    EXPECT_EQ(database.GetObjectRights(Get(downloaded)), Changing);
    EXPECT_FALSE(database.CheckEraseObject(Get(entered), true).IsError());
    const CQvError refused = database.CheckEraseObject(Get(downloaded), true);
    EXPECT_EQ(refused.GetCode(), 234);
    EXPECT_THAT(refused.GetMessage(), HasSubstr("'STONE'"));
    // Once the Accepted flag is set, Erase is gone and what remains is the rights of the code.
    database.SetObjectFlags(entered, {}, ObjectFlag::Accepted);
    EXPECT_EQ(database.GetObjectRights(Get(entered)), Changing);
}

TEST_F(DatabaseTest, APointInUseStays)
{
    ApplyCodeRights(*codes, std::vector<std::string>{"K=STONE=3"});
    const OBJHANDLE stone = AddDownloaded(MapObject(Code("STONE"), {0, 0}), "S");
    const OBJHANDLE other = AddCorner(0, 10), third = AddCorner(9, 9);
    const OBJHANDLE fence = AddDownloaded(Shape("FENCE", {stone, other}), "F");
    EXPECT_THAT(database.CheckRemoveObject(Get(stone)).GetMessage(), HasSubstr("zdefiniowano 1 obiekt"));
    EXPECT_TRUE(database.EraseObject(stone).IsError());
    // A removed fence no longer holds its corners, so the stone may go. Restoring the fence puts
    // the use back before the next steps.
    ASSERT_FALSE(database.RemoveObject(fence).IsError());
    EXPECT_FALSE(database.CheckRemoveObject(Get(stone)).IsError());
    ASSERT_FALSE(database.RestoreObject(fence).IsError());

    // The first corner moves from the stone to another point. The commit keeps the fence as it
    // was, so the stone is now used by the original version alone.
    MapObject edited = Get(fence);
    edited.EditParts().visible[0].point = third.Index();
    ASSERT_FALSE(database.CommitObjectChange(edited).IsError());
    // Only the original version of the fence still needs it.
    EXPECT_FALSE(database.CheckRemoveObject(Get(stone)).IsError());
    // Removing is allowed but erasing is not, because the original version could not be brought
    // back without its point.
    EXPECT_TRUE(database.EraseObject(stone).IsError());
    database.ReleasePoint(stone);
    EXPECT_FALSE(database.EraseObject(stone).IsError());
    // The stone is erased by now, yet the reverted fence must still find a point at 0, 0 for its
    // first corner.
    EXPECT_FALSE(database.RevertObjects({&fence, 1}).IsError());
    EXPECT_EQ(database.GetVertexPoint(Get(fence).Parts().visible[0])->position, (CQvPoint2{0, 0}));
}

TEST_F(DatabaseTest, OnlyWhatWasRemovedHereComesBack)
{
    MapObject gone(Code("STONE"), {0, 0});
    gone.active = false;
    // This stone arrives inactive, so its removal was not made here and cannot be undone here.
    const OBJHANDLE byCentre = AddDownloaded(gone, "A");
    const OBJHANDLE here = AddDownloaded(MapObject(Code("STONE"), {1, 0}), "B");
    ASSERT_FALSE(database.RemoveObject(here).IsError());
    EXPECT_TRUE(database.CheckRestoreObject(Get(byCentre)).IsError());
    EXPECT_FALSE(database.CheckRestoreObject(Get(here)).IsError());
    database.SetObjectFlags(here, ObjectFlag::Changed, ObjectFlag::ChangedExported); // handed in, and maybe refused
    EXPECT_FALSE(database.CheckRestoreObject(Get(here)).IsError());
    ASSERT_FALSE(database.RestoreObject(here).IsError());
    EXPECT_TRUE(Get(here).active);
}

TEST_F(DatabaseTest, PointsLieInTheWorkingAreaOfTheOffice)
{
    JobData job;
    job.ucs = CQvUcs::GetQvUcs("2000_18").value;
    const CQvPoint2 inside{5667000, 6430000}, outside{5600000, 6430000}, elsewhere{100, 100};
    EXPECT_TRUE(CheckPointInUcs(database, inside).IsError()); // no system yet
    database.SetJob(job);
    // Before an office is set, the coordinate system alone decides: the outside point passes and
    // 100, 100 does not. The office set below narrows this to its own area.
    EXPECT_FALSE(CheckPointInUcs(database, outside).IsError());
    EXPECT_TRUE(CheckPointInUcs(database, elsewhere).IsError());
    codes->SetOffice(63);
    EXPECT_FALSE(CheckPointInUcs(database, inside).IsError());
    EXPECT_TRUE(CheckPointInUcs(database, outside).IsError());
    // The area is tested only on request: the same stone is refused with checkPosition and
    // accepted without it.
    EXPECT_FALSE(database.AddObject(MapObject(Code("STONE"), outside), {.checkPosition = true}));
    EXPECT_TRUE(database.AddObject(MapObject(Code("STONE"), outside)));
    EXPECT_EQ(CheckObjectCoordinates(database, MapObject(Code("STONE"))).GetCode(), 204);
    // What the centre sent with a wrong place can be put right, and taken back.
    const OBJHANDLE wrong = AddDownloaded(MapObject(Code("STONE"), outside), "A");
    EXPECT_FALSE(database.MovePoint(wrong, inside).IsError());
    // The move leaves an original version with the place that was sent. Reverting returns to it,
    // although the check above refuses that place.
    EXPECT_EQ(Get(Get(wrong).original).position, outside);
    EXPECT_FALSE(database.RevertObjects({&wrong, 1}).IsError());
    EXPECT_EQ(Get(wrong).position, outside);
    EXPECT_FALSE(database.RemoveObject(wrong).IsError());
}

TEST(JobBinding, NeedsAddressIdentifierAndNumber)
{
    JobData job;
    job.serviceAddress = "https://example.invalid";
    job.jobIdentifier = "GK.1.2026";
    // Address and identifier are not enough. The test goes on to set the material code, after
    // which an update is allowed until the state changes to 8.
    EXPECT_FALSE(IsBoundToJob(job));
    job.materialCode = 7;
    EXPECT_FALSE(CanAutoUpdate(job).IsError());
    job.state = 8;
    EXPECT_THAT(CanAutoUpdate(job).GetMessage(), HasSubstr("'GK.1.2026'"));
}
