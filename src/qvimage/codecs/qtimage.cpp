/*
 * Converts pictures between RasterImage and QImage by copying whole rows wherever both sides store
 * the same bytes. ToQImage picks the Qt format that matches the depth. FromQImage goes the other
 * way: Prepared brings a picture to one of a few formats, those with a palette are copied at once,
 * and true colours go through FromTrueColours in blocks. Indexed is a separate step between two
 * QImages, which builds a palette by counting colours. Wherever transparency is not kept, OnPaper
 * first lays the picture on white.
 */
#include "qvimage/codecs/qtimage.h"

#include <QHash>
#include <QImage>
#include <QPainter>

#include <algorithm>
#include <cmath>
#include <cstring>

namespace qv {

namespace {

// The formats are chosen so that ToQImage can copy rows byte for byte. Only 4 bits differ: they
// are widened to one byte per dot.
QImage::Format FormatOf(int depth)
{
    switch (depth) {
    case 1:
        return QImage::Format_Mono;
    case 4:
    case 8:
        return QImage::Format_Indexed8;
    case 24:
        return QImage::Format_BGR888;
    default:
        return QImage::Format_RGB32;
    }
}

QImage OnPaper(const QImage& image)
{
    QImage paper(image.size(), QImage::Format_RGB32);
    paper.fill(Qt::white);
    QPainter painter(&paper);
    painter.setCompositionMode(QPainter::CompositionMode_SourceOver);
    painter.drawImage(QPoint(), image);
    return paper;
}

// Null when there are more colours than a palette holds.
QImage WithPalette(const QImage& image)
{
    // Rows are read as QRgb, so the caller must convert to 32 bits first, as Indexed does.
    constexpr int mostColours = 256;
    QImage result(image.size(), QImage::Format_Indexed8);
    QHash<QRgb, int> indices;
    for (int y = 0; y < image.height(); ++y) {
        const auto* source = reinterpret_cast<const QRgb*>(image.constScanLine(y));
        uchar* target = result.scanLine(y);
        for (int x = 0; x < image.width(); ++x) {
            const auto index = indices.constFind(source[x]);
            // A new colour gets the next free number, in order of first appearance. Known colours
            // have numbers up to 255, so 256 comes up only when a 257th colour appears, and then
            // the search ends.
            const int found = index == indices.constEnd() ? int(indices.size()) : *index;
            if (found == mostColours)
                return {};
            if (index == indices.constEnd())
                indices.insert(source[x], found);
            target[x] = static_cast<uchar>(found);
        }
    }
    // The hash leads from colour to number; the colour table needs the reverse. The numbers run
    // from 0 without gaps, so each place in the list is filled.
    QList<QRgb> colours(indices.size());
    for (auto one = indices.constBegin(); one != indices.constEnd(); ++one)
        colours[one.value()] = one.key();
    result.setColorTable(colours);
    return result;
}

// One of the four forms that rows are copied from.
QImage Prepared(const QImage& image)
{
    switch (image.format()) {
    case QImage::Format_Mono:
    case QImage::Format_BGR888:
        return image;
    case QImage::Format_MonoLSB:
        return image.convertToFormat(QImage::Format_Mono);
    case QImage::Format_Grayscale8:
        return image.convertToFormat(QImage::Format_Indexed8);
    case QImage::Format_Indexed8:
        // A palette with transparent entries cannot be copied as it is; it leaves the switch and
        // goes over white paper to true colours.
        if (!image.hasAlphaChannel())
            return image;
        break;
    default:
        break;
    }
    return (image.hasAlphaChannel() ? OnPaper(image) : image).convertToFormat(QImage::Format_BGR888);
}

} // namespace

QImage ToQImage(const RasterImage& image)
{
    QImage result(image.Width(), image.Height(), image.HasAlpha() ? QImage::Format_ARGB32 : FormatOf(image.Depth()));
    // Qt gives a null image when it cannot allocate one; the caller has to check for it.
    if (result.isNull())
        return result;
    if (image.HasPalette()) {
        QList<QRgb> colours;
        for (const Colour colour : image.Palette())
            colours.push_back(qRgb(colour.Red(), colour.Green(), colour.Blue()));
        result.setColorTable(colours);
    }
    for (int y = 0; y < image.Height(); ++y) {
        const auto row = image.Row(y);
        uchar* line = result.scanLine(y);
        if (image.Depth() == 4)
            for (int x = 0; x < image.Width(); ++x)
                line[x] = static_cast<uchar>(GetPixel(row, 4, x));
        else
            std::memcpy(line, row.data(), std::min(row.size(), static_cast<std::size_t>(result.bytesPerLine())));
        // Format_RGB32 expects 0xFF in the fourth byte, which a raster without alpha need not
        // hold.
        if (image.Depth() == 32 && !image.HasAlpha())
            for (int x = 0; x < image.Width(); ++x)
                line[4 * x + 3] = 0xFF;
    }
    // A resolution of 0 is unknown, and Qt's default stays.
    if (image.ResolutionX() > 0)
        result.setDotsPerMeterX(static_cast<int>(std::lround(image.ResolutionX())));
    if (image.ResolutionY() > 0)
        result.setDotsPerMeterY(static_cast<int>(std::lround(image.ResolutionY())));
    return result;
}

QImage Indexed(const QImage& image)
{
    const QImage indexed =
        WithPalette((image.hasAlphaChannel() ? OnPaper(image) : image).convertToFormat(QImage::Format_RGB32));
    if (indexed.isNull())
        return image;
    // One or two colours fit into one bit. The table is handed over so that these very colours
    // stay, instead of black and white.
    return indexed.colorCount() <= 2 ? indexed.convertToFormat(QImage::Format_Mono, indexed.colorTable()) : indexed;
}

namespace {

// A second copy of a scanned map sheet would take gigabytes, so a few rows at a time are converted.
RasterImage FromTrueColours(const QImage& image, bool hasAlpha)
{
    // With 130 rows the blocks have 64, 64 and 2 rows; only one block at a time exists in
    // converted form.
    constexpr int blockHeight = 64;
    const int depth = hasAlpha ? 32 : 24;
    // A picture that is too large gives an empty raster, here and in FromQImage.
    if (!RasterImage::Fits(image.width(), image.height(), depth))
        return {};
    RasterImage result(image.width(), image.height(), depth);
    result.SetHasAlpha(hasAlpha);
    const std::span<std::uint8_t> rows = result.EditRows();
    for (int top = 0; top < image.height(); top += blockHeight) {
        const QImage part = image.copy(0, top, image.width(), std::min(blockHeight, image.height() - top));
        // Without alpha, Prepared must give BGR888 here, three bytes per dot as the raster has
        // them. FromQImage makes sure of that before it calls.
        const QImage block = hasAlpha ? part.convertToFormat(QImage::Format_ARGB32) : Prepared(part);
        for (int y = 0; y < block.height(); ++y)
            std::memcpy(rows.data() + static_cast<std::size_t>(top + y) * result.RowSize(), block.constScanLine(y),
                        std::min(result.RowSize(), static_cast<std::size_t>(block.bytesPerLine())));
    }
    return result;
}

} // namespace

RasterImage FromQImage(const QImage& image, int depth, Transparency transparency)
{
    const bool hasAlpha = transparency == Transparency::Kept && image.hasAlphaChannel();
    // One dot is enough to learn which format Prepared would choose, because that depends on the
    // format and the colour table, not on the dots. So a large picture is not converted just to
    // find out.
    if (hasAlpha || (!image.isNull() && Prepared(image.copy(0, 0, 1, 1)).format() == QImage::Format_BGR888))
        return FromTrueColours(image, hasAlpha);
    const QImage source = Prepared(image);
    // One bit stays one bit whatever `depth` says. With `depth` 4, a table of 16 colours is stored
    // in 4 bits, and one of 17 in 8.
    const int stored = source.format() == QImage::Format_Mono                               ? 1
                       : depth == 4 && source.colorCount() <= 16 && source.colorCount() > 0 ? 4
                                                                                            : 8;
    if (!RasterImage::Fits(source.width(), source.height(), stored))
        return {};
    RasterImage result(source.width(), source.height(), stored);
    if (result.HasPalette()) {
        std::vector<Colour> palette;
        for (const QRgb colour : source.colorTable())
            palette.push_back(Colour::FromRgb(static_cast<std::uint8_t>(qRed(colour)),
                                              static_cast<std::uint8_t>(qGreen(colour)),
                                              static_cast<std::uint8_t>(qBlue(colour))));
        result.SetPalette(std::move(palette));
    }
    const std::span<std::uint8_t> rows = result.EditRows();
    for (int y = 0; y < source.height(); ++y) {
        const auto row = rows.subspan(static_cast<std::size_t>(y) * result.RowSize(), result.RowSize());
        const uchar* line = source.constScanLine(y);
        // Qt holds one number per byte here, and SetPixel packs two of them into each byte of the
        // row.
        if (stored == 4)
            for (int x = 0; x < source.width(); ++x)
                SetPixel(row, 4, x, line[x]);
        else
            std::memcpy(row.data(), line, std::min(row.size(), static_cast<std::size_t>(source.bytesPerLine())));
    }
    return result;
}

} // namespace qv
