/*
 * Judges from the raw bytes whether a picture breaks off before its pixel data is complete,
 * without unpacking pixels. IsCutOff picks the check by the first bytes and answers false for an
 * unknown beginning. The GIF check follows the chain of blocks up to the end of the first picture,
 * while the bitmap check computes how many bytes the rows need.
 */
#include "qvimage/codecs/cutoff.h"

#include "qvcommon/files/bytereader.h"
#include "qvimage/data/rasterimage.h"

#include <cstdlib>

namespace qv {

namespace {

// A small picture in the head of the file has both marks, too, so that the last ones count.
bool IsJpegCutOff(std::string_view bytes)
{
    const std::size_t lastScan = bytes.rfind("\xFF\xDA");
    const std::size_t end = bytes.rfind("\xFF\xD9");
    // With the last scan at 5000 and the last end mark at 900, that end belongs to an earlier
    // picture, so the file is cut off.
    return end == std::string_view::npos || (lastScan != std::string_view::npos && end < lastScan);
}

void SkipColours(ByteReader& reader, int flags)
{
    // Flags of 0x87 announce 2 << 7 = 256 colours of 3 bytes, so 768 bytes are passed over.
    if (flags & 0x80)
        reader.Skip(3u * (2u << (flags & 7)));
}

void SkipBlocks(ByteReader& reader)
{
    while (const auto length = reader.Read<std::uint8_t>())
        reader.Skip(length);
}

// Whether the first picture is there; the mark at the end of the file is often missing.
bool IsGifCutOff(std::string_view bytes)
{
    ByteReader reader(bytes);
    reader.Skip(10);
    const int flags = reader.Read<std::uint8_t>();
    reader.Skip(2);
    SkipColours(reader, flags);
    // The byte that ends this loop is the mark before the picture, so its place and size, 8 bytes,
    // come next.
    while (reader.IsValid() && reader.Read<std::uint8_t>() == '!') {
        reader.Skip(1);
        SkipBlocks(reader);
    }
    reader.Skip(8);
    SkipColours(reader, reader.Read<std::uint8_t>());
    reader.Skip(1);
    SkipBlocks(reader);
    return !reader.IsValid();
}

bool IsBmpCutOff(std::string_view bytes)
{
    ByteReader reader(bytes);
    reader.Skip(10);
    const auto rowsBegin = reader.Read<std::uint32_t>();
    constexpr std::uint32_t usualHeader = 40; // older ones are shorter
    if (reader.Read<std::uint32_t>() < usualHeader)
        return false;
    const auto width = reader.Read<std::int32_t>();
    // Negative where rows run from top to bottom. It is widened first, since the smallest 32-bit
    // number has no positive counterpart in 32 bits.
    const auto height = std::abs(std::int64_t(reader.Read<std::int32_t>()));
    reader.Skip(2);
    const auto depth = reader.Read<std::uint16_t>();
    const auto packing = reader.Read<std::uint32_t>();
    constexpr std::uint32_t runs[] = {1, 2};
    // The size of run-length rows does not follow from the width, so these files are not judged.
    if (!reader.IsValid() || packing == runs[0] || packing == runs[1] || width <= 0)
        return false;
    reader.Seek(rowsBegin);
    return !reader.IsValid() || !reader.CanHold(static_cast<std::uint64_t>(height),
                                                RasterImage::RowSizeOf(static_cast<std::uint64_t>(width), depth));
}

} // namespace

bool IsCutOff(std::string_view bytes)
{
    return bytes.starts_with("\xFF\xD8") ? IsJpegCutOff(bytes)
           : bytes.starts_with("GIF8")   ? IsGifCutOff(bytes)
           : bytes.starts_with("BM")     ? IsBmpCutOff(bytes)
                                         : false;
}

} // namespace qv
