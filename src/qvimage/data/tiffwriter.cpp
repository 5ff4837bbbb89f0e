/*
 * Writes pictures as the pages of one TIFF file in a string. Each page gets its tags first, since
 * the library needs size and packing before it takes rows, then its rows, and then its directory
 * is closed. The photometric number is chosen from the palette, and a colour map is written only
 * where plain grey or black and white will not do. The file is closed before the string is
 * returned, as closing may still write to it.
 */
#include "qvcommon/text/codepage.h"
#include "qvimage/data/palettes.h"
#include "qvimage/data/tifffile.h"
#include "qvimage/data/tiffimage.h"

#include <algorithm>
#include <array>
#include <tiffio.h>

namespace qv {

namespace {

// Other programs read a strip at once.
constexpr std::size_t stripSize = 1 << 20;

// For pictures of one bit only.
bool IsFax(TiffPacking packing)
{
    return packing == TiffPacking::Rle || packing == TiffPacking::Ccitt3 || packing == TiffPacking::Ccitt4;
}

void SetPalette(TIFF* tiff, const RasterImage& image)
{
    std::array<std::vector<std::uint16_t>, 3> parts;
    // The format has 16 bits for each part of a colour; 257 maps 0 to 0 and 255 to exactly 65535.
    for (const Colour colour : image.Palette()) {
        parts[0].push_back(static_cast<std::uint16_t>(colour.Red() * 257));
        parts[1].push_back(static_cast<std::uint16_t>(colour.Green() * 257));
        parts[2].push_back(static_cast<std::uint16_t>(colour.Blue() * 257));
    }
    // The library copies the three arrays, so they may go when the function ends.
    TIFFSetField(tiff, TIFFTAG_COLORMAP, parts[0].data(), parts[1].data(), parts[2].data());
}

int PhotometricOf(const RasterImage& image, bool isFax)
{
    if (!image.HasPalette())
        return PHOTOMETRIC_RGB;
    // A picture of one pixel is made only for the grey ramp that its constructor sets up.
    const std::vector<Colour> rising = RasterImage(1, 1, image.Depth()).Palette();
    if (image.Palette() == rising)
        return PHOTOMETRIC_MINISBLACK;
    // A falling ramp is written as white-is-zero, which ReadPalette turns round again, so the
    // palette survives without a colour map.
    if (std::ranges::equal(image.Palette().rbegin(), image.Palette().rend(), rising.begin(), rising.end()))
        return PHOTOMETRIC_MINISWHITE;
    // Fax packing knows no colours, only paper and ink.
    return !isFax ? PHOTOMETRIC_PALETTE : PaperOf(image) == 0 ? PHOTOMETRIC_MINISWHITE : PHOTOMETRIC_MINISBLACK;
}

bool WriteRows(TIFF* tiff, const RasterImage& image)
{
    // A buffer of its own is needed because the library may change the line it is given, and the
    // row may be shared with other pictures.
    std::vector<std::uint8_t> line(image.RowSize());
    // This is 3 or 4 for colours. The loop takes three bytes of each pixel in reverse order, so a
    // fourth one is dropped.
    const std::size_t pixelSize = static_cast<std::size_t>(image.Depth()) / 8;
    for (int y = 0; y < image.Height(); ++y) {
        const auto row = image.Row(y);
        if (image.HasPalette())
            std::ranges::copy(row, line.begin());
        else
            for (std::size_t x = 0; x < static_cast<std::size_t>(image.Width()); ++x)
                for (std::size_t i = 0; i < 3; ++i)
                    line[3 * x + i] = row[x * pixelSize + 2 - i];
        if (TIFFWriteScanline(tiff, line.data(), static_cast<std::uint32_t>(y)) != 1)
            return false;
    }
    return true;
}

void SetTags(TIFF* tiff, const RasterImage& image, TiffPacking packing)
{
    const int photometric = PhotometricOf(image, IsFax(packing));
    TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, image.Width());
    TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, image.Height());
    // Colours of 24 and 32 bits are both written as three samples of 8 bits; indexed pictures keep
    // their depth in one sample.
    TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, std::min(image.Depth(), 8));
    TIFFSetField(tiff, TIFFTAG_SAMPLESPERPIXEL, image.HasPalette() ? 1 : 3);
    TIFFSetField(tiff, TIFFTAG_COMPRESSION, static_cast<int>(packing));
    TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, photometric);
    TIFFSetField(tiff, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
    // Strips hold about a mebibyte: rows of 128 bytes give 8192 rows in a strip. A row longer than
    // that still gets a strip of its own.
    TIFFSetField(tiff, TIFFTAG_ROWSPERSTRIP,
                 static_cast<std::uint32_t>(std::max<std::size_t>(stripSize / image.RowSize(), 1)));
    if (photometric == PHOTOMETRIC_PALETTE)
        SetPalette(tiff, image);
    // An unknown resolution is left out, so that reading the file gives 0 again.
    if (image.ResolutionX() <= 0 || image.ResolutionY() <= 0)
        return;
    TIFFSetField(tiff, TIFFTAG_RESOLUTIONUNIT, RESUNIT_INCH);
    TIFFSetField(tiff, TIFFTAG_XRESOLUTION, image.ResolutionX() * MetresInInch);
    TIFFSetField(tiff, TIFFTAG_YRESOLUTION, image.ResolutionY() * MetresInInch);
}

} // namespace

Result<std::string> WriteTiff(std::span<const TiffPage> pages)
{
    std::string content;
    // Declared after the string, so that on an early return it is closed while the string still
    // exists.
    TiffFile file = TiffFile::Create(content);
    bool isWritten = true;
    for (const auto& [image, packing] : pages) {
        // One unsuitable page gives up the whole file, including the pages already written.
        if (IsFax(packing) && image.Depth() != 1)
            return CQvError("Ta kompresja wymaga rastra dwubarwnego."_pl).SetErrFileAndLine();
        SetTags(file.Get(), image, packing);
        // After a failure no more rows are written, and the error is reported once, after the
        // loop.
        isWritten = isWritten && WriteRows(file.Get(), image) && TIFFWriteDirectory(file.Get());
    }
    // Close comes first so that it runs in any case and its own complaints count. Any complaint
    // fails the whole, even when each call succeeded.
    if (!file.Close() || !isWritten)
        return CQvError("Nie można utworzyć pliku TIFF."_pl, file.Problem()).SetErrFileAndLine();
    return content;
}

Result<std::string> WriteTiff(const RasterImage& image, TiffPacking packing)
{
    // The page holds a copy of the picture, which is cheap because the pixels are shared.
    const TiffPage page{image, packing};
    return WriteTiff(std::span(&page, 1));
}

} // namespace qv
