/*
 * Checks how a received version of an object is merged into the stored one that was changed here.
 * Some tests use a VersionMerge directly, choosing rows and looking at what Build returns. Others
 * go through MergeObjectData, which passes the merge to a callback and stores the result when that
 * returns true, or reports a cancellation when it returns false. AddChanged sets the scene for
 * many of them by storing a downloaded state and committing a change over it.
 */
#include "../attributes/attributesfixture.h"
#include "../database/databasefixture.h"
#include "../database/vertextext.h"
#include "core/editing/reconciliation.h"

#include <gmock/gmock.h>

using qv::Version;
using qv::VersionMerge;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// Passed as the callback where the merge has to settle everything alone. A call fails the test,
// and the false it returns would cancel the merge as well.
bool NeverAsked(VersionMerge&)
{
    ADD_FAILURE() << "there was nothing to choose";
    return false;
}

// Folds a value and the reason for its absence into one text: the number of the reason if there is
// one, else the value, and `-` if there is neither. NILREASON::Unknown gives `4`.
std::string Value(const MapObject& object, std::string_view field, std::uint32_t occurrence = 0)
{
    const NILREASON reason = ObjGetNilReason(object, field, occurrence);
    return reason == NILREASON::None ? ObjGetAttrValue(object, field, occurrence).value_or("-")
                                     : std::to_string(static_cast<int>(reason));
}

} // namespace

class VersionMergeTest : public AttributesTest
{
public:
    // As it came from the centre and was then changed here.
    OBJHANDLE AddChanged(MapObject downloaded, MapObject changed)
    {
        // What is added within this scope does not count as a change made here. The scope has to
        // end before the commit below, which is meant to count as one.
        CGDatabase::Untracked fromCentre(database);
        Set(downloaded, "_identifier", "H1");
        Set(changed, "_identifier", "H1");
        // The commit needs this handle to know which stored object the changed version replaces.
        changed.handle = Add(std::move(downloaded));
        fromCentre.End();
        // Copied first, because `changed` is moved from in the next statement.
        const OBJHANDLE handle = changed.handle;
        EXPECT_FALSE(database.CommitObjectChange(std::move(changed)).IsError());
        return handle;
    }

    MapObject Received(std::string_view code, Values values = {}, const CQvPoint2& place = {1, 2})
    {
        MapObject object = Make(code, values, place);
        Set(object, "_identifier", "H1");
        return object;
    }
};

TEST_F(VersionMergeTest, TheStoredValuesAreThoseThatTheListShowsAsTaken)
{
    // NOTE differs between the versions, BUILT and FLOORS are filled in one of them only, and OWN
    // is equal, so it must not be listed as a difference.
    constexpr std::string_view Both = "NOTE", OnlyHere = "BUILT", OnlyThere = "FLOORS", Equal = "OWN";
    int i = 0;
    // Two received codes, two choices of code and two of side make eight cases, numbered by `i` in
    // the messages. With HOUSE received both versions have the same code, so the choice of code
    // makes no difference there.
    for (const char* receivedCode : {"HOUSE", "SHED"}) {
        for (const Version code : {Version::Received, Version::Current}) {
            for (const Version side : {Version::Received, Version::Current}) {
                const MapObject house = Make("HOUSE", {{Both, "ours"}, {OnlyHere, "2001-01-01"}, {Equal, "SHED"}});
                const OBJHANDLE handle = AddChanged(Make("HOUSE"), house);
                MapObject received = Received(receivedCode, {{Both, "theirs"}, {OnlyThere, "3"}, {Equal, "SHED"}});
                if (std::string_view(receivedCode) == "SHED")
                    Set(received, "WOOD", "oak"); // HOUSE has no such field
                const auto choose = [&](VersionMerge& merge) {
                    // The code is chosen before the rows are read, because it decides which fields
                    // the result can hold.
                    if (merge.CanChooseCode())
                        merge.TakeCode(code);
                    std::vector<std::pair<std::string, std::string>> shown;
                    for (std::size_t row = 0; row < merge.GetAttributes().size(); ++row) {
                        const auto& difference = merge.GetAttributes()[row];
                        EXPECT_NE(difference.field, Equal);
                        // A side is chosen for NOTE alone; the other rows keep what the merge
                        // takes by itself.
                        EXPECT_TRUE(difference.field != Both || merge.TakeAttribute(row, side));
                        const auto taken = merge.TakenFrom(row);
                        // A row may have no side taken, as WOOD would once HOUSE is kept. Value
                        // gives `-` for a missing field too, so the two texts can be compared.
                        shown.emplace_back(difference.field, taken ? difference.Of(*taken).text : "-");
                    }
                    const MapObject merged = merge.Build();
                    for (const auto& [field, text] : shown)
                        EXPECT_EQ(Value(merged, field), text) << field << " of case " << i;
                    return true;
                };
                EXPECT_FALSE(MergeObjectData(database, handle, received, choose).IsError());
                const MapObject& merged = Get(handle);
                EXPECT_EQ(Value(merged, Both), side == Version::Current ? "ours" : "theirs");
                EXPECT_EQ(Value(merged, OnlyHere), "2001-01-01"); // a surveyor's value is not lost for an empty one
                EXPECT_EQ(Value(merged, OnlyThere), "3");
                EXPECT_EQ(merged.code->name, merged.code == received.code ? receivedCode : "HOUSE");
                // Frees the identifier H1 for the object of the next case.
                EXPECT_FALSE(database.EraseObject(handle).IsError());
                ++i;
            }
        }
    }
}

