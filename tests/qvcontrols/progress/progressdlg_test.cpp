/*
 * Progress windows and the lock on input during long work are driven with real key and mouse
 * events. The first tests use CQvProgressDlg alone: its title, its two bars, its clip and its
 * cancel button, which only records a wish. The later ones share a main window with a shortcut and
 * a button that count their calls, so input that slips through a qv::Busy shows as a changed
 * count. WorkWindow joins both sides, asking the user before a wish to cancel ends the work.
 */
#include "qvcontrols/dialogs/messagebox.h"
#include "qvcontrols/dialogs/modeless.h"
#include "qvcontrols/dialogs/qvdialog.h"
#include "qvcontrols/kit/program.h"
#include "qvcontrols/progress/progressdlg.h"
#include "qvcontrols/progress/workwindow.h"

#include <QLabel>
#include <QMainWindow>
#include <QMenu>
#include <QMenuBar>
#include <QPushButton>
#include <QTemporaryDir>
#include <QTest>
#include <QTimer>

using namespace Qt::StringLiterals;

TEST(CQvProgressDlg, TitleFollowsWholePercentages)
{
    CQvProgressDlg window(u"Eksport"_s);
    window.SetRange(0, 1000);
    std::vector<std::string> titles;
    // Of 1000, 9 is still 0% and 10 is 1%. Going back from 25 to 12 leaves the title at 2%, as it
    // only rises within a range.
    for (const int position : {0, 9, 10, 25, 12, 30}) {
        window.SetPos(position);
        titles.push_back(window.windowTitle().toStdString());
    }
    EXPECT_EQ(titles, (std::vector<std::string>{"Eksport [0%]", "Eksport [0%]", "Eksport [1%]", "Eksport [2%]",
                                                "Eksport [2%]", "Eksport [3%]"}));
    // Each setter returns the value from before the call. The position goes 30, 35 and, with a
    // step of 7, 42, which the last SetPos gives back.
    EXPECT_EQ(window.SetPos(30), 30);
    EXPECT_EQ(window.OffsetPos(5), 30);
    EXPECT_EQ(window.SetStep(7), 1);
    EXPECT_EQ(window.StepIt(), 35);
    EXPECT_EQ(window.SetPos(0), 42);

    // An empty range has no percentage to work out; it shows 0% wherever the position is.
    window.SetRange(5, 5);
    window.SetPos(6);
    EXPECT_EQ(window.windowTitle(), u"Eksport [0%]"_s);
}

TEST(CQvProgressDlg, LowerBarIsAPartOfOneUpperStep)
{
    CQvProgressDlg window({}, {.twoBars = true});
    EXPECT_EQ(window.windowTitle(), u"Postęp [0%]"_s);
    window.SetRange(0, 10);
    window.SetPos(3);
    window.SetPos(50, CQvProgressDlg::Lower);
    // Three upper steps of ten and half of the fourth make 35%.
    EXPECT_EQ(window.windowTitle(), u"Postęp [35%]"_s);
    window.SetPos(4);
    EXPECT_EQ(window.windowTitle(), u"Postęp [40%]"_s);
    // Moving the upper bar has set the lower one back to 0, ready for the next step.
    EXPECT_EQ(window.SetPos(1, CQvProgressDlg::Lower), 0);
}

TEST(CQvProgressDlg, PlaysAClipOfTheCallers)
{
    const QTemporaryDir folder;
    QFile clip(folder.filePath(u"red.gif"_s));
    ASSERT_TRUE(clip.open(QIODevice::WriteOnly));
    clip.write(QByteArray::fromBase64("R0lGODlhAQABAIAAAP8AAP///ywAAAAAAQABAAACAkQBADs="));
    // Closing writes out what is still buffered, so the dialog finds a whole file.
    clip.close();
    CQvProgressDlg window;
    window.show();
    window.SetAnimation(clip.fileName());
    EXPECT_TRUE(window.IsAnimateInsteadOfProgress());
    const auto isRedSomewhere = [&] {
        // grab draws the widget into a picture, so the test does not depend on what the screen
        // shows.
        const QImage shown = window.findChild<qv::Animation*>()->grab().toImage();
        bool isRed = false;
        for (int x = 0; x < shown.width(); ++x)
            for (int y = 0; y < shown.height(); ++y)
                isRed = isRed || shown.pixelColor(x, y) == QColor(Qt::red);
        return isRed;
    };
    EXPECT_TRUE(isRedSomewhere());
    window.SetAnimation(QString());
    EXPECT_FALSE(isRedSomewhere());
}

TEST(CQvProgressDlg, CancelIsAWishThatTheWorkMayRefuse)
{
    CQvProgressDlg window;
    window.show();
    window.findChild<QPushButton*>(u"cancel"_s)->click();
    // Neither the button nor closing hides the window; the work has to ask Cancelled and decide.
    window.close();
    EXPECT_TRUE(window.isVisible());
    EXPECT_TRUE(window.Cancelled());
    window.ResetCancelled();
    // A further step must not bring the old wish back.
    window.SetPos(1);
    EXPECT_FALSE(window.Cancelled());
}

namespace {

struct BusyTest : testing::Test
{
    void SetUp() override
    {
        auto* menu = window.menuBar()->addMenu(u"&Plik"_s);
        auto* save = menu->addAction(u"Zapisz"_s, [this] { ++saved; });
        save->setShortcut(u"Ctrl+S"_s);
        button.setText(u"Licz"_s);
        QObject::connect(&button, &QPushButton::clicked, [this] { ++clicked; });
        window.setCentralWidget(&button);
        window.show();
        QApplication::setActiveWindow(&window);
        button.setFocus();
    }
    // The window would delete its central widget, but button is a member of this fixture, so it is
    // taken out first.
    void TearDown() override { window.takeCentralWidget(); }
    // By the road of real input, through the window.
    void Type(Qt::Key key, Qt::KeyboardModifiers modifiers = {})
    {
        QTest::keyClick(window.windowHandle(), key, modifiers);
    }

