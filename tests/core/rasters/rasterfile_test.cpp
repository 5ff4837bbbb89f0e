/*
 * Saves small pictures in a scratch folder, loads them at 1:500 and checks the pixel size, the
 * place and the turn that LoadRasterFile finds. The place can come from drawing parameters (.taf),
 * GeoTIFF data, world files (.tfw, .pgw) or a .pqg file; the tests hold their ranking, what
 * happens when one of them cannot be used, and that saving a new place overrides the old ones. The
 * last test writes a .pqr file, reads it back and expects damaged copies to be refused. In a
 * loaded raster y0 is the left edge.
 */
#include "core/exchange/rasters/pqrfile.h"
#include "core/exchange/rasters/rasterfile.h"
#include "core/rasters/rasterpicture.h"
#include "qvcommon/files/bytereader.h"
#include "qvcommon/text/codepage.h"
#include "qvimage/codecs/imagefiles.h"
#include "qvimage/data/geotiff.h"
#include "samplepicture.h"
#include "scratch.h"

#include <gmock/gmock.h>

using namespace qv;
using namespace qv::test;
using namespace std::string_literals;

class RasterFileTest : public ScratchTest
{
protected:
    // Takes dots per inch and stores dots per metre: 300 / 0.0254 is about 11811. The extension in
    // the name helps to choose the format. A failed ASSERT leaves only this function, so the
    // calling test runs on.
    void Save(std::string_view name, double resolution = 300)
    {
        RasterImage image = SamplePicture(40, 30, 1);
        image.SetResolution(resolution / MetresInInch, resolution / MetresInInch);
        const auto type = IMGGetFileType(Path(name), &image);
        ASSERT_FALSE(IMGSaveImage(Path(name), type, image).IsError());
    }
};

TEST_F(RasterFileTest, ThePixelsFollowFromScaleAndResolution)
{
    // At 1:500 and 300 dots per inch a pixel covers 0.0254 / 300 * 500 = 0.0423333 m. PNG keeps
    // whole dots per metre, 11811 instead of 11811.02, hence the tolerances below.
    Save("mapa.png");
    const RASTERSTC raster = LoadRasterFile(Path("mapa.png"), 500).value.raster;
    EXPECT_NEAR(raster.pixelSizeX, 0.0423333, 1e-6);
    EXPECT_NEAR(ResolutionY(raster), 300, 0.02);
    Save("mapa.gif"); // keeps no resolution
    const RASTERSTC plain = LoadRasterFile(Path("mapa.gif"), 500).value.raster;
    // Without a stored resolution the loader falls back to 300 dots per inch. No rounded number
    // from the file takes part, so no wide tolerance is needed.
    EXPECT_DOUBLE_EQ(plain.pixelSizeY, PixelSize(500, 300));
}

TEST_F(RasterFileTest, TheMostTrustedPlaceHolds)
{
    Save("mapa.tif");
    // Loads anew at each call, because the files around the picture change between the calls.
    const auto left = [&] {
        const auto loaded = LoadRasterFile(Path("mapa.tif"), 500);
        EXPECT_FALSE(loaded.IsError());
        EXPECT_TRUE(loaded.value.isPlaced);
        return loaded.value.raster.y0;
    };
    // The sources are added from the weakest to the strongest and none is taken away, so each new
    // left edge (100, 200, 300, 400) proves that the newcomer outranks those before it.
    Put("mapa.taf", "[RasterDrawingParams]\nOrientation=6\nXInsertionPoint=100\nYInsertionPoint=7\n");
    EXPECT_EQ(left(), 100);
    EXPECT_EQ(LoadRasterFile(Path("mapa.tif"), 500).value.quarterTurns, 3);
    ASSERT_FALSE(IMGSaveGeoTifFile(Path("mapa.tif"), 30, {200, 0, 0.1, 0.1}).IsError());
    EXPECT_NEAR(left(), 200, 1e-9);
    // The 30 is the height of the picture in rows. It is needed because the georeference holds the
    // bottom edge while a world file starts from the top.
    ASSERT_FALSE(IMGSaveTFWParameterFile(Path("mapa.tif"), 30, {300, 0, 0.1, 0.1}).IsError());
    EXPECT_NEAR(left(), 300, 1e-9);
    ASSERT_FALSE(IMGSavePQGParameterFile(Path("mapa.tif"), {}, {30, 40}, {400, 0, 0.1, 0.1}, PqgHeader()).IsError());
    EXPECT_NEAR(left(), 400, 1e-9);

    const auto loaded = LoadRasterFile(Path("mapa.tif"), 500).value;
    EXPECT_EQ(loaded.quarterTurns, 0) << "the drawing parameters no longer count";
    EXPECT_NEAR(loaded.raster.pixelSizeX, 0.1, 1e-9);
    // With pixels of 0.1 m, 300 dots per inch need a scale of about 1:1181 (0.1 * 300 / 0.0254).
    // Had the 1:500 of the call been kept, the resolution would be 127.
    EXPECT_NEAR(ResolutionX(loaded.raster), 300, 0.1) << "the scale follows";
}

