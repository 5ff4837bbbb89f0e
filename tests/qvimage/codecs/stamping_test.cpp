/*
 * Stamps text onto pictures in memory and in files, and turns a metafile into a PNG, then reads
 * the pixels back. The pictures start as solid ink, so whatever has the paper colour afterwards
 * belongs to the stamp, and its bounding box tells whether and where the stamp was drawn. The file
 * tests also check that pages, delays and the georeference outlive the rewriting. Scratch files
 * carry the data from one call to the next.
 */
#include "qvcommon/geometry/qvrect.h"
#include "qvcommon/text/codepage.h"
#include "qvimage/codecs/gif.h"
#include "qvimage/codecs/imagefiles.h"
#include "qvimage/codecs/stamping.h"
#include "qvimage/data/copypixels.h"
#include "qvimage/data/geotiff.h"
#include "qvimage/data/palettes.h"
#include "qvimage/data/tiffimage.h"
#include "scratch.h"

#include <QGuiApplication>

#include <gmock/gmock.h>

using namespace qv;

namespace {

class StampingTest : public ScratchTest
{
protected:
    // All ink, so that the box of the stamp can be seen.
    static RasterImage Dark(int depth)
    {
        RasterImage image(600, 400, depth);
        Fill(image, InkOf(image));
        image.SetResolution(300 / MetresInInch, 300 / MetresInInch);
        return image;
    }
    // Grows a box around the pixels that have the paper colour. On a picture from Dark this is the
    // area the stamp cleared; an empty box means that nothing was drawn.
    static CQvRect BoxOf(const RasterImage& image)
    {
        CQvRect box;
        const std::uint32_t paper = PaperOf(image);
        for (int y = 0; y < image.Height(); ++y)
            for (int x = 0; x < image.Width(); ++x)
                if (image.GetPixel(x, y) == paper)
                    box.Include(CQvPoint2{double(x), double(y)});
        return box;
    }

    // QGuiApplication keeps referring to the count and the arguments it is given, so these members
    // must be declared before it and outlive it. Drawing text with Qt needs the application
    // object.
    int argumentCount_ = 1;
    char name_[5] = "test";
    char* arguments_[2] = {name_, nullptr};
    QGuiApplication application_{argumentCount_, arguments_};
};

} // namespace

TEST_F(StampingTest, TheBoxStandsInItsCornerInTheSizeOfThePaper)
{
    CQvImgStamp stamp;
    stamp.text = "Żółta łąka\nKERG 12"_pl;
    for (const int depth : {1, 8, 24}) {
        SCOPED_TRACE(depth);
        RasterImage image = Dark(depth);
        stamp.justification = "LT";
        DrawStamp(image, stamp);
        const CQvRect upper = BoxOf(image);
        EXPECT_LE(upper.minX, 1);
        EXPECT_LE(upper.minY, 1);
        // Ten points are 10 / 72 inch, about 42 pixels at 300 dots. Two lines with a spacing of
        // 1.2 make about 101; the wide tolerance leaves room for different fonts.
        EXPECT_NEAR(upper.maxY, 2 * 42 * 1.2, 25) << "two lines of ten points at 300 dots";
        image = Dark(depth);
        stamp.justification = "RB";
        DrawStamp(image, stamp);
        // The last column is 599 and the last row 399, so one pixel of slack is allowed, as in the
        // other corner.
        EXPECT_GE(BoxOf(image).maxX, 598);
        EXPECT_GE(BoxOf(image).maxY, 398);
    }
}

