/*
 * Writes a picture with a palette as PCX in one plane, with one bit per pixel or eight. The header
 * comes first, then the rows, each packed on its own, then for eight bits a mark and 256 colours.
 * The size is checked before all this, because the header keeps it in fields of sixteen bits.
 */
#include "core/exchange/rasters/oldformats.h"
#include "qvcommon/files/recordstream.h"
#include "qvcommon/text/codepage.h"

#include <algorithm>
#include <cmath>

namespace qv {

namespace {

constexpr std::uint8_t isRun = 0xC0;
constexpr std::size_t longestRun = 63;
constexpr int largestSide = 0x10000;

std::string Header(const RasterImage& image, int bits, std::size_t lineSize)
{
    RecordWriter header;
    for (const int value : {10, 5, 1, bits}) // the format, its version, packed in runs
        header.Number<std::uint8_t>(value);
    for (const int side : {0, 0, image.Width() - 1, image.Height() - 1})
        header.Number<std::uint16_t>(side);
    for (const double resolution : {image.ResolutionX(), image.ResolutionY()})
        header.Number<std::uint16_t>(std::round(std::clamp(resolution * MetresInInch, 0., 65535.)));
    for (std::size_t i = 0; i < 16; ++i) {
        // Only two colours find their place here; those of eight bits follow the rows.
        const Colour colour = bits == 1 && i < 2 ? image.Palette()[i] : Colour();
        for (const std::uint8_t part : {colour.Red(), colour.Green(), colour.Blue()})
            header.Number<std::uint8_t>(part);
    }
    header.Number<std::uint8_t>(0);
    header.Number<std::uint8_t>(1); // planes
    header.Number<std::uint16_t>(lineSize);
    header.Number<std::uint16_t>(1); // colours, not only greys
    // Fills the 70 bytes written so far up to the 128 of a header.
    header.Skip(58);
    return header.Take();
}

void AppendPacked(std::string& packed, std::span<const std::uint8_t> line)
{
    while (!line.empty()) {
        const std::uint8_t value = line.front();
        std::size_t count = 1;
        // Five bytes of 0x07 become 0xC5 0x07. Values from 0xC0 up would be taken for a length, so
        // each is written as a run of one: 0xC8 becomes 0xC1 0xC8.
        while (value < isRun && count < std::min(longestRun, line.size()) && line[count] == value)
            ++count;
        if (count > 1 || value >= isRun)
            packed += static_cast<char>(isRun + count);
        packed += static_cast<char>(value);
        line = line.subspan(count);
    }
}

} // namespace

Result<std::string> EncodePcx(const RasterImage& image)
{
    if (!image.HasPalette())
        return CQvError("Format PCX mieści najwyżej 256 kolorów."_pl).SetErrFileAndLine();
    if (image.Width() >= largestSide || image.Height() >= largestSide)
        return CQvError("Raster jest zbyt duży dla formatu PCX."_pl).SetErrFileAndLine();
    const int bits = image.Depth() == 1 ? 1 : 8;
    // Rounded up to an even number of bytes: 641 pixels of eight bits take 642, ten of one bit
    // take 2.
    const std::size_t lineSize =
        (static_cast<std::size_t>(image.Width()) * static_cast<std::size_t>(bits) + 15) / 16 * 2;
    std::string content = Header(image, bits, lineSize);
    std::vector<std::uint8_t> line(lineSize);
    for (int y = 0; y < image.Height(); ++y) {
        const auto row = image.Row(y);
        if (image.Depth() == 4)
            for (int x = 0; x < image.Width(); ++x)
                line[static_cast<std::size_t>(x)] = static_cast<std::uint8_t>(GetPixel(row, 4, x));
        else
            std::copy_n(row.begin(), std::min(row.size(), lineSize), line.begin());
        AppendPacked(content, line);
    }
    if (bits == 1)
        return content;
    content += '\x0C';
    for (std::size_t i = 0; i < 256; ++i) {
        // A shorter palette is filled up, since readers expect all 256 entries.
        const Colour colour = i < image.Palette().size() ? image.Palette()[i] : Colour();
        for (const std::uint8_t part : {colour.Red(), colour.Green(), colour.Blue()})
            content += static_cast<char>(part);
    }
    return content;
}

} // namespace qv
