// The library as another program knows it: by handles and blocks of memory, and by names that it looks up.
#include "qvcommon/files/errorlog.h"
#include "qvcommon/report/qvimgstamp.h"
#include "qvimage/interface/dibs.h"
#include "qvimage/interface/handles.h"
#include "qvimage/interface/reportcalls.h"
#include "samplepicture.h"
#include "scratch.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QImage>
#include <QLibrary>

#include <geotiff/geotiffio.h>
#include <geotiff/xtiffio.h>
#include <gmock/gmock.h>

using namespace Qt::StringLiterals;
using namespace qv;

// Calls the library through handles, locked bits and DIB blocks, and through functions looked up
// by name. Pictures are first saved as files in the scratch folder and then loaded by the
// interface under test, so each test starts from known pixels. What a call hands out, be it a
// handle, locked bits, a block or a start token, is given back by its counterpart: free, unlock or
// shut down.
class ImageInterface : public ScratchTest
{
protected:
    std::filesystem::path Save(const char* name, const RasterImage& image, IMGFileType type = IMGFileType::None) const
    {
        const auto path = Path(name);
        // Without a given type the name and the picture decide. A given type may contradict the
        // extension, which one test uses on purpose.
        const IMGFileType kind = type == IMGFileType::None ? IMGGetFileType(path, &image) : type;
        // ASSERT cannot be used in a function that returns a value, so a failed save is reported
        // here and the test goes on.
        EXPECT_FALSE(IMGSaveImage(path, kind, image).IsError()) << name;
        return path;
    }
    // Red with a hole to look through.
    std::filesystem::path SaveGlass() const
    {
        QImage glass(5, 3, QImage::Format_ARGB32);
        glass.fill(Qt::red);
        glass.setPixelColor(1, 0, Qt::transparent);
        EXPECT_TRUE(glass.save(PathToQt(Path("szyba.png"))));
        return Path("szyba.png");
    }
};

TEST_F(ImageInterface, PicturesAreReadChangedAndSavedByHandle)
{
    IMGHandle image = nullptr;
    EXPECT_FALSE(IMGLoadImage(image, Path("brak.tif")));
    ASSERT_TRUE(IMGLoadImage(image, Save("mapa.tif", test::SamplePicture(37, 11, 1))));
    EXPECT_EQ(IMGGetWidth(image), 37);
    EXPECT_EQ(IMGGetHeight(image), 11);
    EXPECT_TRUE(IMGIsMonochrome(image));
    EXPECT_NEAR(IMGGetVResolution(image), 300, 0.01);
    bool isBlackZero = false;
    EXPECT_TRUE(IMGGetPhotometricInterpPropertyTag(image, isBlackZero));
    EXPECT_TRUE(isBlackZero);

    IMGHandle copy = IMGClone(image);
    IMGLockedBits* bits = nullptr;
    ASSERT_TRUE(IMGLockBits(copy, bits));
    std::uint64_t value = ~0ull;
    // Row before column, the reverse of GetPixel: this is the last pixel of the 37 x 11 picture.
    // Column 37, tried below, lies just outside.
    ASSERT_TRUE(IMGGetPixelOfImage(bits, 10, 36, value));
    EXPECT_EQ(value, image->GetPixel(36, 10));
    EXPECT_FALSE(IMGGetPixelOfImage(bits, 0, 37, value));
    EXPECT_TRUE(IMGCompareImageData(image, copy));
    // The value is 0 or 1 at this depth, so the negation is the other colour and the pictures must
    // differ.
    IMGSetPixelOfImage(bits, 10, 36, !value);
    EXPECT_FALSE(IMGCompareImageData(image, copy)) << "they do not share their pixels";
    EXPECT_TRUE(IMGUnlockBits(copy, bits));
    // Unlocking also clears the caller's pointer, so that the bits cannot be used by accident
    // afterwards.
    EXPECT_FALSE(bits);

    IMGSetResolution(copy, 600, 600);
    ASSERT_FALSE(IMGSaveImage(Path("kopia.tif"), IMGFileType::TiffCcitt4, copy).IsError());
    ASSERT_TRUE(IMGLoadImage(image, Path("kopia.tif")));
    EXPECT_TRUE(IMGCompareImageData(image, copy));
    EXPECT_NEAR(IMGGetHResolution(image), 600, 0.01);
    // From (30, 4), 7 x 7 pixels end exactly at the edges 37 and 11. One column more would reach
    // 38, which is refused rather than cut short.
    IMGHandle part = IMGCloneR(copy, 30, 4, 7, 7);
    ASSERT_TRUE(part);
    EXPECT_EQ(part->GetPixel(6, 6), copy->GetPixel(36, 10));
    EXPECT_FALSE(IMGCloneR(copy, 30, 4, 8, 7));
    for (IMGHandle* one : {&image, &copy, &part})
        IMGFreeImage(*one);
    // A freed handle can still be asked and answers 0.
    EXPECT_EQ(IMGGetBitsPerPixel(image), 0);
}

