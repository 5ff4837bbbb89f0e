/*
 * Writes and reads the small text files that tell where a picture lies: world files, cadastral
 * descriptions and drawing parameters. Each test puts files beside an imagined picture in the
 * scratch folder, calls the library with the picture's path and compares either the exact text or
 * the place read from it. The picture itself is never created, so its size has to be handed over
 * where a calculation needs the number of rows or columns. Several tests also check that a refused
 * call leaves the folder as it was.
 */
#include "qvcommon/text/codepage.h"
#include "qvimage/data/georeference.h"
#include "scratch.h"

#include <gmock/gmock.h>

using namespace qv;

namespace {

constexpr IMGGeoreference place{6568671, 5763397, 0.1, 0.1};
// Rows come first: 30 rows and 40 columns, which at 0.1 a pixel make 3 units of height and 4 of
// width.
constexpr RasterSize size{30, 40};

class GeoreferenceTest : public ScratchTest
{
protected:
    // The space and the Polish letter make sure that such names survive the change of extension.
    std::filesystem::path Image() const { return Path("obręb 12.tif"_pl); }
};

void ExpectNear(const IMGGeoreference& read, const IMGGeoreference& expected)
{
    // Near 6.5 million a double moves in steps of about 1e-9, and 0.1 has no exact binary form, so
    // going through text and half pixels may cost a few steps.
    EXPECT_NEAR(read.left, expected.left, 1e-8);
    EXPECT_NEAR(read.bottom, expected.bottom, 1e-8);
    EXPECT_NEAR(read.pixelWidth, expected.pixelWidth, 1e-8);
    EXPECT_NEAR(read.pixelHeight, expected.pixelHeight, 1e-8);
}

} // namespace

TEST_F(GeoreferenceTest, TheWorldFileNamesTheFirstPixelsCentre)
{
    ASSERT_FALSE(IMGSaveTFWParameterFile(Image(), size.rows, place).IsError());
    // The centre lies half a pixel in from the upper left corner: 6568671 + 0.05 across and
    // 5763397 + 29.5 * 0.1 = 5763399.95 up. The height of a pixel is negative because rows run
    // downwards.
    EXPECT_EQ(ContentOf(Path("obręb 12.tfw"_pl)), "0.1\r\n0.0\r\n0.0\r\n-0.1\r\n6568671.05\r\n5763399.95");
    const auto read = IMGLoadTFWParameterFile(Image(), size);
    ASSERT_TRUE(read.value);
    ExpectNear(*read.value, place);
}

TEST_F(GeoreferenceTest, WorldFilesOfOtherPrograms)
{
    // With rows running downwards the bottom is 259 - 29.5 * 2 = 200; with a positive height the
    // first row is the lowest, and 201 - 1 gives the same 200. When a file holds two blocks, the
    // last one counts. A turn of 0.001 moves the picture by 0.03 over 30 rows, far less than a
    // pixel of 2, whereas 0.1 moves it by 3 and is refused. Missing, zero, not finite and absurdly
    // large numbers are refused as well.
    const struct
    {
        const char* text;
        // Empty where reading must fail.
        std::optional<IMGGeoreference> expected;
    } cases[] = {
        {"2\n0\n0\n2\n101\n201\n", IMGGeoreference{100, 200, 2, 2}}, // rows run upwards
        {"\n1\n0\n0\n-1\n0.5\n29.5\n\n2\n0\n0\n-2\n101\n259\n", IMGGeoreference{100, 200, 2, 2}},
        {"2\n0\n0.001\n-2\n101\n259\n", IMGGeoreference{100, 200, 2, 2}}, // turned by less than can be seen
        {"2\n0\n0.1\n-2\n101\n259\n", {}},
        {"2\n0\n0\n-2\n101\n", {}},
        {"0\n0\n0\n-2\n101\n259\n", {}},
        {"nan\n0\n0\n-2\n101\n259\n", {}},
        {"2\n0\n0\n-2\n1e300\n259\n", {}},
    };
    for (const auto& [text, expected] : cases) {
        SCOPED_TRACE(text);
        Put("OBRĘB 12.TFW"_pl, text); // the letter case of other systems
        const auto read = IMGLoadTFWParameterFile(Image(), size);
        EXPECT_EQ(read.IsError(), !expected);
        EXPECT_EQ(read.value, expected);
    }
}

// "map.png" comes with "map.pgw", which is what other programs look for. No file may stay behind with the old place.
TEST_F(GeoreferenceTest, WorldFilesAreNamedAfterTheirPicture)
{
    // Updating rewrites files that exist and creates none, unlike saving.
    ASSERT_FALSE(IMGUpdateTFWParameterFile(Path("a.png"), size.rows, place).IsError());
    EXPECT_FALSE(HasGeoreferenceFile(Path("a.png"), GeoreferenceFile::Tfw)) << "only those that are there";
    for (const auto& [picture, world] : {std::pair("a.png", "a.pgw"), {"b.jpeg", "b.JGW"}, {"c.bmp", "c.wld"}}) {
        // This old place, (100, 200) with pixels of 2, differs from the new one in every number,
        // so a file that was not rewritten would be noticed.
        Put(world, "2\n0\n0\n-2\n101\n259\n");
        EXPECT_TRUE(HasGeoreferenceFile(Path(picture), GeoreferenceFile::Tfw)) << picture;
        ASSERT_FALSE(IMGSaveTFWParameterFile(Path(picture), size.rows, place).IsError());
        const auto read = IMGLoadTFWParameterFile(Path(picture), size);
        ASSERT_TRUE(read.value) << picture;
        ExpectNear(*read.value, place);
        EXPECT_TRUE(ContentOf(Path(world)).starts_with("0.1"));
        EXPECT_TRUE(std::filesystem::exists(Path(picture).replace_extension(".tfw")));
    }
    // The usual name for a BMP is written too, even though the file that was there had the general
    // extension.
    EXPECT_TRUE(std::filesystem::exists(Path("c.bpw")));
}

