/*
 * Prints tables, lines and pages and judges them by what comes out: the text of a PDF, dark pixels
 * on a pixmap, the bytes of a file or the page layout used. Pages prints a qv::PrintedTable into a
 * temporary folder and reads it back with pdftotext, which must be installed. Most tables come
 * from a ParcelList, so the way from the list to the paper is run as a whole. Where dialogs take
 * part, a timer plays the user.
 */
#include "parcellist.h"
#include "qvcommon/files/safefile.h"
#include "qvcontrols/printing/printjob.h"
#include "qvcontrols/printing/tableprinting.h"
#include "qvcontrols/printing/textline.h"

#include <QAction>
#include <QApplication>
#include <QFile>
#include <QLineEdit>
#include <QPainter>
#include <QPrintDialog>
#include <QPrintPreviewWidget>
#include <QPrinter>
#include <QProcess>
#include <QRegularExpression>
#include <QTemporaryDir>
#include <QTimer>

#include <gmock/gmock.h>

#ifdef __unix__
#include <csignal>
#include <sys/resource.h>
#endif

using testing::Each;
using testing::ElementsAre;
using testing::IsEmpty;
using namespace Qt::StringLiterals;

namespace {

// The pages of a printed table, read back from the PDF.
QStringList Pages(const qv::PrintedTable& table)
{
    const QTemporaryDir folder;
    const QString file = folder.filePath(u"lista.pdf"_s);
    QPrinter printer(QPrinter::HighResolution);
    printer.setOutputFormat(QPrinter::PdfFormat);
    printer.setOutputFileName(file);
    printer.setPageSize(QPageSize(QPageSize::A4));
    EXPECT_FALSE(qv::PrintTable(printer, table).IsError());
    // QFile::copy does not overwrite, so of two tables with the same number of rows the first PDF
    // stays.
    if (const QString shots = qEnvironmentVariable("QV_SHOTS"); !shots.isEmpty())
        QFile::copy(file, shots + u"/printed-%1.pdf"_s.arg(table.rowCount));
    QProcess reader;
    reader.start(u"pdftotext"_s, {u"-layout"_s, u"-enc"_s, u"UTF-8"_s, file, u"-"_s});
    EXPECT_TRUE(reader.waitForFinished()) << "pdftotext is missing";
    // pdftotext ends each page with a form feed: 3 pages give 4 parts, the last one empty and
    // dropped below. Even without output split gives one part, so there is something to remove.
    QStringList pages = QString::fromUtf8(reader.readAllStandardOutput()).split(u'\f');
    pages.removeLast();
    return pages;
}

std::vector<Parcel> ManyParcels(int count)
{
    std::vector<Parcel> parcels;
    for (int i = 1; i <= count; ++i)
        parcels.push_back({std::to_string(i) + "/7", "Żółwin"_pl, "0.5000"});
    return parcels;
}

} // namespace

TEST(ListPrinting, PrintsEveryRowOnceWithHeadsAndNumbers)
{
    ParcelList list(ManyParcels(500));
    const QStringList pages = Pages(list.GetPrintedTable(u"Działki obrębu Żółwin"_s, false));
    EXPECT_GT(pages.size(), 5);
    // Counts on over the pages, so a row lost, doubled or out of order breaks the comparison; 501
    // at the end shows that the last rows came too.
    int next = 1;
    for (int page = 0; page < pages.size(); ++page) {
        // The line break keeps Strona 1 from being found in Strona 10.
        EXPECT_TRUE(pages[page].contains(u"Strona %1\n"_s.arg(page + 1)));
        EXPECT_TRUE(pages[page].contains(u"Działki obrębu Żółwin"_s));
        EXPECT_TRUE(pages[page].contains(QRegularExpression(u"Numer działki +Obręb +Pow. \\[ha\\]"_s)));
        static const QRegularExpression row(u"^ *(\\d+)/7 +Żółwin +0.5000$"_s, QRegularExpression::MultilineOption);
        for (const QRegularExpressionMatch& match : row.globalMatch(pages[page]))
            ASSERT_EQ(match.captured(1).toInt(), next++);
    }
    EXPECT_EQ(next, 501);
}

