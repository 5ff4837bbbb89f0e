/*
 * Reads size, depth and resolution from the head of a picture file. HeadOf works on bytes in
 * memory and picks the parser by signature. ReadImageHead opens a file, takes the size from Qt and
 * the rest from HeadOf, but hands TIFF to ReadTiffHead, which loads the whole file. Resolutions
 * are in dots per metre, with 0 for unknown.
 */
#include "qvimage/codecs/imagehead.h"

#include "qvcommon/files/paths.h"
#include "qvcommon/files/safefile.h"
#include "qvimage/data/rasterimage.h"
#include "qvimage/data/tifffile.h"
#include "qvimage/data/tiffimage.h"

#include <QFile>
#include <QImageReader>
#include <QtEndian>

#include <algorithm>
#include <tiff.h>

namespace qv {

namespace {

// Gives 0 for a number that reaches past the end, so the parsers can read fields of a short file
// without checking first.
template <typename Number>
Number BigEndian(std::string_view bytes, std::size_t at)
{
    return at + sizeof(Number) <= bytes.size() ? qFromBigEndian<Number>(bytes.data() + at) : Number();
}

ImageHead HeadOfPng(std::string_view bytes)
{
    constexpr std::size_t signature = 8;
    constexpr std::size_t chunkFrame = 12; // length, name and checksum
    ImageHead head;
    // Byte 24: behind the signature, the length and name of the first chunk, and the width and
    // height.
    const int bits = BigEndian<std::uint8_t>(bytes, signature + 16);
    // Two bits are reported as 4; other depths pass unchanged.
    head.depth = bits == 2 ? 4 : bits;
    // Steps from chunk to chunk: the first holds 13 bytes, so the second begins at 8 + 12 + 13 =
    // 33. Each step is at least 12, so a length of 0 cannot stall the loop.
    for (std::size_t chunk = signature; chunk + chunkFrame < bytes.size();) {
        const std::string_view name = bytes.substr(chunk + 4, 4);
        // The format demands pHYs before the pixel data, so there is no need to look further.
        if (name == "IDAT")
            break;
        if (name == "pHYs" && BigEndian<std::uint8_t>(bytes, chunk + 16) == 1) { // metres
            head.resolutionX = BigEndian<std::uint32_t>(bytes, chunk + 8);
            head.resolutionY = BigEndian<std::uint32_t>(bytes, chunk + 12);
        }
        chunk += chunkFrame + BigEndian<std::uint32_t>(bytes, chunk);
    }
    return head;
}

ImageHead HeadOfJpeg(std::string_view bytes)
{
    constexpr std::size_t name = 6; // behind the marks of the file and of its first part
    ImageHead head;
    if (bytes.substr(name, 4) != "JFIF")
        return head;
    const int unit = BigEndian<std::uint8_t>(bytes, name + 7);
    // Unit 1 counts dots in an inch, unit 2 in a centimetre: 118 becomes 11800. Other units give
    // just the proportion of the sides, so the result stays 0.
    const double perMetre = unit == 1 ? 1 / MetresInInch : unit == 2 ? 100 : 0;
    head.resolutionX = BigEndian<std::uint16_t>(bytes, name + 8) * perMetre;
    head.resolutionY = BigEndian<std::uint16_t>(bytes, name + 10) * perMetre;
    return head;
}

ImageHead HeadOfBmp(std::string_view bytes)
{
    constexpr std::size_t headerSize = 14;
    constexpr std::size_t resolutionX = 38;
    constexpr std::size_t resolutionY = 42;
    constexpr int usualHeader = 40; // older ones are shorter
    const auto numberAt = [&](std::size_t at) { return qFromLittleEndian<std::int32_t>(&bytes[at]); };
    ImageHead head;
    // The size is checked first, because numberAt does not check its position.
    if (bytes.size() >= resolutionY + sizeof(std::int32_t) && numberAt(headerSize) >= usualHeader) {
        // A negative number is treated like a missing one.
        head.resolutionX = std::max(numberAt(resolutionX), 0);
        head.resolutionY = std::max(numberAt(resolutionY), 0);
    }
    return head;
}

std::optional<ImageHead> ReadTiffHead(const std::filesystem::path& path)
{
    std::string content; // the head may stand at the end
    if (ReadWholeFile(path, content).IsError())
        return std::nullopt;
    const TiffFile file = TiffFile::Read(content);
    if (!file.IsOpen())
        return std::nullopt;
    ImageHead head;
    // RasterSize takes the height first, hence the length before the width.
    head.size = {static_cast<int>(file.Number(TIFFTAG_IMAGELENGTH)), static_cast<int>(file.Number(TIFFTAG_IMAGEWIDTH))};
    std::tie(head.resolutionX, head.resolutionY) = file.Resolution();
    return head;
}

} // namespace

ImageHead HeadOf(std::string_view bytes)
{
    return bytes.starts_with("\x89PNG")    ? HeadOfPng(bytes)
           : bytes.starts_with("\xFF\xD8") ? HeadOfJpeg(bytes)
           : bytes.starts_with("BM")       ? HeadOfBmp(bytes)
                                           : ImageHead();
}

std::optional<ImageHead> ReadImageHead(const std::filesystem::path& path)
{
    constexpr qint64 longestHead = 1 << 16;
    QFile file(PathToQt(path));
    if (!file.open(QIODevice::ReadOnly))
        return std::nullopt;
    // Peeking leaves the position at the beginning, where QImageReader has to start. What stands
    // behind these 65536 bytes is not seen by HeadOf.
    const std::string start = file.peek(longestHead).toStdString();
    if (IsTiff(start))
        return ReadTiffHead(path);
    const QSize size = QImageReader(&file).size();
    // Covers both an unknown format, for which Qt gives an invalid size, and a side of 0.
    if (size.isEmpty())
        return std::nullopt;
    ImageHead head = HeadOf(start);
    head.size = {size.height(), size.width()};
    return head;
}

} // namespace qv
