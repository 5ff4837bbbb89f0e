/*
 * Checks which sheets cover an area and where the crosses of the coordinate grid fall on a sheet
 * or an area. An area is a list of points in which a flag opens each contour;
 * GetMapEmblemArrFromArea turns it into sheet names, the largest share first. The grid methods
 * return short lines, the arms of the crosses, clipped at the boundary. Several tests take their
 * area from GetVertex, so they also rely on names being resolved correctly.
 */
#include "qvcommon/text/codepage.h"
#include "qvcommon/ucs/qvucs.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::ElementsAre;

namespace {

using enum CQvBaseScale::QvScales;

CQvUcs System(std::string_view name)
{
    return CQvUcs::GetQvUcs(name).value;
}

// The ring is closed by repeating the first point, and the flag on that point lets several rings
// stand one after another in one list.
QvPoints3 Rectangle(double south, double west, double north, double east)
{
    return {{north, west, VertexFlag::OuterContour}, {north, east}, {south, east}, {south, west}, {north, west}};
}

} // namespace

TEST(SheetCover, ListsSheetsByTheirShare)
{
    const CQvUcs ucs = System("2000_18");
    const auto names = [&](const QvPoints3& area) { return ucs.GetMapEmblemArrFromArea(area, Scale1000).value; };
    // The area of 600 by 700 metres splits at x 5789500 and y 6512800 into shares of 400 * 500,
    // 200 * 500, 400 * 200 and 200 * 200 square metres, which fixes the order of the names.
    const QvPoints3 area = Rectangle(5789100, 6512300, 5789700, 6513000);
    EXPECT_THAT(names(area), ElementsAre("6.173.22.03.4", "6.173.22.03.2", "6.173.22.04.3", "6.173.22.04.1"));
    // The upper edge of the sheet touches its neighbours only.
    EXPECT_THAT(names(Rectangle(5789000, 6512000, 5789500, 6512800)), ElementsAre("6.173.22.03.4"));
    EXPECT_THAT(names({{5789250, 6512400}}), ElementsAre("6.173.22.03.4"));
    EXPECT_THAT(names({{5789500, 6512800}}), ElementsAre("6.173.22.04.1"));
    // For a line the length counts: 700 metres lie east of y 6512800 and 100 west of it.
    EXPECT_THAT(names({{5789250, 6512700}, {5789250, 6513500}}), ElementsAre("6.173.22.04.3", "6.173.22.03.4"));
    // Along the edge of two sheets.
    EXPECT_THAT(names({{5789500, 6512100}, {5789500, 6512300}}), ElementsAre("6.173.22.03.2", "6.173.22.03.4"));
    EXPECT_TRUE(names({}).empty());

    QvPoints3 two = Rectangle(5789100, 6512100, 5789200, 6512200);
    // The small ring lies in a sheet that the large one also covers, yet each name must appear
    // once.
    two.insert(two.end(), area.begin(), area.end());
    EXPECT_THAT(names(two), ElementsAre("6.173.22.03.4", "6.173.22.03.2", "6.173.22.04.3", "6.173.22.04.1"));
    EXPECT_TRUE(ucs.GetMapEmblemArrFromArea(area, Scale25000).IsError());
    EXPECT_TRUE(ucs.GetMapEmblemArrFromArea({{{}, {}, {}}}, Scale1000).IsError());
}

TEST(SheetCover, APartWithoutSheetIsAnErrorButABoxAroundTheAreaIsNot)
{
    // Opole has no sheet below III.
    const CQvUcs ucs = System("OPOLE");
    // This L-shaped area leaves out the place below III. Its bounding box meets six places, but
    // the area itself only three in the upper row and two in the lower one.
    const QvPoints3 corner = {{16000, 55000}, {16000, 77000}, {7000, 77000}, {7000, 63000},
                              {12000, 63000}, {12000, 55000}, {16000, 55000}};
    const auto whole = ucs.GetMapEmblemArrFromArea(corner, Scale10000);
    EXPECT_FALSE(whole.IsError());
    EXPECT_EQ(whole.value.size(), 5u);
    for (const QvPoints3& area : {Rectangle(7000, 55000, 13000, 63000), Rectangle(17000, 55000, 22000, 56000)}) {
        const auto part = ucs.GetMapEmblemArrFromArea(area, Scale10000);
        EXPECT_EQ(part.error.GetCode(), CQvUcs::CodeOutsideWindow);
        // The sheets that were found are returned along with the error.
        EXPECT_FALSE(part.value.empty());
    }
}

