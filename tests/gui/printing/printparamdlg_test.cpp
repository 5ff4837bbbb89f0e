/*
 * Works the dialog that prints a part of the map through its fields and buttons, which are found
 * by object name, inside the running program. The fixture opens it on a window of 50 by 100 m, and
 * the tests send that window to the clipboard, a preview or a PDF. The dialog itself does not
 * block, but the print and preview windows do, so the timer that deals with them must be started
 * before the button is clicked. A finished output closes the dialog, and Open is needed before the
 * next one.
 */
#include "../shell/shellfixture.h"
#include "gui/printing/printparamdlg.h"
#include "gui/program/tesseraapp.h"
#include "gui/shell/documentdrawing.h"
#include "qvcommon/files/processes.h"
#include "qvcommon/text/codepage.h"
#include "qvcontrols/dialogs/modeless.h"
#include "qvcontrols/test/windows.h"

#include <QClipboard>
#include <QComboBox>
#include <QLineEdit>
#include <QPrintDialog>
#include <QPrintPreviewDialog>
#include <QPrintPreviewWidget>
#include <QPushButton>
#include <QTest>
#include <QTimer>

using namespace Qt::StringLiterals;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class PrintDialog : public testing::Test
{
protected:
    PrintDialog()
    {
        EXPECT_FALSE(program.Document().OpenJob(qv::DataFolder() / "Roboty/Demo.pqf").IsError());
        program.Frame().resize(900, 700);
        program.Frame().show();
        middle = program.View().ScreenToMap({300, 300});
        Open();
    }
    void Open()
    {
        dialog = qv::OpenModeless<CPrintParamDlg>(nullptr, program);
        for (const QString& usual : {u"inScale"_s, u"window"_s}) // the last test may have left others
            Click(usual);
        Type(u"minX"_s, middle.x - 25);
        Type(u"maxX"_s, middle.x + 25);
        Type(u"minY"_s, middle.y - 50);
        Type(u"maxY"_s, middle.y + 50);
    }
    QLineEdit& Edit(const QString& name) const { return *dialog->findChild<QLineEdit*>(name); }
    void Type(const QString& name, double value) const { Type(name, QString::number(value, 'f', 3)); }
    void Type(const QString& name, const QString& text) const
    {
        // setText does not emit editingFinished, as leaving the field by hand would, so the signal
        // is sent here.
        Edit(name).setText(text);
        emit Edit(name).editingFinished();
    }
    void Click(const QString& name) const { dialog->findChild<QAbstractButton*>(name)->click(); }

    qv::test::OwnSettings settings;
    qv::test::BoxAnswers boxes;
    CTesseraApp program;
    CQvPoint2 middle;
    QPointer<CPrintParamDlg> dialog;
};

} // namespace

TEST_F(PrintDialog, TellsTheSizeOnPaperAndTakesIt)
{
    // 100 m across (y) and 50 m up (x), with 5 m to a centimetre.
    EXPECT_EQ(Edit(u"width"_s).text(), u"20.0"_s); // 1:500
    EXPECT_EQ(Edit(u"height"_s).text(), u"10.0"_s);
    // 20 cm are 100 m at this scale, and the window grows about its middle, 50 m to both sides.
    Type(u"height"_s, u"20"_s);
    EXPECT_NEAR(Edit(u"minX"_s).text().toDouble(), middle.x - 50, 0.01);
    EXPECT_NEAR(Edit(u"maxX"_s).text().toDouble(), middle.x + 50, 0.01);
    Click(u"fit"_s);
    EXPECT_FALSE(dialog->findChild<QPushButton*>(u"toFile"_s)->isEnabled());
}

TEST_F(PrintDialog, TakesTheExtentOfObjectsForEverything)
{
    Click(u"everything"_s);
    const QString width = Edit(u"width"_s).text();
    EXPECT_GT(width.toDouble(), 0);
    // A line near the origin, thousands of kilometres from the village: if the drawing counted,
    // the width would leap.
    qv::AddToDrawing(program.Document(), "DXF_0", CPrimPolyline{{}, {{0, 0}, {10, 10}}});
    Click(u"screen"_s);
    Click(u"everything"_s);
    EXPECT_EQ(Edit(u"width"_s).text(), width);
}