// Whatever told the place of the picture that was replaced, the program and others must find the new one.
TEST_F(RasterFileTest, APictureThatReplacesAnotherLiesWhereItBelongs)
{
    const IMGGeoreference old{100, 200, 0.2, 0.2}, place{500, 700, 0.1, 0.1};
    const char* kinds[] = {".tfw", ".pgw", ".pqg", ".taf"};
    // Bits 0 to 3 of the counter choose from kinds, so 1 to 15 go through every mix except the
    // empty one; 6, for example, is .pgw with .pqg.
    for (int among = 1; among < 1 << std::size(kinds); ++among) {
        std::string beside;
        // Clears what the round before left or wrote, otherwise the mixes would run together.
        for (const char* extension : {".tfw", ".pgw", ".pqg", ".taf"})
            std::filesystem::remove(Path("mapa"s + extension));
        for (std::size_t i = 0; i < std::size(kinds); ++i) {
            if (!(among >> i & 1))
                continue;
            beside += kinds[i];
            // A world file gives the centre of the top left pixel: 100 + 0.1 across and 200 + 30 *
            // 0.2 - 0.1 = 205.9 up, which is the same place as old.
            if (i < 2)
                Put("mapa"s + kinds[i], "0.2\n0\n0\n-0.2\n100.1\n205.9\n");
            else if (i == 2)
                ASSERT_FALSE(IMGSavePQGParameterFile(Path("mapa.png"), {}, {30, 40}, old, PqgHeader()).IsError());
            else
                Put("mapa.taf", "[RasterDrawingParams]\nXInsertionPoint=100\nYInsertionPoint=200\n");
        }
        SCOPED_TRACE(beside);
        Save("mapa.png");
        // This load still meets the old files; PlaceRaster then moves the raster before its
        // georeference is saved over them.
        RASTERSTC raster = LoadRasterFile(Path("mapa.png"), 500).value.raster;
        PlaceRaster(raster, place);
        const RasterImage image = raster.picture->GetImage().value;
        ASSERT_FALSE(SaveRasterGeoreference(raster, image, Path("mapa.png"), {}).IsError());
        const auto loaded = LoadRasterFile(Path("mapa.png"), 500);
        EXPECT_FALSE(loaded.error.IsWarning()) << loaded.error.GetExplanation();
        const IMGGeoreference found = GeoreferenceOf(loaded.value.raster);
        EXPECT_NEAR(found.left, 500, 0.001);
        EXPECT_NEAR(found.bottom, 700, 0.001);
        EXPECT_NEAR(found.pixelWidth, 0.1, 0.0001);
        if (among & 2) {
            // An old .pgw must be rewritten and not merely outranked. Its last lines are 500 +
            // 0.05 and 700 + 30 * 0.1 - 0.05.
            EXPECT_TRUE(ContentOf(Path("mapa.pgw")).ends_with("500.05\r\n702.95"));
        }
    }
}

