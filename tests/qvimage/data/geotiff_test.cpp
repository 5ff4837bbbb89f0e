/*
 * Checks how a place is written into TIFF files and read out of them. The files are made directly
 * with libtiff and libgeotiff rather than with the library under test, so that they look like
 * those of other programs. One helper writes pages in several packings and another collects their
 * packed bytes, to prove that placing leaves the image data alone; a third writes chosen
 * georeference tags onto a blank picture for the reading tests. All of them work on the same path,
 * so each writing replaces the file before.
 */
#include "qvimage/data/geotiff.h"
#include "qvimage/data/tiffimage.h"
#include "scratch.h"

#include <cstring>
#include <geotiffio.h>
#include <gmock/gmock.h>
#include <tiffio.h>
#include <xtiffio.h>

namespace {

// Both sides are multiples of 8, the block size of JPEG, and strips of 16 rows divide the height
// into three.
constexpr int width = 64;
constexpr int height = 48;

class GeoTiffTest : public ScratchTest
{
protected:
    std::filesystem::path Image() const { return Path("mapa.tif"); }

    // Three pages, as scanners and other programs pack them.
    void WritePages() const
    {
        TIFF* tiff = TIFFOpen(Image().c_str(), "w");
        for (const int packing : {COMPRESSION_JPEG, COMPRESSION_CCITTFAX4, COMPRESSION_LZW}) {
            // Group 4 fax packs one bit per pixel, the other two packings are used here with 8.
            const bool isFax = packing == COMPRESSION_CCITTFAX4;
            TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, width);
            TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, height);
            TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, isFax ? 1 : 8);
            TIFFSetField(tiff, TIFFTAG_SAMPLESPERPIXEL, 1);
            TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_MINISBLACK);
            TIFFSetField(tiff, TIFFTAG_COMPRESSION, packing);
            TIFFSetField(tiff, TIFFTAG_ROWSPERSTRIP, 16);
            TIFFSetField(tiff, TIFFTAG_ARTIST, "skaner");
            for (int y = 0; y < height; ++y) {
                // Long enough for 8 bits per pixel; the fax page reads just the first 8 bytes of
                // it as 64 pixels.
                std::array<unsigned char, width> line;
                for (int x = 0; x < width; ++x)
                    line[static_cast<std::size_t>(x)] = static_cast<unsigned char>(x * y);
                TIFFWriteScanline(tiff, line.data(), static_cast<std::uint32_t>(y));
            }
            // Closes the page; the fields set after this belong to the next one.
            TIFFWriteDirectory(tiff);
        }
        TIFFClose(tiff);
    }

    // The packed bytes of all pages, in a row.
    std::string PackedPictures() const
    {
        // Raw strips are compared instead of pixels, since unpacking and packing a JPEG again
        // would lose quality without any error.
        std::string packed;
        TIFF* tiff = TIFFOpen(Image().c_str(), "r");
        // Opening has already read the first page, so the test for a further one comes last.
        do {
            for (std::uint32_t strip = 0; strip < TIFFNumberOfStrips(tiff); ++strip) {
                std::string bytes(static_cast<std::size_t>(TIFFRawStripSize(tiff, strip)), '\0');
                TIFFReadRawStrip(tiff, strip, bytes.data(), static_cast<tmsize_t>(bytes.size()));
                packed += bytes;
            }
        } while (TIFFReadDirectory(tiff));
        TIFFClose(tiff);
        return packed;
    }

    // An empty list leaves its tag out of the file. The picture has blank rows, because only the
    // tags matter here.
    void WriteTags(const std::vector<double>& ties, const std::vector<double>& scale, const std::vector<double>& matrix,
                   bool isPoint) const
    {
        // XTIFFOpen makes the GeoTIFF tags known to libtiff; without it TIFFSetField would refuse
        // them.
        TIFF* tiff = XTIFFOpen(Image().c_str(), "w");
        TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, width);
        TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, height);
        const auto set = [&](std::uint32_t tag, const std::vector<double>& numbers) {
            // Variadic arguments are not converted to the type the callee expects, so the count
            // must be cast from size_t here.
            if (!numbers.empty())
                TIFFSetField(tiff, tag, static_cast<int>(numbers.size()), numbers.data());
        };
        set(TIFFTAG_GEOTIEPOINTS, ties);
        set(TIFFTAG_GEOPIXELSCALE, scale);
        set(TIFFTAG_GEOTRANSMATRIX, matrix);
        GTIF* keys = GTIFNew(tiff);
        // Tells whether a tie point names the centre of a pixel or its upper left corner, which
        // shifts the place by half a pixel.
        GTIFKeySet(keys, GTRasterTypeGeoKey, TYPE_SHORT, 1, isPoint ? RasterPixelIsPoint : RasterPixelIsArea);
        // The keys are gathered in memory and reach the tags with this call, so it must come
        // before they are freed and the file is closed.
        GTIFWriteKeys(keys);
        GTIFFree(keys);
        const std::array<char, width> line{};
        for (std::uint32_t y = 0; y < height; ++y)
            TIFFWriteScanline(tiff, const_cast<char*>(line.data()), y);
        XTIFFClose(tiff);
    }
};

} // namespace