TEST(ListPrinting, PrintsTheSelectionAndLosesNoText)
{
    ParcelList list(ManyParcels(5));
    list.parcels[3].area = "123456789012345678901234567890123456789012345678901234567890";
    list.SetSelected({1, 3});
    const QString page = Pages(list.GetPrintedTable({}, true)).value(0);
    EXPECT_TRUE(page.contains(u"2/7"_s) && page.contains(u"4/7"_s));
    EXPECT_FALSE(page.contains(u"3/7"_s));
    QString digits = page;
    digits.remove(QRegularExpression(u"[^0-9]"_s));
    EXPECT_TRUE(digits.contains(u"1234567890123456789012"_s));
    // The long number holds 90 six times. Where a line ends between 9 and 0 the pair is missing,
    // but the 9 then stands before a line break and is counted there, so the sum is 6 wherever the
    // breaks fall.
    EXPECT_EQ(page.count(u"90"_s) + page.count(u"9\n"_s), 6);
}

TEST(ListPrinting, ColumnsThatDoNotFitFollowOnFurtherPages)
{
    // Column 0 begins each group. The first group comes to 1300 and is still accepted for a width
    // of 1000; column 3 would make it 1900 and goes to the next.
    EXPECT_THAT(qv::ColumnGroups(std::vector<double>{100, 600, 600, 600}, 1000),
                ElementsAre(ElementsAre(0, 1, 2), ElementsAre(0, 3)));
    EXPECT_THAT(qv::ColumnGroups(std::vector<double>{100}, 1000), ElementsAre(ElementsAre(0)));
    EXPECT_THAT(qv::ColumnGroups(std::vector<double>{}, 1000), IsEmpty());

    qv::PrintedTable table{
        .title = u"T"_s, .rowCount = 1, .text = [](int, int column) { return u"tekst%1"_s.arg(column); }};
    for (int i = 0; i < 4; ++i)
        table.columns.push_back({u"K%1"_s.arg(i), 90});
    const QStringList pages = Pages(table);
    ASSERT_EQ(pages.size(), 2);
    EXPECT_THAT(pages, Each(testing::Truly([](const QString& page) { return page.contains(u"tekst0"_s); })));
    EXPECT_TRUE(pages[1].contains(u"tekst3"_s) && pages[1].contains(u"Strona 2"_s));
}

TEST(TextLine, OneTextHoldsAllPartsOfALine)
{
    const auto print = [](const QString& text) {
        QPixmap paper(400, 100);
        paper.fill(Qt::white);
        QPainter painter(&paper);
        painter.setFont(QFont(u"DejaVu Sans Mono"_s, 9));
        PrintTextLine(painter, QRectF(0, 0, 400, 20), text);
        // The painter has to let go of the pixmap before its content is read.
        painter.end();
        return paper.toImage();
    };
    // Where ink begins and ends between two heights.
    const auto ink = [](const QImage& paper, int top) {
        // Starts reversed, so the first dark pixel sets both ends; a band without ink gives {400,
        // 0}.
        std::pair<int, int> extent{paper.width(), 0};
        for (int y = top; y < top + 20; ++y)
            for (int x = 0; x < paper.width(); ++x)
                if (paper.pixelColor(x, y).lightness() < 128)
                    extent = {std::min(extent.first, x), std::max(extent.second, x)};
        return extent;
    };
    // The literal is cut behind \x1E, because the 7 would otherwise be read as a further digit of
    // the escape.
    const QImage head = print(u"\x1Fśrodek\ndruga\x1E"
                              "7"_s);
    // Centred ink has its two ends equally far from the middle, 200, so they add up to about 400,
    // as 170 and 230 would.
    EXPECT_NEAR(ink(head, 0).first + ink(head, 0).second, 400, 6);
    EXPECT_LT(ink(head, 20).first, 5);
    EXPECT_GT(ink(head, 20).second, 390);
    const auto darkness = [](const QImage& paper) {
        int dark = 0;
        for (int x = 100; x < 300; ++x)
            for (int y = 0; y < 20; ++y)
                dark += paper.pixelColor(x, y).lightness() < 128;
        return dark;
    };
    // Between the text on the left and the number on the right nothing is drawn, unless \x1C asks
    // for a filling.
    EXPECT_EQ(darkness(print(u"Spis\x1E"
                             "12"_s)),
              0);
    EXPECT_GT(darkness(print(u"Spis\x1C\x1E"
                             "12"_s)),
              20);

    // A doubled control character stands for itself once and does not begin a new part.
    GPrintTextLineParser parser(u"a\x1E\x1E"
                                "b\x1C\x1C"_s);
    EXPECT_EQ(parser.GetNextPart()->text, u"a\x1E"
                                          "b\x1C"_s);
    EXPECT_FALSE(parser.GetNextPart());
    // An empty text still gives one part.
    EXPECT_TRUE(GPrintTextLineParser({}).GetNextPart());
}