TEST_F(VersionMergeTest, AGroupIsTakenWithAllItsOccurrencesAndReasons)
{
    MapObject house = Make("HOUSE", {{"USE", "a"}});
    Set(house, "USE", "b", 1);
    // The second occurrence thus holds b in USE and, in SHARE, only a reason for having no value.
    static_cast<void>(SetNilReason(database, house, "SHARE", NILREASON::Unknown, 1));
    const OBJHANDLE handle = AddChanged(Make("HOUSE"), house);
    const MapObject received = Received("HOUSE", {{"USE", "a"}});
    VersionMerge merge(database, handle, received);
    ASSERT_EQ(merge.GetAttributes().size(), 2u);
    EXPECT_EQ(merge.GetAttributes()[0].label, "Usage");
    // A row shows a whole occurrence of the group: the value b, its dictionary text and the reason
    // that stands in SHARE.
    EXPECT_EQ(merge.GetAttributes()[1].current.text, "b - work, <nieznany>");
    EXPECT_EQ(merge.TakenFrom(1), Version::Received);
    // Taking one row takes the whole group, so row 1 changes sides together with row 0. Otherwise
    // the result could mix occurrences of both versions.
    EXPECT_TRUE(merge.TakeAttribute(0, Version::Current));
    EXPECT_EQ(merge.TakenFrom(1), Version::Current);
    const MapObject merged = merge.Build();
    // The `4` is the number of the reason, which came over together with b.
    EXPECT_EQ(Value(merged, "USE", 1) + Value(merged, "SHARE", 1), "b4");
    EXPECT_EQ(ObjGetAttrDictText(merged, "USE", 1), "work");
}

TEST_F(VersionMergeTest, NoOtherFieldStandsBetweenTheOccurrencesOfAGroup)
{
    MapObject house = Make("HOUSE", {{"USE", "a"}, {"SHOWN", "ours"}}); // of the same order number
    Set(house, "USE", "b", 1);
    const OBJHANDLE handle = AddChanged(Make("HOUSE"), house);
    // USE holds a and b here but only b there, so both of its occurrences differ, while SHOWN has
    // a value on this side alone.
    const VersionMerge merge(database, handle, Received("HOUSE", {{"USE", "b"}}));
    std::vector<std::string> fields;
    for (const auto& difference : merge.GetAttributes())
        fields.push_back(difference.field);
    // Sorting by the order number alone could put SHOWN between the two rows of USE.
    EXPECT_THAT(fields, ElementsAre("USE", "USE", "SHOWN"));
    EXPECT_EQ(merge.TakenFrom(1), merge.TakenFrom(0));
    EXPECT_EQ(merge.TakenFrom(2), Version::Current);
}

