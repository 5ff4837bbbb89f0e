#include "reportpage.h"

#include "paperpages.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/files/safefile.h"
#include "qvcontrols/printing/printjob.h"
#include "qvcontrols/progress/workwindow.h"
#include "reportcontent.h"
#include "tableborders.h"
#include "tablerows.h"

#include <QCoreApplication>
#include <QImageReader>
#include <QMimeData>
#include <QPainter>
#include <QPrinter>
#include <QTextBlock>
#include <QWheelEvent>

#include <algorithm>
#include <array>

namespace fs = std::filesystem;
using namespace Qt::StringLiterals;

namespace {

constexpr qreal widthOfPaper = 6.9; // inches of A4 between its margins

bool LiesBelow(const fs::path& file, const fs::path& folder)
{
    const fs::path relative = file.lexically_relative(folder);
    return !relative.empty() && *relative.begin() != "..";
}

constexpr QChar PlaceOfTable(0xE000); // no report has this sign

} // namespace

ReportPage::ReportPage(QWidget* parent) : QTextBrowser(parent), usualPointSize_(font().pointSizeF())
{
    setOpenLinks(false);
    setUndoRedoEnabled(false);
    // A long report takes seconds to lay out. It is as wide as a sheet of paper in any window, and no scroll bar
    // appears that would take some of the width. In another order these lines cost a second layout.
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOn);
    setLineWrapColumnOrWidth(int(widthOfPaper * logicalDpiX()));
    setLineWrapMode(FixedPixelWidth);
    // Numbers must not be broken, neither in the middle nor at their points.
    setWordWrapMode(QTextOption::WordWrap);
    document()->setDefaultStyleSheet(u"td[align=right] {white-space:nowrap}"_s);
    connect(this, &QTextBrowser::anchorClicked, this, [this](const QUrl& address) {
        if (address.hasFragment())
            scrollToAnchor(address.fragment());
    });
    // Paper is white, whatever the colours of the desktop: reports colour their cells for it.
    setPalette(QPalette(Qt::black, QColor(0xE8E8E8), Qt::white, Qt::darkGray, Qt::gray, Qt::black, Qt::white, Qt::white,
                        Qt::white));
}

CQvError ReportPage::Load(const fs::path& file)
{
    std::string page;
    if (CQvError error = qv::ReadWholeFile(file, page); error.IsError())
        return error.SetErrFileAndLine();
    std::error_code ignored;
    folder_ = fs::canonical(file, ignored).parent_path();
    const QString text = AsInBrowsers(DecodedReport(page));
    table_ = nullptr;
    if (auto table = LongTable::TakeFrom(text)) {
        table_ = std::make_shared<const LongTable>(std::move(*table));
        Show(table_->before + u"<p>"_s + PlaceOfTable + u"</p>"_s + table_->after);
        return {};
    }
    if (const QString beginning = BeginningOf(text); beginning.size() < text.size()) {
        Show(beginning);
        QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
    }
    Show(text);
    return {};
}

bool ReportPage::IsQuick(const fs::path& file)
{
    constexpr qsizetype shortPage = 1'000'000;
    std::string page;
    if (qv::ReadWholeFile(file, page).IsError())
        return false;
    const auto table = LongTable::TakeFrom(AsInBrowsers(DecodedReport(page)));
    return table && table->before.size() + table->after.size() < shortPage;
}

void ReportPage::Show(const QString& text)
{
    // Made ready aside: here every step would lay out the page again.
    QTextDocument report(this);
    report.setUndoRedoEnabled(false);
    report.setDefaultStyleSheet(u"td[align=right] {white-space:nowrap}"_s);
    report.setHtml(WithBreaksInColumns(text));
    GiveEachLineToOneCell(report);
    FitPictures(report, lineWrapColumnOrWidth() - 2 * document()->documentMargin());
    delete rows_;
    if (table_) {
        rows_ = new TableRows(table_, *document());
        QTextCursor place = report.find(PlaceOfTable);
        TableRows::Insert(place, *table_);
    }
    CopyContent(report, *document());
}

QVariant ReportPage::loadResource(int type, const QUrl& address)
{
    // Without a picture Qt would read whatever file the page names.
    QImage nothing(1, 1, QImage::Format_ARGB32);
    nothing.fill(Qt::transparent);
    if (type != QTextDocument::ImageResource || !address.isRelative() || folder_.empty())
        return nothing;
    std::error_code missing;
    const fs::path file = fs::canonical(folder_ / qv::PathFromQt(address.path(QUrl::FullyDecoded)), missing);
    if (missing || !LiesBelow(file, folder_))
        return nothing;
    const QImage picture = QImageReader(qv::PathToQt(file)).read();
    return picture.isNull() ? nothing : picture;
}

// A row of a long table is one sign of the document.
QMimeData* ReportPage::createMimeDataFromSelection() const
{
    if (!rows_)
        return QTextBrowser::createMimeDataFromSelection();
    const QTextCursor selected = textCursor();
    QStringList lines;
    for (QTextBlock block = document()->findBlock(selected.selectionStart());
         block.isValid() && block.position() < selected.selectionEnd(); block = block.next()) {
        const int start = std::max(0, selected.selectionStart() - block.position());
        const auto row = rows_->RowAt(block);
        lines += row ? rows_->TextOf(*row)
                     : block.text().sliced(
                           start, std::min<qsizetype>(block.text().size(), selected.selectionEnd() - block.position()) -
                                      start);
    }
    auto* const copied = new QMimeData;
    copied->setText(lines.join(u'\n').replace(QChar::Nbsp, u' '));
    return copied;
}

// The wheel with Ctrl would give sizes that the menu does not know.
void ReportPage::wheelEvent(QWheelEvent* event)
{
    if (!event->modifiers().testFlag(Qt::ControlModifier))
        return QTextBrowser::wheelEvent(event);
    const int step = event->angleDelta().y() > 0 ? 1 : -1;
    SetTextSize(TextSize(std::clamp(int(textSize_) + step, int(TextSize::Smallest), int(TextSize::Largest))));
}

void ReportPage::SetTextSize(TextSize size)
{
    constexpr std::array factors = {0.7, 0.85, 1.0, 1.25, 1.5};
    textSize_ = size;
    QFont scaled = font();
    scaled.setPointSizeF(usualPointSize_ * factors[std::size_t(size)]);
    setFont(scaled);
}

bool ReportPage::IsWide() const
{
    return document()->size().width() > lineWrapColumnOrWidth();
}

CQvError ReportPage::Print(QPrinter& printer) const
{
    QPainter painter;
    if (!painter.begin(&printer))
        return qv::PrinterNotReady();
    qv::WorkWindow work(u"Drukowanie raportu"_s, window());
    work.BeginStep(u"Układanie stron..."_s);
    const PaperPages pages(*this, table_, printer);
    work.BeginStep(u"Drukowanie stron..."_s);
    for (int page = 0; page < pages.Count(); ++page) {
        if (!work.Progress(100.0 * page / pages.Count())) {
            qv::StopPrinting(printer);
            return CQvError::Cancelled();
        }
        if (page > 0 && !printer.newPage())
            return qv::PrinterNotReady();
        pages.Draw(painter, page);
    }
    return {};
}
