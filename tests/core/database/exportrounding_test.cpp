/*
 * Checks how coordinates are rounded to the number of decimals in the database settings.
 */
#include "core/database/exportrounding.h"
#include "core/register/coderegister.h"

#include <gtest/gtest.h>

TEST(ExportRounding, RoundsAsOlderFilesDo)
{
    const CGCodeRegister codes;
    CGDatabase database(codes);
    // Ties are the point here: at no decimals 2.5 and -2.5 both go up, to 3 and -2, while 0.125
    // and -0.125 at two decimals both go towards zero.
    for (const auto& [value, decimals, written] : {std::tuple(2.5, 0, 3.0),
                                                   {-2.5, 0, -2.0},
                                                   {0.125, 2, 0.12},
                                                   {0.126, 2, 0.13},
                                                   {-0.125, 2, -0.12},
                                                   {5700000.126, 2, 5700000.13}}) {
        database.SetSettings({.coordinateDecimals = decimals});
        EXPECT_DOUBLE_EQ(qv::RoundCoordForExport(database, value, false), written);
        // With the last argument set, the value must come back exactly as it went in.
        EXPECT_EQ(qv::RoundCoordForExport(database, value, true), value);
    }
    EXPECT_EQ(qv::RoundCoordForExport(database, qv::NotSet, false), qv::NotSet);
}
