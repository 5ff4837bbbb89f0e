/*
 * Reads three old raster formats from bytes in memory. PCX files are written by EncodePcx, read
 * back and compared by colour, then damaged byte by byte to see that the reader refuses them. The
 * run-length and slide files are put together by hand, with the numbers written high byte first
 * for the one and low byte first for the other. In each format a file cut short must give an error
 * and not a partial picture.
 */
#include "core/exchange/rasters/oldformats.h"
#include "qvimage/data/palettes.h"
#include "samplepicture.h"

#include <gmock/gmock.h>

using namespace qv;
using namespace qv::test;

namespace {

// High byte first: 10 becomes 00 0A. Bits above the lowest sixteen are lost.
void PutBigEndian(std::string& bytes, int value)
{
    bytes += static_cast<char>(value >> 8);
    bytes += static_cast<char>(value);
}

// Low byte first, with negative values as two's complement: -20 becomes EC FF and 7000 becomes 58
// 1B.
std::string PutShorts(std::initializer_list<int> values)
{
    std::string bytes;
    for (const int value : values) {
        bytes += static_cast<char>(value);
        bytes += static_cast<char>(value >> 8);
    }
    return bytes;
}

} // namespace

TEST(Pcx, PicturesWithAPaletteComeBack)
{
    // A width of 17 is no multiple of 8, so at 1 bit the last byte of a row is partly filled.
    for (const int depth : {1, 4, 8})
        for (const int width : {17, 200}) {
            SCOPED_TRACE(testing::Message() << depth << " bits, width " << width);
            RasterImage image = SamplePicture(width, 9, depth);
            for (int x = 0; x < width; ++x)
                image.SetPixel(x, 4, 0); // a run longer than one mark can hold
            const auto bytes = EncodePcx(image);
            ASSERT_FALSE(bytes.IsError());
            const auto read = ReadPcxFile(bytes.value);
            ASSERT_FALSE(read.IsError()) << read.error.GetMessage();
            // Pictures of 4 bits come back with 8, so the comparison below goes by colour and not
            // by pixel value or stored bytes.
            EXPECT_EQ(read.value.Depth(), depth == 1 ? 1 : 8);
            int different = 0;
            for (int y = 0; y < 9; ++y)
                for (int x = 0; x < width; ++x)
                    different += read.value.ColourAt(x, y) != image.ColourAt(x, y);
            EXPECT_EQ(different, 0);
            // 300 pixels to the inch are 11811 to the metre; the header counts in inches, hence
            // the tolerance of 1.
            EXPECT_NEAR(read.value.ResolutionX(), 11811, 1);
            EXPECT_TRUE(ReadPcxFile(std::string_view(bytes.value).substr(0, bytes.value.size() - 1)).IsError());
        }
    EXPECT_TRUE(EncodePcx(SamplePicture(5, 5, 24)).IsError());
}

TEST(Pcx, FourPlanesGiveSixteenColours)
{
    // Takes just the 128 bytes of the header from a picture of 8 x 1. Byte 65, the number of
    // planes, then becomes 4, and the 16 colours in the header get a red of 16 times their index.
    std::string bytes = EncodePcx(RasterImage(8, 1, 1)).value.substr(0, 128);
    bytes[65] = 4;
    for (std::size_t i = 0; i < 16; ++i)
        bytes[16 + 3 * i] = static_cast<char>(i * 16);
    // Each plane has a row of two bytes, the second being padding. The planes begin with 80, 7F,
    // 7F and 40, the first written as a run of one. Pixel 0 is set in plane 0 alone, giving 1;
    // pixel 1 in planes 1, 2 and 3, giving 2 + 4 + 8 = 14; pixel 2 in planes 1 and 2, giving 6.
    bytes += std::string("\xC1\x80\0\x7F\0\x7F\0\x40\0", 9); // pixels 1, 14, 6, 6 ...
    const auto read = ReadPcxFile(bytes);
    ASSERT_FALSE(read.IsError()) << read.error.GetMessage();
    EXPECT_EQ(read.value.GetPixel(0, 0), 1u);
    EXPECT_EQ(read.value.GetPixel(1, 0), 14u);
    EXPECT_EQ(read.value.GetPixel(2, 0), 6u);
    EXPECT_EQ(read.value.ColourAt(1, 0).Red(), 14 * 16);
}