TEST_F(VersionMergeTest, ARelationThatTakesOneObjectGivesWayToTheOther)
{
    const OBJHANDLE whole = Add(Make("HOUSE")), otherWhole = Add(Make("HOUSE"));
    MapObject ours = Make("HOUSE"), theirs = Received("HOUSE");
    Relate(ours, "Single", whole);
    Relate(theirs, "Single", otherWhole);
    Relate(theirs, "Plain", whole);
    const OBJHANDLE handle = AddChanged(Make("HOUSE"), ours);
    VersionMerge merge(database, handle, theirs);
    // Row 0 is Plain to `whole`, row 1 our Single to `whole`, row 2 the received Single to
    // `otherWhole`. At first the received relations are kept, rows 0 and 2.
    ASSERT_EQ(merge.GetRelations().size(), 3u);
    const auto kept = [&] { return std::vector<bool>{merge.IsKept(0), merge.IsKept(1), merge.IsKept(2)}; };
    EXPECT_THAT(kept(), ElementsAre(true, false, true));
    EXPECT_FALSE(merge.Takes(Version::Current));
    // Single admits one partner, so keeping row 1 drops row 2, while Plain in row 0 is left alone.
    merge.KeepRelation(1, true);
    EXPECT_THAT(kept(), ElementsAre(true, true, false));
    EXPECT_TRUE(merge.Takes(Version::Current));
    EXPECT_THAT(merge.Build().Parts().relations,
                testing::UnorderedElementsAre(OBJRELSTC{codes->GetRelation("Plain"), whole, false},
                                              OBJRELSTC{codes->GetRelation("Single"), whole, false}));
}

TEST_F(VersionMergeTest, TheReceivedVersionIsTheOneToGoBackTo)
{
    const OBJHANDLE handle = AddChanged(Make("HOUSE", {{"NOTE", "old"}}), Make("HOUSE", {{"NOTE", "ours"}}, {5, 5}));
    const auto keepPlace = [](VersionMerge& merge) {
        merge.TakeGeometry(Version::Current);
        return true;
    };
    // NOTE is left to the merge, which takes the received `new`, while the place stays at {5, 5}.
    // The result differs from the received version and so remains marked as changed.
    EXPECT_FALSE(MergeObjectData(database, handle, Received("HOUSE", {{"NOTE", "new"}}), keepPlace).IsError());
    EXPECT_EQ(Get(handle).position, (CQvPoint2{5, 5}));
    EXPECT_EQ(Value(Get(handle), "NOTE"), "new");
    EXPECT_TRUE(Get(handle).flags.Has(ObjectFlag::Changed));
    // The received version has become the original, so reverting gives `new` at {1, 2} and not the
    // `old` that was downloaded first.
    EXPECT_FALSE(database.RevertObjects({{handle}}).IsError());
    EXPECT_EQ(Get(handle).position, (CQvPoint2{1, 2}));
    EXPECT_EQ(Value(Get(handle), "NOTE"), "new");
}

TEST_F(VersionMergeTest, NobodyIsAskedWhenThereIsNothingToChoose)
{
    const OBJHANDLE same = AddChanged(Make("HOUSE"), Make("HOUSE", {{"NOTE", "x"}}));
    // Both sides hold x, so the result equals the received version. After MarkWhatDiffers neither
    // a mark nor an original is left, and the object is not counted as changed.
    EXPECT_FALSE(MergeObjectData(database, same, Received("HOUSE", {{"NOTE", "x"}}), NeverAsked).IsError());
    qv::MarkWhatDiffers(database, same);
    EXPECT_FALSE(Get(same).flags.HasAny(AnyChange));
    EXPECT_FALSE(Get(same).original);
    EXPECT_EQ(database.CountChangedObjects(), 0u);

    MapObject removed = Received("HOUSE");
    removed.active = false;
    EXPECT_FALSE(database.EraseObject(same).IsError());
    const OBJHANDLE handle = AddChanged(Make("HOUSE"), Make("HOUSE", {{"NOTE", "x"}}));
    // This received removal is taken without a question, even against a change made here: the
    // object becomes inactive and its x is gone.
    EXPECT_FALSE(MergeObjectData(database, handle, removed, NeverAsked).IsError());
    EXPECT_FALSE(Get(handle).active);
    EXPECT_EQ(Value(Get(handle), "NOTE"), "-");
}