TEST_F(PrintDialog, RefusesWhatIsNoNumber)
{
    // Four bad entries must give four messages in this order: no number, nothing at all, a maximum
    // of middle - 30 below the minimum of middle - 25, and a height with a letter in it. maxX is
    // mended before the last one, so that the height is the one thing wrong.
    Type(u"maxX"_s, u"12a"_s);
    Click(u"toClipboard"_s);
    Type(u"maxX"_s, u""_s);
    Click(u"toClipboard"_s);
    Type(u"maxX"_s, middle.x - 30);
    Click(u"toClipboard"_s);
    Type(u"maxX"_s, middle.x + 30);
    Type(u"height"_s, u"1o"_s);
    Click(u"toClipboard"_s);
    EXPECT_THAT(boxes.texts, ElementsAre("Nieprawidłowa wartość danej w polu X max.", "Nie uzupełniono pola X max.",
                                         "X min. musi być mniejsze niż X max.",
                                         "Nieprawidłowa wartość danej w polu Wysokość wydruku."));
    EXPECT_TRUE(dialog->isVisible());
}

TEST_F(PrintDialog, MovesItsWindowAsTheMapWasShown)
{
    Click(u"move"_s);
    const QPoint from(300, 300), to(420, 260);
    // The first click says from where and the second to where; the window moves by the difference,
    // not to the second place.
    for (const QPoint& place : {from, to})
        QTest::mouseClick(&program.View(), Qt::LeftButton, {}, place);
    const CQvPoint2 start = program.View().ScreenToMap(from), end = program.View().ScreenToMap(to);
    EXPECT_NEAR(Edit(u"minX"_s).text().toDouble(), middle.x - 25 + end.x - start.x, 0.01);
    EXPECT_NEAR(Edit(u"maxY"_s).text().toDouble(), middle.y + 50 + end.y - start.y, 0.01);
    EXPECT_TRUE(dialog->isVisible());
}

// Without its stamp the centre does not accept a map.
TEST_F(PrintDialog, PrintsTheStampOfTheJob)
{
    const auto preview = [this](const char* stamp) {
        JobData job = program.Database().GetJob();
        job.printStamp = stamp;
        program.Database().SetJob(job);
        QImage shown;
        QTimer whenDrawn;
        // The preview runs inside the click below, so a timer has to look in on it. It waits until
        // there is a page, takes the picture and closes the window, which lets the click return.
        QObject::connect(&whenDrawn, &QTimer::timeout, &whenDrawn, [&shown] {
            auto* window = qobject_cast<QPrintPreviewDialog*>(QApplication::activeModalWidget());
            if (!window || window->findChild<QPrintPreviewWidget*>()->pageCount() == 0)
                return;
            shown = window->grab().toImage();
            window->reject();
        });
        whenDrawn.start(50);
        Click(u"preview"_s);
        return shown;
    };
    const QImage without = preview("");
    ASSERT_FALSE(without.isNull());
    // The same stamp must give the same picture twice, or the difference found next would say
    // nothing about the stamp.
    EXPECT_EQ(preview(""), without);
    EXPECT_NE(preview("KOPIA"), without);
}

TEST_F(PrintDialog, PutsThePictureIntoTheClipboard)
{
    Click(u"toClipboard"_s);
    EXPECT_EQ(QApplication::clipboard()->image().size(), QSize(2362, 1181));
    EXPECT_THAT(boxes.texts, IsEmpty());
    // The window may be hidden or already deleted, and both count as closed.
    EXPECT_FALSE(dialog && dialog->isVisible());
}

TEST_F(PrintDialog, IsColouredUnlessBlackAndWhiteIsChosen)
{
    const auto isColoured = [](const QImage& image) {
        for (int y = 0; y < image.height(); ++y)
            for (int x = 0; x < image.width(); ++x)
                if (QColor(image.pixel(x, y)).saturation() > 30)
                    return true;
        return false;
    };
    for (const bool isBlackAndWhite : {false, true}) {
        // Copying to the clipboard closes the dialog, so the second round needs a new one.
        Open();
        dialog->findChild<QAbstractButton*>(u"blackAndWhite"_s)->setChecked(isBlackAndWhite);
        Click(u"toClipboard"_s);
        EXPECT_EQ(isColoured(QApplication::clipboard()->image()), !isBlackAndWhite);
    }
}

