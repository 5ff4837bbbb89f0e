#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/qttext.h"
#include "qvimage/codecs/cutoff.h"
#include "qvimage/codecs/imagefiles.h"
#include "qvimage/codecs/qtimage.h"
#include "qvimage/data/packeddib.h"
#include "qvimage/data/tiffimage.h"

#include <QBuffer>
#include <QImageReader>
#include <QtEndian>

#include <new>

namespace qv {

namespace {

// What Qt does not tell about a file.
struct FileHead
{
    int depth = 8;
    double resolutionX = 0; // dots per metre; Qt gives those of the screen where a file has none
    double resolutionY = 0;
};

template <typename Number>
Number BigEndian(std::string_view bytes, std::size_t at)
{
    return at + sizeof(Number) <= bytes.size() ? qFromBigEndian<Number>(bytes.data() + at) : Number();
}

FileHead HeadOfPng(std::string_view bytes)
{
    constexpr std::size_t signature = 8;
    constexpr std::size_t chunkFrame = 12; // length, name and checksum
    FileHead head;
    const int bits = BigEndian<std::uint8_t>(bytes, signature + 16);
    head.depth = bits == 2 ? 4 : bits;
    for (std::size_t chunk = signature; chunk + chunkFrame < bytes.size();) {
        const std::string_view name = bytes.substr(chunk + 4, 4);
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

FileHead HeadOfJpeg(std::string_view bytes)
{
    constexpr std::size_t name = 6; // behind the marks of the file and of its first part
    FileHead head;
    if (bytes.substr(name, 4) != "JFIF")
        return head;
    const int unit = BigEndian<std::uint8_t>(bytes, name + 7);
    const double perMetre = unit == 1 ? 1 / MetresInInch : unit == 2 ? 100 : 0;
    head.resolutionX = BigEndian<std::uint16_t>(bytes, name + 8) * perMetre;
    head.resolutionY = BigEndian<std::uint16_t>(bytes, name + 10) * perMetre;
    return head;
}

FileHead HeadOf(std::string_view bytes)
{
    if (bytes.starts_with("\x89PNG"))
        return HeadOfPng(bytes);
    if (bytes.starts_with("\xFF\xD8"))
        return HeadOfJpeg(bytes);
    return {};
}

// The usual bitmap files need no detour; the others (packed ones, those of old systems) come through Qt.
RasterImage ReadPlainBmp(std::string_view bytes)
{
    constexpr std::size_t fileHeader = 14;
    if (!bytes.starts_with("BM") || bytes.size() <= fileHeader)
        return {};
    auto image = ReadDib(bytes.substr(fileHeader));
    if (image.IsError())
        return {};
    // Something may stand between the colours and the rows.
    const std::size_t rowsBegin = fileHeader + DibSize(image.value) - image.value.Rows().size();
    return qFromLittleEndian<std::uint32_t>(bytes.data() + 10) == rowsBegin ? std::move(image.value) : RasterImage();
}

int DepthOf(const QImageReader& reader)
{
    switch (reader.imageFormat()) {
    case QImage::Format_Mono:
    case QImage::Format_MonoLSB:
        return 1;
    case QImage::Format_Indexed8:
    case QImage::Format_Grayscale8:
        return 8;
    default:
        return reader.format() == "gif" ? 8 : 24;
    }
}

CQvError TooLarge(QSize size)
{
    return CQvError(Format("Obraz jest zbyt duży: %i x %i punktów."_pl, size.width(), size.height()))
        .SetErrFileAndLine();
}

Result<RasterImage> Decode(std::string_view bytes)
{
    if (IsTiff(bytes))
        return ReadTiff(bytes);
    if (RasterImage bitmap = ReadPlainBmp(bytes); !bitmap.IsNull())
        return bitmap;
    QByteArray data = QByteArray::fromRawData(bytes.data(), static_cast<qsizetype>(bytes.size()));
    QBuffer buffer(&data);
    QImageReader reader(&buffer);
    // Scanned maps are larger than Qt expects of pictures, but not of any size.
    const QSize size = reader.size();
    if (size.isValid() && !RasterImage::Fits(size.width(), size.height(), DepthOf(reader)))
        return TooLarge(size);
    QImageReader::setAllocationLimit(static_cast<int>(RasterImage::MostBytes >> 20) * 2);
    const QImage read = reader.read();
    if (read.isNull())
        return CQvError("Nieznany format lub uszkodzony plik."_pl, FromQt(reader.errorString())).SetErrFileAndLine();
    const FileHead head = HeadOf(bytes);
    RasterImage image = FromQImage(bytes.starts_with("GIF8") ? Indexed(read) : read, head.depth);
    if (image.IsNull())
        return TooLarge(read.size());
    image.SetResolution(head.resolutionX, head.resolutionY);
    if (IsCutOff(bytes))
        return {std::move(image), CQvError::Warning("Plik jest niekompletny, brakuje części obrazu."_pl)};
    return image;
}

} // namespace

Result<RasterImage> DecodeImage(std::string_view bytes)
{
    try {
        return Decode(bytes);
    } catch (const std::bad_alloc&) { // the machine, or whoever runs it, sets a limit
        return CQvError("Za mało pamięci na ten obraz."_pl).SetErrFileAndLine();
    }
}

} // namespace qv