TEST_F(RasterFileTest, WhatCannotBeUsedCountsAsNone)
{
    Save("mapa.tif");
    // The last line has no line break. The corners span 3 m by 4 m, which is 30 rows and 40
    // columns of 0.1 m, with the left edge at 500.
    const std::string seven = "mapa.tif\n\n1\nMapa\n700\t500\n703\t500\n703\t504"; // six of them tell no corner
    const auto left = [&] {
        const auto loaded = LoadRasterFile(Path("mapa.tif"), 500);
        // A warning comes exactly when no place is found; an unusable file stays silent if another
        // source makes up for it.
        EXPECT_EQ(loaded.error.IsWarning(), !loaded.value.isPlaced);
        return loaded.value.raster.y0;
    };
    Put("mapa.pqg", seven); // may have lost its last digits
    EXPECT_EQ(left(), 0);
    // The second and third numbers are not 0, so this file is passed over and the weaker .taf
    // gives the place.
    Put("mapa.tfw", "1\n0.2\n0.2\n-1\n100\n100\n"); // turned
    Put("mapa.taf", "[RasterDrawingParams]\nXInsertionPoint=100\nYInsertionPoint=7\n");
    EXPECT_EQ(left(), 100);
    ASSERT_FALSE(IMGSaveGeoTifFile(Path("mapa.tif"), 30, {200, 0, 0.1, 0.1}).IsError());
    EXPECT_NEAR(left(), 200, 1e-9);
    Put("mapa.tfw", "0.1\n0\n0\n-0.1\n300.05\n100\n");
    EXPECT_NEAR(left(), 300, 1e-9);
    // The line break shows that the last corner is complete, so the same text now counts and
    // outranks the rest.
    Put("mapa.pqg", seven + '\n');
    EXPECT_NEAR(left(), 500, 1e-9);
}

TEST_F(RasterFileTest, ATurnedRasterComesWithTheReasonWhyItHasNoPlace)
{
    Save("mapa.tif");
    Put("mapa.tfw", "1\n0.2\n0.2\n-1\n100\n100\n");
    const auto loaded = LoadRasterFile(Path("mapa.tif"), 500);
    // A warning and not an error: the picture is loaded all the same and merely lacks a place.
    EXPECT_TRUE(loaded.error.IsWarning());
    EXPECT_THAT(loaded.error.GetExplanation(), testing::HasSubstr("wpasować"_pl));
    EXPECT_FALSE(loaded.value.isPlaced);
    EXPECT_TRUE(loaded.value.raster.picture);
}

TEST_F(RasterFileTest, AFittedRasterComesBackWhole)
{
    Save("mapa.tif");
    RASTERSTC raster = LoadRasterFile(Path("mapa.tif"), 500).value.raster;
    PlaceRaster(raster, {100, 200, 0.3, 0.4});
    raster.fitted = true;
    raster.transparentColor = 0xFFFFFF;
    ASSERT_FALSE(WritePqrFile(Path("mapa.pqr"), raster).IsError());
    const std::string content = ContentOf(Path("mapa.pqr"));
    ByteReader sizes(std::string_view(content).substr(309));
    // A header of 40 bytes, two palette entries of 4 bytes and 30 rows. A row of 40 one-bit pixels
    // takes 5 bytes and is padded to 8, which makes 288 in all.
    EXPECT_EQ(sizes.Read<std::uint32_t>(), 40u + 2 * 4 + 30 * 8);
    // The second number counts the bytes from offset 321 to the end of the file.
    EXPECT_EQ(sizes.Read<std::uint32_t>(), content.size() - 321);

    const auto read = ReadPqrFile(Path("mapa.pqr"));
    ASSERT_FALSE(read.IsError()) << read.error.GetMessageExt();
    EXPECT_EQ(GeoreferenceOf(read.value), GeoreferenceOf(raster));
    EXPECT_TRUE(read.value.fitted);
    EXPECT_EQ(read.value.transparentColor, 0xFFFFFF);
    EXPECT_TRUE(read.value.picture->GetImage().value.HasSamePixels(raster.picture->GetImage().value));

    // Puts the altered bytes into a second file, so each case starts from the same whole content.
    const auto refuses = [&](std::string bytes) {
        Put("zepsuty.pqr", bytes);
        return ReadPqrFile(Path("zepsuty.pqr")).IsError();
    };
    EXPECT_TRUE(refuses(content.substr(0, content.size() - 1)));
    // The length stays right here, so a check of sizes alone would not notice the damage.
    EXPECT_TRUE(refuses(std::string(content).replace(content.size() - 20, 4, "abcd")));
    EXPECT_TRUE(refuses(std::string(content).replace(309, 4, "\xFF\xFF\xFF\x7F"))) << "2 GB from a few bytes";
    // The zeros need a string built by count, as a literal would end at the first of them.
    EXPECT_TRUE(refuses(std::string(content).replace(283, 8, std::string(8, '\0')))) << "pixels without a size";
}
