/*
 * Reads a PCX picture in the order of the file: the header, the runs of bytes, and for eight bits
 * the palette behind them. One ByteReader moves through all of it, so the runs must be unpacked
 * before the long palette can be found. The unpacked rows, each with its planes one after another,
 * are then turned into rows of a RasterImage.
 */
#include "core/exchange/rasters/oldformats.h"
#include "qvcommon/files/bytereader.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"

#include <algorithm>
#include <array>

namespace qv {

namespace {

constexpr std::size_t headerSize = 128;
constexpr std::uint8_t manufacturer = 10;
constexpr std::uint8_t runLengths = 1;
constexpr std::uint8_t paletteMark = 12;
// Two bytes stand for 63.
constexpr std::uint64_t mostGrowth = 32;

struct PcxHeader
{
    int bits = 0;
    int width = 0;
    int height = 0;
    double resolutionX = 0;
    double resolutionY = 0;
    std::vector<Colour> palette;
    int planes = 0;
    std::size_t lineSize = 0; // of each plane

    // Two bits, and two to four planes of one bit, are also kept as four.
    int Depth() const { return bits == 8 ? 8 : bits * planes == 1 ? 1 : 4; }
};

CQvError Refusal(std::string_view reason)
{
    return CQvError(reason).SetErrFileAndLine();
}

std::vector<Colour> ReadColours(ByteReader& bytes, std::size_t count)
{
    std::vector<Colour> colours(count);
    for (Colour& colour : colours) {
        const auto red = bytes.Read<std::uint8_t>();
        const auto green = bytes.Read<std::uint8_t>();
        colour = Colour::FromRgb(red, green, bytes.Read<std::uint8_t>());
    }
    return colours;
}

Result<PcxHeader> ReadHeader(ByteReader& bytes)
{
    PcxHeader header;
    if (bytes.Read<std::uint8_t>() != manufacturer)
        return Refusal("To nie jest plik PCX."_pl);
    bytes.Skip(1);
    if (bytes.Read<std::uint8_t>() != runLengths)
        return Refusal("Nieznany sposób kodowania pliku PCX."_pl);
    header.bits = bytes.Read<std::uint8_t>();
    std::array<int, 4> window{};
    for (int& side : window)
        side = bytes.Read<std::uint16_t>();
    // The window names its last column and row too, so 0 to 639 is a width of 640.
    header.width = window[2] - window[0] + 1;
    header.height = window[3] - window[1] + 1;
    header.resolutionX = bytes.Read<std::uint16_t>() / MetresInInch;
    header.resolutionY = bytes.Read<std::uint16_t>() / MetresInInch;
    header.palette = ReadColours(bytes, 16);
    bytes.Skip(1);
    header.planes = bytes.Read<std::uint8_t>();
    header.lineSize = bytes.Read<std::uint16_t>();
    bytes.Seek(headerSize);
    if (!bytes.IsValid() || header.width < 1 || header.height < 1)
        return Refusal("Uszkodzony plik PCX."_pl);
    const bool isKnown = header.bits == 1
                             ? header.planes >= 1 && header.planes <= 4
                             : header.planes == 1 && (header.bits == 2 || header.bits == 4 || header.bits == 8);
    if (!isKnown)
        return Refusal(Format("Nieobsługiwany plik PCX (liczba bitów na punkt: %i, liczba warstw: %i)."_pl, header.bits,
                              header.planes));
    // Both checks come before memory is taken for the picture. A line of 80 bytes with one bit per
    // pixel holds up to 640 pixels. With 1000 bytes left, a header that asks for 40000 is refused,
    // since 40000 / 32 is 1250.
    const std::uint64_t total = header.lineSize * std::uint64_t(header.planes) * std::uint64_t(header.height);
    if (header.lineSize * 8 / static_cast<std::size_t>(header.bits) < static_cast<std::size_t>(header.width) ||
        total / mostGrowth > bytes.Left())
        return Refusal("Uszkodzony plik PCX."_pl);
    return header;
}

// False when the runs end before or beyond the picture.
bool Unpack(ByteReader& bytes, std::vector<std::uint8_t>& unpacked)
{
    for (std::size_t i = 0; i < unpacked.size();) {
        std::uint8_t value = bytes.Read<std::uint8_t>();
        std::size_t count = 1;
        // The two upper bits mark a run and the lower six give its length: 0xC5 0x07 stands for
        // five bytes of 0x07. A smaller value stands for itself.
        if (value >= 0xC0) {
            count = value & 0x3F;
            value = bytes.Read<std::uint8_t>();
        }
        // Only the end of the whole picture limits a run, so it may go on from one line into the
        // next. A run of length 0 adds nothing, but uses up two bytes, so the loop still ends.
        if (!bytes.IsValid() || count > unpacked.size() - i)
            return false;
        std::fill_n(unpacked.begin() + static_cast<std::ptrdiff_t>(i), count, value);
        i += count;
    }
    return true;
}

// The pixel in the planes of a row, which follow one another.
std::uint32_t PixelOf(std::span<const std::uint8_t> planes, const PcxHeader& header, std::size_t x)
{
    const auto bits = static_cast<std::size_t>(header.bits);
    std::uint32_t value = 0;
    for (std::size_t plane = 0; plane < static_cast<std::size_t>(header.planes); ++plane) {
        // The leftmost pixel lies in the highest bits. With one bit, pixel 10 is in byte 1 and is
        // shifted down by 8 - 1 - 2 = 5. Plane 0 gives the lowest bit of the value, plane 3 the
        // highest.
        const unsigned byte = planes[plane * header.lineSize + x * bits / 8];
        value |= (byte >> (8 - bits - x * bits % 8) & ((1u << bits) - 1)) << plane;
    }
    return value;
}

// Empty when the mark in front of the colours is missing.
std::vector<Colour> ReadLongPalette(ByteReader& bytes)
{
    std::uint8_t mark = 0;
    // Zeros between the runs and the mark are passed over.
    while (mark == 0 && bytes.IsValid())
        mark = bytes.Read<std::uint8_t>();
    std::vector<Colour> palette = ReadColours(bytes, 256);
    return mark == paletteMark && bytes.IsValid() ? palette : std::vector<Colour>();
}

} // namespace

Result<RasterImage> ReadPcxFile(std::string_view content)
{
    ByteReader bytes(content);
    auto [header, refused] = ReadHeader(bytes);
    if (refused.IsError())
        return refused;
    const std::size_t rowSize = header.lineSize * static_cast<std::size_t>(header.planes);
    std::vector<std::uint8_t> unpacked(rowSize * static_cast<std::size_t>(header.height));
    if (!Unpack(bytes, unpacked))
        return Refusal("Uszkodzony plik PCX."_pl);
    if (header.bits == 8)
        header.palette = ReadLongPalette(bytes);
    // The palette of the header has 16 entries, so only a picture of eight bits can end here.
    if (header.palette.empty())
        return Refusal("Brak palety kolorów w pliku PCX."_pl);

    RasterImage image(header.width, header.height, header.Depth());
    // Many programs leave the colours of a picture with two of them black.
    if (image.Depth() != 1 || header.palette[0] != header.palette[1])
        image.SetPalette(std::move(header.palette));
    image.SetResolution(header.resolutionX, header.resolutionY);
    for (int y = 0; y < header.height; ++y) {
        const auto row = std::span(unpacked).subspan(static_cast<std::size_t>(y) * rowSize, rowSize);
        const auto target = image.EditRow(y);
        // One, four and eight bits in a single plane are packed as in the image and copied whole.
        // The shorter length counts, as both kinds of row may be padded differently.
        if (header.planes == 1 && header.bits != 2)
            std::copy_n(row.begin(), std::min(row.size(), target.size()), target.begin());
        else
            for (int x = 0; x < header.width; ++x)
                SetPixel(target, image.Depth(), x, PixelOf(row, header, static_cast<std::size_t>(x)));
    }
    return image;
}

} // namespace qv