TEST_F(StampingTest, PagesFramesAndThePlaceStay)
{
    const std::vector<TiffPage> pages = {{Dark(1), TiffPacking::Ccitt4}, {Dark(8), TiffPacking::Lzw}};
    Put("mapa.tif", WriteTiff(pages).value);
    const IMGGeoreference place{100, 200, 2, 1};
    ASSERT_FALSE(IMGSaveGeoTifFile(Path("mapa.tif"), 400, place).IsError());
    CQvImgStamp stamp;
    stamp.text = "KERG";
    // With an empty target the result replaces the source, which is why the same path is read back
    // below.
    ASSERT_FALSE(IMGStampImgFile(Path("mapa.tif"), {}, stamp).IsError());
    const std::string stamped = ContentOf(Path("mapa.tif"));
    ASSERT_EQ(CountTiffPages(stamped), 2);
    for (const int page : {0, 1})
        EXPECT_FALSE(BoxOf(ReadTiff(stamped, page).value).IsEmpty()) << page;
    EXPECT_EQ(IMGLoadParameterFromGeoTiffFile(Path("mapa.tif")).value.place, place);

    ReportImages images;
    ASSERT_FALSE(images.Stamp(Path("mapa.tif"), Path("mapa.png"), stamp).IsError());
    EXPECT_TRUE(ContentOf(Path("mapa.png")).starts_with("\x89PNG"));
    // The delays differ from frame to frame, so that a lost or shifted one shows in the middle
    // frame.
    const GifFile film{{{Dark(1), 100}, {Dark(8), 250}, {Dark(1), 0}}, -1};
    Put("film.gif", EncodeGif(film).value);
    ASSERT_FALSE(images.Stamp(Path("film.gif"), {}, stamp).IsError());
    const GifFile read = ReadGif(ContentOf(Path("film.gif"))).value;
    ASSERT_EQ(read.frames.size(), 3u);
    for (const GifFrame& frame : read.frames)
        EXPECT_FALSE(BoxOf(frame.image).IsEmpty());
    EXPECT_EQ(read.frames[1].delay, 250);
    EXPECT_EQ(read.repetitions, -1);

    // A source that cannot be read must give an error before anything is written over it.
    Put("zepsuta.tif", "II*");
    EXPECT_TRUE(images.Stamp(Path("zepsuta.tif"), {}, stamp).IsError());
    EXPECT_EQ(ContentOf(Path("zepsuta.tif")), "II*");
}

TEST_F(StampingTest, ADrawingIsConvertedInFourTimesItsSize)
{
    // Writes each number as a 16-bit word, low byte first: 0x020B becomes 0B 02. Negative numbers
    // come out in two's complement.
    const auto words = [](std::initializer_list<int> numbers) {
        std::string bytes;
        for (const int number : numbers)
            bytes += {char(number), char(number >> 8)};
        return bytes;
    };
    // A record starts with its length in words, its own three header words included, and then its
    // number. Two values give a length of 5.
    const auto order = [&](int number, std::initializer_list<int> values) {
        return words({3 + int(values.size()), 0, number}) + words(values);
    };
    // The frame is 100 x 50 units, and the picture is expected at four times that, 400 x 200
    // pixels. Values stand in reverse order, y before x. With the origin at x = 1000 and an extent
    // of 1000 x 500, the rectangle from (1500, 250) to (2000, 500) covers pixels 200 to 400 across
    // and 100 to 200 down.
    Put("szkic.WMF", words({0xCDD7, 0x9AC6, 0, 0, 0, 100, 50, 96, 0, 0, 0}) + words({1, 9, 0x300, 0, 0, 0, 0, 0, 0}) +
                         order(0x020B, {0, 1000}) + order(0x020C, {500, 1000}) + // where it counts from, and how far
                         order(0x02FC, {0, 0x00FF, 0, 0}) + order(0x012D, {0}) + // red areas
                         order(0x041B, {500, 2000, 250, 1500}) +                 // the lower right quarter
                         order(0x02FB, {-200, 0, 0, 0, 400, 0, 0, 0, 0}) + order(0x012D, {1}) +
                         order(0x0521, {2, 0xA3A3, 0, 1000})); // "ŁŁ" in the upper left corner
    ASSERT_FALSE(IMGConvImgFile2PNG(Path("szkic.WMF"), Path("szkic.png")).IsError());
    const RasterImage drawn = IMGLoadImage(Path("szkic.png")).value;
    ASSERT_EQ(std::pair(drawn.Width(), drawn.Height()), std::pair(400, 200));
    EXPECT_EQ(drawn.ColourAt(300, 150), Colour{0x0000FF});
    EXPECT_EQ(drawn.ColourAt(100, 150), Colour{0xFFFFFF});
    // Only fully black pixels count, not the grey edges of letters, and the limit is low because
    // the shapes depend on the font.
    int ink = 0;
    for (int y = 0; y < 100; ++y)
        for (int x = 0; x < 200; ++x)
            ink += drawn.ColourAt(x, y) == Colour{0};
    EXPECT_GT(ink, 100);
    // The extension alone does not make a drawing; the content has to be one too.
    Put("szkic.wmf", "to nie rysunek");
    EXPECT_TRUE(IMGConvImgFile2PNG(Path("szkic.wmf"), Path("szkic.png")).IsError());
}
