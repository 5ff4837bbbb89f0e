#include "../../qvcommon/files/scratch.h"
#include "qvcommon/report/comparison/diffengine.h"
#include "qvcommon/report/qvreport.h"
#include "qvcommon/report/reportfolder.h"
#include "qvcommon/text/codepage.h"
#include "qvcontrols/test/windows.h"
#include "reportwindow.h"

#include <QClipboard>
#include <QPrintDialog>
#include <QPrinter>
#include <QProcess>
#include <QTextTable>
#include <QTimer>

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;
using testing::HasSubstr;

namespace {

class ReportViewer : public ScratchTest
{
protected:
    void SetUp() override
    {
        QImage picture(3000, 100, QImage::Format_RGB32);
        picture.fill(Qt::darkGreen);
        picture.save(qv::PathToQt(Path("szkic.png")));
        CQvReport report("Zażółć"_pl);
        report.PutText("PLANORIS\nUkład współrzędnych: 2000/18\n"_pl);
        report.PutText("Wykaz działek"_pl, {.style = CQvReport::Bold, .isCentred = true});
        report.Table(CQvReport::TableStyle::Bordered, "Działki <1>"_pl);
        report.Row(CQvReport::HeaderGrey);
        report.Cell("Nr", {.rowSpan = 2});
        report.Cell("Położenie"_pl, {.columnSpan = 2});
        report.Row(CQvReport::HeaderGrey);
        report.Cell("X [m]");
        report.Cell("Y [m]");
        for (int i = 1; i <= 60; ++i) {
            report.Row();
            report.Cell(i, {.borders = CQvReport::Border::Sides});
            report.Cell(5'600'000.25 + i, 2, {.across = CQvReport::Right, .borders = CQvReport::Border::Sides});
            report.Cell("a<b & \"c\"", {.colour = qv::Colour::FromRgb(255, 230, 150)});
        }
        report.PutImage(Path("szkic.png"), "szkic.png", "Szkic");
        ASSERT_EQ(report.GetResult(Path("wykaz.html")).GetCode(), 0);
    }
    void Print(const ReportPage& page, const QString& file) const
    {
        QPrinter printer(QPrinter::HighResolution);
        printer.setOutputFileName(file);
        EXPECT_FALSE(page.Print(printer).IsError());
    }
};

} // namespace

TEST_F(ReportViewer, ShowsTheReportAsItWasMade)
{
    EXPECT_THAT(qv::test::CheckLook(u"raport"_s,
                                    [&] {
                                        auto window = std::make_unique<ReportWindow>();
                                        EXPECT_FALSE(window->Open(Path("wykaz.html")).IsError());
                                        return window;
                                    }),
                testing::IsEmpty());
}

// In a process of its own, printing is the first to ask what the program's windows share.
TEST_F(ReportViewer, AsksForThePrinter)
{
    for (QObject* shared : QObjectList(qApp->children()))
        if (QByteArrayView(shared->metaObject()->className()).endsWith("ProgramHolder"))
            delete shared;
    ReportWindow window;
    ASSERT_FALSE(window.Open(Path("wykaz.html")).IsError());
    bool isAsked = false;
    QTimer::singleShot(0, &window, [&isAsked] {
        auto* const dialog = qobject_cast<QPrintDialog*>(QApplication::activeModalWidget());
        isAsked = dialog;
        if (dialog)
            dialog->reject();
    });
    window.findChild<QAction*>(u"print"_s)->trigger();
    EXPECT_TRUE(isAsked);
}

