/*
 * Checks that the formatter fills patterns as printf does, but goes by the real type of each
 * argument, and that rounding takes halves up in the formatter and in GMRound alike.
 */
#include "qvcommon/text/format.h"
#include "qvcommon/text/gmround.h"
#include "qvcommon/text/numbers.h"

#include <gtest/gtest.h>

TEST(Format, FillsPlacesAsCDoes)
{
    // An inserted text is not searched for places again, so its %s stays.
    const std::string name = "A%s";
    EXPECT_EQ(qv::Format("'%s' ma %i, 100%%", name, -5), "'A%s' ma -5, 100%");
    EXPECT_EQ(qv::Format("%04hi-%02hi|%-6s|%10s|%.2s", 2024, 5, "ab", "cd", "xyz"), "2024-05|ab    |        cd|xy");
    // Up means towards plus infinity: 1.005 gives 1.01, but -3.25 gives -3.2.
    EXPECT_EQ(qv::Format("%.15lg %.2lf %.*lf %9.1lf %lf", 0.1 + 0.2, 1.005, 3, 2.0, -3.25, 1.0),
              "0.3 1.01 2.000      -3.2 1.000000");
    EXPECT_EQ(qv::Format("%02X %x %c %+d %06.1f %-5d| %.3e", 10, 255U, 'z', 7, -1.5, 42, 12345.678),
              "0A ff z +7 -001.5 42   | 1.235e+04");
    EXPECT_EQ(qv::Format("%s", static_cast<const char*>(nullptr)), "(null)");
}

TEST(Format, APatternThatDoesNotFitDoesNoHarm)
{
    EXPECT_EQ(qv::Format("%d %s %lf", "text", 5, 2), "text 5 2.000000");
    // A place without an argument stays in the text as written.
    EXPECT_EQ(qv::Format("%d %d, %", 1), "1 %d, %");
}

TEST(Format, FillsPlacesByNumber)
{
    EXPECT_EQ(qv::FormatInserts("%2: %1!04i! (%1, %3) 5%%", 7, "%1"), "%1: 0007 (7, %3) 5%");
}

TEST(Round, HalvesGoUp)
{
    EXPECT_EQ(GMRound(2.5, 0), 3);
    EXPECT_EQ(GMRound(-2.5, 0), -2);
    // The second argument is the power of ten that is kept: -2 for hundredths, 2 for hundreds.
    EXPECT_EQ(GMRound(1.005, -2), 1.01);
    EXPECT_EQ(GMRound(1234.5, 2), 1200);
    // Coordinates measured to the millimetre: large numbers keep fewer binary digits of a half.
    for (const int metre : {595'001, 5'300'001, 6'500'001, 8'467'001})
        for (int hundredths = 10; hundredths < 99; ++hundredths) {
            // Typed 595001.105 must give 595001.11. The range 10 to 98 keeps both the number and
            // its successor at two digits.
            const std::string typed = qv::Format("%i.%i5", metre, hundredths);
            EXPECT_EQ(qv::FormatFixed(*qv::ParseReal(typed), 2), qv::Format("%i.%i", metre, hundredths + 1)) << typed;
        }
}
