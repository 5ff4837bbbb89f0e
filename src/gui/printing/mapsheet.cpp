#include "gui/printing/mapsheet.h"

#include "core/operationhost.h"
#include "gui/map/tesseraview.h"
#include "qvcommon/base/parallel.h"
#include "qvcommon/files/safefile.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/qttext.h"

#include <QBuffer>
#include <QPageLayout>
#include <QPainter>
#include <QPrinter>

#include <algorithm>
#include <atomic>
#include <cmath>

namespace qv {

namespace {

constexpr double millimetresInInch = 25.4;

// Packing a large sheet takes many seconds, and a failed write is what ends it early.
class StoppableBuffer : public QBuffer
{
public:
    std::atomic<bool> isStopped = false;

protected:
    qint64 writeData(const char* data, qint64 size) override { return isStopped ? -1 : QBuffer::writeData(data, size); }
};

double WidthOf(const CQvRect& area)
{
    return area.maxY - area.minY;
}

double HeightOf(const CQvRect& area)
{
    return area.maxX - area.minX;
}

MapStyle StyleOf(const CTesseraView& view, const MapSheet& sheet, double metresPerMillimetre)
{
    MapStyle style = view.GetStyle();
    style.background = {0xFFFFFF};
    // Lines are as wide as the code set says in every scale that the user chose. A map that was reduced to fit the page
    // would drown in them.
    if (sheet.metresPerMillimetre <= 0)
        style.lineShare = std::min(1.0, style.metresPerMillimetre / metresPerMillimetre);
    style.metresPerMillimetre = metresPerMillimetre;
    style.pixelRatio = 1;
    style.lineWidths = true;
    style.onPaper = true;
    style.blackAndWhite = sheet.blackAndWhite;
    style.selected = nullptr;
    return style;
}

// `size`: of the paper in dots. The painter's origin is the upper left corner.
bool Paint(QPainter& painter, const CTesseraView& view, const MapSheet& sheet, double dotsInMillimetre, double scale,
           QSizeF size, OperationHost& host)
{
    const MapStyle style = StyleOf(view, sheet, dotsInMillimetre / scale);
    const double height = size.height() / scale, width = size.width() / scale;
    const CQvRect shown{sheet.area.minX, sheet.area.minY, sheet.area.minX + height, sheet.area.minY + width};
    const MapPicture picture = view.GetPicture(shown, style, scale);
    const QRectF paper(QPointF(), size);
    painter.setClipRect(paper);
    return PaintMap(painter, {{shown.maxX, shown.minY}, scale}, paper, picture, style,
                    [&](double part) { return host.Progress(part * 100); });
}

// Along the diagonal, as large as fits.
void PaintStamp(QPainter& painter, QSizeF size, const std::string& text)
{
    if (text.empty())
        return;
    QFont font(QStringLiteral("Arial"));
    font.setBold(true);
    font.setPixelSize(100);
    QPainterPath letters;
    letters.addText(0, 0, font, ToQt(text));
    const QRectF box = letters.boundingRect();
    const double angle = std::atan2(size.height(), size.width());
    const double turnedWidth = box.width() * std::cos(angle) + box.height() * std::sin(angle);
    const double turnedHeight = box.width() * std::sin(angle) + box.height() * std::cos(angle);
    const double scale = std::min(size.width() / turnedWidth, size.height() / turnedHeight);
    QTransform place = QTransform::fromTranslate(size.width() / 2, size.height() / 2);
    place.rotateRadians(-angle);
    place.scale(scale, scale);
    place.translate(-box.center().x(), -box.center().y());
    painter.setRenderHint(QPainter::Antialiasing);
    painter.fillPath(place.map(letters), QColor(196, 196, 196, 100));
}

// Millimetres; without a scale only the proportions count.
QSizeF SizeOnPaper(const MapSheet& sheet)
{
    return QSizeF(WidthOf(sheet.area), HeightOf(sheet.area)) /
           (sheet.metresPerMillimetre > 0 ? sheet.metresPerMillimetre : 1);
}

} // namespace

bool FitsOnPage(const QPageLayout& page, const MapSheet& sheet)
{
    constexpr double unseen = 0.5;
    const QSizeF room = page.paintRect(QPageLayout::Millimeter).size() + QSizeF(unseen, unseen);
    const QSizeF map = SizeOnPaper(sheet);
    return sheet.metresPerMillimetre <= 0 || (map.width() <= room.width() && map.height() <= room.height());
}

QPageLayout TurnedFor(const QPageLayout& page, const MapSheet& sheet)
{
    const QSizeF map = SizeOnPaper(sheet);
    const auto usedPart = [&](const QPageLayout& layout) {
        const QSizeF room = layout.paintRect(QPageLayout::Millimeter).size();
        const QSizeF shown =
            sheet.metresPerMillimetre > 0 ? map.boundedTo(room) : map.scaled(room, Qt::KeepAspectRatio);
        return shown.width() * shown.height();
    };
    QPageLayout turned = page;
    turned.setOrientation(page.orientation() == QPageLayout::Portrait ? QPageLayout::Landscape : QPageLayout::Portrait);
    constexpr double worthIt = 1.01;
    return usedPart(turned) > usedPart(page) * worthIt ? turned : page;
}

CQvError PrintMapSheet(QPrinter& printer, const CTesseraView& view, const MapSheet& sheet, OperationHost& host)
{
    QPainter painter;
    if (!painter.begin(&printer))
        return CQvError("Drukowanie nie powiodło się. Sprawdź, czy drukarka jest gotowa."_pl);
    const QSizeF page = printer.pageRect(QPrinter::DevicePixel).size();
    const double dotsInMillimetre = printer.resolution() / millimetresInInch;
    const double scale = sheet.metresPerMillimetre > 0
                             ? dotsInMillimetre / sheet.metresPerMillimetre
                             : std::min(page.width() / WidthOf(sheet.area), page.height() / HeightOf(sheet.area));
    const QSizeF size = QSizeF(WidthOf(sheet.area) * scale, HeightOf(sheet.area) * scale).boundedTo(page);
    if (!Paint(painter, view, sheet, dotsInMillimetre, scale, size, host)) {
        printer.abort();
        return CQvError::Cancelled();
    }
    PaintStamp(painter, size, sheet.stamp);
    painter.end();
    return printer.printerState() == QPrinter::Error
               ? CQvError("Drukowanie nie powiodło się. Sprawdź, czy drukarka jest gotowa."_pl)
               : CQvError();
}

Result<QImage> DrawMapSheet(const CTesseraView& view, const MapSheet& sheet, OperationHost& host)
{
    constexpr double dotsInMillimetre = 300 / millimetresInInch;
    constexpr int dotsInMetre = 11811;
    constexpr double largestSide = 32767; // the painter counts no further
    const double scale = dotsInMillimetre / sheet.metresPerMillimetre;
    const double width = std::floor(WidthOf(sheet.area) * scale + 0.5);
    const double height = std::floor(HeightOf(sheet.area) * scale + 0.5);
    const bool fits = width <= largestSide && height <= largestSide;
    QImage image(fits ? QSize(int(width), int(height)) : QSize(), QImage::Format_RGB32);
    if (image.isNull())
        return CQvError("Błąd zapisu obrazu. Prawdopodobnie zbyt duży rozmiar."_pl);
    QPainter painter(&image);
    if (!Paint(painter, view, sheet, dotsInMillimetre, scale, image.size(), host))
        return CQvError::Cancelled();
    painter.end();
    image.setDotsPerMeterX(dotsInMetre);
    image.setDotsPerMeterY(dotsInMetre);
    return image;
}

CQvError SaveMapSheet(const std::filesystem::path& file, const QImage& image, OperationHost& host)
{
    host.BeginStep("Zapisywanie obrazu"_pl);
    StoppableBuffer buffer;
    bool isPacked = false;
    const bool isWanted = RunAside([&] { isPacked = buffer.open(QIODevice::WriteOnly) && image.save(&buffer, "PNG"); },
                                   [&] {
                                       buffer.isStopped = !host.Progress(0);
                                       return !buffer.isStopped;
                                   });
    if (!isWanted)
        return CQvError::Cancelled();
    if (!isPacked)
        return CQvError("Błąd zapisu obrazu. Prawdopodobnie zbyt duży rozmiar."_pl);
    const QByteArray& content = buffer.data();
    return WriteWholeFile(file, {content.constData(), std::size_t(content.size())}).SetErrFileAndLine();
}

} // namespace qv