TEST_F(GeoTiffTest, PlacingChangesNoByteOfThePictures)
{
    WritePages();
    const std::string before = PackedPictures();
    const IMGGeoreference place{6568671, 5763397, 0.1, 0.2};
    const CQvError error = IMGSaveGeoTifFile(Image(), height, place);
    ASSERT_FALSE(error.IsError()) << error.GetMessageExt();
    EXPECT_EQ(PackedPictures(), before);

    TIFF* tiff = XTIFFOpen(Image().c_str(), "r");
    int pages = 0;
    do {
        std::uint16_t count = 0;
        double* ties = nullptr;
        char* artist = nullptr;
        ASSERT_TRUE(TIFFGetField(tiff, TIFFTAG_GEOTIEPOINTS, &count, &ties));
        // The tie point is the centre of the first pixel: half of 0.1 from the left, and 47.5 rows
        // of 0.2 above the bottom, that is 5763406.5. Each page must carry it and keep its other
        // tags.
        EXPECT_DOUBLE_EQ(ties[3], 6568671.05);
        EXPECT_DOUBLE_EQ(ties[4], 5763397 + 47.5 * 0.2);
        EXPECT_TRUE(TIFFGetField(tiff, TIFFTAG_ARTIST, &artist));
        EXPECT_STREQ(artist, "skaner");
        ++pages;
    } while (TIFFReadDirectory(tiff));
    XTIFFClose(tiff);
    EXPECT_EQ(pages, 3);

    const auto read = IMGLoadParameterFromGeoTiffFile(Image());
    ASSERT_TRUE(read.value.place);
    EXPECT_EQ(read.value.size.rows, height);
    EXPECT_NEAR(read.value.place->left, place.left, 1e-8);
    EXPECT_NEAR(read.value.place->bottom, place.bottom, 1e-8);
}

TEST_F(GeoTiffTest, TheTiePointCountsWhereverItLies)
{
    // The picture reaches from (1000, 5000) down to the right, one pixel is 2 x 1 metres.
    const std::vector<double> scale = {2, 1, 0};
    // Each case describes the same place in another way. For the middle, 32 columns of 2 give 1000
    // + 64 = 1064 and 24 rows of 1 give 5000 - 24 = 4976. The first centre lies at (1001, 4999.5).
    // A matrix needs no tie point, and a turn of 1e-9 is ignored, as it shifts the far edge by
    // less than a millionth of a unit.
    const struct
    {
        const char* what;
        std::vector<double> ties, scale, matrix;
        bool isPoint;
    } cases[] = {
        {"corner", {0, 0, 0, 1000, 5000, 0}, scale, {}, false},
        {"middle", {32, 24, 0, 1064, 4976, 0}, scale, {}, false},
        {"centre of the first pixel", {0, 0, 0, 1001, 4999.5, 0}, scale, {}, true},
        {"matrix", {}, {}, {2, 0, 0, 1000, 0, -1, 0, 5000, 0, 0, 0, 0, 0, 0, 0, 1}, false},
        {"traces of a turn", {}, {}, {2, 1e-9, 0, 1000, 1e-9, -1, 0, 5000, 0, 0, 0, 0, 0, 0, 0, 1}, false},
    };
    for (const auto& [what, ties, size, matrix, isPoint] : cases) {
        SCOPED_TRACE(what);
        WriteTags(ties, size, matrix, isPoint);
        const auto read = IMGLoadParameterFromGeoTiffFile(Image());
        ASSERT_TRUE(read.value.place) << read.error.GetMessageExt();
        // The place is kept by its lower left corner, so 48 rows of 1 are taken from the top:
        // 4952.
        EXPECT_EQ(*read.value.place, (IMGGeoreference{1000, 5000 - height, 2, 1}));
    }
}

TEST_F(GeoTiffTest, APlaceThatCannotBeUsedIsToldApartFromNone)
{
    // A picture without georeference is an ordinary case: no error, but no place either. The two
    // below have one that cannot be expressed by an unturned grid with pixels of a real size, and
    // callers must hear of it.
    WriteTags({}, {}, {}, false);
    const auto none = IMGLoadParameterFromGeoTiffFile(Image());
    EXPECT_FALSE(none.IsError());
    EXPECT_FALSE(none.value.place);

    // A turn of 0.3 a pixel adds up to 19.2 across 64 columns, far too much to be ignored.
    WriteTags({}, {}, {1.9, 0.3, 0, 1000, 0.3, -1.9, 0, 5000, 0, 0, 0, 0, 0, 0, 0, 1}, false);
    EXPECT_TRUE(IMGLoadParameterFromGeoTiffFile(Image()).IsError()) << "turned";
    WriteTags({0, 0, 0, 1000, 5000, 0}, {0, 1, 0}, {}, false);
    EXPECT_TRUE(IMGLoadParameterFromGeoTiffFile(Image()).IsError()) << "pixels without width";
}

TEST_F(GeoTiffTest, WhatIsNoTiffStaysAsItIs)
{
    EXPECT_TRUE(IMGSaveGeoTifFile(Image(), 1, {}).IsError()) << "missing";
    // The beginning looks like a TIFF, but no directory follows, so the failure comes after the
    // file has been recognised and must still leave it unchanged.
    Put("mapa.tif", "II*\0nonsense");
    const std::string before = ContentOf(Image());
    EXPECT_TRUE(IMGSaveGeoTifFile(Image(), 1, {}).IsError());
    EXPECT_EQ(ContentOf(Image()), before);
}
