/*
 * Copies and paints runs of pixels in packed rows, where a pixel may be smaller than a byte.
 * CopyPixels and FillPixels go pixel by pixel up to a byte boundary of the target, then by whole
 * bytes, then singly again for the rest. Fill and IMGCloneR apply them to pictures.
 */
#include "qvimage/data/copypixels.h"

#include "qvimage/data/pixelaccess.h"

#include <algorithm>
#include <cstring>

namespace qv {

namespace {

// Eight bits from any position on; what lies behind the end of the row is 0.
std::uint8_t ByteAt(std::span<const std::uint8_t> row, std::size_t bit)
{
    // Two neighbouring bytes form a 16-bit window that is shifted into place. With the bytes 0x12
    // 0x34 and bit 4, 0x1234 >> 4 is 0x123, and the cast keeps 0x23.
    const std::size_t byte = bit / 8;
    const unsigned next = byte + 1 < row.size() ? row[byte + 1] : 0;
    return static_cast<std::uint8_t>((unsigned(row[byte]) << 8 | next) >> (8 - bit % 8));
}

} // namespace

void CopyPixels(std::span<const std::uint8_t> source, int from, std::span<std::uint8_t> target, int to, int count,
                int depth)
{
    // Such pixels are whole bytes. The two ranges must not overlap, and count must not be
    // negative.
    if (depth >= 8) {
        const std::size_t size = static_cast<std::size_t>(depth) / 8;
        std::memcpy(target.data() + static_cast<std::size_t>(to) * size,
                    source.data() + static_cast<std::size_t>(from) * size, static_cast<std::size_t>(count) * size);
        return;
    }
    const int inByte = 8 / depth;
    const auto copyOne = [&] {
        SetPixel(target, depth, to++, GetPixel(source, depth, from++));
        --count;
    };
    // With one bit per pixel, to = 5 and count = 20, this copies 3 pixels, the next loop 2 bytes,
    // and the last one 1 pixel.
    while (count > 0 && to % inByte != 0)
        copyOne();
    for (; count >= inByte; count -= inByte, from += inByte, to += inByte)
        target[static_cast<std::size_t>(to / inByte)] = ByteAt(source, static_cast<std::size_t>(from) * depth);
    while (count > 0)
        copyOne();
}

void FillPixels(std::span<std::uint8_t> row, int begin, int end, int depth, std::uint32_t value)
{
    if (depth <= 8) {
        const int inByte = 8 / depth;
        // A byte full of the same pixel: any value but 0 gives 0xFF at one bit, and 0xA gives 0xAA
        // at four.
        const std::uint32_t repeated = depth == 1 ? (value ? 0xFF : 0) : depth == 4 ? value * 0x11 : value;
        for (; begin < end && begin % inByte != 0; ++begin)
            SetPixel(row, depth, begin, value);
        // An end before begin counts as empty; callers that clip their ranges rely on it.
        const int wholeBytes = std::max(end - begin, 0) / inByte;
        std::memset(row.data() + begin / inByte, static_cast<int>(repeated), static_cast<std::size_t>(wholeBytes));
        begin += wholeBytes * inByte;
    }
    // The pixels behind the last whole byte, or the entire range when the depth is above 8.
    for (; begin < end; ++begin)
        SetPixel(row, depth, begin, value);
}

void Fill(RasterImage& image, std::uint32_t value)
{
    const std::span<std::uint8_t> rows = image.EditRows();
    const auto first = rows.first(image.RowSize());
    FillPixels(first, 0, image.Width(), image.Depth(), value);
    for (std::size_t row = image.RowSize(); row < rows.size(); row += image.RowSize())
        std::ranges::copy(first, rows.begin() + static_cast<std::ptrdiff_t>(row));
}

RasterImage IMGCloneR(const RasterImage& image, int x, int y, int width, int height)
{
    RasterImage part = image.Blank(width, height);
    const std::span<std::uint8_t> rows = part.EditRows();
    for (int row = 0; row < height; ++row)
        CopyPixels(image.Row(y + row), x, rows.subspan(static_cast<std::size_t>(row) * part.RowSize(), part.RowSize()),
                   0, width, image.Depth());
    return part;
}

} // namespace qv
