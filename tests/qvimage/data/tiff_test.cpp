/*
 * Takes pictures through the formats they are kept in, shared memory, packed DIB and TIFF, and
 * expects the same pixels back. Widths are chosen so that rows end within a byte or need padding,
 * which is where packed pixels go wrong most easily. Cut off or falsified data must give an error
 * instead of part of a picture.
 */
#include "qvimage/data/packeddib.h"
#include "qvimage/data/tiffimage.h"
#include "samplepicture.h"

#include <gmock/gmock.h>

using namespace qv;
using namespace qv::test;

TEST(RasterImage, CopiesShareTheirPixelsUntilOneChanges)
{
    const RasterImage old = SamplePicture(33, 5, 4);
    RasterImage image = old;
    // The same address proves that copying did not duplicate the rows.
    EXPECT_EQ(image.Rows().data(), old.Rows().data());
    const std::uint32_t left = old.GetPixel(6, 2);
    // At 4 bits, columns 6 and 7 share a byte. Flipping the four bits of one must not disturb the
    // other, nor the original picture.
    image.SetPixel(7, 2, old.GetPixel(7, 2) ^ 0xF);
    EXPECT_FALSE(image.HasSamePixels(old));
    EXPECT_EQ(image.GetPixel(6, 2), left);
    image.SetPixel(7, 2, old.GetPixel(7, 2));
    // The two no longer share storage, so this compares contents and not addresses.
    EXPECT_TRUE(image.HasSamePixels(old));
}

TEST(PackedDib, EveryDepthComesBack)
{
    for (const int depth : {1, 4, 8, 24, 32}) {
        SCOPED_TRACE(depth);
        // 37 pixels do not fill whole groups of four bytes: at 1 bit they take 5 bytes, which a
        // DIB pads to 8.
        const RasterImage image = SamplePicture(37, 11, depth);
        const std::string bytes = WriteDib(image);
        EXPECT_EQ(bytes.size(), DibSize(image));
        const auto read = ReadDib(bytes);
        ASSERT_FALSE(read.IsError());
        EXPECT_TRUE(read.value.HasSamePixels(image));
        EXPECT_EQ(read.value.ResolutionX(), 11811);
        // One missing byte is enough for a refusal.
        EXPECT_TRUE(ReadDib(std::string_view(bytes).substr(0, bytes.size() - 1)).IsError());
    }
}

TEST(Tiff, EveryPackingKeepsDepthPixelsAndResolution)
{
    using enum TiffPacking;
    // The fax packings and Rle are tried with 1 bit only, as they are meant for black and white;
    // the last line makes sure that 8 bits are refused.
    for (const auto& [packing, depths] : std::vector<std::pair<TiffPacking, std::vector<int>>>{
             {None, {1, 4, 8, 24}}, {Rle, {1}}, {Ccitt3, {1}}, {Ccitt4, {1}}, {Lzw, {1, 4, 8, 24}}})
        for (const int depth : depths)
            for (const int width : {1, 37, 640}) {
                SCOPED_TRACE(testing::Message() << "packing " << int(packing) << ", depth " << depth << ", " << width);
                const RasterImage image = SamplePicture(width, 21, depth);
                const auto bytes = WriteTiff(image, packing);
                ASSERT_FALSE(bytes.IsError()) << bytes.error.GetMessageExt();
                const auto read = ReadTiff(bytes.value);
                ASSERT_FALSE(read.IsError()) << read.error.GetMessageExt();
                EXPECT_TRUE(read.value.HasSamePixels(image));
                // The resolution may be converted between units on its way through the file, so a
                // difference of one dot per metre is accepted.
                EXPECT_NEAR(read.value.ResolutionX(), 11811, 1);
            }
    EXPECT_TRUE(WriteTiff(SamplePicture(8, 8, 8), Ccitt4).IsError());
}

TEST(Tiff, ColoursOfAPaletteStay)
{
    RasterImage image = SamplePicture(20, 20, 1);
    image.SetPalette({{0x0000FF}, {0x00FF00}});
    const auto read = ReadTiff(WriteTiff(image, TiffPacking::Lzw).value);
    ASSERT_FALSE(read.IsError());
    EXPECT_TRUE(read.value.HasSamePixels(image));

    image.SetPalette({{0xFFFFFF}, {0}}); // white first is a palette, not other pixels
    const auto fax = ReadTiff(WriteTiff(image, TiffPacking::Ccitt4).value);
    ASSERT_FALSE(fax.IsError());
    EXPECT_TRUE(fax.value.HasSamePixels(image));
}

TEST(Tiff, ADamagedFileIsRefusedWhole)
{
    const std::string whole = WriteTiff(SamplePicture(500, 500, 8), TiffPacking::Lzw).value;
    // 0 and 7 bytes are less than the TIFF header of 8; 20 bytes and half the file break off
    // later.
    for (const std::size_t size : {std::size_t(0), std::size_t(7), std::size_t(20), whole.size() / 2})
        EXPECT_TRUE(ReadTiff(std::string_view(whole).substr(0, size)).IsError()) << size;

    // A few bytes that claim 65,535 x 65,535 pixels take no memory.
    std::string claim = WriteTiff(SamplePicture(8, 8, 1), TiffPacking::Ccitt4).value;
    // The header gives the offset of the directory in bytes 4 to 7, low byte first. Two bytes are
    // enough for a file this small.
    const std::size_t directory = static_cast<unsigned char>(claim[4]) | static_cast<unsigned char>(claim[5]) << 8;
    // A directory starts with a count of 2 bytes, followed by entries of 12. The test relies on
    // width and height being the first two; the value of an entry stands 8 bytes into it, and FF
    // FF makes it 65,535.
    for (const std::size_t entry : {directory + 2, directory + 2 + 12}) {
        claim[entry + 8] = '\xFF';
        claim[entry + 9] = '\xFF';
    }
    EXPECT_TRUE(ReadTiff(claim).IsError());
}