// Some centres take a print for an official one unless it says that it is a trial.
TEST_F(PrintDialog, PutsTheStampOfTheJobOnPaper)
{
    const auto stampedDots = [&](const std::string& stamp) {
        JobData job = program.Database().GetJob();
        job.printStamp = stamp;
        program.Database().SetJob(job);
        const QString file = settings.folder.filePath(u"mapa.pdf"_s), picture = settings.folder.filePath(u"mapa"_s);
        // Fills in the print window while the click on print waits for it. The timer belongs to
        // dialog and does not fire once that is gone.
        QTimer::singleShot(0, dialog, [file] {
            auto* printing = qobject_cast<QPrintDialog*>(QApplication::activeModalWidget());
            ASSERT_TRUE(printing);
            auto* printers = printing->findChild<QComboBox*>(u"printers"_s);
            printers->setCurrentIndex(printers->count() - 1); // into a file
            printing->findChild<QLineEdit*>(u"filename"_s)->setText(file);
            printing->accept();
        });
        Click(u"print"_s);
        // Smoothing is off, so edges of lines and letters give no shades and a pale grey dot comes
        // from something drawn in pale grey, as the stamp is. With smoothing, the count for an
        // empty stamp would not be zero.
        EXPECT_FALSE(ExecuteCommand("pdftoppm", {u"-r"_s, u"50"_s, u"-aa"_s, u"no"_s, u"-aaVector"_s, u"no"_s,
                                                 u"-png"_s, u"-singlefile"_s, file, picture})
                         .IsError());
        const QImage paper(picture + u".png"_s);
        EXPECT_FALSE(paper.isNull());
        int pale = 0;
        for (int y = 0; y < paper.height(); ++y)
            for (int x = 0; x < paper.width(); ++x)
                pale += qGray(paper.pixel(x, y)) > 200 && qGray(paper.pixel(x, y)) < 250;
        return pale;
    };
    EXPECT_GT(stampedDots("Wydruk próbny"_pl), 1000);
    Open(); // the first one has closed
    EXPECT_EQ(stampedDots(""), 0);
}

TEST_F(PrintDialog, ClosesWithTheJob)
{
    Click(u"everything"_s);
    program.Document().NewJob();
    // A deletion put off with deleteLater waits for an event loop, and none runs here, so it is
    // carried out by hand. dialog is a QPointer and turns null with it.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    EXPECT_FALSE(dialog);
}

// Two jobs of one village overlap.
TEST_F(PrintDialog, AnotherJobIsPrintedWhereTheScreenShowsIt)
{
    const double chosen = Edit(u"minX"_s).text().toDouble();
    const auto openAgain = [&] {
        // Open is not used here, as it would type its own window over what the new dialog offers.
        dialog->close();
        dialog = qv::OpenModeless<CPrintParamDlg>(nullptr, program);
        return Edit(u"minX"_s).text().toDouble();
    };
    // Within one job the chosen window is remembered. Opening a job, even the same file again,
    // drops it in favour of what the view shows.
    EXPECT_EQ(openAgain(), chosen);
    ASSERT_FALSE(program.Document().OpenJob(qv::DataFolder() / "Roboty/Demo.pqf").IsError());
    EXPECT_NEAR(openAgain(), program.View().GetWindow().minX, 0.001);
}

TEST_F(PrintDialog, OffersAPdfBesideTheJob)
{
    QString offered;
    QTimer::singleShot(0, dialog, [&offered] {
        auto* printing = qobject_cast<QPrintDialog*>(QApplication::activeModalWidget());
        ASSERT_TRUE(printing);
        offered = printing->findChild<QLineEdit*>(u"filename"_s)->text();
        printing->reject();
    });
    Click(u"print"_s);
    EXPECT_EQ(qv::PathFromQt(offered).parent_path(), program.Document().GetPath().parent_path());
}

// A field that loses the keyboard tells its window, which must still be whole then.
TEST_F(PrintDialog, IsWholeWhenTheProgramEndsInTheMiddleOfTyping)
{
    QApplication::setActiveWindow(dialog);
    Edit(u"width"_s).setFocus();
    ASSERT_TRUE(Edit(u"width"_s).hasFocus());
    // The check is meant for the end of the fixture, after the body of the test, when the field
    // loses the keyboard. The cast gives null once the destructor of CPrintParamDlg is through and
    // just the QDialog is left.
    QObject::connect(&Edit(u"width"_s), &QLineEdit::editingFinished,
                     [window = QPointer<QDialog>(dialog)] { EXPECT_TRUE(qobject_cast<CPrintParamDlg*>(window)); });
}

TEST_F(PrintDialog, LooksRight)
{
    EXPECT_THAT(qv::test::CheckLook(u"wydruk"_s, [&] { return std::make_unique<CPrintParamDlg>(program); }), IsEmpty());
}
