/*
 * Edits a copy of one object and checks when the job takes notice. An edit starts with Begin for a
 * stored object or BeginNew for a new one, Change alters the copy and says which part was touched,
 * and Commit writes it back. Points are the exception: AddPoint puts them into the database at
 * once as drafts, and those that nothing uses go when the edit ends. Several edits may have the
 * same object, so Commit refuses if what it edits was changed meanwhile, unless it is told to
 * overwrite.
 */
#include "../database/databasefixture.h"
#include "core/attributes/attributes.h"
#include "core/editing/objectedit.h"

#include <gmock/gmock.h>

using qv::EditedPart;
using qv::ObjectEdit;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class ObjectEditTest : public DatabaseTest
{
protected:
    ObjectEditTest()
    {
        stone = AddDownloaded(MapObject(Code("STONE"), {1, 1}), "S");
        // Drafts alone do not count as a modification of the job. The flag never falls back by
        // itself, and the stone is added before the listener so that it starts as false.
        database.AddListener([this](const ChangeNotice& notice) { isModified |= !notice.onlyDrafts; });
    }
    void Rename(ObjectEdit& edit, std::string_view number)
    {
        edit.Change(EditedPart::Values, [&](MapObject& object) { Set(object, "_number", number); });
    }

    OBJHANDLE stone;
    bool isModified = false;
};

} // namespace

TEST_F(ObjectEditTest, TheJobChangesOnlyByCommitting)
{
    ObjectEdit edit(database);
    ASSERT_TRUE(edit.Begin(stone));
    EXPECT_FALSE(edit.IsModified());
    Rename(edit, "7");
    EXPECT_TRUE(edit.IsModified());
    EXPECT_FALSE(isModified);
    EXPECT_EQ(edit.Commit().value, stone);
    EXPECT_TRUE(isModified);
    EXPECT_EQ(Get(stone).ValueOf("_number"), "7");
    EXPECT_TRUE(Get(stone).original);
    EXPECT_FALSE(edit.IsModified());
    // Its own commit does not outdate an edit, which can go on from there.
    EXPECT_FALSE(edit.IsOutdated());
}

TEST_F(ObjectEditTest, TheSecondOfTwoEditsHearsOfTheFirst)
{
    ObjectEdit first(database), second(database);
    ASSERT_TRUE(first.Begin(stone));
    ASSERT_TRUE(second.Begin(stone));
    Rename(first, "1");
    Rename(second, "2");
    database.SetObjectFlags(stone, {}, ObjectFlag::Selected); // no change of what it says
    EXPECT_FALSE(first.IsOutdated());
    ASSERT_FALSE(first.Commit().IsError());
    // Selected was set after the edit began; committing the older copy must not lose it.
    EXPECT_TRUE(Get(stone).flags.Has(ObjectFlag::Selected));

    EXPECT_TRUE(second.IsOutdated());
    EXPECT_TRUE(second.Commit().IsError());
    EXPECT_EQ(Get(stone).ValueOf("_number"), "1");
    ASSERT_FALSE(second.Commit(ObjectEdit::Outdated::Overwrite).IsError());
    EXPECT_EQ(Get(stone).ValueOf("_number"), "2");

    ASSERT_FALSE(database.EraseObject(stone).IsError());
    EXPECT_TRUE(second.Commit(ObjectEdit::Outdated::Overwrite).IsError());
}

TEST_F(ObjectEditTest, ALabelThatWasMovedMeanwhileStaysThere)
{
    ObjectEdit record(database), map(database);
    ASSERT_TRUE(record.Begin(stone));
    ASSERT_TRUE(map.Begin(stone));
    map.Change(EditedPart::Placements, [](MapObject& object) {
        object.EditParts().descriptionPlacements.emplace_back().position = {5, 6};
    });
    ASSERT_FALSE(map.Commit().IsError());
    // The record began before the label existed, so its copy has none. As only Values were
    // touched, the commit leaves the placements in the database alone.
    Rename(record, "7");
    ASSERT_FALSE(record.Commit().IsError());
    ASSERT_EQ(Get(stone).Parts().descriptionPlacements.size(), 1U);
    EXPECT_EQ(Get(stone).Parts().descriptionPlacements[0].position, (CQvPoint2{5, 6}));

    record.Change(EditedPart::Values, [](MapObject& object) { object.position.x += 10; });
    ASSERT_FALSE(record.Commit().IsError());
    EXPECT_EQ(Get(stone).Parts().descriptionPlacements[0].position, (CQvPoint2{15, 6})); // goes along with its point
    EXPECT_TRUE(Get(stone).Parts().descriptionPlacements[0].leader.IsNull());
}