TEST_F(ReportViewer, PrintsAllPages)
{
    ReportPage page;
    ASSERT_FALSE(page.Load(Path("wykaz.html")).IsError());
    const QString shots = qEnvironmentVariable("QV_SHOTS", scratch_.path());
    const auto* table = qobject_cast<QTextTable*>(page.document()->rootFrame()->childFrames().value(0));
    ASSERT_TRUE(table);
    EXPECT_EQ(table->format().headerRowCount(), 2) << "stand on every page";
    EXPECT_FALSE(page.IsWide());
    Print(page, shots + u"/raport.pdf"_s);
    EXPECT_GT(QFileInfo(shots + u"/raport.pdf"_s).size(), 10'000);
}

// Long lists are drawn by the program, short ones by Qt.
TEST_F(ReportViewer, LongListsLookLikeShortOnes)
{
    using Border = CQvReport::Border;
    const auto pictureOf = [this](int rows) {
        CQvReport report("Wykaz");
        report.PutText("Wykaz działek"_pl);
        report.Table();
        report.Row(CQvReport::HeaderGrey);
        for (const char* label : {"Nr", "X [m]", "Opis"})
            report.Cell(label, {.across = CQvReport::Centre});
        for (int i = 0; i < rows; ++i) {
            const auto borders = i % 3 == 0 ? Border::Sides | Border::Top : qv::Flags(Border::Sides);
            report.Row();
            report.Cell(i % 100, {.borders = borders});
            report.Cell(5'600'000.25 + i % 100, 2, {.across = CQvReport::Right, .borders = borders});
            report.Cell(i % 7 ? "a<b & \"c\"" : std::string(40, 'd') + " " + std::string(60, 'e') + " f g h",
                        {.borders = borders, .colour = qv::Colour::FromRgb(255, 230, 150)});
        }
        report.PutText("Koniec");
        EXPECT_FALSE(report.GetResult(Path("lista.html")).IsError());
        ReportPage page;
        page.resize(800, 600);
        EXPECT_FALSE(page.Load(Path("lista.html")).IsError());
        Print(page, qv::PathToQt(Path("lista.pdf")));
        page.selectAll();
        page.copy();
        EXPECT_EQ(QGuiApplication::clipboard()->text().contains(u"\n7\t5600007.25\t"_s), rows > 500);
        page.moveCursor(QTextCursor::Start);
        return page.viewport()->grab(QRect(0, 0, 780, 500)).toImage();
    };
    EXPECT_EQ(pictureOf(100), pictureOf(1000));
}

// Whoever searches the file, or copies from it, must not find a row on two pages.
TEST_F(ReportViewer, PrintsEachRowOfALongListOnce)
{
    constexpr int rows = 2000;
    CQvReport report("Wykaz");
    report.Table();
    report.Row(CQvReport::HeaderGrey);
    report.Cell("Nr");
    for (int i = 1; i <= rows; ++i) {
        report.Row();
        report.Cell(std::to_string(i) + "/7");
    }
    ASSERT_FALSE(report.GetResult(Path("lista.html")).IsError());
    ReportPage page;
    ASSERT_FALSE(page.Load(Path("lista.html")).IsError());
    Print(page, qv::PathToQt(Path("lista.pdf")));
    QProcess reader;
    reader.start(u"pdftotext"_s, {qv::PathToQt(Path("lista.pdf")), u"-"_s});
    ASSERT_TRUE(reader.waitForFinished()) << "pdftotext is missing";
    EXPECT_EQ(reader.readAllStandardOutput().count("/7"), rows);
}

TEST_F(ReportViewer, WideTablesTakeTheLongSideOfThePaper)
{
    CQvReport report;
    report.Table();
    report.Row();
    for (int i = 0; i < 20; ++i)
        report.Cell(5'600'000.25 + i, 2, {.across = CQvReport::Right});
    ASSERT_FALSE(report.GetResult(Path("wide.html")).IsError());
    ReportPage page;
    ASSERT_FALSE(page.Load(Path("wide.html")).IsError());
    EXPECT_TRUE(page.IsWide()) << "or numbers would be broken";
}

TEST_F(ReportViewer, SavesTheReportWithItsPictures)
{
    ASSERT_EQ(qv::CopyReport(Path("wykaz.html"), Path("Kopia 1.html")).GetCode(), 0);
    EXPECT_THAT(ContentOf(Path("Kopia 1.html")), HasSubstr("src=\"Kopia%201_pliki/szkic.png\""));
    EXPECT_EQ(ContentOf(Path("Kopia 1_pliki/szkic.png")), ContentOf(Path("szkic.png")));
}

TEST_F(ReportViewer, LoadsNoOtherFilesThanItsPictures)
{
    std::filesystem::create_directory(Path("a"));
    Put("a/strona.html", "<img src='../szkic.png'><img src='" + Path("szkic.png").string() + "'><img src='file://" +
                             Path("szkic.png").string() + "'><img src='b.png'>");
    std::filesystem::copy_file(Path("szkic.png"), Path("a/b.png"));
    ReportPage page;
    ASSERT_FALSE(page.Load(Path("a/strona.html")).IsError());
    const auto isShown = [&](const QString& name) {
        return page.document()->resource(QTextDocument::ImageResource, name).value<QImage>().width() > 1;
    };
    EXPECT_TRUE(isShown(u"b.png"_s));
    for (const QString& name :
         {u"../szkic.png"_s, qv::PathToQt(Path("szkic.png")), u"file://"_s + qv::PathToQt(Path("szkic.png"))})
        EXPECT_FALSE(isShown(name)) << name.toStdString();
}

TEST_F(ReportViewer, ShowsBothColumnsOfAComparison)
{
    CFilePartition before, after;
    for (CFilePartition* version : {&before, &after}) {
        version->AddString("GEPPGD 12         5701300.00 6498200.00    PW   --");
        version->AddString("Dokument                        : " + std::string(version == &after ? "nowy" : "stary") +
                           " protokol ustalenia przebiegu granic dzialek ewidencyjnych z dnia 2026-01-04");
    }
    CDiffEngine comparison(true);
    comparison.Diff(before, after);
    const std::filesystem::path file = Path("wersje.html");
    ASSERT_FALSE(comparison.SerializeAsHtml(file).IsError());
    ReportWindow window;
    window.show();
    ASSERT_FALSE(window.Open(file).IsError());
    const auto* page = window.findChild<ReportPage*>();
    EXPECT_LE(page->document()->size().width(), page->viewport()->width());
}