// Points that the code does not admit become plain ones, for every look at the result.
TEST_F(VersionMergeTest, ALookAtTheResultLeavesNoPointsBehind)
{
    const OBJHANDLE valve = Add(Make("GULKOP", {}, {10, 10})), other = Add(Make("GULKOP", {}, {20, 20}));
    const OBJHANDLE wire = AddShape("WIRE", {{1, 1}, {2, 2}});
    MapObject cable(Code("CABLE"));
    cable.EditParts().visible = {{valve.Index(), {}}, {other.Index(), {}}};
    const std::size_t before = database.CountObjects(OBJSEL::Points, true);
    const auto look = [](VersionMerge& merge) {
        merge.TakeCode(Version::Current);
        merge.TakeGeometry(Version::Received);
        // WIRE does not admit the two GULKOP points of the cable, so Build puts plain points in
        // their place and the vertex lists differ.
        EXPECT_NE(merge.Build().Parts().visible, merge.GetReceived().Parts().visible);
        return false;
    };
    // The callback returned false, so the points that Build made have to disappear together with
    // the merge.
    EXPECT_TRUE(MergeObjectData(database, wire, cable, look).error.IsCancelled());
    EXPECT_EQ(database.CountObjects(OBJSEL::Points, true), before);
}

TEST_F(VersionMergeTest, GivingUpOrFailingChangesNothing)
{
    const OBJHANDLE handle = AddChanged(Make("HOUSE"), Make("HOUSE", {{"NOTE", "ours"}}));
    const auto giveUp = [](VersionMerge&) { return false; };
    EXPECT_TRUE(MergeObjectData(database, handle, Received("HOUSE", {{"NOTE", "theirs"}}), giveUp).error.IsCancelled());
    // An empty handle names no object to merge into.
    EXPECT_TRUE(MergeObjectData(database, {}, Received("HOUSE"), giveUp).IsError());
    MapObject broken(Code("PLOT"));
    broken.EditParts().visible = {{9999, {}}}; // a point that is not there
    Set(broken, "_number", "1");
    const auto takeAll = [](VersionMerge&) { return true; };
    // This callback accepts, so the error comes from point 9999 and not from giving up. The stored
    // object and its mark have to survive that as well.
    EXPECT_TRUE(MergeObjectData(database, handle, broken, takeAll).IsError());
    EXPECT_EQ(Value(Get(handle), "NOTE"), "ours");
    EXPECT_TRUE(Get(handle).flags.Has(ObjectFlag::Changed));
}

TEST_F(DatabaseTest, APointThatBecomesAnAreaLeavesItsLinesInPlace)
{
    const OBJHANDLE a = AddCorner(0, 0), b = AddCorner(0, 10), c = AddCorner(10, 10);
    const OBJHANDLE stone = AddDownloaded(MapObject(Code("STONE"), {5, 5}), "S1");
    // The fence ends at the stone, so a point is needed there even after the stone has become
    // something else.
    const OBJHANDLE fence = AddDownloaded(Shape("FENCE", {a, stone}), "F1");
    MapObject edited = Get(stone);
    Set(edited, "_number", "7");
    ASSERT_FALSE(database.CommitObjectChange(edited).IsError());

    MapObject parcel = Shape("PARCEL", {a, b, c, a});
    Set(parcel, "_identifier", "S1");
    // Received has to come second: it turns the stone into a parcel under another handle, after
    // which `stone` could not be merged into again.
    for (const Version code : {Version::Current, Version::Received}) {
        const auto choose = [code](VersionMerge& merge) {
            merge.TakeCode(code);
            return true;
        };
        ASSERT_FALSE(MergeObjectData(database, stone, parcel, choose).IsError());
        const MapObject* merged = database.FindByIdentifier("S1");
        ASSERT_TRUE(merged);
        EXPECT_EQ(merged->handle == stone, code == Version::Current);
        EXPECT_EQ(merged->code->name, code == Version::Current ? "STONE" : "PARCEL");
        // With the code kept, this is still the stone. With the code of the parcel it is a plain
        // vertex point in the same spot, so the fence keeps its shape.
        const MapObject* end = database.GetVertexPoint(Get(fence).Parts().visible[1]);
        ASSERT_TRUE(end);
        EXPECT_EQ(end->position, (CQvPoint2{5, 5}));
        EXPECT_EQ(end->IsVertexPoint(), code == Version::Received);
    }
}

TEST_F(DatabaseTest, BothVertexListsCount)
{
    const OBJHANDLE a = AddCorner(0, 0), b = AddCorner(0, 10), c = AddCorner(10, 10);
    const MapObject downloaded = Shape("PARCEL", {a, b, c, a});
    MapObject ours = downloaded;
    EXPECT_TRUE(qv::HaveEqualGeometry(ours, downloaded));
    // The visible lists remain equal, so only the primary list can make the difference.
    ours.EditParts().primary = VerticesOf("0 1");
    EXPECT_FALSE(qv::HaveEqualGeometry(ours, downloaded));
}