TEST_F(ImageInterface, PixelsOfEveryDepthStandInTheirOwnBits)
{
    // Room for two pixels of the greatest depth, 2 x 6 = 12 bytes.
    std::array<std::uint8_t, 16> row;
    const struct
    {
        int depth;
        // Depths 2 and 4 keep the value in the upper bits of a byte, where 0x70 stands for 7. At
        // depth 1 whatever is not zero sets the bit, so 5 is read as 1.
        std::uint64_t written, read;
    } cases[] = {{1, 5, 1},
                 {2, 0x80, 0x80},
                 {4, 0x70, 0x70},
                 {8, 0xA7, 0xA7},
                 {16, 0xA7B6, 0xA7B6},
                 {24, 0xC5A7B6, 0xC5A7B6},
                 {48, 0xD4C5A7B61234, 0xD4C5A7B61234}};
    for (const auto& [depth, written, read] : cases) {
        SCOPED_TRACE(depth);
        row.fill(0);
        const IMGLockedBits bits{2, 1, 16, depth, row.data()};
        IMGSetPixelOfImage(&bits, 0, 1, written);
        // Must be cleared first, since reading fills in just the bytes of the pixel, as the last
        // check of this test shows.
        std::uint64_t value = 0;
        EXPECT_TRUE(IMGGetPixelOfImage(&bits, 0, 1, value));
        EXPECT_EQ(value, read);
        row.fill(0xFF);
        IMGSetPixelOfImage(&bits, 0, 1, 0);
        EXPECT_TRUE(IMGGetPixelOfImage(&bits, 0, 0, value));
        // Values of 2 and 4 bits are shifted down before the comparison: 0xF0 >> 4 is 15, which is
        // (1 << 4) - 1. Clearing the second pixel must leave every bit of the first one set.
        EXPECT_EQ(value >> (depth < 8 && depth > 1 ? 8 - depth : 0), depth == 48 ? 0xFFFFFFFFFFFF : (1ull << depth) - 1)
            << "the neighbour stays";
    }
    row.fill(0);
    const IMGLockedBits colours{2, 1, 16, 24, row.data()};
    std::uint64_t value = ~0ull;
    IMGGetPixelOfImage(&colours, 0, 1, value);
    // Three bytes of zeros replace the low end of the value; the five above keep what the caller
    // had there.
    EXPECT_EQ(value, 0xFFFFFFFFFF000000) << "only the bytes of the pixel are given";
}

TEST_F(ImageInterface, PicturesAreReadAndSavedAsBlocks)
{
    const RasterImage map = test::SamplePicture(37, 11, 4);
    DibHeader* dib = nullptr;
    std::size_t offset = 0;
    // The file is a BMP under the name of a PNG, so loading has to go by the content.
    ASSERT_FALSE(IMGLoad2DIB(dib, offset, Save("mapa.png", map, IMGFileType::Bmp)).IsError());
    // The rows follow a header of 40 bytes and 16 palette entries of 4 bytes each, at 104.
    EXPECT_EQ(offset, 40u + 16 * 4);
    EXPECT_EQ(dib->resolutionX, 11811);
    auto* rows = reinterpret_cast<std::uint8_t*>(dib) + offset;
    // A DIB stores the lowest row first, so its row 0 is row 10 of the picture. The shift brings
    // the 4-bit value down from the upper half of the byte.
    EXPECT_EQ(IMGGetPixelOfDIB(dib, rows, 0, 1) >> 4, map.GetPixel(1, 10)) << "the southern row is the first";
    const std::uint64_t other = IMGGetPixelOfDIB(dib, rows, 0, 2);
    IMGSetPixelOfDIB(dib, rows, 10, 36, &other);
    // Setting returns what was there before. The first call has already written the new value, so
    // the second one gives it back.
    EXPECT_EQ(IMGSetPixelOfDIB(dib, rows, 10, 36, &other) >> 4, map.GetPixel(2, 10));
    ASSERT_FALSE(IMGSaveDIB(Path("blok.tif"), IMGFileType::TiffLzw, dib, rows).IsError());
    // Row 10 of the block is the top row of the picture, hence (36, 0).
    EXPECT_EQ(IMGLoadImage(Path("blok.tif")).value.GetPixel(36, 0), map.GetPixel(2, 10));
    EXPECT_THAT(IMGSaveDIB(Path("blok.tif"), IMGFileType(11), dib, rows).GetMessage(), testing::StartsWith("Nie obs"));

    // The last argument restricts loading to 1 and 8 bits; this picture has 4. After a failure the
    // pointer is null, so no old block can be mistaken for a new one.
    EXPECT_TRUE(IMGLoad2DIB(dib, offset, Path("mapa.png"), true).IsError()) << "neither 1 nor 8 bits";
    EXPECT_FALSE(dib);
    ASSERT_FALSE(IMGLoad2DIB(dib, offset, SaveGlass()).IsError());
    EXPECT_EQ(dib->depth, 32);
    // The rows lie inside the block, so their address has to be worked out again after each load.
    rows = reinterpret_cast<std::uint8_t*>(dib) + offset;
    ASSERT_FALSE(IMGSaveDIB(Path("szyba2.png"), IMGFileType::Png, dib, rows).IsError());
    EXPECT_EQ(QImage(PathToQt(Path("szyba2.png"))).pixelColor(1, 0).alpha(), 0);
    // JPEG has no transparency, yet saving a block of 32 bits must succeed.
    ASSERT_FALSE(IMGSaveDIB(Path("szyba.jpg"), IMGFileType::Jpeg, dib, rows).IsError());
    // Loaded as a picture, the transparent pixel shows up as white paper, although the file itself
    // keeps the transparency.
    EXPECT_EQ(IMGLoadImage(Path("szyba2.png")).value.ColourAt(1, 0), Colour{0xFFFFFF});

    std::uintptr_t token = 0;
    // The clipboard belongs to a running Qt application. Startup provides one here, and once the
    // token is given back the same copy must fail cleanly instead of crashing.
    ASSERT_FALSE(IMGStartup(token).IsError());
    EXPECT_TRUE(IMGCopyDIBToClipboard(dib));
    EXPECT_EQ(QGuiApplication::clipboard()->image().size(), QSize(5, 3));
    IMGShutdown(token);
    EXPECT_FALSE(IMGCopyDIBToClipboard(dib)) << "no application";
    IMGFreeDIB(dib);
}