TEST(SheetCover, SheetsBetweenParallels)
{
    const CQvUcs ucs = System("1992");
    const auto sheet = ucs.GetVertex("N-34-139-A").value;
    EXPECT_THAT(ucs.GetMapEmblemArrFromArea(sheet.Outline(), Scale50000).value, ElementsAre("N-34-139-A"));
    QvPoints3 inside = sheet.Rectangle();
    // The lower left corner of part b-3 is the centre of sheet A. Shrinking by one percent around
    // it keeps the outline off the neighbours, leaving the 4 * 4 = 16 parts of A.
    const CQvPoint2 middle = ucs.GetVertex("N-34-139-A-b-3").value.lowerLeft;
    for (CQvPoint3& point : inside)
        point = {middle.x + 0.99 * (point.x - middle.x), middle.y + 0.99 * (point.y - middle.y)};
    const auto parts = ucs.GetMapEmblemArrFromArea(inside, Scale10000);
    EXPECT_FALSE(parts.IsError()) << parts.error.GetMessage();
    EXPECT_EQ(parts.value.size(), 16u);
}

TEST(GridOfCrosses, OfASheet)
{
    const CQvUcs ucs = System("2000_18");
    const auto sheet = ucs.GetVertex("6.173.22.03.4").value;
    const auto vectors = ucs.GridOfCrosses(sheet, Scale1000);
    // Crosses stand every 100 metres. Four inner lines of constant x with 9 arms each and seven
    // inner lines of constant y with 6 arms each make 36 + 42 = 78; at the sheet edge only half an
    // arm remains.
    ASSERT_EQ(vectors.size(), 78u);
    EXPECT_EQ(vectors[0].from, CQvPoint3(5789100, 6512000, 0));
    EXPECT_EQ(vectors[0].to, CQvPoint3(5789100, 6512005, 0));
    EXPECT_EQ(vectors[1].from, CQvPoint3(5789100, 6512095, 0));
    EXPECT_EQ(vectors[1].to, CQvPoint3(5789100, 6512105, 0));
    EXPECT_EQ(vectors[8].to, CQvPoint3(5789100, 6512795, 0));
    EXPECT_EQ(vectors[77].from, CQvPoint3(5789500, 6512700, 0));
    EXPECT_EQ(ucs.GridOfCrosses(ucs.GetVertex("6.173.22.03.4.3").value, Scale500).size(), 78u);
}

TEST(GridOfCrosses, OfAnAreaEndsAtItsBoundary)
{
    const CQvUcs ucs = System("2000_18");
    // Three by three crosses fit inside, each drawn as two lines.
    EXPECT_EQ(ucs.GridOfCrosses4Area(Rectangle(5789150, 6512150, 5789450, 6512450), Scale1000).size(), 18u);
    EXPECT_TRUE(ucs.GridOfCrosses4Area({{{5789150, 6512150}, {5789450, 6512450}}}, Scale1000).empty());
    // The boundary runs two metres north of a cross and three metres east of it.
    const auto cut = ucs.GridOfCrosses4Area(Rectangle(5789150, 6512150, 5789202, 6512203), Scale1000);
    ASSERT_EQ(cut.size(), 2u);
    EXPECT_EQ(cut[0].from, CQvPoint3(5789200, 6512195, 0));
    EXPECT_EQ(cut[0].to, CQvPoint3(5789200, 6512203, 0));
    EXPECT_EQ(cut[1].from, CQvPoint3(5789195, 6512200, 0));
    EXPECT_EQ(cut[1].to, CQvPoint3(5789202, 6512200, 0));
    // A sheet between parallels takes the grid of its system.
    const CQvUcs geodetic = System("1992");
    for (const CQvVector& line : geodetic.GridOfCrosses(geodetic.GetVertex("N-34-139-A-c-1").value, Scale10000))
        EXPECT_TRUE(std::fmod(line.from.x, 1000) == 0 || std::fmod(line.from.y, 1000) == 0);
}