TEST_F(ObjectEditTest, PointsThatNobodyNeedsGoWithoutATrace)
{
    const std::size_t before = database.CountObjects(OBJSEL::Points, true);
    {
        ObjectEdit edit(database);
        edit.BeginNew(MapObject(Code("FENCE")));
        EXPECT_EQ(edit.AddPoint({5, 5}), edit.AddPoint({5, 5}));
    }
    EXPECT_EQ(database.CountObjects(OBJSEL::Points, true), before);
    EXPECT_FALSE(isModified);

    ObjectEdit givenUp(database), kept(database);
    givenUp.BeginNew(MapObject(Code("FENCE")));
    kept.BeginNew(MapObject(Code("FENCE")));
    const OBJHANDLE shared = givenUp.AddPoint({0, 0});
    kept.Change(EditedPart::Vertices, [&](MapObject& fence) {
        for (const OBJHANDLE point : {kept.AddPoint({0, 0}), kept.AddPoint({0, 9})})
            fence.EditParts().visible.push_back({point.Index(), {}});
    });
    kept.AddPoint({3, 3});
    // When givenUp ends, the point at (0, 0) goes, although kept has a vertex there. Committing
    // kept has to provide it again; with (0, 9) that makes two more points, as no vertex uses (3,
    // 3).
    givenUp.End();
    EXPECT_FALSE(Get(shared).IsLive());
    const auto fence = kept.Commit();
    ASSERT_FALSE(fence.IsError()) << fence.error.GetMessage();
    EXPECT_EQ(database.CountObjects(OBJSEL::Points, true), before + 2);
    EXPECT_EQ(database.GetVertexPoint(Get(fence.value).Parts().visible.front())->position, CQvPoint2(0, 0));
}

TEST_F(ObjectEditTest, WhatGoesTogetherWithTheSavingDecidesAboutIt)
{
    MapObject stone9(Code("STONE"), {50, 50});
    Set(stone9, "_number", "9");
    const OBJHANDLE source = database.AddObject(stone9);
    ObjectEdit edit(database);
    edit.BeginNew(stone9);
    EXPECT_THAT(edit.Check(), testing::Contains(testing::Field(&qv::EditFinding::of, qv::EditFinding::Of::Duplicates)));
    // The source has the same number and place, so it was found as a duplicate. Its handle in the
    // companion tells Check that it will be gone, and the finding disappears.
    edit.AddCompanion({[source](CGDatabase& job) { return job.EraseObject(source); }, source});
    for (const qv::EditFinding& finding : edit.Check())
        ADD_FAILURE() << finding.error.GetMessage();
    bool refuses = true;
    // Companions run within the commit. If one refuses, nothing is kept: the source is live, and
    // the edit is still new and can be committed again.
    edit.AddCompanion({[&](CGDatabase&) { return refuses ? CQvError("no") : CQvError(); }});

    EXPECT_TRUE(edit.Commit().IsError());
    EXPECT_TRUE(Get(source).IsLive());
    EXPECT_TRUE(edit.IsNew());
    refuses = false;
    EXPECT_FALSE(edit.Commit().IsError());
    EXPECT_FALSE(Get(source).IsLive());
}

TEST_F(ObjectEditTest, WindowsHearWhatWasTouched)
{
    ObjectEdit edit(database);
    std::vector<qv::EditedParts> heard;
    ObjectEdit::Subscription listening = edit.Listen([&](qv::EditedParts parts) { heard.push_back(parts); });
    edit.Begin(stone);
    // Begin was heard as Object, this is heard as Values. Resetting the subscription ends it, so
    // the second renaming goes unheard.
    Rename(edit, "3");
    listening.reset();
    Rename(edit, "4");
    EXPECT_THAT(heard, ElementsAre(EditedPart::Object, EditedPart::Values));
}

TEST_F(ObjectEditTest, ACommittedChangeGetsThePresentDate)
{
    constexpr std::string_view date = "_modification_date", old = "2001-01-01 00:00:00";
    const auto commit = [&](ChangeDate choice, bool tracks) {
        MapObject edited = Get(stone);
        Set(edited, date, old);
        // Changes are not tracked while this object lives; End stops that early for the first two
        // cases. Only a tracked change with ChangeDate::Now gets a new date.
        CGDatabase::Untracked fromCentre(database);
        if (tracks)
            fromCentre.End();
        EXPECT_FALSE(database.CommitObjectChange(edited, choice).IsError());
        return Get(stone).ValueOf(date) == old;
    };
    EXPECT_FALSE(commit(ChangeDate::Now, true));
    EXPECT_TRUE(commit(ChangeDate::AsGiven, true));
    EXPECT_TRUE(commit(ChangeDate::Now, false));
}

// A new object drawn on the corners of an old one, which is then erased.
TEST_F(ObjectEditTest, PointsThatWentWithAnotherObjectComeBack)
{
    const OBJHANDLE a = AddCorner(500, 500), b = AddCorner(500, 540), c = AddCorner(540, 540);
    const OBJHANDLE old = database.AddObject(Shape("FENCE", {a, b, c}));
    qv::ObjectEdit edit(database);
    MapObject fence = Shape("FENCE", {c, b});
    Set(fence, "_number", "12");
    edit.BeginNew(fence);
    ASSERT_FALSE(database.EraseObject(old, true).IsError());
    // Erasing the old fence took its corners along, though the draft stands on b and c. So this
    // has to come after the erasing and before the check and the commit.
    edit.RestorePoints();
    for (const qv::EditFinding& finding : edit.Check())
        EXPECT_FALSE(finding.error.IsError()) << finding.error.GetMessage();
    const auto stored = edit.Commit();
    ASSERT_FALSE(stored.IsError()) << stored.error.GetMessage();
    EXPECT_EQ(database.GetVertexPoint(Get(stored.value).Parts().visible[1])->position, CQvPoint2(500, 540));
}
