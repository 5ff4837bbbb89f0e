/*
 * Tests giving an object another code. ChangeObjectCode returns a changed copy with the values the
 * new code has a place for, or an error when the code does not suit the object or the callback
 * refuses the result. DescribeLostValues tells beforehand, for a set of stored objects, which
 * fields would lose values and in how many objects.
 */
#include "../attributes/attributesfixture.h"
#include "core/editing/codechange.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

namespace {

CQvError Pass(const MapObject&)
{
    return {};
}

// A missing value reads as "-", so that joined values still show which of them is absent.
std::string Value(const MapObject& object, std::string_view field)
{
    return ObjGetAttrValue(object, field).value_or("-");
}

} // namespace

TEST_F(AttributesTest, ValuesFollowToAnotherCode)
{
    const MapObject house = Make("HOUSE", {{"_number", "7"}, {"KIND", "01"}, {"NOTE", "x"}, {"FLOORS", "2"}});
    const MapObject mark = ChangeObjectCode(database, house, Code("MARK"), Pass).value;
    EXPECT_EQ(mark.code, &Code("MARK"));
    EXPECT_EQ(Value(mark, "KIND") + Value(mark, "NOTE") + Value(mark, "FLOORS"), "01x-");
    EXPECT_EQ(Value(mark, "_number") + Value(mark, "NRI"), "-7");
    // The other list does not know the value.
    EXPECT_EQ(Value(ChangeObjectCode(database, Make("HOUSE", {{"KIND", "02"}}), Code("MARK"), Pass).value, "KIND"),
              "-");

    const MapObject both = Make("MARK", {{"_number", "8"}, {"NRI", "7"}});
    const MapObject sign = ChangeObjectCode(database, both, Code("SIGN"), Pass).value;
    EXPECT_EQ(Value(sign, "_number") + Value(sign, "NRI"), "87");
    MapObject entered = both;
    entered.flags |= ObjectFlag::Entered;
    // HOUSE keeps one number here: NRI goes before _number, 7 before 8, and _number serves only
    // once NRI is gone.
    EXPECT_EQ(Value(ChangeObjectCode(database, entered, Code("HOUSE"), Pass).value, "_number"), "7");
    RemoveAttrValue(entered, "NRI"); // it never had another number
    EXPECT_EQ(Value(ChangeObjectCode(database, entered, Code("HOUSE"), Pass).value, "_number"), "8");
}

TEST_F(AttributesTest, ValuesWithoutAPlaceInTheNewCodeAreKnownBefore)
{
    const std::array houses = {Add(Make("HOUSE", {{"_number", "7"}, {"KIND", "01"}, {"NOTE", "x"}, {"FLOORS", "2"}})),
                               Add(Make("HOUSE", {{"KIND", "02"}, {"FLOORS", "3"}})),
                               Add(Make("MARK", {{"KIND", "01"}}))};
    // Both houses have floors, which MARK lacks. Of the kinds only 02 is lost, since MARK lists
    // 01. The 7 in _number does not count, because it finds a place in NRI, and the third object
    // has the code already.
    EXPECT_EQ(DescribeLostValues(database, houses, Code("MARK")), "Floors (2), Kind (1)");
    EXPECT_EQ(DescribeLostValues(database, houses, Code("HOUSE")), "");
    const std::array marks = {Add(Make("MARK", {{"_number", "8"}, {"NRI", "7"}})),
                              Add(Make("MARK", {{"_number", "9"}}))};
    EXPECT_EQ(DescribeLostValues(database, marks, Code("HOUSE")), "Number (1)");
}

TEST_F(AttributesTest, CodesOfOtherKindsAndSpacesAreRefused)
{
    MapObject mark = Make("MARK");
    EXPECT_TRUE(ChangeObjectCode(database, mark, Code("WIRE"), Pass).IsError());
    EXPECT_THAT(ChangeObjectCode(database, mark, Code("POLE"), Pass).error.GetMessage(), HasSubstr("IIP"));
    mark.flags |= ObjectFlag::Entered;
    EXPECT_FALSE(ChangeObjectCode(database, mark, Code("POLE"), Pass).IsError());
}

TEST_F(AttributesTest, ARefusedChangeLeavesNoVertexPointsBehind)
{
    MapObject cable = Make("CABLE");
    for (const double x : {10, 20})
        cable.EditParts().visible.push_back({Add(Make("GULKOP", {}, {x, 0})).Index(), {}});
    const auto points = [&] { return database.CountObjects(OBJSEL::Points, true); };

    const auto refuse = [](const MapObject&) { return CQvError("no"); };
    // The change to WIRE adds two vertex points to the database, at the places of the GULKOP
    // points. A refusal must leave only the two GULKOP points, while the accepted change gives 2 +
    // 2.
    EXPECT_TRUE(ChangeObjectCode(database, cable, Code("WIRE"), refuse).IsError());
    EXPECT_EQ(points(), 2u);
    const MapObject wire = ChangeObjectCode(database, cable, Code("WIRE"), Pass).value;
    EXPECT_EQ(points(), 4u);
    EXPECT_EQ(database.GetVertexPoint(wire.Parts().visible[1])->position, (CQvPoint2{20, 0}));
    EXPECT_TRUE(database.GetVertexPoint(wire.Parts().visible[1])->IsVertexPoint());
}
