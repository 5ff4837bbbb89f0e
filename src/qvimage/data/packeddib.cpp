/*
 * Converts pictures between their packed form in bytes and RasterImage. Reading checks the header,
 * then the colour table, then whether the rows can be there, and only then makes the image; 16 bit
 * pixels become 24 bit ones on the way. Writing puts out the same parts in the same order, and the
 * bitmap form adds a file head whose offsets rest on DibSize(). The rows are turned over in both
 * directions, since the bytes begin with the lowest.
 */
#include "qvimage/data/packeddib.h"

#include "qvcommon/files/recordstream.h"
#include "qvcommon/text/codepage.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace qv {

namespace {

constexpr std::uint32_t fileHeaderSize = 14;
constexpr int wordDepth = 16; // five bits for each colour; read as 24 bits

// Serves reader and writer alike, so that both keep one layout. The order and the widths are the
// format: together they make the 40 bytes that the size field states.
template <typename Stream, typename Header>
void TransferHeader(Stream& stream, Header& header)
{
    stream.template Number<std::uint32_t>(header.size);
    stream.template Number<std::int32_t>(header.width);
    stream.template Number<std::int32_t>(header.height);
    stream.template Number<std::uint16_t>(header.planes);
    stream.template Number<std::uint16_t>(header.depth);
    stream.template Number<std::uint32_t>(header.compression);
    stream.template Number<std::uint32_t>(header.rowsSize);
    stream.template Number<std::int32_t>(header.resolutionX);
    stream.template Number<std::int32_t>(header.resolutionY);
    stream.template Number<std::uint32_t>(header.colours);
    stream.template Number<std::uint32_t>(header.importantColours);
}

// The table holds blue, green and red.
std::uint32_t Swapped(std::uint32_t colour)
{
    // Its own inverse, so it serves both directions: 0x112233 becomes 0x332211 and back. The top
    // byte is dropped.
    return (colour & 0xFF) << 16 | (colour & 0xFF00) | (colour >> 16 & 0xFF);
}

std::uint8_t Widened(unsigned fiveBits)
{
    // Stretches 0..31 to the full 0..255: 31 gives 255, 16 gives 131.
    return static_cast<std::uint8_t>((fiveBits & 0x1F) * 255 / 31);
}

void CopyWords(std::span<const std::uint8_t> source, std::span<std::uint8_t> target, int width)
{
    for (std::size_t x = 0; x < static_cast<std::size_t>(width); ++x) {
        // The low byte comes first. The lowest five bits go to the first byte of the target and
        // the top bit is ignored: 0x7C00 gives 0, 0, 255.
        const unsigned word = source[2 * x] | source[2 * x + 1] << 8;
        for (std::size_t i = 0; i < 3; ++i)
            target[3 * x + i] = Widened(word >> 5 * i);
    }
}

CQvError Damaged()
{
    return CQvError("Uszkodzony obraz rastra."_pl).SetErrFileAndLine();
}

} // namespace

Result<RasterImage> ReadDib(std::string_view bytes)
{
    RecordReader reader(bytes);
    DibHeader header;
    TransferHeader(reader, header);
    const int depth = header.depth == wordDepth ? 24 : header.depth;
    if (!reader.IsValid() || header.size != DibHeader().size || header.compression != 0 ||
        !RasterImage::Fits(header.width, header.height, depth) || header.colours > 256)
        return Damaged();
    const bool hasPalette = depth <= 8;
    // A count of 0 stands for the full table: 2 colours for depth 1, 256 for depth 8.
    if (header.colours == 0 && hasPalette)
        header.colours = 1u << depth;
    // Taken even when the depth needs no palette, because the rows begin only after the table.
    ByteReader entries = reader.Bytes().ReadBlock(std::uint64_t(header.colours) * sizeof(std::uint32_t));
    // By the depth in the file, not that of the image: for 16 bits the two differ.
    const std::uint64_t rowSize = RasterImage::RowSizeOf(static_cast<std::uint64_t>(header.width), header.depth);
    // Checked before the image is made, so that a header promising more rows than follow does not
    // cause a large allocation.
    if (!reader.IsValid() || !reader.Bytes().CanHold(static_cast<std::uint64_t>(header.height), rowSize))
        return Damaged();

    RasterImage image(header.width, header.height, depth);
    if (hasPalette) {
        std::vector<Colour> palette;
        for (std::uint32_t i = 0; i < header.colours; ++i)
            palette.push_back({Swapped(entries.Read<std::uint32_t>())});
        image.SetPalette(std::move(palette));
    }
    image.SetResolution(std::max(header.resolutionX, 0), std::max(header.resolutionY, 0));
    const std::span<std::uint8_t> rows = image.EditRows();
    for (int y = header.height - 1; y >= 0; --y) {
        const std::string_view row = reader.Bytes().ReadText(rowSize);
        const std::span<std::uint8_t> target =
            rows.subspan(static_cast<std::size_t>(y) * image.RowSize(), image.RowSize());
        // Only here do the row lengths differ; otherwise the depth is the same on both sides and
        // the row is copied with its padding.
        if (header.depth == wordDepth)
            CopyWords({reinterpret_cast<const std::uint8_t*>(row.data()), row.size()}, target, header.width);
        else
            std::memcpy(target.data(), row.data(), row.size());
    }
    return image;
}

// Must agree with what WriteDib() puts out, for WriteBmp() derives its offsets from it.
std::size_t DibSize(const RasterImage& image)
{
    return sizeof(DibHeader) + image.Palette().size() * sizeof(std::uint32_t) + image.Rows().size();
}

std::string WriteDib(const RasterImage& image)
{
    DibHeader header;
    header.width = image.Width();
    header.height = image.Height();
    header.depth = static_cast<std::uint16_t>(image.Depth());
    header.rowsSize = static_cast<std::uint32_t>(image.Rows().size());
    header.resolutionX = static_cast<std::int32_t>(std::lround(image.ResolutionX()));
    header.resolutionY = static_cast<std::int32_t>(std::lround(image.ResolutionY()));
    header.colours = static_cast<std::uint32_t>(image.Palette().size());
    RecordWriter writer;
    TransferHeader(writer, header);
    for (const Colour colour : image.Palette())
        writer.Number<std::uint32_t>(Swapped(colour.value));
    std::string bytes = writer.Take();
    bytes.reserve(DibSize(image));
    for (int y = image.Height() - 1; y >= 0; --y)
        bytes.append(reinterpret_cast<const char*>(image.Row(y).data()), image.RowSize());
    return bytes;
}

std::string WriteBmp(const RasterImage& image)
{
    // What lies before the rows: for two colours 14 + 40 + 2 * 4 = 62.
    const std::size_t rowsBegin = fileHeaderSize + DibSize(image) - image.Rows().size();
    RecordWriter writer;
    writer.Raw("BM");
    writer.Number<std::uint32_t>(fileHeaderSize + DibSize(image));
    // The reserved fields of the bitmap head.
    writer.Number<std::uint32_t>(0);
    writer.Number<std::uint32_t>(rowsBegin);
    return writer.Take() + WriteDib(image);
}

} // namespace qv