    QPushButton button;
    QMainWindow window;
    int saved = 0;
    int clicked = 0;
};

} // namespace

TEST_F(BusyTest, NothingElseStartsDuringTheWork)
{
    // Both ways in must work before the lock, or the unchanged counts later would prove nothing.
    Type(Qt::Key_S, Qt::ControlModifier);
    Type(Qt::Key_Space);
    ASSERT_EQ(saved, 1);
    ASSERT_EQ(clicked, 1);
    {
        qv::Busy busy;
        EXPECT_TRUE(qv::Busy::Active());
        Type(Qt::Key_S, Qt::ControlModifier);
        Type(Qt::Key_Space);
        QTest::mouseClick(&button, Qt::LeftButton);
        window.close();
        EXPECT_TRUE(window.isVisible());
        // The input held off so far, closing included, does not count as a wish to stop; Escape
        // does, until Resume clears it.
        EXPECT_TRUE(busy.KeepGoing());

        Type(Qt::Key_Escape);
        EXPECT_FALSE(busy.KeepGoing());
        busy.Resume();
        EXPECT_TRUE(busy.KeepGoing());

        // A question of the work itself can be answered.
        QTimer::singleShot(0, [] { QTest::keyClick(QApplication::activeModalWidget()->windowHandle(), Qt::Key_N); });
        EXPECT_FALSE(QvAskYesNo(u"Dalej?"_s));
    }
    EXPECT_FALSE(qv::Busy::Active());
    // Still one each after the lock has ended: the keys and the click were dropped, not put off.
    EXPECT_EQ(saved, 1);
    EXPECT_EQ(clicked, 1);
    QApplication::setActiveWindow(&window);
    Type(Qt::Key_S, Qt::ControlModifier);
    EXPECT_EQ(saved, 2);
}

// A field that is left by a click on a button may begin work before the mouse is released.
TEST_F(BusyTest, AClickThatBeganBeforeTheWorkEndsAfterIt)
{
    QWindow* handle = window.windowHandle();
    // The events go to the window's handle, so the point is in the window's coordinates.
    const QPoint middle = button.mapTo(&window, button.rect().center());
    QTest::mousePress(handle, Qt::LeftButton, {}, middle);
    {
        const qv::Busy work;
        // Two locks are nested, and the release has to wait until both have ended.
        const qv::Busy innerWork;
        QTest::mouseRelease(handle, Qt::LeftButton, {}, middle);
        EXPECT_EQ(clicked, 0);
    }
    QApplication::processEvents();
    EXPECT_EQ(clicked, 1);
}

// What the program itself closes goes: windows of a job that another one replaces, say.
TEST_F(BusyTest, ToolWindowsCloseWhenTheProgramWantsIt)
{
    const QPointer<CQvDialog> tool = qv::OpenModeless<CQvDialog>(nullptr, "tool", u"Okno"_s, &window);
    {
        const qv::Busy work;
        tool->close(); // as by a click
        EXPECT_TRUE(tool->isVisible());
        tool->reject();
        EXPECT_FALSE(tool->isVisible());
        // The window is hidden but not deleted while the work lasts, even with events running, so
        // work that still points to it is not cut off. The QPointer turns null only after the lock
        // is gone.
        QTest::qWait(50);
        EXPECT_TRUE(tool);
    }
    EXPECT_TRUE(QTest::qWaitFor([&] { return !tool; }));
}

TEST_F(BusyTest, WorkMayGoOnAfterAQuestion)
{
    int questions = 0;
    // The first question is answered no, so the work goes on, and later ones yes, which ends it.
    qv::Program().answerBoxes = [&](const QString&, const QvBoxOptions&) {
        return ++questions == 1 ? QvButton::No : QvButton::Yes;
    };
    qv::WorkWindow work(u"Import"_s);
    work.BeginStep(u"Czytanie"_s);
    EXPECT_TRUE(work.Progress(1));
    auto* progress = window.findChild<CQvProgressDlg*>();
    // The progress window exists from the start but stays hidden while the work is short.
    EXPECT_FALSE(progress->isVisible());
    Type(Qt::Key_Escape);
    EXPECT_TRUE(work.Progress(2));
    EXPECT_TRUE(work.Progress(3));
    EXPECT_EQ(questions, 1);

    // The sleep handles no events; the next Progress call sees that over a second has passed and
    // shows the window.
    QTest::qSleep(1100);
    EXPECT_TRUE(work.Progress(4));
    ASSERT_TRUE(progress->isVisible());
    QTest::mouseClick(progress->findChild<QPushButton*>(), Qt::LeftButton);
    EXPECT_FALSE(work.Progress(5));
    // The program object outlives this test, and the function refers to the local questions, so it
    // must be taken away.
    qv::Program().answerBoxes = {};
}

TEST_F(BusyTest, OnlyTheProgressWindowReacts)
{
    const qv::Busy outerWork;
    CQvProgressDlg progress(u"Praca"_s);
    // It is opened under a lock that is already held, and its own button must still work.
    progress.show();
    QTest::mouseClick(&button, Qt::LeftButton);
    EXPECT_EQ(clicked, 0);
    QTest::mouseClick(progress.findChild<QPushButton*>(), Qt::LeftButton);
    EXPECT_TRUE(progress.Cancelled());
}
