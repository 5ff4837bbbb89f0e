/*
 * Turns a RasterImage into the bytes of a file, in memory. EncodeImage chooses the writer by type:
 * Qt for JPEG and PNG, the program's own functions for bitmaps, GIF and TIFF. Transparency is
 * removed before that choice for types other than PNG.
 */
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/qttext.h"
#include "qvimage/codecs/gif.h"
#include "qvimage/codecs/imagefiles.h"
#include "qvimage/codecs/qtimage.h"
#include "qvimage/data/packeddib.h"
#include "qvimage/data/tiffimage.h"
#include "qvimage/imagetext.h"

#include <QBuffer>
#include <QImageWriter>

namespace qv {

namespace {

// Thin lines of maps suffer from what is usual for photographs.
constexpr int jpegQuality = 90;

Result<std::string> EncodeByQt(const char* format, int quality, const RasterImage& image)
{
    QByteArray data;
    QBuffer buffer(&data);
    QImageWriter writer(&buffer, format);
    writer.setQuality(quality);
    if (!writer.write(ToQImage(image)))
        return CQvError("Nie można utworzyć pliku."_pl, FromQt(writer.errorString())).SetErrFileAndLine();
    return data.toStdString();
}

} // namespace

Result<std::string> EncodeImage(IMGFileType type, const RasterImage& image)
{
    // The way through QImage must yield a picture without alpha; otherwise this call would repeat
    // without end.
    if (image.HasAlpha() && type != IMGFileType::Png) // the others would show black
        return EncodeImage(type, FromQImage(ToQImage(image)));
    switch (type) {
    case IMGFileType::Bmp:
        return WriteBmp(image);
    case IMGFileType::Gif:
        // One frame with repetitions left at 0, so EncodeGif writes no block for looping. A
        // picture without a palette fails there.
        return EncodeGif({.frames = {{.image = image}}});
    case IMGFileType::Jpeg:
        return EncodeByQt("jpeg", jpegQuality, image);
    case IMGFileType::Png:
        // With -1 Qt uses its default compression.
        return EncodeByQt("png", -1, image);
    case IMGFileType::Tiff:
    case IMGFileType::TiffLzw:
        return WriteTiff(image, TiffPacking::Lzw);
    case IMGFileType::TiffCcitt3:
        return WriteTiff(image, TiffPacking::Ccitt3);
    case IMGFileType::TiffCcitt4:
        return WriteTiff(image, TiffPacking::Ccitt4);
    case IMGFileType::TiffRle:
        return WriteTiff(image, TiffPacking::Rle);
    case IMGFileType::TiffPlain:
        return WriteTiff(image, TiffPacking::None);
    // None leaves the switch for the error below, as does a number outside the enumeration.
    case IMGFileType::None:
        break;
    }
    return ImageError(imagetext::NotSupported);
}

} // namespace qv
