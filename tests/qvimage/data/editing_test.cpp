/*
 * Turns, copies, cuts and empties pictures and checks where single pixels end up. Most tests run
 * through several depths, because pixels below 8 bits share bytes and an offset may then fall
 * inside a byte. Copying and turning use a sample picture with varied pixels, while emptying
 * starts from solid ink and compares the result as text.
 */
#include "qvimage/data/copypixels.h"
#include "qvimage/data/editing.h"
#include "qvimage/data/palettes.h"
#include "samplepicture.h"

#include <gmock/gmock.h>

using namespace qv;
using namespace qv::test;

namespace {

// The picture with "#" for ink.
std::string Drawn(const RasterImage& image)
{
    // Each row takes its width plus one character for the line break, which matters to tests that
    // pick out a row by its position.
    std::string text;
    for (int y = 0; y < image.Height(); ++y, text += '\n')
        for (int x = 0; x < image.Width(); ++x)
            text += image.GetPixel(x, y) == PaperOf(image) ? '.' : '#';
    return text;
}

RasterImage Inked(int width, int height, int depth)
{
    RasterImage image(width, height, depth);
    Fill(image, InkOf(image));
    return image;
}

} // namespace

TEST(Editing, FourQuarterTurnsGiveThePictureBack)
{
    for (const int depth : {1, 4, 8, 24, 32}) {
        SCOPED_TRACE(depth);
        // Neither side is a multiple of 8, so at 1 bit the rows end within a byte both before and
        // after the turn.
        const RasterImage image = SamplePicture(151, 67, depth);
        RasterImage turned = image;
        IMGRotateFlip(turned, false, false, 1);
        ASSERT_EQ(turned.Width(), 67);
        // A clockwise quarter turn takes (x, y) to (66 - y, x): the first pixel goes to (66, 0)
        // and the last, (150, 66), to (0, 150).
        EXPECT_EQ(turned.GetPixel(66, 0), image.GetPixel(0, 0)) << "clockwise";
        EXPECT_EQ(turned.GetPixel(0, 150), image.GetPixel(150, 66));
        RasterImage half = image;
        IMGRotateFlip(half, false, false, 2);
        IMGRotateFlip(turned, false, false, 1);
        EXPECT_TRUE(turned.HasSamePixels(half));
        // Negative counts turn the other way; from the half turn this leads back to the start.
        IMGRotateFlip(turned, false, false, -2);
        EXPECT_TRUE(turned.HasSamePixels(image));
        // Flipping both ways equals a half turn, so together with two quarter turns nothing
        // changes.
        IMGRotateFlip(turned, true, true, 2);
        EXPECT_TRUE(turned.HasSamePixels(image));
    }
}

TEST(Editing, APartKeepsItsPixelsAtAnyOffset)
{
    // Offsets 0 to 8 reach every bit position within a byte and the start of the next one.
    for (const int depth : {1, 4, 8, 24})
        for (int x = 0; x < 9; ++x) {
            const RasterImage image = SamplePicture(70, 9, depth);
            const RasterImage part = IMGCloneR(image, x, 2, 50, 5);
            const RasterImage placed = IMGCreateNewImage(part, 60, 9, PixelOffset{x, 3});
            // Differences are counted, so that a fault gives one message per offset and not one
            // per pixel.
            int different = 0;
            for (int row = 0; row < 5; ++row)
                for (int column = 0; column < 50; ++column)
                    different += part.GetPixel(column, row) != image.GetPixel(column + x, row + 2) ||
                                 placed.GetPixel(column + x, row + 3) != part.GetPixel(column, row);
            EXPECT_EQ(different, 0) << "depth " << depth << ", offset " << x;
            // Row 0 lies above the placed part, which starts in row 3, so it must have been filled
            // with paper.
            EXPECT_EQ(placed.GetPixel(55 + x / 2, 0), PaperOf(image));
        }
}

TEST(Editing, CuttingMovesThePlaceByWholePixels)
{
    RasterImage image = SamplePicture(10, 10, 8);
    const RasterImage old = image;
    IMGGeoreference place{100, 200, 1, 1};
    // The picture covers 100 to 110 across and 200 to 210 up. The corners come in the wrong order
    // and reach beyond it; what remains is 106.5 to 110 by 204 to 210. The left edge moves out to
    // the whole pixel at 106, which leaves 4 x 6 pixels.
    CutRectangle rectangle{1e6, 204, 106.5, 300};
    ASSERT_TRUE(IMGCutRectangle(image, place, rectangle));
    EXPECT_EQ(rectangle.x1, 106.5) << "in order";
    EXPECT_EQ(place, (IMGGeoreference{106, 204, 1, 1}));
    EXPECT_EQ(image.Width(), 4);
    EXPECT_EQ(image.Height(), 6);
    EXPECT_EQ(image.GetPixel(0, 0), old.GetPixel(6, 0));
    CutRectangle beside{0, 0, 99, 99};
    EXPECT_FALSE(IMGCutRectangle(image, place, beside));
}

TEST(Editing, AreasAreEmptiedByTheCentresOfPixels)
{
    // The outer ring repeats its first point and the hole does not, so both ways of closing a ring
    // are covered. Column 1 has its centre at 1.5 and lies inside, column 7 at 7.5 lies outside.
    const QvPoints3 area = {{1, 1}, {1, 5}, {7, 5}, {7, 1}, {1, 1}, {3, 2, VertexFlag::Hole}, {5, 2}, {5, 4}, {3, 4}};
    for (const int depth : {1, 4, 8, 24}) {
        SCOPED_TRACE(depth);
        RasterImage inside = Inked(9, 6, depth);
        IMGEmptyInOrOutRegionEx(inside, {}, area, Region::Inside);
        EXPECT_EQ(Drawn(inside), "#########\n#......##\n#..##..##\n#..##..##\n#......##\n#########\n");
        RasterImage outside = Inked(9, 6, depth);
        IMGEmptyInOrOutRegionEx(outside, {}, area, Region::Outside);
        EXPECT_EQ(Drawn(outside), ".........\n.######..\n.##..##..\n.##..##..\n.######..\n.........\n");
    }
    // Corners that lie exactly on the line through a row of centres.
    RasterImage diamond = Inked(7, 7, 1);
    IMGEmptyInOrOutRegionEx(diamond, {}, QvPoints3{{3.5, 0.5}, {6.5, 3.5}, {3.5, 6.5}, {0.5, 3.5}}, Region::Outside);
    // Row 3 starts at character 3 * 8 = 24. A centre exactly on the left corner (0.5) counts as
    // inside and one on the right corner (6.5) does not, so areas that touch do not share a pixel.
    EXPECT_EQ(Drawn(diamond).substr(24, 8), "######.\n");
}

TEST(Editing, PaperIsWhatIsLightest)
{
    RasterImage image = Inked(4, 1, 1);
    image.SetPalette({{0xFFFFFF}, {0}}); // white is 0 here
    EXPECT_EQ(PaperOf(image), 0u);
    // The ends of a span stay: from 0 to 3, columns 1 and 2 are emptied. Row 7 does not exist in a
    // picture of one row and must be passed over.
    const std::vector<RowSpans> spans = {{0, {{0, 3}}}, {7, {{0, 3}}}};
    Fill(image, 1);
    IMGEmptyInOrOutRegion(image, spans);
    EXPECT_EQ(Drawn(image), "#..#\n");
}
