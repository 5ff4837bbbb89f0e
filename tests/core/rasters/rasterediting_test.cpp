/*
 * Fits, turns, cuts, erases and merges small rasters whose pixels are known, and checks both the
 * picture and the place it lies in. Coordinates have x to the north and y to the east, and a
 * raster is placed by its south-west corner, whereas picture rows count from the top. The helpers
 * below bridge the two. Where an operation should move no pixel, the pictures are compared whole;
 * elsewhere single places are asked for ink.
 */
#include "core/rasters/merging.h"
#include "core/rasters/rastercut.h"
#include "core/rasters/rasterpicture.h"
#include "core/rasters/resampling.h"
#include "qvimage/data/editing.h"
#include "qvimage/data/palettes.h"
#include "samplepicture.h"

#include <gmock/gmock.h>
#include <numbers>

using namespace qv;
using namespace qv::test;

namespace {

// Lays the picture with its south-west corner at north x0 and east y0. PlaceRaster wants east
// before north, so the two change places here.
RASTERSTC Placed(RasterImage image, double x0, double y0, double pixel = 0.1)
{
    RASTERSTC raster;
    raster.name = "mapa.tif";
    PlaceRaster(raster, {y0, x0, pixel, pixel});
    raster.SetImage(std::move(image));
    return raster;
}

RasterImage ImageOf(const RASTERSTC& raster)
{
    return raster.picture->GetImage().value;
}

// A failed setup is reported as a test failure here, but the transformation is returned all the
// same.
QvCommonPointsTransformation Transformation(const QvPoints2& from, const QvPoints2& to,
                                            QvCommonPointsTransformation::TransformationType type)
{
    QvCommonPointsTransformation transformation;
    EXPECT_FALSE(transformation.SetTransParam(from, to, type, false).IsError());
    EXPECT_FALSE(transformation.CalculateTransParam().IsError());
    return transformation;
}

// Turns a place on the map into a pixel. With x0 at 1000 and pixels of 0.1 the north coordinate
// 1002.05 is row 20 from the south. The tests ask mostly for pixel centres, half a pixel from an
// edge, so rounding cannot slip into the neighbour. The place must lie on the raster. What counts
// as ink depends on the palette, hence InkOf.
bool HasInkAt(const RASTERSTC& raster, double x, double y)
{
    const RasterImage image = ImageOf(raster);
    const int row = static_cast<int>(std::floor((x - raster.x0) / raster.pixelSizeX));
    const int column = static_cast<int>(std::floor((y - raster.y0) / raster.pixelSizeY));
    return image.GetPixel(column, image.RowFromSouth(row)) == InkOf(image);
}

using enum QvCommonPointsTransformation::TransformationType;

} // namespace

TEST(Fitting, APlainShiftKeepsEveryPixel)
{
    // Coordinates with digits that a double cannot hold exactly.
    for (const double shift : {0.0, 0.037, 12.3456, -777.7}) {
        const RASTERSTC raster = Placed(SamplePicture(203, 101, 8), 5763397.13, 6568671.07, 0.0423333333);
        // North grows and east shrinks by the same shift. It is often no whole number of pixels,
        // 0.037 being less than one, and still the corner must move instead of the picture being
        // resampled.
        const QvPoints2 from = {{5763397, 6568671}, {5763405, 6568679}};
        const QvPoints2 to = {{from[0].x + shift, from[0].y - shift}, {from[1].x + shift, from[1].y - shift}};
        const auto fitted = FitRaster(raster, Transformation(from, to, Conformal));
        ASSERT_FALSE(fitted.IsError());
        EXPECT_TRUE(ImageOf(fitted.value).HasSamePixels(ImageOf(raster))) << shift;
        EXPECT_NEAR(fitted.value.x0, raster.x0 + shift, 1e-6);
        EXPECT_TRUE(fitted.value.fitted);
        ASSERT_TRUE(fitted.value.previous);
        // The state before the fitting shares the picture with the old raster; no copy is made.
        EXPECT_EQ(fitted.value.previous->picture, raster.picture);
    }
}

// The scale in which a scan was laid under the map is only a guess.
TEST(Fitting, KeepsEveryPixelOfAScanWhoseScaleWasUnknown)
{
    // Both pairs of points lie in the same direction, 8 north and 6 east, so the transformation is
    // a shift and a scale without rotation. It can go wholly into the pixel size: 0.1 becomes
    // 0.025 or 0.576.
    const RASTERSTC raster = Placed(SamplePicture(203, 101, 8), 1000, 2000);
    for (const double scale : {0.25, 5.76}) {
        const auto fitted = FitRaster(
            raster, Transformation({{1000, 2000}, {1008, 2006}}, {{0, 0}, {8 * scale, 6 * scale}}, Conformal));
        ASSERT_FALSE(fitted.IsError()) << scale;
        EXPECT_TRUE(ImageOf(fitted.value).HasSamePixels(ImageOf(raster))) << scale;
        EXPECT_NEAR(fitted.value.pixelSizeX, raster.pixelSizeX * scale, 1e-9);
    }
}