TEST_F(GeoreferenceTest, TheDescriptionOfACadastralRaster)
{
    const CQvUcs ucs = CQvUcs::GetQvUcs("2000/18").value;
    const PqgHeader header{"", "", "0012", "Łąki"_pl};
    ASSERT_FALSE(IMGSavePQGParameterFile(Image(), ucs, size, place, header).IsError());
    // Corners are written with the northing first, from the lower left clockwise. The upper ones
    // lie at 5763397 + 30 * 0.1 = 5763400, the right ones at 6568671 + 40 * 0.1 = 6568675.
    const std::string corners = "5763397.00\t6568671.00\r\n5763400.00\t6568671.00\r\n5763400.00\t6568675.00\r\n"
                                "5763397.00\t6568675.00";
    const std::string system(PqgSystemName(ucs));
    EXPECT_EQ(ContentOf(Path("obręb 12.pqg"_pl)), "0012.tif\r\n" + system + "\r\n0012\r\nŁąki\r\n"_pl + corners);

    const auto read = IMGLoadPQGParameterFile(Image(), size);
    ASSERT_TRUE(read.value) << read.error.GetMessageExt();
    ExpectNear(read.value->place, place);
    EXPECT_EQ(read.value->header.description, "Łąki"_pl);

    // Without names the old ones stay.
    ASSERT_FALSE(IMGSavePQGParameterFile(Image(), ucs, size, {0, 0, 1, 1}).IsError());
    EXPECT_THAT(ContentOf(Path("obręb 12.pqg"_pl)), testing::StartsWith("0012.tif\r\n" + system + "\r\n0012\r\n"));
    EXPECT_EQ(IMGLoadPQGParameterFile(Image(), size).value->place, (IMGGeoreference{0, 0, 1, 1}));
}

TEST_F(GeoreferenceTest, ADescriptionWithoutNamesIsNeitherReadNorWritten)
{
    EXPECT_FALSE(IMGLoadPQGParameterFile(Image(), size).value);
    EXPECT_TRUE(IMGSavePQGParameterFile(Image(), {}, size, place).IsError());
    EXPECT_FALSE(std::filesystem::exists(Path("obręb 12.pqg"_pl)));
    // A file that is present but too short offers no names to keep. Saving must then fail without
    // touching it, and it does not count as a georeference file either.
    Put("obręb 12.pqg"_pl, "a\nb\n");
    EXPECT_TRUE(IMGSavePQGParameterFile(Image(), {}, size, place).IsError());
    EXPECT_EQ(ContentOf(Path("obręb 12.pqg"_pl)), "a\nb\n");
    EXPECT_FALSE(HasGeoreferenceFile(Image(), GeoreferenceFile::Pqg));
}

TEST_F(GeoreferenceTest, DrawingParametersAreChangedButNeverMade)
{
    const TafPlace changed{{5763397, 6568671}, 300, 300, 500};
    // Updating needs an existing file, because the settings that do not concern the place, such as
    // the colour, come from there.
    EXPECT_TRUE(IMGUpdateTAFParameterFile(Image(), changed, size).IsError());
    Put("obręb 12.taf"_pl, "[RasterDrawingParams]\r\nColor=7\r\nOrientation=6\r\nUnits=8\r\nXScale=500\r\n"
                           "XInsertionPoint=12.5\r\n");
    auto taf = IMGLoadTAFParameterFile(Image()).value;
    ASSERT_TRUE(taf);
    EXPECT_EQ(taf->quarterTurns, 3);
    EXPECT_FALSE(taf->isMirrored);
    EXPECT_DOUBLE_EQ(taf->scaleX, 0.5);
    // The axes are swapped between the file and the program: XInsertionPoint is read into y. The
    // file has no YInsertionPoint, so x stays unset.
    EXPECT_EQ(taf->insertion.y, 12.5);
    EXPECT_FALSE(IsSet(taf->insertion.x));

    ASSERT_FALSE(IMGUpdateTAFParameterFile(Image(), changed, size).IsError());
    taf = IMGLoadTAFParameterFile(Image()).value;
    ASSERT_TRUE(taf);
    // The colour is no part of the new place and must survive, while the old turn is reset.
    EXPECT_EQ(taf->colour, 7);
    EXPECT_EQ(taf->quarterTurns, 0);
    EXPECT_EQ(taf->insertion, changed.insertion);
    EXPECT_EQ(taf->scaleY, 500);
}