// A program that has nothing to do with Qt looks the calls up and stamps the pictures of its report.
TEST_F(ImageInterface, ReportsFindTheirCallsByName)
{
    QLibrary library(u"QvImage"_s);
    // The null pointer passed in serves only to carry the function type. Nothing checks that it
    // matches the exported function, so a changed signature has to be changed here by hand.
    const auto call = [&]<typename Function>(Function*, const char* name) {
        return reinterpret_cast<Function*>(library.resolve(name));
    };
    const auto startup = call(static_cast<void (*)(CQvError*, std::uintptr_t*)>(nullptr), "IMGStartup");
    const auto shutdown = call(static_cast<void (*)(std::uintptr_t)>(nullptr), "IMGShutdown");
    const auto isServed = call(static_cast<bool (*)(const char*)>(nullptr), "IMGIsImageServed");
    const auto convert = call(static_cast<bool (*)(const char*, const char*)>(nullptr), "IMGConvImgFile2PNG");
    const auto stamp = call(static_cast<bool (*)(const char*, const char*, const CQvImgStamp*)>(nullptr),
                            "IMGStampImgFileWithShowError");
    // An unresolved name gives a null pointer, and calling that would end the whole test run.
    ASSERT_TRUE(startup && shutdown && isServed && convert && stamp);
    // Done twice, because a program may start and shut the library down for each report within one
    // process.
    for (int report = 0; report < 2; ++report) {
        SCOPED_TRACE(report);
        CQvError error;
        std::uintptr_t token = 0;
        startup(&error, &token);
        ASSERT_FALSE(error.IsError());
        // Kept as a string, so that the pointers from c_str stay valid through the calls below.
        const std::string map = Save("mapa.tif", test::SamplePicture(370, 110, 1)).string();
        CQvImgStamp text;
        text.text = "KERG";
        EXPECT_TRUE(isServed(map.c_str()));
        // Judged by the name alone, as there is no such file.
        EXPECT_FALSE(isServed("mapa.wmf"));
        EXPECT_TRUE(stamp(map.c_str(), Path("stempel.tif").c_str(), &text));
        EXPECT_TRUE(convert(map.c_str(), Path("mapa.png").c_str()));
        EXPECT_TRUE(IMGLoadImage(Path("mapa.png")).value.HasSamePixels(IMGLoadImage(Path("mapa.tif")).value));
        CQvError shown;
        // The exported call returns just true or false and passes the details to the error
        // reporter, which is caught here. The lambda refers to a local variable, so reporting must
        // be reset before that goes out of scope.
        SetErrorReporting({.show = [&](const CQvError& one) { shown = one; }});
        EXPECT_FALSE(stamp(Path("brak.tif").c_str(), nullptr, &text));
        SetErrorReporting({});
        EXPECT_THAT(shown.GetMessage(), testing::EndsWith("brak.tif"));
        shutdown(token);
    }
}

TEST_F(ImageInterface, TheGeoTiffLibraryIsReachedThroughIt)
{
    // The file and keys are handled by libgeotiff functions called directly, which shows that a
    // program using this library can reach them as well. The keys refer to the open file and are
    // therefore freed first.
    TIFF* file = XTIFFOpen(Save("mapa.tif", test::SamplePicture(5, 5, 1)).c_str(), "r");
    ASSERT_TRUE(file);
    GTIF* keys = GTIFNew(file);
    EXPECT_STREQ(GTIFKeyName(GTRasterTypeGeoKey), "GTRasterTypeGeoKey");
    GTIFFree(keys);
    XTIFFClose(file);
}
