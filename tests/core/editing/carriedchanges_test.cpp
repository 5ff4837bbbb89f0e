/*
 * Tests that a change made to one object is carried to others. FindChanges compares a before and
 * an after state and keeps the fields that differ; CarryOver applies them to another stored
 * object, unless a field does not fit it or the callback refuses the result. A refusal must leave
 * the target as it was. Values that did not change in the source stay as the target has them, and
 * of a repeated group only the first entry takes part.
 */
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
    // The callback has the last word, and its refusal drops the change as a whole. The refused try
    // comes first, so that KIND still being "01" proves it.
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
    // The flags start out cleared, so that a change flag on the mark after the refusals would show
    // that it was touched.
    database.SetAllObjectsFlags(ObjectFlag::Entered | AnyChange, {});
    const auto carry = [&](const char* field, const char* value, OBJHANDLE other) {
        // The values are set on a copy and the house itself stays as it is, so the three calls do
        // not build on each other.
        const MapObject before = Get(first);
        MapObject after = before;
        // NOTE fits the mark in each call. It must still not go over when the second field is
        // refused, as a change is carried whole or not at all.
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

TEST_F(AttributesTest, ANewWordingOfAListedValueIsDoneToOthers)
{
    const auto worded = [&](std::string_view wording) {
        MapObject object = Make("HOUSE", {{"NOTE", "own"}});
        // The value 01 is the same in both states and only the text stored with it differs, so
        // comparing values alone would find no change.
        SetEntry(object.EditParts().attributes, *codes->GetCodeFieldDef("KIND", object.code),
                 database.Texts().Add("01"), 0, database.Texts().Add(wording));
        return object;
    };
    const OBJHANDLE other = Add(worded("Building"));
    const qv::CarriedChanges changes = qv::FindChanges(database, worded("Building"), worded("Budynek"));
    EXPECT_FALSE(qv::CarryOver(database, changes, other, [](const MapObject&) { return CQvError(); }).IsError());
    EXPECT_EQ(ObjGetAttrDictText(Get(other), "KIND"), "Budynek");
}

// Each entry of the repeated group as "use share", as lists show them.
TEST_F(AttributesTest, OnlyTheFirstEntryOfAGroupGoesToOthers)
{
    using Entries = std::vector<std::string>;
    const auto house = [&](const Entries& entries) {
        MapObject object = Make("HOUSE");
        // An entry is one letter of use with the share after it: "b2.0" gives USE b and SHARE 2.0,
        // and "a" gives an empty share.
        for (std::uint32_t i = 0; i < entries.size(); ++i) {
            EXPECT_EQ(SetAttrChecked(database, object, "USE", entries[i].substr(0, 1), i), SetResult::Stored);
            EXPECT_EQ(SetAttrChecked(database, object, "SHARE", entries[i].substr(1), i), SetResult::Stored);
        }
        return object;
    };
    const auto entriesOf = [&](const MapObject& object) {
        Entries entries;
        for (std::uint32_t i = 0; i < CountFieldValues(database, object, "USE"); ++i)
            entries.push_back(ObjGetAttrValue(object, "USE", i).value_or("") +
                              FormatAttrValue(database, object, "SHARE", i));
        return entries;
    };
    // Stands for an expected error; the target must then come out unchanged.
    const Entries refused{"refused"};
    // What happens to a changed entry depends on what the target has. An equal entry is found in
    // second place, too: a1.0 to a1.5 turns {b7.0, a1.0} into {b7.0, a1.5}. A single entry that
    // differs takes just the values that changed, so b1.2 becomes b1.5 and keeps its use. Where
    // there are several without a match, or none, the change is refused, unless the new entry
    // stands there already.
    const struct
    {
        const char* what;
        Entries before, after, other, expected;
    } cases[] = {
        {"entered where there was none", {}, {"b2.0", "b3.0"}, {}, {"b2.0"}},
        {"entered where others stand", {}, {"b2.0"}, {"a7.0", "a8.0"}, refused},
        {"entered where it stands", {}, {"b2.0"}, {"b2.0"}, {"b2.0"}},
        {"a further one added", {"a1.0"}, {"a1.0", "b2.0"}, {}, {}},
        {"a further one taken away", {"a1.0", "b2.0"}, {"a1.0"}, {"b2.0"}, {"b2.0"}},
        {"a further one changed", {"a1.0", "b2.0"}, {"a1.0", "b3.0"}, {"b2.0"}, {"b2.0"}},
        {"the first one taken away: the next moves up", {"a1.0", "b2.0"}, {"b2.0"}, {"a1.0", "b3.0"}, {"a1.0", "b3.0"}},
        {"the same, and another one added", {"a1.0", "b2.0"}, {"b2.0", "a3.0"}, {"a1.0"}, {"a1.0"}},
        {"the only one taken away where it stands", {"a1.0"}, {}, {"b7.0", "a1.0"}, {"b7.0"}},
        {"the only one taken away where another stands", {"a1.0"}, {}, {"a7.0"}, refused},
        {"the only one taken away where there is none", {"a1.0"}, {}, {}, {}},
        {"changed where the same stands", {"a1.0", "b2.0"}, {"a1.5", "b2.0"}, {"b7.0", "a1.0"}, {"b7.0", "a1.5"}},
        {"changed where another one stands", {"a1.0", "b2.0"}, {"a1.5", "b2.0"}, {"b1.2"}, {"b1.5"}},
        {"one of its values taken out there", {"a1.0"}, {"a"}, {"b7.0"}, {"b"}},
        {"changed where others stand", {"a1.0"}, {"b2.0"}, {"a7.0", "a8.0"}, refused},
        {"changed where there is none", {"a1.0"}, {"b2.0"}, {}, refused},
        {"changed where it is so already", {"a1.0"}, {"b2.0"}, {"a7.0", "b2.0"}, {"a7.0", "b2.0"}},
    };
    for (const auto& [what, before, after, other, expected] : cases) {
        const OBJHANDLE changed = Add(house(other));
        const qv::CarriedChanges changes = qv::FindChanges(database, house(before), house(after));
        const CQvError error = qv::CarryOver(database, changes, changed, [](const MapObject&) { return CQvError(); });
        EXPECT_EQ(error.IsError(), expected == refused) << what;
        EXPECT_EQ(entriesOf(Get(changed)), expected == refused ? other : expected) << what;
    }
    EXPECT_EQ(qv::FindChanges(database, house({"a1.0", "b2.0"}), house({"a1.5", "b2.0"})).Describe(),
              "Zmienione pola: Share.");
    // The former second entry has only moved up, so b2.0 in first place is no change, and b3.0
    // behind it does not count.
    EXPECT_TRUE(qv::FindChanges(database, house({"a1.0", "b2.0"}), house({"b2.0", "b3.0"})).IsEmpty());
}
