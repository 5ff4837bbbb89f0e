/*
 * Checks sheet scale names and bits, and that a file option takes the name of its version: 3 adds
 * "-K1", 4 drops it, unknown names stay.
 */
#include "core/database/scalenames.h"

#include <gtest/gtest.h>

TEST(ScaleNames, FollowTheVersionOfTheRegister)
{
    EXPECT_EQ(SheetScaleName(2, 9), "NMW500");
    EXPECT_EQ(SheetScaleName(64, 9), "");
    EXPECT_EQ(ScaleBitFromText("250"), 1);
    EXPECT_EQ(ScaleBitFromText("2500"), 0);
    EXPECT_EQ(NormalizeFileOption("Skala=NMW500", 3), "Skala=NMW500-K1");
    EXPECT_EQ(NormalizeFileOption("Skala=NMW500-K1", 4), "Skala=NMW500");
    EXPECT_EQ(NormalizeFileOption("Skala=NMW750", 3), "Skala=NMW750");
    EXPECT_EQ(NormalizeFileOption("=NMW500", 3), "=NMW500");
}
