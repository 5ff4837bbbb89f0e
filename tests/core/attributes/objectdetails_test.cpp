/*
 * Checks the rows that describe an object, their labels, units and order.
 */
#include "attributesfixture.h"
#include "core/attributes/objectdetails.h"

TEST_F(AttributesTest, DescribesAnObjectByItsValuesAndRepeatedGroups)
{
    MapObject house = Make("HOUSE", {{"_number", "7"}, {"SIZE", "12.5"}, {"USE", "a"}, {"SHARE", "30"}});
    Set(house, "USE", "b", 1);
    Set(house, "SHARE", "70", 1);
    std::string text;
    for (const DetailRow& row : DescribeObject(database, house))
        text += row.label + "=" + row.value + "; ";
    // USE and SHARE alternate by occurrence, and a SIZE of 12.5 shows as 0.00125 rounded to 0.0013
    // ha.
    EXPECT_EQ(text, "State=1 - current; Number=7; X=1.00 m; Y=2.00 m; Size=0.0013 ha; "
                    "Use (1)=a - living; Share (1)=30.0; Use (2)=b - work; Share (2)=70.0; ");
}