TEST(Fitting, FourQuarterTurnsGiveThePictureBack)
{
    for (const int depth : {1, 4, 8, 24}) {
        const RASTERSTC raster = Placed(SamplePicture(200, 100, depth), 1000, 2000);
        // North is x and east is y, so a positive angle turns from north to east, which is
        // clockwise on the map. The picture of 200 x 100 becomes 100 wide.
        RASTERSTC turned = RotateRaster(raster, {1003, 2007}, std::numbers::pi / 2).value;
        EXPECT_EQ(ImageOf(turned).Width(), 100);
        RasterImage clockwise = ImageOf(raster);
        IMGRotateFlip(clockwise, false, false, 1);
        EXPECT_TRUE(ImageOf(turned).HasSamePixels(clockwise)) << depth;
        // Three more turns about the same centre complete the circle. Picture and corner must then
        // be the old ones, with no row or column lost on the way.
        for (int i = 0; i < 3; ++i)
            turned = RotateRaster(turned, {1003, 2007}, std::numbers::pi / 2).value;
        EXPECT_TRUE(ImageOf(turned).HasSamePixels(ImageOf(raster))) << depth;
        EXPECT_NEAR(turned.x0, raster.x0, 1e-9);
        EXPECT_NEAR(turned.y0, raster.y0, 1e-9);
    }
}

TEST(Fitting, WhatWasDrawnLiesWhereThePointsSay)
{
    RasterImage image(400, 300, 1);
    // Bits of 1 are paper with this palette, so the sheet starts blank and the crosses are drawn
    // with 0.
    for (std::uint8_t& byte : image.EditRows())
        byte = 0xFF;
    const QvPoints2 from = {{1005, 2005}, {1005, 2035}, {1025, 2035}, {1025, 2005}};
    for (const CQvPoint2& point : from) // small crosses of ink
        for (int i = -2; i <= 2; ++i) {
            // North 1005 is row 50 from the south, east 2035 is column 350.
            const int row = image.RowFromSouth(static_cast<int>((point.x - 1000) * 10));
            const int column = static_cast<int>((point.y - 2000) * 10);
            image.SetPixel(column + i, row, 0);
            image.SetPixel(column, row + i, 0);
        }
    // The targets form a parallelogram: both long sides go 3 north and 31 east. An affine
    // transformation therefore meets all four points without a rest.
    const QvPoints2 to = {{5000, 7000}, {5003, 7031}, {5024, 7029}, {5021, 6998}};
    const auto fitted = FitRaster(Placed(image, 1000, 2000), Transformation(from, to, Affine));
    ASSERT_FALSE(fitted.IsError());
    for (const CQvPoint2& point : to) {
        EXPECT_TRUE(HasInkAt(fitted.value, point.x + 0.05, point.y + 0.05)) << point.x;
        // Half a metre off in both directions is some five pixels, beyond the arms of a cross,
        // which reach two.
        EXPECT_FALSE(HasInkAt(fitted.value, point.x + 0.5, point.y + 0.5)) << point.x;
    }
    // The turned sheet needs a larger upright picture, and its south-west corner is covered by
    // nothing of the old one.
    EXPECT_FALSE(HasInkAt(fitted.value, fitted.value.x0 + 0.05, fitted.value.y0 + 0.05)) << "the new corners are paper";

    // One millimetre stretched to 9000 m is a scale of nine million, which must give an error.
    const auto nonsense =
        FitRaster(Placed(image, 1000, 2000), Transformation({{0, 0}, {0.001, 0}}, {{0, 0}, {9000, 0}}, Conformal));
    EXPECT_TRUE(nonsense.IsError());
}

TEST(Cutting, KeepsThePixelsWhereTheyLie)
{
    const RASTERSTC raster = Placed(SamplePicture(100, 80, 4), 1000, 2000);
    // One metre by three is 10 x 30 pixels, and the pixels touched at the far edges come along,
    // which makes 11 x 31.
    const auto cut = CutRaster(raster, {1001, 2002, 1002, 2005});
    ASSERT_FALSE(cut.IsError());
    EXPECT_EQ(ImageOf(cut.value).Height(), 11);
    EXPECT_EQ(ImageOf(cut.value).Width(), 31);
    EXPECT_NEAR(cut.value.x0, 1001, 1e-9);
    // The lowest row of the cut is 10. Its north of 1001 is row 10 from the south in the old
    // picture, which has 80 rows, so 79 - 10 = 69 from the top; east 2002 is column 20.
    EXPECT_EQ(ImageOf(cut.value).GetPixel(0, 10), ImageOf(raster).GetPixel(20, 69));
    RASTERSTC oblong = raster;
    // With pixels 0.2 wide, east 2004 to 2010 covers the same columns 20 to 50 as 2002 to 2005 did
    // before, so the cut must be the same picture.
    PlaceRaster(oblong, {2000, 1000, 0.2, 0.1}); // as wide as two of the others
    const auto half = CutRaster(oblong, {1001, 2004, 1002, 2010});
    ASSERT_FALSE(half.IsError());
    EXPECT_TRUE(ImageOf(half.value).HasSamePixels(ImageOf(cut.value)));
    EXPECT_NEAR(half.value.y0, 2004, 1e-9);
    // A rectangle reaching beyond the raster is limited to it; one that misses the raster
    // altogether is an error.
    const auto whole = CutRaster(raster, CQvRect{0, 0, 1e6, 1e6});
    EXPECT_TRUE(ImageOf(whole.value).HasSamePixels(ImageOf(raster)));
    EXPECT_TRUE(CutRaster(raster, {0, 0, 999, 999}).IsError());
}

