#include "gui/printing/mapsheet.h"

#include "core/operationhost.h"
#include "core/presentation/maptexts.h"
#include "gui/map/tesseraview.h"
#include "qvcommon/base/parallel.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/printing/printjob.h"
#include "qvimage/codecs/pngwriter.h"

#include <QPageLayout>
#include <QPainter>
#include <QPrinter>

#include <algorithm>
#include <cmath>

namespace qv {

namespace {

constexpr double millimetresInInch = 25.4;
constexpr double dotsInMillimetreOfPicture = 300 / millimetresInInch;
constexpr int dotsInMetreOfPicture = 11811;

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
    // Lines are as wide as the code set says in every scale that the user chose, and names as high as he wants them. A
    // map that was reduced to fit the page would drown in them.
    if (sheet.metresPerMillimetre > 0)
        style.textGrowth = metresPerMillimetre / style.metresPerMillimetre;
    else
        style.lineShare = std::min(1.0, style.metresPerMillimetre / metresPerMillimetre);
    style.metresPerMillimetre = metresPerMillimetre;
    style.pixelRatio = 1;
    style.lineWidths = true;
    style.onPaper = true;
    style.blackAndWhite = sheet.blackAndWhite;
    style.selected = nullptr;
    return style;
}

// How far the longest name stands out, in metres, from what it covers on the map.
double ReachOfNames(const CTesseraView& view, const MapStyle& style)
{
    constexpr double letter = 0.7; // in heights of the text
    const double longest = LongestMapText * letter * view.GetDocumentSettings().pointNameHeight;
    return std::max(0.0, 1 - 1 / style.textGrowth) * longest * style.metresPerMillimetre;
}

struct Paper
{
    QSizeF size; // in dots
    double dotsInMillimetre;
    double scale; // dots in a metre of the map
    bool isOverview = false;
};

// Nobody could read a label on it. Eyes are no better at the fine dots of a printer than at those of a screen.
bool IsOverview(const CTesseraView& view, const Paper& paper)
{
    constexpr double dotsInMillimetreOfScreen = 96 / millimetresInInch;
    MapStyle style = view.GetStyle();
    style.pixelRatio = paper.dotsInMillimetre / dotsInMillimetreOfScreen;
    return view.GetSource() && IsOverview(style, paper.scale, view.GetSource()->GetTallestLabel());
}

// The part of the paper that lies `top` dots below its upper edge and is as high as `height`. The painter's origin is
// the upper left corner of that part; everything is computed from the corner of the paper, so that parts fit together.
bool Paint(QPainter& painter, const CTesseraView& view, const MapSheet& sheet, const Paper& paper, double top,
           double height, const PaintProgress& progress)
{
    const MapStyle style = StyleOf(view, sheet, paper.dotsInMillimetre / paper.scale);
    const CQvPoint2 corner{sheet.area.minX + paper.size.height() / paper.scale, sheet.area.minY};
    const double north = corner.x - top / paper.scale;
    const CQvRect shown{north - height / paper.scale, corner.y, north, corner.y + paper.size.width() / paper.scale};
    const auto picture = view.GetPicture(shown.Enlarged(ReachOfNames(view, style)), style, paper.scale,
                                         paper.isOverview, [&] { return progress(0); });
    if (!picture)
        return false;
    const QRectF part(0, top, paper.size.width(), height);
    painter.translate(0, -top);
    painter.setClipRect(part);
    const bool isDone = PaintMap(painter, {corner, paper.scale}, part, *picture, style, progress);
    painter.translate(0, top);
    return isDone;
}

CQvError TooLarge()
{
    return CQvError("Błąd zapisu obrazu. Prawdopodobnie zbyt duży rozmiar."_pl);
}

// The outlines of a whole county would make a document that takes seconds to look at.
bool IsCrowded(const CTesseraView& view, const MapSheet& sheet, const Paper& paper, const PaintProgress& progress)
{
    if (!IsOverview(view, paper))
        return false;
    std::optional<Overview> overview;
    while (!(overview = view.GetSource()->QueryOverviewStep(sheet.area)))
        if (!progress(0))
            return false;
    constexpr std::size_t mostShapes = 100'000;
    std::size_t shapes = 0;
    for (const auto& part : *overview)
        for (const OverviewPart::Layer& layer : part->layers)
            layer.shapes.ForEach([&shapes](const PackedShapes::Shape&) { ++shapes; });
    return shapes > mostShapes;
}

// In strips, since a printer's document packs each picture at once.
bool PaintAsPicture(QPainter& painter, const CTesseraView& view, const MapSheet& sheet, const Paper& paper,
                    const PaintProgress& progress)
{
    constexpr double finest = 600 / millimetresInInch;
    constexpr int dotsInStrip = 1'000'000;
    const double coarseness = std::max(1.0, paper.dotsInMillimetre / finest);
    const Paper picture{paper.size / coarseness, paper.dotsInMillimetre / coarseness, paper.scale / coarseness, true};
    const int width = static_cast<int>(std::ceil(picture.size.width()));
    const int height = static_cast<int>(std::ceil(picture.size.height()));
    const int usualHeight = std::max(1, dotsInStrip / width);
    for (int top = 0; top < height; top += usualHeight) {
        // Strips have a row in common: else the paper would shine through between them.
        QImage strip(width, std::min(usualHeight + 1, height - top), QImage::Format_RGB32);
        strip.fill(Qt::white); // its last column reaches beyond the map
        QPainter stripPainter(&strip);
        if (!Paint(stripPainter, view, sheet, picture, top, strip.height(),
                   [&](double part) { return progress((top + part * strip.height()) / height); }))
            return false;
        stripPainter.end();
        painter.drawImage(QRectF(0, top * coarseness, width * coarseness, strip.height() * coarseness), strip);
    }
    return true;
}

// Of the picture; the error says that it is too large.
Result<Paper> PaperOfPicture(const CTesseraView& view, const MapSheet& sheet, const PaintProgress& progress)
{
    constexpr double largestSide = 32767; // the painter counts no further
    const double scale = dotsInMillimetreOfPicture / sheet.metresPerMillimetre;
    const QSizeF size(std::floor(WidthOf(sheet.area) * scale + 0.5), std::floor(HeightOf(sheet.area) * scale + 0.5));
    if (size.width() > largestSide || size.height() > largestSide || size.width() < 1 || size.height() < 1)
        return TooLarge();
    Paper paper{size, dotsInMillimetreOfPicture, scale};
    paper.isOverview = IsCrowded(view, sheet, paper, progress);
    return paper;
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

} // namespace

bool FitsOnPage(const QPageLayout& page, const MapSheet& sheet)
{
    constexpr double unseen = 0.5; // millimetres
    const QSizeF room = page.paintRect(QPageLayout::Millimeter).size() + QSizeF(unseen, unseen);
    return sheet.metresPerMillimetre <= 0 || (WidthOf(sheet.area) <= room.width() * sheet.metresPerMillimetre &&
                                              HeightOf(sheet.area) <= room.height() * sheet.metresPerMillimetre);
}

CQvError PrintMapSheet(QPrinter& printer, const CTesseraView& view, const MapSheet& sheet, OperationHost& host)
{
    QPainter painter;
    if (!painter.begin(&printer))
        return PrinterNotReady();
    const QSizeF page = printer.pageRect(QPrinter::DevicePixel).size();
    const double dotsInMillimetre = printer.resolution() / millimetresInInch;
    const double scale = sheet.metresPerMillimetre > 0
                             ? dotsInMillimetre / sheet.metresPerMillimetre
                             : std::min(page.width() / WidthOf(sheet.area), page.height() / HeightOf(sheet.area));
    const QSizeF size = QSizeF(WidthOf(sheet.area) * scale, HeightOf(sheet.area) * scale).boundedTo(page);
    const Paper paper{size, dotsInMillimetre, scale};
    const auto progress = [&](double part) { return host.Progress(part * 100); };
    const bool isDone = IsCrowded(view, sheet, paper, progress)
                            ? PaintAsPicture(painter, view, sheet, paper, progress)
                            : Paint(painter, view, sheet, paper, 0, size.height(), progress);
    if (!isDone) {
        StopPrinting(printer);
        return CQvError::Cancelled();
    }
    PaintStamp(painter, size, sheet.stamp);
    // Packs and writes the whole document.
    RunAside([&painter] { painter.end(); },
             [&host] {
                 (void)host.Progress(100); // it is too late to stop
                 return true;
             });
    return printer.printerState() == QPrinter::Error ? PrinterNotReady() : CQvError();
}

Result<QImage> DrawMapSheet(const CTesseraView& view, const MapSheet& sheet, OperationHost& host)
{
    constexpr double mostDots = 150e6; // a sheet of A0; other programs take no larger one either
    const auto progress = [&host](double part) { return host.Progress(part * 100); };
    const auto [paper, tooLarge] = PaperOfPicture(view, sheet, progress);
    if (tooLarge.IsError())
        return tooLarge;
    const double dots = paper.size.width() * paper.size.height();
    QImage image(dots <= mostDots ? paper.size.toSize() : QSize(), QImage::Format_RGB32);
    if (image.isNull())
        return TooLarge();
    QPainter painter(&image);
    if (!Paint(painter, view, sheet, paper, 0, paper.size.height(), progress))
        return CQvError::Cancelled();
    painter.end();
    image.setDotsPerMeterX(dotsInMetreOfPicture);
    image.setDotsPerMeterY(dotsInMetreOfPicture);
    return image;
}

CQvError SaveMapSheet(const std::filesystem::path& file, const CTesseraView& view, const MapSheet& sheet,
                      OperationHost& host)
{
    constexpr int mostDots = 10'000'000; // in one strip
    const auto [paper, tooLarge] =
        PaperOfPicture(view, sheet, [&host](double part) { return host.Progress(part * 100); });
    if (tooLarge.IsError())
        return tooLarge;
    const QSize size = paper.size.toSize();
    PngWriter writer(file, size.width(), size.height(), dotsInMetreOfPicture);
    if (CQvError error = writer.Open(); error.IsError())
        return error.SetErrFileAndLine();
    const int usualHeight = std::max(1, mostDots / size.width());
    for (int top = 0; top < size.height(); top += usualHeight) {
        const int height = std::min(usualHeight, size.height() - top);
        const auto progress = [&](double part) { return host.Progress((top + part * height) * 100 / size.height()); };
        QImage strip(size.width(), height, QImage::Format_RGB32);
        QPainter painter(&strip);
        if (!painter.isActive())
            return TooLarge();
        if (!Paint(painter, view, sheet, paper, top, height, progress))
            return CQvError::Cancelled();
        painter.end();
        const auto write = [&] {
            strip.convertTo(QImage::Format_RGB888);
            for (int y = 0; y < height; ++y)
                writer.AddRow({strip.constScanLine(y), static_cast<std::size_t>(size.width()) * 3});
        };
        if (!RunAside(write, [&] { return progress(1); }))
            return CQvError::Cancelled();
    }
    return writer.Commit().SetErrFileAndLine();
}

} // namespace qv
