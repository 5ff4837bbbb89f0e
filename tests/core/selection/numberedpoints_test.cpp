/*
 * Checks that FindPointsByName finds points by their number, narrowed by a code if one is given,
 * with the point nearest to a given place first. Removed points are left out, and NRI counts only
 * for a point without a number of its own.
 */
#include "../attributes/attributesfixture.h"
#include "core/selection/numberedpoints.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

using NumberedPoints = AttributesTest;

TEST_F(NumberedPoints, AreFoundByTheirName)
{
    const OBJHANDLE house = Add(Make("HOUSE", {{"_number", "7"}}, {10, 30}));
    const OBJHANDLE mark = Add(Make("MARK", {{"_number", "a7"}}, {1, 1}));
    const OBJHANDLE sign = Add(Make("SIGN", {{"_number", "a7"}}, {2, 2}));
    const OBJHANDLE gone = Add(Make("MARK", {{"_number", "a7"}}, {3, 3}));
    ASSERT_FALSE(database.RemoveObject(gone).IsError());
    EXPECT_THAT(FindPointsByName(database, "a7"), ElementsAre(mark, sign));
    // The code may be written in lower case, but the name may not change its case: A7 finds
    // nothing below.
    EXPECT_THAT(FindPointsByName(database, "a7", "sign"), ElementsAre(sign));
    EXPECT_THAT(FindPointsByName(database, "A7"), ElementsAre());
    for (const char* name : {"7 ", "7"}) // a template of more than the number
        EXPECT_THAT(FindPointsByName(database, name), ElementsAre(house)) << name;
}

// Each village has its own 12.
TEST_F(NumberedPoints, TheNearestIsFirst)
{
    const OBJHANDLE far = Add(Make("MARK", {{"_number", "12"}}, {9000, 0}));
    const OBJHANDLE near = Add(Make("SIGN", {{"_number", "12"}}, {120, 0}));
    const OBJHANDLE measured = Add(Make("SIGN", {{"NRI", "12"}}, {110, 0})); // has no number of its own yet
    // Stands exactly at the first place asked for, yet must not be found as 12.
    const OBJHANDLE renamed = Add(Make("SIGN", {{"_number", "15"}, {"NRI", "12"}}, {100, 0}));
    EXPECT_THAT(FindPointsByName(database, "12", {}, {100, 0}), ElementsAre(measured, near, far));
    // From here far is 1000 away, near 7880 and measured 7890.
    EXPECT_THAT(FindPointsByName(database, "12", {}, {8000, 0}), ElementsAre(far, near, measured));
    EXPECT_THAT(FindPointsByName(database, "15"), ElementsAre(renamed));
    Add(Make("MARK", {{"_number", "16"}, {"NRI", "14"}}, {130, 0}));
    EXPECT_THAT(FindPointsByName(database, "14"), ElementsAre()) << "no point is called so any more";
}
