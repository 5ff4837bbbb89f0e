/*
 * Checks the comparison of parcel numbers against one list written in ascending order, and then
 * that different separators count as equal.
 */
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/naturalorder.h"

#include <gtest/gtest.h>

TEST(NaturalOrder, ListsStandInTheOrderOfParcelNumbers)
{
    // Ascending. Each is compared with each, which also shows that the order has no circles.
    const std::string hugeNumber = "9" + std::string(300, '0');
    // Runs of digits compare by value, so 10/2 stands before 10/10. 18446744073709551617 is 2^64 +
    // 1 and would pass for 1 if it wrapped in 64 bits; hugeNumber exceeds every built-in integer.
    // Case decides only between texts that are otherwise equal, so "AB" still precedes "ąb".
    const std::string ascending[] = {"",         "-15",
                                     "0",        "00",
                                     "1",        "2",
                                     "10",       "10/2",
                                     "10/2/1",   "10/10",
                                     "012",      "12",
                                     "12 a",     "12a",
                                     "12a/1",    "12A",
                                     "123/4",    "123/10",
                                     "123/10/b", "18446744073709551617",
                                     hugeNumber, hugeNumber + "0",
                                     "ab",       "aB",
                                     "AB",       "ąb"_pl,
                                     "b"};
    // Both references point into one array, so comparing their addresses gives the expected order,
    // with equality only for an element and itself.
    for (const std::string& a : ascending)
        for (const std::string& b : ascending)
            EXPECT_TRUE(CmpNumber(a, b) == (&a <=> &b)) << a << " and " << b;
    EXPECT_TRUE(CmpNumber("0001.123/4", "0001/123,4") == 0);
}
