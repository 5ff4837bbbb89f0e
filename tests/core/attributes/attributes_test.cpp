/*
 * Checks the texts in which attributes are shown, the conversion of units and the reading of nil
 * reasons. Values are stored raw in the fixture's small register, whose field lines decide what
 * each expected text looks like.
 */
#include "attributesfixture.h"
#include "core/attributes/attributes.h"
#include "core/attributes/nilreasons.h"
#include "core/attributes/units.h"

#include <numbers>

TEST_F(AttributesTest, ValuesAreShownAsTheirFieldSays)
{
    // `shown` is the text rounded to the decimals of the field, `full` the one asked for by the
    // last argument.
    struct Case
    {
        const char* field;
        const char* stored;
        const char* shown;
        const char* full;
    };
    // SIZE and ROUND both have unit 2, the hectare, so 15000 becomes 1.5; they differ in having 4
    // decimals and none. 77 is not in the list of KIND and stands alone. SHOWN has a template that
    // adds '!' to NOTE, which is empty here, while the full form gives the stored x.
    for (const auto& [field, stored, shown, full] : std::initializer_list<Case>{
             {"KIND", "01", "01 - Budynek", "01 - Budynek"},
             {"KIND", "77", "77", "77"},
             {"SIZE", "15000", "1.5000", "1.5000"},
             {"SIZE", "0.1", "0.0000", "0.00001"}, // never with an exponent
             {"SIZE", "123456789123", "12345678.9123", "12345678.9123"},
             {"ROUND", "15000", "2", "1.5"},
             {"TURN", "6.283185307179586", "400", "400"},
             {"NOTE", "text", "text", "text"},
             {"SHOWN", "x", "!", "x"},
         }) {
        const MapObject house = Make("HOUSE", {{field, stored}});
        EXPECT_EQ(FormatAttrValue(database, house, field), shown) << field << stored;
        EXPECT_EQ(FormatAttrValue(database, house, field, 0, true), full) << field << stored;
    }
}

TEST(Units, ConvertToTheirBaseUnit)
{
    struct Case
    {
        int unit;
        const char* name;
        double value, base;
    };
    // 100 g run against the base direction: 2 pi less 0.5 pi is 1.5 pi, whereas 90 deg give 0.5 pi
    // directly. The unknown unit 99 has no name and changes nothing.
    for (const auto& [unit, name, value, base] : std::initializer_list<Case>{
             {1, "km2", 2, 2e6},
             {2, "ha", 1.5, 15000},
             {3, "a", 1.5, 150},
             {4, "m2", 7, 7},
             {10, "km", 1.5, 1500},
             {11, "m", 7, 7},
             {12, "mm", 250, 0.25},
             {20, "g", 100, 1.5 * std::numbers::pi}, // clockwise
             {21, "deg", 90, 0.5 * std::numbers::pi},
             {22, "rad", 1, 1},
             {30, "m3", 7, 7},
             {99, "", 7, 7},
         }) {
        EXPECT_EQ(UnitName(unit), name);
        EXPECT_NEAR(ValueToBaseUnit(unit, value), base, 1e-9) << name;
        EXPECT_NEAR(ValueFromBaseUnit(unit, base), value, 1e-9) << name;
    }
}

TEST_F(AttributesTest, RecordFieldsAgreeWithTheRecord)
{
    // The coordinates come from the point, not from stored attributes. _X is cut to the 2 decimals
    // of its field, while ObjGetAttrValue gives all digits and takes _y for _Y.
    const MapObject house = Make("HOUSE", {}, {5501234.5, 7400000.125});
    EXPECT_EQ(FormatAttrValue(database, house, "_X"), "5501234.50");
    EXPECT_EQ(ObjGetAttrValue(house, "_y"), "7400000.125");
    EXPECT_EQ(FormatAttrValue(database, house, "_status"), "1 - current");
    // The description is that of the code itself; the list of the field says "A house".
    EXPECT_EQ(FormatAttrValue(database, house, "_code"), "HOUSE - House");
    EXPECT_EQ(CountFieldValues(database, house, "_X"), 1u);
    // The group has no field of this name.
    EXPECT_EQ(ObjGetAttrValue(house, "_H"), std::nullopt);
}

TEST(NilReasons, AreReadFromLabelsAndKeywords)
{
    // A label in angle brackets is always understood; a bare keyword only when the second argument
    // allows it, and a bare label not even then.
    EXPECT_EQ(NilReasonFromText("<missing>"), NILREASON::Missing);
    EXPECT_EQ(NilReasonFromText("<brak danych>"), NILREASON::Missing);
    EXPECT_EQ(NilReasonFromText("missing"), NILREASON::None);
    EXPECT_EQ(NilReasonFromText("missing", true), NILREASON::Missing);
    EXPECT_EQ(NilReasonFromText("brak danych", true), NILREASON::None);
}
