/*
 * Moves, turns, copies, hides and resets the labels and symbols of objects in a small database. An
 * edit takes its label or symbol from a built presentation, and its effect is looked up in one
 * built afterwards or in the placements stored with the object. Placements belong to a map scale,
 * so several tests switch the scale to see that the other one is left alone. Objects that should
 * count as unchanged are added inside an Untracked scope, which has to end before the edits.
 */
#include "core/presentation/labels.h"
#include "core/presentation/placementedits.h"
#include "presentationfixture.h"
#include "qvcommon/geometry/angles.h"

#include <gmock/gmock.h>

using namespace qv;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

class PlacementEdits : public PresentationTest
{
public:
    // Builds the presentation anew on each call, so a label kept from an earlier call does not
    // follow later edits.
    ObjectPresentation See(OBJHANDLE object) const { return BuildPresentation(database, Get(object)); }
    // Returns a copy of the list, which stays as it was when the object is edited afterwards.
    auto LabelPlacementsOf(OBJHANDLE object) const { return Get(object).Parts().descriptionPlacements; }
};

} // namespace

TEST_F(PlacementEdits, LabelsMoveTurnAndGoAway)
{
    // What is added while this lives is not counted as a change. The flags and the original
    // version looked at below therefore come from the edits alone.
    CGDatabase::Untracked fromCentre(database);
    const OBJHANDLE parcel = Add("GESDZI", "0,0+ 0,30 30,30 30,0 0,0", {{"_number", "7"}, {"_identifier", "P7"}});
    fromCentre.End();
    // Comparing the message with an empty one, instead of asking IsError, prints the reason when
    // the edit is refused.
    EXPECT_EQ(SetDescPosition(database, parcel, See(parcel).labels[0], {5, 6}).GetMessage(), "");
    EXPECT_EQ(See(parcel).labels[0].position, (CQvPoint2{5, 6}));
    // The drawing changed, not the data; the original version knows nothing of it.
    EXPECT_EQ(Get(parcel).flags, ObjectFlags(ObjectFlag::Graphic));
    // The edit leaves the state before it under the handle in original.
    EXPECT_THAT(LabelPlacementsOf(Get(parcel).original), IsEmpty());

    EXPECT_FALSE(SetDescAngle(database, parcel, See(parcel).labels[0], 3.5).IsError());
    // An angle of 3.5 comes back half a turn less, as about 0.358.
    EXPECT_NEAR(See(parcel).labels[0].angle, 3.5 - Pi, 1e-6);
    EXPECT_FALSE(SetDescSecondPoint(database, parcel, See(parcel).labels[0], {9, 9}).IsError());
    EXPECT_EQ(See(parcel).labels[0].leader, (CQvPoint2{9, 9}));

    const auto copy = CopyObjectDesc(database, parcel, See(parcel).labels[0], {20, 20});
    // The copy is reported as 1 and is then found at labels[1].
    EXPECT_EQ(copy.value, 1u);
    ASSERT_THAT(See(parcel).labels, SizeIs(2));
    // The copy vanishes from the list when deleted. The label that the code itself gives stays in
    // the list when deleted and merely has shown cleared, so its entry can still be read with
    // at(0).
    EXPECT_FALSE(DeleteObjectDesc(database, parcel, See(parcel).labels[1]).IsError());
    ASSERT_THAT(See(parcel).labels, SizeIs(1));
    EXPECT_FALSE(DeleteObjectDesc(database, parcel, See(parcel).labels[0]).IsError());
    EXPECT_FALSE(See(parcel).labels.at(0).shown);

    // The deletion was stored for scale 2, so at scale 8 the label is shown again.
    SetScale(8);
    EXPECT_TRUE(See(parcel).labels.at(0).shown);
    EXPECT_FALSE(SetDescPosition(database, parcel, See(parcel).labels[0], {5, 6}).IsError());
    // Takes away the placement just made at scale 8; the one that hides the label at scale 2
    // remains.
    EXPECT_FALSE(ResetDescPlacements(database, parcel).IsError());
    EXPECT_THAT(LabelPlacementsOf(parcel), SizeIs(1)); // that of the other scale
}

