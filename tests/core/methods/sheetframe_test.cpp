// Frames of map sheets as they are drawn on paper.
#include "core/methods/sheetframe.h"

#include "core/register/offices.h"

#include <gmock/gmock.h>

TEST(SheetFrame, OfATwoThousandSystemHasItsGrid)
{
    const CQvUcs ucs = *GetAllowedUcs("2000_18", 0);
    const auto scale = CQvBaseScale::Scale500;
    const std::string sheet = ucs.MapName(CQvPoint2{5'700'010, 6'500'010}, scale).value;
    const CQvRect extent = qv::GetSheetExtent(ucs, sheet);
    EXPECT_TRUE(extent.Contains({5'700'010, 6'500'010}));
    const double height = extent.maxX - extent.minX, width = extent.maxY - extent.minY;
    const auto nodes = static_cast<std::size_t>((std::lround(height / 50) + 1) * (std::lround(width / 50) + 1));

    const auto bare = qv::MakeSheetFrame(ucs, sheet, scale, {});
    EXPECT_EQ(bare.size(), 2 * nodes);
    // With an outline its corners need no ticks.
    EXPECT_EQ(qv::MakeSheetFrame(ucs, sheet, scale, {.hasOutline = true, .hasName = true}).size(), 2 * (nodes - 4) + 2);
    for (const JobDrawing::Element& element : bare)
        for (const CQvPoint3& point : std::get<CPrimPolyline>(element).points)
            EXPECT_TRUE(extent.Contains(point));

    const auto names =
        qv::ListSheets(ucs, {extent.minX + 1, extent.minY + 1, extent.maxX + 1, extent.maxY + 1}, scale, 10);
    ASSERT_TRUE(names);
    EXPECT_EQ(names->size(), 4U);
    EXPECT_THAT(*names, testing::Contains(sheet));
    EXPECT_FALSE(qv::ListSheets(ucs, {5'500'000, 6'400'000, 5'800'000, 6'600'000}, scale, 2000));
    EXPECT_TRUE(qv::MakeSheetFrame(ucs, "nonsense", scale, {}).empty());
}
