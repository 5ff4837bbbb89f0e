/*
 * Turns the bytes of a picture file into a RasterImage. Decode tries TIFF first, then plain
 * bitmaps, and leaves the rest to Qt, whose result is completed with the depth and resolution that
 * HeadOf finds in the bytes. DecodeImage wraps all of this, so that running out of memory becomes
 * an ordinary error.
 */
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/qttext.h"
#include "qvimage/codecs/cutoff.h"
#include "qvimage/codecs/imagefiles.h"
#include "qvimage/codecs/imagehead.h"
#include "qvimage/codecs/qtimage.h"
#include "qvimage/data/packeddib.h"
#include "qvimage/data/tiffimage.h"

#include <QBuffer>
#include <QImageReader>
#include <QtEndian>

#include <new>

namespace qv {

namespace {

// The usual bitmap files need no detour; the others (packed ones, those of old systems) come through Qt.
RasterImage ReadPlainBmp(std::string_view bytes)
{
    constexpr std::size_t fileHeader = 14;
    // The size check also covers the four bytes read at offset 10 below.
    if (!bytes.starts_with("BM") || bytes.size() <= fileHeader)
        return {};
    auto image = ReadDib(bytes.substr(fileHeader));
    if (image.IsError())
        return {};
    // Something may stand between the colours and the rows.
    const std::size_t rowsBegin = fileHeader + DibSize(image.value) - image.value.Rows().size();
    // The file must place its rows directly behind the header and colours; otherwise the null
    // image sends Decode on to Qt.
    return qFromLittleEndian<std::uint32_t>(bytes.data() + 10) == rowsBegin ? std::move(image.value) : RasterImage();
}

// Estimates the depth before anything is unpacked, for the size check in Decode. GIF counts as 8
// because Decode passes its picture through Indexed.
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

Result<RasterImage> Decode(std::string_view bytes, Transparency transparency)
{
    if (IsTiff(bytes))
        return ReadTiff(bytes);
    if (RasterImage bitmap = ReadPlainBmp(bytes); !bitmap.IsNull())
        return bitmap;
    // fromRawData does not copy, so the bytes must outlive the buffer and the reader.
    QByteArray data = QByteArray::fromRawData(bytes.data(), static_cast<qsizetype>(bytes.size()));
    QBuffer buffer(&data);
    QImageReader reader(&buffer);
    // Scanned maps are larger than Qt expects of pictures, but not of any size.
    const QSize size = reader.size();
    // Refuses by the announced size before memory is taken. Where Qt cannot tell the size, the
    // check for a null image after FromQImage remains.
    if (size.isValid() && !RasterImage::Fits(size.width(), size.height(), DepthOf(reader)))
        return TooLarge(size);
    // Qt counts this limit in megabytes and keeps it for the whole process, not for this reader: 1
    // << 30 bytes would give 1024 * 2 = 2048.
    QImageReader::setAllocationLimit(static_cast<int>(RasterImage::MostBytes >> 20) * 2);
    const QImage read = reader.read();
    if (read.isNull())
        return CQvError("Nieznany format lub uszkodzony plik."_pl, FromQt(reader.errorString())).SetErrFileAndLine();
    const ImageHead head = HeadOf(bytes);
    RasterImage image = FromQImage(bytes.starts_with("GIF8") ? Indexed(read) : read, head.depth, transparency);
    if (image.IsNull())
        return TooLarge(read.size());
    image.SetResolution(head.resolutionX, head.resolutionY);
    // The picture travels together with the warning, so callers have to tell IsWarning from
    // IsError.
    if (IsCutOff(bytes))
        return {std::move(image), CQvError::Warning("Plik jest niekompletny, brakuje części obrazu."_pl)};
    return image;
}

} // namespace

Result<RasterImage> DecodeImage(std::string_view bytes, Transparency transparency)
{
    try {
        return Decode(bytes, transparency);
    } catch (const std::bad_alloc&) { // the machine, or whoever runs it, sets a limit
        return CQvError("Za mało pamięci na ten obraz."_pl).SetErrFileAndLine();
    }
}

} // namespace qv
