// Frames of map sheets as they are drawn on paper.
#include "core/methods/sheetframe.h"
#include "core/register/offices.h"
#include "qvcommon/text/codepage.h"

#include <gmock/gmock.h>

TEST(SheetFrame, OfATwoThousandSystemHasItsGrid)
{
    // The frame is drawn for a sheet found from a point, so the test needs no sheet name of its
    // own.
    const CQvUcs ucs = *GetAllowedUcs("2000_18", 0);
    const auto scale = CQvBaseScale::Scale500;
    const std::string sheet = ucs.MapName(CQvPoint2{5'700'010, 6'500'010}, scale).value;
    const CQvRect extent = qv::GetSheetExtent(ucs, sheet);
    EXPECT_TRUE(extent.Contains({5'700'010, 6'500'010}));
    const double height = extent.maxX - extent.minX, width = extent.maxY - extent.minY;
    // Grid lines are 50 m apart, and both edges count: a side of 400 m would have 400 / 50 + 1 = 9
    // lines.
    const auto nodes = static_cast<std::size_t>((std::lround(height / 50) + 1) * (std::lround(width / 50) + 1));

    const auto bare = qv::MakeSheetFrame(ucs, sheet, scale, {});
    // Each node is drawn with two elements. An outline takes the place of the ticks at four
    // corners, and outline and name add one element each.
    EXPECT_EQ(bare.size(), 2 * nodes);
    // With an outline its corners need no ticks.
    EXPECT_EQ(qv::MakeSheetFrame(ucs, sheet, scale, {.hasOutline = true, .hasName = true}).size(), 2 * (nodes - 4) + 2);
    // Ticks on the edge of the sheet must be cut off there, or they would reach into the
    // neighbouring sheet. std::get throws if an element is something other than a polyline.
    for (const JobDrawing::Element& element : bare)
        for (const CQvPoint3& point : std::get<CPrimPolyline>(element).points)
            EXPECT_TRUE(extent.Contains(point));

    // The window starts a metre inside the sheet and ends a metre past its far corner, so it
    // touches four sheets.
    const auto names =
        qv::ListSheets(ucs, {extent.minX + 1, extent.minY + 1, extent.maxX + 1, extent.maxY + 1}, scale, 10);
    ASSERT_TRUE(names);
    EXPECT_EQ(names->size(), 4U);
    EXPECT_THAT(*names, testing::Contains(sheet));
    // A window of 300 by 200 km needs more than the 2000 sheets allowed, and the answer is none at
    // all instead of a part.
    EXPECT_FALSE(qv::ListSheets(ucs, {5'500'000, 6'400'000, 5'800'000, 6'600'000}, scale, 2000));
    EXPECT_TRUE(qv::MakeSheetFrame(ucs, "nonsense", scale, {}).empty());
}

TEST(SheetFrame, SheetsOfAWindowWhoseCornersHaveNone)
{
    // Ostrów numbered only the sheets that it needed.
    const CQvUcs ucs = CQvUcs::GetQvUcs("OSTRÓW WLKP"_pl).value;
    const CQvRect town{9'600, 19'700, 17'400, 30'700};
    // Two opposite corners of the window have no sheet, so a list built from the names at the
    // corners would fail.
    EXPECT_TRUE(ucs.MapName(CQvPoint2{town.maxX, town.minY}, CQvBaseScale::Scale1000).IsError());
    EXPECT_TRUE(ucs.MapName(CQvPoint2{town.minX, town.maxY}, CQvBaseScale::Scale1000).IsError());
    const auto sheets = qv::ListSheets(ucs, town, CQvBaseScale::Scale1000, 2000);
    ASSERT_TRUE(sheets);
    EXPECT_THAT(*sheets, testing::IsSupersetOf({"22", "98", "117"}));

    // Half a metre of the next sheet counts, its edge does not.
    const CQvUcs state = *GetAllowedUcs("2000_18", 0);
    const auto count = [&](double south) {
        // With south at 5'789'000 the window is exactly one sheet of 500 by 800 m and shares its
        // edges with the neighbours.
        return qv::ListSheets(state, {south, 6'512'000, 5'789'500, 6'512'800}, CQvBaseScale::Scale1000, 10)->size();
    };
    EXPECT_EQ(count(5'789'000), 1U);
    EXPECT_EQ(count(5'788'999.5), 2U);
}
