#include "../attributes/attributesfixture.h"
#include "core/editing/carriedchanges.h"

#include <gmock/gmock.h>

TEST_F(AttributesTest, ChangesOfOneObjectAreDoneToOthers)
{
    const OBJHANDLE first = Add(Make("HOUSE", {{"NOTE", "old"}, {"KIND", "01"}, {"FLOORS", "1"}}));
    const OBJHANDLE second = Add(Make("SHED", {{"NOTE", "own"}, {"KIND", "01"}, {"SIZE", "20000"}}));
    const MapObject before = Get(first);
    MapObject after = before;
    ASSERT_EQ(SetAttrChecked(database, after, "FLOORS", "2"), SetResult::Stored);
    ASSERT_EQ(SetNilReason(database, after, "KIND", NILREASON::Unknown), SetResult::Stored);
    after.position.x += 5; // moves nothing else

    const qv::CarriedChanges changes = qv::FindChanges(database, before, after);
    EXPECT_EQ(changes.Describe(), "Zmienione pola: Kind, Floors.");
    const auto answer = [&](const CQvError& refusal) {
        return qv::CarryOver(database, changes, second, [&](const MapObject&) { return refusal; }).IsError();
    };
    EXPECT_TRUE(answer(CQvError("no")));
    EXPECT_EQ(Get(second).ValueOf("KIND"), "01");
    EXPECT_FALSE(answer({}));
    EXPECT_EQ(Get(second).ValueOf("FLOORS"), "2");
    EXPECT_EQ(ObjGetNilReason(Get(second), "KIND"), NILREASON::Unknown);
    EXPECT_EQ(Get(second).ValueOf("NOTE"), "own");
    EXPECT_EQ(Get(second).ValueOf("SIZE"), "20000");
}

TEST_F(AttributesTest, AChangeThatAnObjectCannotTakeLeavesItAlone)
{
    const OBJHANDLE first = Add(Make("HOUSE", {{"NOTE", "old"}}));
    const OBJHANDLE mark = Add(Make("MARK", {{"NOTE", "old"}})); // knows no floors, and no kind "02"
    database.SetAllObjectsFlags(ObjectFlag::Entered | AnyChange, {});
    const auto carry = [&](const char* field, const char* value, OBJHANDLE other) {
        const MapObject before = Get(first);
        MapObject after = before;
        EXPECT_EQ(SetAttrChecked(database, after, "NOTE", "new"), SetResult::Stored);
        EXPECT_EQ(SetAttrChecked(database, after, field, value), SetResult::Stored);
        return qv::CarryOver(database, qv::FindChanges(database, before, after), other,
                             [](const MapObject&) { return CQvError(); })
            .GetMessage();
    };
    EXPECT_THAT(carry("FLOORS", "2", mark), testing::HasSubstr("nie ma pola"));
    EXPECT_THAT(carry("KIND", "02", mark), testing::HasSubstr("nie dopuszcza"));
    EXPECT_EQ(Get(mark).ValueOf("NOTE"), "old");
    EXPECT_FALSE(Get(mark).flags.HasAny(AnyChange));
    EXPECT_EQ(carry("KIND", "01", mark), "");
    EXPECT_EQ(Get(mark).ValueOf("NOTE"), "new");
}