TEST(Cutting, AlongAContourOnWhitePaper)
{
    RasterImage image(100, 100, 1);
    image.SetPalette({{0xFFFFFF}, {0}}); // 1 is ink here
    for (std::uint8_t& byte : image.EditRows())
        byte = 0xFF;
    const RASTERSTC raster = Placed(image, 1000, 2000);
    // The slanted side joins 1001,2009 and 1009,2001. The place 1002.05,2002.05 lies inside;
    // 1008.05,2008.05 lies outside, yet within the rectangle around the triangle, so the test
    // tells the contour from its bounds.
    const QvPoints2 triangle = {{1001, 2001}, {1001, 2009}, {1009, 2001}};
    const auto cut = CutRaster(raster, triangle);
    ASSERT_FALSE(cut.IsError());
    EXPECT_TRUE(HasInkAt(cut.value, 1002.05, 2002.05));
    EXPECT_FALSE(HasInkAt(cut.value, 1008.05, 2008.05));
    // Erasing is the reverse of cutting: the inside becomes paper and the rest stays.
    const auto erased = EraseArea(raster, triangle);
    EXPECT_FALSE(HasInkAt(erased.value, 1002.05, 2002.05));
    EXPECT_TRUE(HasInkAt(erased.value, 1008.05, 2008.05));
    // Pixel 30,60 lies inside the triangle, so it would be paper now if the erasing had worked on
    // the shared picture.
    EXPECT_EQ(ImageOf(raster).GetPixel(30, 60), 1u) << "the old picture stays";
}

TEST(Merging, NeighbouringSheetsHaveNoSeam)
{
    // Makes a sheet entirely of ink. The new picture's bits are 0, which is ink by default; with
    // white first in the palette the bits have to be 1 instead.
    const auto inked = [](int size, bool whiteFirst) {
        RasterImage image(size, size, 1);
        if (whiteFirst) {
            image.SetPalette({{0xFFFFFF}, {0}});
            for (std::uint8_t& byte : image.EditRows())
                byte = 0xFF;
        }
        return image;
    };
    // Each sheet is 10 m square, as 100 x 0.1, 50 x 0.2 and 250 x 0.04, so only the pixel size and
    // the order of the palette differ.
    const struct
    {
        int size;
        double pixel;
        bool whiteFirst;
    } sheets[] = {{100, 0.1, false}, {100, 0.1, true}, {50, 0.2, false}, {250, 0.04, true}};
    for (const auto& [size, pixel, whiteFirst] : sheets) {
        SCOPED_TRACE(pixel);
        const RASTERSTC lower = Placed(inked(100, false), 1000, 2000);
        // The second sheet touches the first at its south-west corner. Together they span 20 m,
        // which is 200 pixels at the 0.1 of the first raster.
        const auto merged = MergeRasters(lower, Placed(inked(size, whiteFirst), 990, 1990, pixel));
        ASSERT_FALSE(merged.IsError()) << merged.error.GetMessage();
        const RasterImage image = ImageOf(merged.value);
        ASSERT_EQ(image.Width(), 200);
        ASSERT_EQ(image.Height(), 200);
        EXPECT_NEAR(merged.value.x0, 990, 1e-9);
        int wrong = 0;
        for (int y = 0; y < 200; ++y)
            for (int x = 0; x < 200; ++x)
                wrong += (image.GetPixel(x, y) == InkOf(image)) != ((y < 100) == (x >= 100));
        EXPECT_EQ(wrong, 0);
    }
    EXPECT_TRUE(MergeRasters(Placed(inked(10, false), 0, 0), Placed(inked(10, false), 0, 9000)).IsError()) << "too far";
}

TEST(PreviousStates, ThreeAreKept)
{
    RASTERSTC raster = Placed(SamplePicture(5, 5, 8), 0, 0);
    for (int i = 0; i < 5; ++i) {
        // The state is saved before the change, so the five passes save x0 as 0, 1, 2, 3 and 4,
        // while the raster itself ends at 5.
        raster.SavePreviousState();
        raster.x0 = i + 1;
    }
    int states = 0;
    // Walks from the newest state to the oldest: 4, 3, 2. The two oldest, 1 and 0, have been
    // dropped.
    for (auto state = raster.previous; state; state = state->previous)
        EXPECT_EQ(state->x0, 4 - states++);
    EXPECT_EQ(states, 3);
}
