/*
 * Checks the arithmetic between map and screen: x grows to the north, y to the east, and a view is
 * its left y, its bottom x and its pixels per metre. The tests go through ToPixel and ToMap, the
 * text form, the limits of the scale, and zooming about a pixel or to a rectangle.
 */
#include "gui/map/viewframe.h"

#include <gmock/gmock.h>

using namespace qv;

namespace {

ViewFrame Frame(double leftY, double bottomX, double scale, QSizeF size = {800, 600})
{
    ViewFrame frame;
    frame.SetSize(size);
    EXPECT_TRUE(frame.SetView({leftY, bottomX, scale}));
    return frame;
}

} // namespace

TEST(ViewFrame, NorthIsUpAndHalvesGoAwayFromZero)
{
    const ViewFrame frame = Frame(7'500'000, 5'650'000, 10);
    EXPECT_EQ(frame.ToPixel({5'650'060, 7'500'000}), QPoint(0, 0));
    // A quarter of a metre at scale 10 is 2.5 pixels, which becomes 3, and -2.5 becomes -3. Very
    // distant places stop at a thousand million, which still fits an int.
    EXPECT_EQ(frame.ToPixel({5'650'000, 7'500'000.25}), QPoint(3, 600));
    EXPECT_EQ(frame.ToPixel({5'650'000, 7'499'999.75}), QPoint(-3, 600));
    EXPECT_EQ(frame.ToMap({0, 600}), (CQvPoint2{5'650'000, 7'500'000}));
    EXPECT_EQ(frame.ToPixel({-1e12, 1e12}), QPoint(1'000'000'000, 1'000'000'000));
}

TEST(ViewFrame, TextOfAViewComesBack)
{
    // Two decimals would turn this scale into 0.00, so small scales need more digits.
    const VIEW_RECORD wide{7'123'456.25, 5'600'000.5, 0.00003};
    EXPECT_EQ(ParseView(FormatView(wide)), wide);
    EXPECT_EQ(ParseView("7500000.00|5650000.00|-2.50"), (VIEW_RECORD{7'500'000, 5'650'000, 2.5}));
    for (const char* text : {"", "7500000.00", "7500000.00|5650000.00", "|5650000.00|2.50"})
        EXPECT_EQ(ParseView(text), std::nullopt) << text;
}

TEST(ViewFrame, RefusesWhatCannotBeShown)
{
    ViewFrame frame = Frame(0, 0, 800);
    for (const double scale : {0.0, -1.0, 801.0, std::numeric_limits<double>::infinity()})
        EXPECT_FALSE(frame.SetView({0, 0, scale})) << scale;
    EXPECT_EQ(frame.Scale(), 800);
}

TEST(ViewFrame, ZoomsBetweenOneMetreAndTheWholeCountry)
{
    ViewFrame frame = Frame(7'500'000, 5'650'000, 1);
    const CQvPoint2 place = frame.ToMap({100, 200});
    // The tenth doubling would give 1024 and is cut to 800. The place must stay under the pixel
    // even in that shortened step.
    for (int i = 0; i < 100; ++i)
        frame.ZoomBy(2, {100, 200});
    EXPECT_EQ(frame.Scale(), 800);
    EXPECT_EQ(frame.ToPixel(place), QPoint(100, 200));
    for (int i = 0; i < 100; ++i)
        frame.ZoomBy(0.5, {100, 200});
    EXPECT_GT(frame.Scale(), 0);
    EXPECT_EQ(frame.ToPixel(place), QPoint(100, 200));
    EXPECT_TRUE(frame.Window().Contains({5'000'000, 7'000'000}));
}

TEST(ViewFrame, ShowsAWholeRectangleInTheMiddle)
{
    ViewFrame frame = Frame(0, 0, 1);
    // The width allows 800 / 400 = 2, the height 600 / 100 = 6, and the smaller wins. Around the
    // middle (150, 300) that shows 400 by 300 metres, so left is 100 and bottom 0.
    frame.ZoomTo({100, 100, 200, 500});
    EXPECT_EQ(frame.View(), (VIEW_RECORD{100, 0, 2}));
    frame.ZoomTo({100, 300, 400, 300}); // a line to the north has no width
    EXPECT_EQ(frame.View(), (VIEW_RECORD{100, 100, 2}));
    frame.ZoomTo({100, 100, 100, 100});
    EXPECT_EQ(frame.Scale(), 800);
}
