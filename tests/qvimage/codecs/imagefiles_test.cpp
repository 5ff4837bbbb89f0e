/*
 * Pictures are written and read back in a scratch folder, to see what each kind of file keeps.
 * Lossless kinds must return every pixel, while a JPEG may differ a little. The rest is about
 * trouble: files cut short, transparent pixels, a size that is too large, and saves that must fail
 * without touching the file already there. Most pictures are saved under a name without an
 * extension, so loading has to tell the kind from the content.
 */
#include "qvimage/codecs/imagefiles.h"
#include "qvimage/codecs/pngwriter.h"
#include "samplepicture.h"
#include "scratch.h"

#include <QImage>

#include <gmock/gmock.h>

using namespace qv;
using namespace qv::test;

class ImageFilesTest : public ScratchTest
{
};

TEST_F(ImageFilesTest, EveryKindComesBackWithItsPixels)
{
    using enum IMGFileType;
    // GIF keeps no resolution, which then reads as 0; each kind is tried only with the depths
    // listed for it.
    const struct
    {
        IMGFileType type;
        std::vector<int> depths;
        bool keepsDepth;
        bool keepsResolution;
    } kinds[] = {
        {Bmp, {1, 4, 8, 24}, true, true},  {Gif, {1, 8}, true, false},    {Png, {1, 8, 24}, true, true},
        {Tiff, {1, 4, 8, 24}, true, true}, {TiffCcitt3, {1}, true, true}, {TiffCcitt4, {1}, true, true},
        {TiffLzw, {1, 8, 24}, true, true}, {TiffRle, {1}, true, true},    {TiffPlain, {1, 4, 8, 24}, true, true},
    };
    for (const auto& [type, depths, keepsDepth, keepsResolution] : kinds)
        for (const int depth : depths) {
            SCOPED_TRACE(testing::Message() << "kind " << int(type) << ", depth " << depth);
            // A width of 53 fills no whole number of bytes at 1 or 4 bits: at 1 bit a row takes 7
            // bytes with 3 bits over, so mistakes in row padding show.
            const RasterImage image = SamplePicture(53, 29, depth);
            ASSERT_FALSE(IMGSaveImage(Path("mapa"), type, image).IsError());
            const auto read = IMGLoadImage(Path("mapa"));
            ASSERT_FALSE(read.IsError()) << read.error.GetMessageExt();
            ASSERT_EQ(read.value.Width(), 53);
            if (keepsDepth) {
                EXPECT_EQ(read.value.Depth(), depth);
            }
            // Differences are counted, so a bad codec gives one failure and not up to 1537.
            int different = 0;
            for (int y = 0; y < 29; ++y)
                for (int x = 0; x < 53; ++x)
                    different += read.value.ColourAt(x, y) != image.ColourAt(x, y);
            EXPECT_EQ(different, 0);
            EXPECT_NEAR(read.value.ResolutionX(), keepsResolution ? 11811 : 0, 1);
        }
}

TEST_F(ImageFilesTest, AJpegStaysClose)
{
    RasterImage image(64, 64, 24);
    for (int y = 0; y < 64; ++y)
        for (int x = 0; x < 64; ++x)
            image.SetPixel(x, y, static_cast<std::uint32_t>(x * 4 * 0x10101));
    image.SetResolution(11811, 11811);
    ASSERT_FALSE(IMGSaveImage(Path("mapa"), IMGFileType::Jpeg, image).IsError());
    const RasterImage read = IMGLoadImage(Path("mapa")).value;
    ASSERT_EQ(read.Depth(), 24);
    EXPECT_NEAR(read.ResolutionX(), 11811, 1);
    // Columns are of one grey, so a single row is enough; 8 is the loss allowed.
    for (int x = 0; x < 64; ++x)
        EXPECT_NEAR(read.ColourAt(x, 40).Green(), x * 4, 8);
}

TEST_F(ImageFilesTest, AFileThatEndsTooEarlyIsTold)
{
    using enum IMGFileType;
    for (const IMGFileType type : {Bmp, Gif, Jpeg, Png, Tiff}) {
        SCOPED_TRACE(int(type));
        ASSERT_FALSE(IMGSaveImage(Path("mapa"), type, SamplePicture(200, 100, 8)).IsError());
        const std::string whole = ContentOf(Path("mapa"));
        const CQvError none = IMGLoadImage(Path("mapa")).error;
        // The whole file must load without even a warning, or the check of the cut one would show
        // nothing.
        EXPECT_FALSE(none.IsError() || none.IsWarning()) << none.GetMessageExt();
        Put("mapa", whole.substr(0, whole.size() * 2 / 3));
        const CQvError told = IMGLoadImage(Path("mapa")).error;
        // Either is accepted, since a codec may still return the part it could read.
        EXPECT_TRUE(told.IsError() || told.IsWarning());
        EXPECT_THAT(told.GetMessage(), testing::HasSubstr("mapa"));
    }
}

TEST_F(ImageFilesTest, TransparentPartsShowPaper)
{
    QImage glass(4, 4, QImage::Format_ARGB32);
    glass.fill(Qt::transparent);
    glass.setPixelColor(1, 1, Qt::red);
    ASSERT_TRUE(glass.save(QString::fromStdString(Path("szyba.png").string())));
    const RasterImage image = IMGLoadImage(Path("szyba.png")).value;
    ASSERT_FALSE(image.IsNull());
    // The transparent pixels have black beneath, so white shows that they were laid on paper and
    // not just stripped of their alpha. Red is in the lowest byte of a Colour.
    EXPECT_EQ(image.ColourAt(0, 0), Colour{0xFFFFFF});
    EXPECT_EQ(image.ColourAt(1, 1), Colour{0x0000FF});
}

// Unpacked it would take six gigabytes, which shows only in the head of the file.
TEST_F(ImageFilesTest, TooLargeAPictureIsRefusedBeforeItTakesMemory)
{
    constexpr int side = 30'000;
    PngWriter writer(Path("duzy.png"), side, side, 11811);
    ASSERT_FALSE(writer.Open().IsError());
    // One row of 90,000 bytes is all that is written. The size in the message shows that the
    // picture was refused for its head and not for the rows it lacks.
    writer.AddRow(std::vector<std::uint8_t>(3 * side));
    ASSERT_FALSE(writer.Commit().IsError());
    EXPECT_THAT(IMGLoadImage(Path("duzy.png")).error.GetMessageExt(), testing::HasSubstr("30000 x 30000"));
}

TEST_F(ImageFilesTest, WhatCannotBeSavedLeavesTheOldFile)
{
    Put("mapa.gif", "old");
    EXPECT_TRUE(IMGSaveImage(Path("mapa.gif"), IMGFileType::Gif, SamplePicture(5, 5, 24)).IsError());
    // GIF could hold this picture of depth 8, so here it is the kind that is refused; above it was
    // the depth of 24.
    EXPECT_TRUE(IMGSaveImage(Path("mapa.gif"), IMGFileType(11), SamplePicture(5, 5, 8)).IsError());
    EXPECT_EQ(ContentOf(Path("mapa.gif")), "old");
    EXPECT_TRUE(IMGLoadImage(Path("mapa.gif")).IsError());
}