TEST(Pcx, HeadersThatLieAreRefused)
{
    const std::string good = EncodePcx(SamplePicture(40, 30, 8)).value;
    // Returns a changed copy of the same length, so good serves for every case. Where the new
    // bytes contain a zero they need the sv suffix, because a plain literal would end at the zero.
    const auto changed = [&](std::size_t at, std::string_view bytes) {
        return std::string(good).replace(at, bytes.size(), bytes);
    };
    using namespace std::string_view_literals;
    EXPECT_FALSE(ReadPcxFile(good).IsError());
    EXPECT_TRUE(ReadPcxFile(changed(0, "\x0B")).IsError()) << "another format";
    EXPECT_TRUE(ReadPcxFile(changed(2, "\0"sv)).IsError()) << "another packing";
    EXPECT_TRUE(ReadPcxFile(changed(65, "\3")).IsError()) << "three planes of 8 bits";
    // 16 bytes to a row, where 40 pixels of 8 bits need 40.
    EXPECT_TRUE(ReadPcxFile(changed(66, "\x10\0"sv)).IsError()) << "rows shorter than the picture";
    EXPECT_TRUE(ReadPcxFile(changed(8, "\xFE\xFF\xFE\xFF\0\0\0\0"sv)).IsError()) << "65,535 x 65,535";
    // The palette ends the file: 256 colours of 3 bytes make 768, and the mark that announces them
    // stands one byte before.
    EXPECT_TRUE(ReadPcxFile(changed(good.size() - 769, "\x0B")).IsError()) << "no colours";
}

TEST(Rlc, RunsOfInkAreCountedFromTheRight)
{
    std::string bytes;
    // First the height 2 and width 10, then for each row the number of runs and the start and end
    // of each, the end not included. The run 0 to 3 inks the three rightmost pixels. In the second
    // row 4 to 5 is column 5 from the left and 9 to 10 is column 0.
    for (const int value : {2, 10, /**/ 1, 0, 3, /**/ 2, 4, 5, 9, 10})
        PutBigEndian(bytes, value);
    const auto read = ReadRlcFile(bytes);
    ASSERT_FALSE(read.IsError());
    std::string drawn;
    for (int y = 0; y < 2; ++y, drawn += '\n')
        for (int x = 0; x < 10; ++x)
            drawn += read.value.ColourAt(x, y) == White ? '.' : '#';
    EXPECT_EQ(drawn, ".......###\n#....#....\n");
    EXPECT_TRUE(ReadRlcFile(std::string_view(bytes).substr(0, bytes.size() - 1)).IsError());
    // A header claiming 65,535 x 65,535 with 16 bytes behind it is refused.
    EXPECT_TRUE(ReadRlcFile("\xFF\xFF\xFF\xFF" + std::string(16, '\0')).IsError());
}

TEST(Slide, LinesAreDrawnUpwardsOnPaper)
{
    using namespace std::string_view_literals;
    // The numbers 9 and 4 are the highest coordinates, so the picture is 10 pixels wide and its
    // lowest row is row 4.
    const std::string head = std::string("AutoCAD Slide\r\n\x1A\0V\2"sv) + PutShorts({9, 4}) + std::string(8, '\0');
    // The first line runs along the bottom from 0,0 to 9,0. The short one is stored as steps of 3
    // and 2 and ends at 3,2, which is row 4 - 2 = 2 from the top. The line outside the picture has
    // to be passed over without harm to what follows.
    const std::string body = std::string("\7\xFF"sv) + PutShorts({0, 0, 9, 0}) + // in the colour of the screen
                             "\1\xFF" + "\3\xFE\2" +                             // red, up to the right
                             PutShorts({50, -20, 60, 7000}) +                    // outside
                             std::string("\0\xFC"sv);
    const auto read = ReadSlideFile(head + body);
    ASSERT_FALSE(read.IsError());
    EXPECT_EQ(read.value.Width(), 10);
    EXPECT_EQ(read.value.ColourAt(9, 4), Colour{0});
    EXPECT_EQ(read.value.ColourAt(3, 2), Colour{0x0000FF});
    EXPECT_EQ(read.value.ColourAt(9, 0), White);
    // The last two bytes are the end mark; without it the slide counts as incomplete.
    EXPECT_TRUE(ReadSlideFile(head + body.substr(0, body.size() - 2)).IsError());
}