#ifdef __unix__
// Printers are not told of a full disk.
TEST(ListPrinting, APdfFileIsReplacedOnlyByAWholeOne)
{
    const QTemporaryDir folder;
    const std::string file = folder.filePath(u"lista.pdf"_s).toStdString();
    ParcelList list(ManyParcels(500));
    const auto print = [&](QPrinter& printer) { return qv::PrintTable(printer, list.GetPrintedTable({}, false)); };
    const auto stop = [&](QPrinter& printer) {
        return qv::PrintTable(printer, list.GetPrintedTable({}, false), [](double percent) { return percent < 50; });
    };
    const auto printOnFullDisk = [&](QPrinter& printer) {
        // Writing beyond the limit raises SIGXFSZ, which would end the process; ignored, it lets
        // the write fail with an error instead. Only the soft limit is lowered, since a process
        // without privileges could not raise the hard one again.
        std::signal(SIGXFSZ, SIG_IGN);
        rlimit usual{};
        getrlimit(RLIMIT_FSIZE, &usual);
        const rlimit small{20'000, usual.rlim_max};
        setrlimit(RLIMIT_FSIZE, &small);
        CQvError error = print(printer);
        setrlimit(RLIMIT_FSIZE, &usual);
        return error;
    };
    const struct
    {
        const char* name;
        qv::PrintPages print;
        bool isReplaced, isCancelled;
    } cases[] = {
        {"stopped", stop, false, true}, {"full disk", printOnFullDisk, false, false}, {"whole", print, true, false}};
    for (const auto& one : cases) {
        SCOPED_TRACE(one.name);
        ASSERT_FALSE(qv::WriteWholeFile(file, "old").IsError());
        QPrinter printer(QPrinter::HighResolution);
        printer.setOutputFormat(QPrinter::PdfFormat);
        printer.setOutputFileName(QString::fromStdString(file));
        const CQvError error = qv::PrintWhole(printer, one.print);
        EXPECT_EQ(error.IsError(), !one.isReplaced) << error.GetMessage();
        EXPECT_EQ(error.IsCancelled(), one.isCancelled);
        std::string content;
        ASSERT_FALSE(qv::ReadWholeFile(file, content).IsError());
        EXPECT_EQ(content == "old", !one.isReplaced);
    }
}
#endif

// The print dialog has a list of sizes, and does not know others.
TEST(PrintJob, GoesToPaperOfAnOwnSizeAlsoFromThePreview)
{
    const QTemporaryDir folder;
    std::vector<QPageLayout> papers;
    const QPageLayout strip(QPageSize(QSizeF(297, 1000), QPageSize::Millimeter), QPageLayout::Landscape,
                            QMarginsF(5, 5, 5, 5), QPageLayout::Millimeter);
    // Plays the user: the print and preview dialogs block this function, but their event loops
    // keep the timer going. The number of papers so far goes into the file name, so the two prints
    // become mapa0.pdf and mapa1.pdf.
    QTimer user;
    user.callOnTimeout([&] {
        QWidget* window = QApplication::activeModalWidget();
        if (auto* dialog = qobject_cast<QPrintDialog*>(window)) {
            dialog->findChild<QLineEdit*>(u"filename"_s)->setText(folder.filePath(u"mapa%1.pdf"_s.arg(papers.size())));
            dialog->accept();
        } else if (auto* preview = window ? window->findChild<QPrintPreviewWidget*>() : nullptr;
                   preview && preview->pageCount() > 0) {
            const QString print = QCoreApplication::translate("QPrintPreviewDialog", "Print");
            // Queued, because triggering opens the print dialog inside the call, and the timer
            // would not fire again for it before its own handler has returned.
            for (QAction* action : window->findChildren<QAction*>())
                if (action->text() == print)
                    QMetaObject::invokeMethod(action, &QAction::trigger, Qt::QueuedConnection);
        }
    });
    user.start(20);
    const auto draw = [&](QPrinter& printer) {
        // The preview draws with the same function, but only real prints are to be counted.
        if (!qv::IsPreview(printer))
            papers.push_back(printer.pageLayout());
        QPainter(&printer).drawText(100, 100, u"Mapa"_s);
        return CQvError();
    };
    const qv::PrintOptions options{.prepare = [&](QPrinter& printer) { printer.setPageLayout(strip); }};
    qv::Print(nullptr, u"Mapa"_s, draw, options);
    qv::PreviewPrint(nullptr, u"Mapa"_s, draw, options);
    EXPECT_THAT(papers, ElementsAre(strip, strip));
}