TEST_F(PlacementEdits, ALabelThatIsMovedLeavesThoseOfTheOtherSegments)
{
    // Four vertices make three segments, and each segment has a label of its own.
    const OBJHANDLE conduit = Add("GULWOP", "0,0 0,30 40,30 40,0", {{"SSN", "0.11"}});
    const std::vector<OBJDESCSTC> before = See(conduit).labels;
    EXPECT_FALSE(SetDescPosition(database, conduit, before[1], {1, 1}).IsError());
    const std::vector<OBJDESCSTC> after = See(conduit).labels;
    ASSERT_THAT(after, SizeIs(3));
    for (const OBJDESCSTC& label : after) {
        // Labels are matched by number and not by their place in the new list. The old list has to
        // be in order of number for this, with label n at index n.
        const OBJDESCSTC& old = before[static_cast<std::size_t>(label.number)];
        EXPECT_EQ(label.position, label.number == 1 ? CQvPoint2({1, 1}) : old.position);
        EXPECT_EQ(label.text, old.text);
        EXPECT_EQ(label.angle, old.angle);
    }
}

TEST_F(PlacementEdits, SymbolsAreHiddenTurnedAndRestored)
{
    const OBJHANDLE well = Add("GUPKST", "5,5");
    // Kept from before the edits, to compare with once the user's angle is taken back.
    const double automatic = See(well).symbols.at(0).angle;
    EXPECT_FALSE(SetSymbolAngle(database, well, See(well).symbols[0], 1).IsError());
    EXPECT_DOUBLE_EQ(See(well).symbols[0].angle, 1);
    // Braces without a number in place of the angle bring back the automatic one.
    EXPECT_FALSE(SetSymbolAngle(database, well, See(well).symbols[0], {}).IsError());
    EXPECT_DOUBLE_EQ(See(well).symbols[0].angle, automatic);
    // The second pass must find the placement made by the first: the symbol stays hidden instead
    // of being switched on again, and no second placement is added.
    for (int i = 0; i < 2; ++i) {
        EXPECT_FALSE(UpdateSymbolPlacement(database, well, See(well).symbols[0]).IsError());
        EXPECT_FALSE(See(well).symbols[0].drawn);
        EXPECT_THAT(Get(well).Parts().symbolPlacements, SizeIs(1));
    }
    SetScale(8);
    EXPECT_FALSE(SetSymbolAngle(database, well, See(well).symbols[0], 2).IsError());
    SetScale(2);
    // The reset at scale 2 drops the hiding, so the symbol is drawn again, while the angle of 2
    // set at scale 8 outlives it.
    EXPECT_FALSE(ResetSymbolPlacements(database, well).IsError());
    EXPECT_TRUE(See(well).symbols[0].drawn);
    SetScale(8);
    EXPECT_DOUBLE_EQ(See(well).symbols[0].angle, 2) << "each scale has its own";
}

TEST_F(PlacementEdits, WhatStandsWhereItShouldIsNoChange)
{
    CGDatabase::Untracked fromCentre(database);
    const OBJHANDLE parcel = Add("GESDZI", "0,0+ 0,30 30,30 30,0 0,0", {{"_number", "7"}, {"_identifier", "P7"}});
    const OBJHANDLE well = Add("GUPKST", "5,5", {{"_identifier", "W1"}});
    fromCentre.End();
    // With no placement to remove a reset succeeds, yet it must not mark the object as changed or
    // put aside an original version.
    EXPECT_FALSE(ResetDescPlacements(database, parcel).IsError());
    EXPECT_FALSE(ResetSymbolPlacements(database, well).IsError());
    EXPECT_EQ(database.CountChangedObjects(), 0U);
    EXPECT_FALSE(Get(parcel).original || Get(well).original);
}

TEST_F(PlacementEdits, NothingChangesWithoutTheRight)
{
    CGDatabase::Untracked fromCentre(database); // the user's own objects are always theirs
    const OBJHANDLE parcel = Add("GESDZI", "0,0+ 0,30 30,30 30,0 0,0", {{"_number", "7"}, {"_identifier", "P7"}});
    fromCentre.End();
    // The rights are taken away after the object is in the database, on the settings of its code
    // in the register which the database uses.
    codes->GetSettings(Get(parcel).code)->rights = {};
    // A copy of the label, as the presentation it comes from is gone at the end of this statement.
    const OBJDESCSTC label = See(parcel).labels[0];
    EXPECT_TRUE(SetDescPosition(database, parcel, label, {5, 6}).IsError());
    EXPECT_TRUE(CopyObjectDesc(database, parcel, label, {5, 6}).IsError());
    EXPECT_TRUE(ResetDescPlacements(database, parcel).IsError());
    // A refused edit must leave no trace: neither a placement nor an original version made before
    // the right was looked at.
    EXPECT_THAT(LabelPlacementsOf(parcel), IsEmpty());
    EXPECT_FALSE(Get(parcel).original);
}
