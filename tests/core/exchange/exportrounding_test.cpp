/*
 * Checks that export rounds coordinates to two decimals, with 0.125 going down to 0.12 and -0.125
 * to -0.12, and that NotSet, or true as third argument, leaves the value as it is.
 */
#include "core/exchange/exportrounding.h"
#include "jobfixture.h"

TEST_F(JobTest, CoordinatesAreRoundedAsInOlderFiles)
{
    for (const auto& [value, written] :
         {std::pair(0.125, 0.12), {0.126, 0.13}, {-0.125, -0.12}, {5600000.378, 5600000.38}})
        EXPECT_NEAR(qv::RoundCoordForExport(database, value, false), written, 1e-6);
    EXPECT_EQ(qv::RoundCoordForExport(database, 0.125, true), 0.125);
    EXPECT_EQ(qv::RoundCoordForExport(database, qv::NotSet, false), qv::NotSet);
}
